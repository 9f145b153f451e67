/*
 * Paints the pictures of the recall plug-in: its background, meters, switches and knobs. Dim
 * meters, lit segments and the printed scale are all worked out from the same few measures and
 * stripOf, so they line up when laid over each other. Switches come as separate pictures per
 * state, knobs as films of frames one above the other. The trays, letters and scale of the
 * background stand at fixed places that a change of its size would not move.
 */
#include "paint/builtin/ZTBuiltIn.h"

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
constexpr float width = 461, height = 110;

/** Meters of eleven segments, as they stand on the background. */
constexpr float meterWidth = 16, meterHeight = 76, meterTop = 15, segment = 6, segmentWidth = 10,
                clipHeight = 4;
// Left edges of the left and the right meter on the background; the letters beneath and the scale
// go by them.
constexpr float meters[] = { 131, 159 };
constexpr int segments = 11;

// Counted from the top: 0 and 1 take the first colour, 2 and 3 the second, 4 to 10 the third.
ZTRole levelOf (int fromTop)
{
    return fromTop < 2 ? ZTRole::engaged : fromTop < 4 ? ZTRole::alternate : ZTRole::signal;
}

void paintSegments (juce::Graphics& g, Area strip, float light)
{
    for (int i = 0; i < segments; ++i)
    {
        g.setColour (ZTPalette::dimmed (colour (levelOf (i)), light));
        // A segment takes 6 rows but fills 5, which leaves a gap of 1 below it.
        g.fillRect (strip.withHeight (segment - 1).translated (0, segment * (float) i));
    }
}

// Centres the segments across the meter and stands them on its bottom. In a meter of 16 by 76 they
// start at 3, 10 and measure 10 by 66, and the 10 rows above stay free for the clip light.
Area stripOf (Area meter)
{
    return { meter.getX() + (meterWidth - segmentWidth) / 2, meter.getBottom() - segment * segments,
             segmentWidth, segment * segments };
}

void paintMeter (ZTCanvas& c)
{
    c.g.fillAll (colour (ZTRole::readout));
    const auto strip = stripOf (c.area);
    paintSegments (c.g, strip, 0.25f);
    c.g.setColour (ZTPalette::dimmed (colour (ZTRole::alarm), 0.25f));
    // The canvas starts at 0, so this is its upper edge: the clip light fills rows 0 to 3, six
    // rows clear of the segments.
    c.g.fillRect (strip.withY (0).withHeight (clipHeight));
}

void paintBackground (ZTCanvas& c)
{
    const auto text = [&] (Area area, const char* words, float size, ZTRole role)
    { lettering (c.g, area, words, size, colour (role)); };

    c.g.fillAll (colour (ZTRole::strip));
    tray (c.g, { 6, 6, 104, 97 });
    tray (c.g, { 270, 6, 185, 97 });
    plate (c.g, { 116, 6, 148, 97 }, colour (ZTRole::readout), keyCorner, Height::sunken);

    const juce::String maker = "ZENTARA";
    // Set letter by letter at steps of 10, whatever their own widths. The fourth of the seven has
    // i - 3 = 0 and stands at 58, the middle of the left tray; the first stands at 28.
    for (int i = 0; i < maker.length(); ++i)
        lettering (c.g, Area (10, 14).withCentre ({ 58 + 10 * (float) (i - 3), 21 }),
                   maker.substring (i, i + 1), 12, colour (ZTRole::value));
    text ({ 6, 38, 104, 14 }, "SESSION", 11, ZTRole::text);
    text ({ 367, 38, 81, 14 }, "MONITOR", 11, ZTRole::text);
    text ({ 203, 37, 60, 16 }, "VIDUREV", 13, ZTRole::value);
    text ({ 203, 53, 60, 14 }, "TESSARY", 11, ZTRole::text);

    // The scale stands beside the upper edge of every second segment.
    constexpr const char* marks[] = { "0", "6", "12", "18", "27", "46" };
    // The first meter serves for both, as they share top and height. The strip starts at 15 + 76 -
    // 66 = 25, so the six marks stand at 25, 37 and so on to 85.
    const auto strip = stripOf ({ meters[0], meterTop, meterWidth, meterHeight });
    for (int i = 0; i < 6; ++i)
    {
        const float y = strip.getY() + 2 * segment * (float) i;
        c.g.setColour (colour (ZTRole::text).withAlpha (0.7f));
        // Half a unit higher, so that the line of 1 lies evenly across the segment's edge. The two
        // ticks stand to the right of the first and of the second meter.
        c.g.fillRect (Area (150, y - 0.5f, 6, 1));
        c.g.fillRect (Area (177, y - 0.5f, 4, 1));
        lettering (c.g, { 183, y - 6, 18, 12 }, marks[i], 10, colour (ZTRole::text),
                   juce::Justification::left);
    }
    text ({ meters[0], 91, meterWidth, 10 }, "L", 9, ZTRole::text);
    text ({ meters[1], 91, meterWidth, 10 }, "R", 9, ZTRole::text);
}

ZTBuiltIn::File switchPicture (const char* name, const char* words, ZTRole lit, bool on)
{
    // The resting state has the bare name, the lit one the same with _on.
    return ZTBuiltIn::picture (juce::String (name) + (on ? "_on" : ""), 40, 40,
                               [&] (ZTCanvas& c)
                               {
                                   key (c.g, c.area, lit, { on, false });
                                   lettering (c.g, c.area, words, 12, onKey (lit, { on, false }));
                               });
}

/** What it says holds, but not just now. */
ZTBuiltIn::File halfLitPicture (const char* name, const char* words, ZTRole lit)
{
    return ZTBuiltIn::picture (name, 40, 40,
                               [&] (ZTCanvas& c)
                               {
                                   // The resting key lies beneath and the lit one over it at half
                                   // strength, which gives the mean of both. The layer is needed
                                   // because the key is made of several strokes that would
                                   // otherwise show through one another; the letters come after it
                                   // and keep full strength.
                                   key (c.g, c.area, lit, { false, false });
                                   c.g.beginTransparencyLayer (0.5f);
                                   key (c.g, c.area, lit, { true, false });
                                   c.g.endTransparencyLayer();
                                   lettering (c.g, c.area, words, 12, colour (ZTRole::value));
                               });
}

/** The ring keeps clear of the level, which is written over the lowest rows. */
ZTBuiltIn::File knobStrip (const juce::String& name, ZTRole lit, float light)
{
    constexpr float wide = 77, high = 87;
    constexpr int frames = 49;
    // Mixed once, so all frames of a film have the same ring colour.
    const auto ring = ZTPalette::mixed (colour (ZTRole::readout), colour (lit), light);
    return ZTBuiltIn::picture (
        name, wide, high * frames,
        [&] (ZTCanvas& film)
        {
            for (int frame = 0; frame < frames; ++frame)
            {
                ZTCanvas c (wide, high, 1);
                // Dividing by frames - 1 makes both ends reachable: frame 0 is 0, 24 is 0.5 and 48
                // is 1. The cast keeps the division from being one of whole numbers. A centre at
                // 37, above the middle of 87, leaves the lower rows free.
                knob (c.g, { wide / 2, 37 }, 32, (float) frame / (frames - 1), Arc::left, ring);
                film.add (c, 0, high * (float) frame);
            }
        });
}
} // namespace

ZTBuiltIn::Files ZTBuiltIn::recallPlugIn()
{
    // The lit segments and clip light have no margin, unlike the meter's ground: to cover their
    // dim likes they belong at 3, 10 and 3, 0 within it.
    Files files = {
        picture ("vidurev_tessary_bg", width, height, paintBackground),
        picture ("recall_monitor_bg", meterWidth, meterHeight, paintMeter),
        picture ("recall_monitor_on", segmentWidth, segment * segments,
                 [] (ZTCanvas& c) { paintSegments (c.g, c.area, 1); }),
        picture ("recall_monitor_clip", segmentWidth, clipHeight,
                 [] (ZTCanvas& c) { c.g.fillAll (ZTPalette::raised (colour (ZTRole::alarm), 20)); }),
    };

    struct Switch
    {
        const char* name;
        const char* words;
        ZTRole lit;
    };
    constexpr Switch switches[] = { { "switch_sync", "SYNC", ZTRole::engaged },
                                    { "switch_vidurev_open", "OPEN", ZTRole::chosen },
                                    { "switch_mono", "MONO", ZTRole::engaged },
                                    { "switch_mute", "MUTE", ZTRole::alarm } };
    // Two pictures per switch, eight in all; SYNC alone gets a third, half-lit state afterwards.
    for (const auto& each : switches)
        for (const bool on : { false, true })
            files.push_back (switchPicture (each.name, each.words, each.lit, on));
    files.push_back (halfLitPicture ("switch_sync_half", "SYNC", ZTRole::engaged));

    constexpr std::pair<const char*, ZTRole> knobs[] = { { "green", ZTRole::signal },
                                                         { "amber", ZTRole::engaged },
                                                         { "yellow", ZTRole::alternate },
                                                         { "red", ZTRole::alarm } };
    // Two films per colour, bright and dim, with the same frames, so one can replace the other at
    // the same position.
    for (const auto& [name, lit] : knobs)
    {
        files.push_back (knobStrip (juce::String ("knob_monitor_") + name, lit, 1));
        files.push_back (knobStrip (juce::String ("knob_monitor_") + name + "_dim", lit, 0.4f));
    }
    return files;
}
