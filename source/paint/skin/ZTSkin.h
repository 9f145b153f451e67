#pragma once

#include "paint/ZTPaint.h"

#include <functional>
#include <vector>

/** How a record's size is to be understood. */
enum class ZTFit
{
    drawn,         ///< always at this size: nobody reads it
    stretched,     ///< at any size, in nine slices
    fixed,         ///< layouts read it
    fixedStretched ///< layouts read it, but the picture covers other areas too
};

struct ZTSize
{
    float width = 0, height = 0;
    ZTFit fit = ZTFit::drawn;
};

constexpr ZTSize drawn (float w, float h) { return { w, h, ZTFit::drawn }; }
constexpr ZTSize stretched (float w, float h) { return { w, h, ZTFit::stretched }; }
constexpr ZTSize fixed (float w, float h) { return { w, h, ZTFit::fixed }; }
constexpr ZTSize fixedStretched (float w, float h) { return { w, h, ZTFit::fixedStretched }; }

/** Paints one state of a record. */
using ZTFace = std::function<void (ZTCanvas&, ZTKeyState)>;

/** Keys that only this record has, as the skin file writes them. */
struct ZTKey
{
    const char* name;
    juce::var value;
};
using ZTKeys = std::vector<ZTKey>;

struct ZTSkinPicture
{
    juce::String key;
    juce::String file;
    ZTSize size;
    std::function<void (ZTCanvas&)> paint;
    float scale = 2;
};

/** One record of the skin file with the pictures that it names. */
struct ZTSkinRecord
{
    juce::String name;
    ZTKeys keys;
    std::vector<ZTSkinPicture> pictures;
    ZTSize size;

    void set (const char* key, juce::var value) { keys.push_back ({ key, std::move (value) }); }

    /** What was set last. */
    juce::var get (const char* key) const;
};

using ZTSkinRecords = std::vector<ZTSkinRecord>;

/** The sections of the skin file. Records whose names share a row share their pictures. */
namespace ZTSkin
{
ZTSkinRecords buttons();
ZTSkinRecords knobs();
ZTSkinRecords backgrounds();
ZTSkinRecords fonts();
ZTSkinRecords faders();
ZTSkinRecords inserts();
ZTSkinRecords meters();

struct Section
{
    const char* name;
    ZTSkinRecords (*records)();
};
constexpr Section sections[] = { { "Buttons", buttons }, { "Knobs", knobs },   { "Backgrounds", backgrounds },
                                 { "Fonts", fonts },     { "Faders", faders }, { "Inserts", inserts },
                                 { "Meters", meters } };

/** The font keys of a record: size, weight and colours. */
void setFont (ZTSkinRecord&, float size, juce::Colour off, juce::Colour on, const char* style = "bold");

/** Width, height, "stretch" and "retna" as the record's size asks. */
void setSize (ZTSkinRecord&, ZTSize);

/** The outline keys, in the shape of a key's plate. */
void setOutline (ZTSkinRecord&, juce::Colour, float corner = ZTPaint::keyCorner,
                 int inset = (int) ZTPaint::keyAir);

/** Writes "LookAndFeel.txt" and all pictures into the folder. Says on standard error what can't be written. */
bool write (const juce::File& folder);
} // namespace ZTSkin
