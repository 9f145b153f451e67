/*
 * Lists the text styles of the skin, one record for each, with size and colours for off and on.
 * fonts() puts the record for East Asian scripts first and then turns the table into records
 * through setFont. These records have no pictures.
 */
#include "paint/skin/ZTSkin.h"
#include "paint/ZTTypefaces.h"

namespace
{
struct Row
{
    const char* name;
    float size;
    // A row without colours has plain text in both states; a row that names one colour only
    // changes off.
    ZTRole off = ZTRole::text, on = ZTRole::text;
};

constexpr auto text = ZTRole::text, value = ZTRole::value, away = ZTRole::away;

constexpr Row rows[] = {
    { "Silk-Screen", 11 },
    { "Silk-Screen-Surround-Mode", 9 },
    { "Small-Label-Font", 12, value, value },
    { "Main-Label", 11 },
    { "Send-Label", 11 },
    { "Send-Label-Talkback", 11, value, value },
    { "Device-Label", 12, away, text },
    { "Info-Bridge-Label", 11 },
    { "Info-Bridge-Value", 15, text, value },
    { "Info-Bridge-Gas-Label", 7 },
    { "Dialog-Header-Font", 17, value, value },
    { "Question-Dialog-Label-Font", 15, value, value },
    { "Popover-List-Header", 13 },
    { "Settings-Static-Text", 13 },
    { "Settings-Section-Header-Static-Text", 15 },
    { "Settings-Section-Slider-Static-Text", 13 },
    { "Settings-Device-Label-Text", 13, value, value },
    { "Settings-Calibrate-Label-Text", 11 },
};

/** Which typeface Chinese and Japanese texts take in place of the main one. */
ZTSkinRecord eastAsian()
{
    // The record's name ends in the main family, the same one its font key holds, so both follow a
    // change of typeface.
    ZTSkinRecord record{ juce::String ("Language-Font-") + ZTTypefaces::mainFamily, {}, {}, {} };
    record.set ("font", ZTTypefaces::mainFamily);
    record.set ("font-style", "bold");
    for (const char* key : { "font-zhs", "font-zht", "font-jpn" })
        record.set (key, ZTTypefaces::eastAsianFamily);
    return record;
}
} // namespace

ZTSkinRecords ZTSkin::fonts()
{
    ZTSkinRecords records = { eastAsian() };
    for (const auto& row : rows)
    {
        // Added first and filled in place, so setFont must work on back() before the next row goes
        // in.
        records.push_back ({ row.name, {}, {}, {} });
        setFont (records.back(), row.size, ZTPalette::colour (row.off), ZTPalette::colour (row.on));
    }
    return records;
}
