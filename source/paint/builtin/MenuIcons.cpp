/*
 * Paints the menu icon of each of four programs at five sizes and writes them as PNG files into a
 * tree of size folders. Each painter works on a square of 256, and the canvas scale does the rest.
 * The tile is painted first and covers the ground, so a painter adds just its own sign.
 */
#include "paint/builtin/ZTMenuIcons.h"

#include "paint/ZTFiles.h"
#include "paint/ZTPaint.h"

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
/** Every program's sign stands on the same tile, painted on a square of 256. */
constexpr float side = 256;

void tile (juce::Graphics& g)
{
    plate (g, Area (side, side).reduced (14), colour (ZTRole::strip), 44, Height::level);
    g.setColour (ZTPalette::raised (colour (ZTRole::edge), 10));
    // The line is centred on its edge, so at 16 and 4 wide it covers 14 to 18, flush with the
    // plate's rim. The corner shrinks by the same 2 to stay parallel.
    g.drawRoundedRectangle (Area (side, side).reduced (16), 42, 4);
}

void paintMixer (juce::Graphics& g)
{
    // Heights of the caps' middles, measured from the top: a smaller number is a higher fader. The
    // slots run from 52 to 204, so a cap at 92 has 112 lit beneath it.
    constexpr float caps[] = { 148, 92, 126 };
    constexpr ZTRole colours[] = { ZTRole::signal, ZTRole::engaged, ZTRole::chosen };
    for (int i = 0; i < 3; ++i)
    {
        const float x = 72 + 56 * (float) i;
        g.setColour (colour (ZTRole::readout));
        g.fillRoundedRectangle (x - 6, 52, 12, 152, 6);
        g.setColour (colour (colours[i]));
        g.fillRoundedRectangle (x - 6, caps[i], 12, 204 - caps[i], 6);
        g.setColour (colour (ZTRole::text));
        g.fillRoundedRectangle (x - 21, caps[i] - 15, 42, 30, 6);
        g.setColour (colour (ZTRole::strip));
        g.fillRect (x - 21, caps[i] - 2.5f, 42.0f, 5.0f);
    }
}

void paintGauges (juce::Graphics& g)
{
    constexpr float loads[] = { 0.78f, 0.52f, 0.3f };
    for (int i = 0; i < 3; ++i)
    {
        // Tops at 70, 114 and 158, with gaps of 16. A load of 0.78 fills about 122 of the 156.
        const Area gauge (50, 70 + 44 * (float) i, 156, 28);
        g.setColour (colour (ZTRole::readout));
        g.fillRoundedRectangle (gauge, 5);
        g.setColour (colour (i == 0 ? ZTRole::engaged : ZTRole::chosen));
        g.fillRoundedRectangle (gauge.withWidth (gauge.getWidth() * loads[i]), 5);
    }
}

void paintSound (juce::Graphics& g)
{
    knob (g, { side / 2, side / 2 + 8 }, 82, 0.68f, Arc::left, colour (ZTRole::signal));
}

void paintLicence (juce::Graphics& g)
{
    g.setColour (colour (ZTRole::text));
    juce::Path sheet;
    sheet.startNewSubPath (72, 46);
    // The step from 154, 46 to 186, 78 cuts off the upper right corner.
    for (const auto& corner : { juce::Point<float> (154, 46), { 186, 78 }, { 186, 210 }, { 72, 210 } })
        sheet.lineTo (corner);
    sheet.closeSubPath();
    g.fillPath (sheet);
    g.setColour (colour (ZTRole::strip));
    for (const float y : { 88.0f, 110.0f, 132.0f })
        g.fillRect (92.0f, y, y < 100 ? 54.0f : 74.0f, 8.0f);
    g.setColour (colour (ZTRole::signal));
    g.fillEllipse (132, 142, 74, 74);
    // Shares its centre, 169, 179, with the disc beneath.
    sign (g, ZTSign::tick, { 147, 157, 44, 44 }, colour (ZTRole::value));
}

struct Icon
{
    const char* program;
    void (*paint) (juce::Graphics&);
};
constexpr Icon icons[] = { { "zt-mixer-engine", paintMixer },
                           { "ztk-meter", paintGauges },
                           { "zt-audio-settings", paintSound },
                           { "zt-licence", paintLicence } };
} // namespace

bool ZTMenuIcons::write (const juce::File& folder)
{
    bool good = true;
    for (const auto& icon : icons)
        for (const int size : { 256, 128, 64, 48, 32 })
        {
            // Repainted for each size rather than shrunk from a larger picture: at 32 the scale is
            // 0.125.
            ZTCanvas c (side, side, (float) size / side);
            tile (c.g);
            icon.paint (c.g);
            const juce::String sizeFolder = juce::String (size) + "x" + juce::String (size) + "/apps/";
            // The writing stands before the &&, so one failure does not keep the remaining files
            // from being tried, yet the result stays false.
            good = ZTFiles::writePicture (folder.getChildFile (sizeFolder + icon.program + ".png"), c.image())
                   && good;
        }
    return good;
}
