/*
 * Turns the firmware's packed list of clock names and its 16-bit channel identifiers into fixed,
 * zero-terminated names. The two functions share nothing but the name type, and neither keeps
 * state between calls.
 */
#include "driver/pcie/AudioNames.h"

#include "driver/kernel/IOLog.h"
#include <algorithm>
#include <cstdio>
#include <cstring>

namespace
{
struct ChannelKind
{
    const char* name;
    bool numbered;
    bool blankBeforeNumber;
    bool stereo;
};
// The index is the high byte of a channel identifier, so the order must stay; the last entry also
// stands for every kind beyond the table.
constexpr ChannelKind channelKinds[] = {
    { "MIC/LINE/HIZ", true, true, false }, { "MIC/LINE", true, true, false },
    { "AUX", true, false, true },          { "LINE", true, true, false },
    { "ADAT", true, true, false },         { "S/PDIF", false, true, true },
    { "AES/EBU", false, true, true },      { "VIRTUAL", true, true, false },
    { "MADI", true, true, false },         { "MON", false, true, true },
    { "CUE", true, false, true },          { "TALKBACK", true, true, false },
    { "RESERVED", true, true, false },     { "UNKNOWN", true, true, false },
};
} // namespace

uint32_t AudioNames::parseClockSources (const char* text, uint32_t length, Name (&names)[kMaxClockSources])
{
    std::memset (names, 0, sizeof (names));
    uint32_t count = 0;
    uint32_t used = 0;
    for (uint32_t i = 0; i < length; ++i)
    {
        const char c = text[i];
        if (c == 0)
        {
            // Zeros before a name are skipped, but a zero after one ends the list and that name
            // still counts.
            if (used == 0)
                continue;
            return count + 1;
        }
        if (c != '\\')
        {
            // Longer names are cut at 31 characters; the memset above has already put the closing
            // zero there.
            if (used < sizeof (Name) - 1)
                names[count][used++] = c;
            continue;
        }
        const bool lastByte = i + 1 == length;
        const bool listEnds = lastByte || text[i + 1] == '\\';
        ++count;
        used = 0;
        if (listEnds)
            return count;
        if (count == kMaxClockSources)
        {
            ZTASSERT_MESSAGE (false, "Too many clock source names.");
            return count;
        }
    }
    return count + (used > 0 ? 1 : 0);
}

void AudioNames::makeChannelName (uint16_t channelID, Name& name)
{
    const uint32_t number = channelID & 0xFF;
    const ChannelKind& kind = channelKinds[std::min<uint32_t> (channelID >> 8, std::size (channelKinds) - 1)];
    std::string text = kind.name;
    if (kind.blankBeforeNumber)
        text += ' ';
    // Two channels share one stereo number: 0x0203 and 0x0204 become "AUX2 L" and "AUX2 R".
    if (kind.numbered)
        text += std::to_string (kind.stereo ? (number + 1) / 2 : number);
    if (kind.stereo)
        text += number % 2 != 0 ? " L" : " R";
    std::snprintf (name, sizeof (name), "%s", text.c_str());
}
