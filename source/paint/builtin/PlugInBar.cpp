/*
 * Paints the pictures of a plug-in's bar: grounds, a separator, the card's label and buttons with
 * three frames. The buttons come from small painters that take a frame number; Strip calls them
 * for frames 0 to 2 and stacks the results, and addForAllScreens takes the whole as one painter.
 * Grounds share paintBar, so pieces laid side by side join without a seam.
 */
#include "paint/builtin/ZTBuiltIn.h"

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
constexpr float barHeight = 24, buttonHeight = 20;

void paintBar (juce::Graphics& g, Area area)
{
    g.setColour (colour (ZTRole::column));
    g.fillRect (area);
    // A dark row at the very top and a faint light one under it make the bar's upper edge look
    // cut.
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillRect (area.withHeight (1));
    g.setColour (juce::Colours::white.withAlpha (0.08f));
    g.fillRect (area.withHeight (1).translated (0, 1));
}

/** The bar, with the maker's mark where no control stands. */
void paintPanel (ZTCanvas& c)
{
    paintBar (c.g, c.area);
    lettering (c.g, Area (10, barHeight).withX (9), "Z", 12, colour (ZTRole::value));
    lettering (c.g, Area (10, barHeight).withX (19), "T", 12, colour (ZTRole::value));
}

/** Frames one above the other: at rest, under the pointer, pressed or on. */
struct Strip
{
    float width;
    std::function<void (juce::Graphics&, Area, int frame)> paintFrame;

    void operator() (ZTCanvas& strip) const
    {
        for (int frame = 0; frame < 3; ++frame)
        {
            // Takes over the strip's scale, so that frames are painted as finely as the canvas
            // they are copied to.
            ZTCanvas c (width, buttonHeight, strip.scale);
            paintFrame (c.g, c.area, frame);
            strip.add (c, 0, buttonHeight * (float) frame);
        }
    }
};

// Keeps the pointer to the words, not a copy, so they must outlive the painter; literals do.
auto menuButton (const char* words, bool onWell)
{
    return [=] (juce::Graphics& g, Area area, int frame)
    {
        // With onWell the plate is there in all frames and changes its colour when pressed;
        // without it, a plate appears in frame 2 alone.
        if (onWell || frame == 2)
            plate (g, area.reduced (1), colour (frame == 2 ? ZTRole::readout : ZTRole::well), wellCorner,
                   Height::sunken);
        // Without onWell the letters and arrow brighten from frame 1 on; with it they are bright
        // from the start.
        const auto lit = colour (onWell || frame > 0 ? ZTRole::value : ZTRole::text);
        lettering (g, area.withTrimmedLeft (7), words, 11.5f, lit, juce::Justification::left);
        sign (g, ZTSign::arrowDown, Area (9, 9).withCentre ({ area.getRight() - 11, area.getCentreY() }),
              lit);
    };
}
} // namespace

ZTBuiltIn::Files ZTBuiltIn::plugInBar()
{
    // Two rows of 24: the upper is the bare bar for no label, the lower carries the label. Both
    // paint the bar, so switching leaves no trace.
    const auto cardType = [] (ZTCanvas& c)
    {
        for (const bool shown : { false, true })
        {
            const Area row = c.area.withHeight (barHeight).translated (0, shown ? barHeight : 0);
            paintBar (c.g, row);
            if (! shown)
                continue;
            plate (c.g, row.reduced (1, 5), colour (ZTRole::readout), wellCorner, Height::sunken);
            lettering (c.g, row, "ZTK-2", 9.5f, ZTPalette::asText (ZTRole::chosen));
        }
    };
    // Leaves the canvas untouched; the four names using it differ in width at most.
    const auto menuItem = [] (ZTCanvas&) {};
    const auto zeroLatency = [] (juce::Graphics& g, Area area, int frame)
    {
        // Frame 1 changes the letters alone, frame 2 the plate as well, with letters picked to
        // suit that plate.
        const bool on = frame == 2;
        plate (g, area.reduced (1), colour (on ? ZTRole::engaged : ZTRole::key), wellCorner, Height::raised);
        lettering (g, area, "ZERO LATENCY", 11.5f,
                   on ? ZTPalette::textOn (ZTRole::engaged)
                      : colour (frame == 1 ? ZTRole::value : ZTRole::text));
    };

    Files files = {
        picture ("plugbar_settingsselected", 115, 14, menuItem),
        picture ("plugbar_settingsnotselected", 115, 14, menuItem),
        picture ("plugbar_helpselected", 51, 14, menuItem),
        picture ("plugbar_helpnotselected", 51, 14, menuItem),
    };
    addForAllScreens (files, "plugbar_panel_usesettingsmenu", 640, barHeight, paintPanel);
    addForAllScreens (files, "plugbar_panel_rightborder", 4, barHeight,
                      [] (ZTCanvas& c) { paintBar (c.g, c.area); });
    addForAllScreens (files, "plugbar_panel_separator", 2, 16,
                      [] (ZTCanvas& c) { grooveDown (c.g, c.area); });
    addForAllScreens (files, "plugbar_cardtype", 32, barHeight * 2, cardType);
    // The height given here must match the three frames that Strip stacks.
    for (const auto& [name, strip] : { std::pair ("settingsmenu", Strip{ 80, menuButton ("SETTINGS", true) }),
                                       std::pair ("helpmenu", Strip{ 50, menuButton ("HELP", false) }),
                                       std::pair ("zerolatency", Strip{ 94, zeroLatency }) })
        addForAllScreens (files, juce::String ("plugbar_") + name, strip.width, buttonHeight * 3, strip);
    return files;
}
