#include "paint/builtin/ZTBuiltIn.h"
#include "paint/ZTTypefaces.h"

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
/** Every control comes at rest, under the pointer and pressed. */
struct Touch
{
    const char* name;
    float shade;
    bool pressed;
};
constexpr Touch touches[] = { { "_default", 1, false },
                              { "_hover", 0.85f, false },
                              { "_clicked", 0.8f, true } };

using TouchFace = std::function<void (ZTCanvas&, const Touch&)>;

void addTouched (ZTBuiltIn::Files& files, const juce::String& name, float width, float height,
                 const TouchFace& face)
{
    for (const auto& touch : touches)
        ZTBuiltIn::addForAllScreens (files, name + touch.name, width, height,
                                     [&] (ZTCanvas& c) { face (c, touch); });
}

TouchFace keyOf (juce::Colour c, float corner = keyCorner)
{
    return [=] (ZTCanvas& canvas, const Touch& touch)
    {
        plate (canvas.g, canvas.area.reduced (keyAir), ZTPalette::dimmed (c, touch.shade), corner,
               touch.pressed ? Height::sunken : Height::raised);
    };
}

/** A sign without a plate, brighter under the pointer. */
TouchFace bareSign (ZTSign which, float size, float middleX = -1)
{
    return [=] (ZTCanvas& c, const Touch& touch)
    {
        const juce::Point<float> middle (middleX < 0 ? c.area.getCentreX() : middleX,
                                         c.area.getCentreY() + (touch.pressed ? 1.0f : 0.0f));
        sign (c.g, which, Area (size, size).withCentre (middle),
              touch.shade < 1 && ! touch.pressed ? colour (ZTRole::value) : colour (ZTRole::text));
    };
}

/** An arrow at the end of a scroll bar, on the track between both. */
TouchFace trackEnd (ZTSign which)
{
    return [=] (ZTCanvas& c, const Touch& touch)
    {
        constexpr float left = 1, width = 24;
        c.g.setColour (colour (ZTRole::well));
        c.g.fillRect (c.area.withX (left).withWidth (width));
        bareSign (which, 13, left + width / 2) (c, touch);
    };
}

/** With the white bar that every lit key has. */
TouchFace litKey (juce::Colour c)
{
    return [=] (ZTCanvas& canvas, const Touch& touch)
    {
        keyOf (c) (canvas, touch);
        canvas.g.setColour (ZTPalette::mixed (c, juce::Colours::white, 0.9f));
        canvas.g.fillRoundedRectangle (canvas.area.reduced (keyAir + 4, 0).withY (keyAir + 2).withHeight (2),
                                       1);
    };
}

/** A box to tick. The text that follows begins at the right edge of the picture. */
TouchFace tickBox (bool isTicked)
{
    return [=] (ZTCanvas& c, const Touch& touch)
    {
        const auto box = Area (18, 18).withCentre ({ 10, c.area.getCentreY() });
        const auto ground = colour (isTicked ? ZTRole::chosen : ZTRole::wellInTray);
        plate (c.g, box, ZTPalette::dimmed (ground, touch.shade), keyCorner,
               isTicked && ! touch.pressed ? Height::raised : Height::sunken);
        if (isTicked)
            return sign (c.g, ZTSign::tick, box.reduced (2), ZTPalette::textOn (ZTRole::chosen));
        c.g.setColour (colour (touch.shade < 1 ? ZTRole::text : ZTRole::away));
        c.g.drawRoundedRectangle (box.reduced (0.5f), keyCorner, 1);
    };
}

/** A key with a sign on it that is lit or not. */
TouchFace signKey (ZTSign which, float size, bool lit, ZTRole role, float corner = keyCorner)
{
    return [=] (ZTCanvas& c, const Touch& touch)
    {
        keyOf (colour (lit ? role : ZTRole::key), corner) (c, touch);
        sign (c.g, which,
              Area (size, size).withCentre (c.area.getCentre().translated (0, touch.pressed ? 1 : 0)),
              lit ? ZTPalette::textOn (role) : colour (ZTRole::text));
    };
}

void bar (ZTCanvas& c)
{
    c.g.fillAll (colour (ZTRole::column));
    c.g.setColour (juce::Colours::white.withAlpha (0.06f));
    c.g.fillRect (c.area.withHeight (1));
    c.g.setColour (juce::Colours::black.withAlpha (0.5f));
    c.g.fillRect (c.area.withTop (c.area.getBottom() - 1));
}

/** A load gauge in eight parts. */
std::function<void (ZTCanvas&)> gauge (juce::Colour lit)
{
    return [=] (ZTCanvas& c)
    {
        c.g.fillAll (colour (ZTRole::readout));
        const float step = c.area.getWidth() / 8;
        for (int part = 0; part < 8; ++part)
        {
            c.g.setColour (lit);
            c.g.fillRect (Area (step * (float) part, 0, step - 1, c.area.getHeight()).reduced (0, 1));
        }
    };
}

ZTBuiltIn::File typeface (const char* name, const char* style, const char* shownStyle)
{
    constexpr std::pair<int, int> used[] = { { 0x20, 0x7e },     { 0xa0, 0x17f },    { 0x2013, 0x2026 },
                                             { 0x20ac, 0x20ac }, { 0x2122, 0x2122 }, { 0x221e, 0x221e } };
    const auto source = ZTTypefaces::load (style);
    juce::CustomTypeface custom;
    custom.setCharacteristics (source->getName(), shownStyle, source->getAscent(), ' ');
    for (const auto& [first, last] : used)
        custom.addGlyphsFromOtherTypeface (*source, (juce::juce_wchar) first, last - first + 1);
    juce::MemoryOutputStream data;
    custom.writeToStream (data);
    return { name, data.getMemoryBlock() };
}
} // namespace

ZTBuiltIn::Files ZTBuiltIn::toolkit()
{
    const auto flat = [] (ZTRole role) { return [=] (ZTCanvas& c) { c.g.fillAll (colour (role)); }; };
    const auto unlit = ZTPalette::raised (colour (ZTRole::readout), 6);

    Files files = {
        picture ("controlpanel_bg_tile_512x512", 512, 512, flat (ZTRole::strip)),
        picture ("listbg_tile_512x512_dark", 512, 512, flat (ZTRole::well)),
        picture ("listbg_tile_512x512_bright", 512, 512, flat (ZTRole::tray)),
        picture ("controlpanel_titlebar_center", 512, 30, bar),
        picture ("meterwindow_titlebar_center", 512, 15, bar),
        picture ("groupbox_bg_tile", 512, 16, bar),
        picture ("scrollbar_bg", 24, 24, flat (ZTRole::well)),
        typeface ("tradegothic", "regular", "Regular"),
        typeface ("trade_gothic_bold_no__2", "bold", "Bold"),
        typeface ("trade_gothic_bold_condensed_no__20", "condensed bold", "Bold"),
    };

    addForAllScreens (files, "comboboxreadout", 60, 24,
                      [] (ZTCanvas& c) { well (c.g, c.area.reduced (1), ZTRole::readout); });
    addForAllScreens (files, "controlpanel_meter_passive", 253, 13, gauge (unlit));
    addForAllScreens (files, "controlpanel_meter_active", 253, 13, gauge (colour (ZTRole::chosen)));
    addForAllScreens (files, "controlpanel_meter_active_green", 254, 14, gauge (colour (ZTRole::signal)));
    addForAllScreens (files, "controlpanel_meter_active_orange", 254, 14, gauge (colour (ZTRole::engaged)));

    addTouched (files, "button_inactive", 100, 34, keyOf (colour (ZTRole::key)));
    addTouched (files, "button_active", 100, 34, litKey (ZTPalette::asLight (ZTRole::chosen)));
    addTouched (files, "scrollbar_thumb", 24, 82,
                [] (ZTCanvas& c, const Touch& touch)
                {
                    c.g.setColour (ZTPalette::dimmed (colour (ZTRole::brightKey),
                                                      touch.pressed ? 1.25f : 2 - touch.shade));
                    c.g.fillRoundedRectangle (c.area.reduced (7, 3), 5);
                });
    addTouched (files, "scrollbar_btn_up_passive", 34, 22, trackEnd (ZTSign::arrowUp));
    addTouched (files, "scrollbar_btn_down_passive", 34, 22, trackEnd (ZTSign::arrowDown));
    addTouched (files, "checkbox_checked", 24, 24, tickBox (true));
    addTouched (files, "checkbox_unchecked", 24, 24, tickBox (false));
    addTouched (files, "comboboxbutton", 24, 32, signKey (ZTSign::arrowDown, 10, false, ZTRole::chosen));
    addTouched (files, "powerbtn_active", 29, 29, signKey (ZTSign::power, 14, true, ZTRole::signal, 15));
    addTouched (files, "powerbtn_passive", 29, 29, signKey (ZTSign::power, 14, false, ZTRole::signal, 15));

    addTouched (files, "spinner_up", 28, 16, signKey (ZTSign::arrowUp, 8, false, ZTRole::chosen));
    addTouched (files, "spinner_down", 28, 16, signKey (ZTSign::arrowDown, 8, false, ZTRole::chosen));

    struct Title
    {
        const char* name;
        float width, height, size;
        ZTSign sign;
    };
    constexpr Title titles[] = {
        { "titlebar_pms_minimize_passive", 18, 18, 13, ZTSign::line },
        { "titlebar_pms_maximize_passive", 18, 18, 13, ZTSign::frame },
        { "titlebar_pms_close_passive", 18, 18, 13, ZTSign::cross },
        { "meterwindow_menu", 26, 16, 12, ZTSign::menu },
        { "meterwindow_close", 20, 16, 11, ZTSign::cross },
        { "meterwindow_minimize", 20, 16, 11, ZTSign::line },
    };
    for (const auto& unit : units())
        files.push_back (unit);
    for (const auto& title : titles)
        addTouched (files, title.name, title.width, title.height, bareSign (title.sign, title.size));
    return files;
}
