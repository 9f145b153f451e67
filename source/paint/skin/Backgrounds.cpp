#include "paint/skin/ZTSkin.h"
#include "paint/ZTDevices.h"

using namespace ZTPaint;
using ZTPalette::colour;
using Face = std::function<void (ZTCanvas&)>;

namespace
{
struct Row
{
    juce::String name;
    ZTSize size;
    Face face;
    ZTKeys more = {};
    ZTSize picture = {}; ///< where it is smaller than the record
};

juce::Colour dark (float alpha) { return juce::Colours::black.withAlpha (alpha); }
juce::Colour light (float alpha) { return juce::Colours::white.withAlpha (alpha); }

/** What sets a window without a title bar apart from what it covers. */
juce::Colour windowEdge() { return ZTPalette::raised (colour (ZTRole::away), 22); }

/** One column of the console: a dark line at its right, a light one at its left. */
Face column (ZTRole ground)
{
    return [=] (ZTCanvas& c)
    {
        c.g.fillAll (colour (ground));
        c.g.setColour (light (0.045f));
        c.g.fillRect (c.area.withWidth (1));
        c.g.setColour (dark (0.45f));
        c.g.fillRect (c.area.withLeft (c.area.getRight() - 1));
    };
}

/** A bar from side to side, closed above and below. */
Face bar (ZTRole ground)
{
    return [=] (ZTCanvas& c)
    {
        c.g.fillAll (colour (ground));
        c.g.setColour (light (0.06f));
        c.g.fillRect (c.area.withHeight (1));
        c.g.setColour (dark (0.5f));
        c.g.fillRect (c.area.withTop (c.area.getBottom() - 1));
    };
}

Face flat (ZTRole ground)
{
    return [=] (ZTCanvas& c) { c.g.fillAll (colour (ground)); };
}

Face sunken (float sides, float ends, ZTRole ground = ZTRole::well)
{
    return [=] (ZTCanvas& c)
    { plate (c.g, c.area.reduced (sides, ends), colour (ground), keyCorner, Height::sunken); };
}

/** A tray that may go on above or below. */
Face trayPart (float sides, bool top = true, bool bottom = true)
{
    return [=] (ZTCanvas& c)
    {
        const auto seen =
            c.area.reduced (sides, 0).withTrimmedTop (top ? 1.0f : 0).withTrimmedBottom (bottom ? 2.0f : 0);
        c.g.reduceClipRegion (c.area.getSmallestIntegerContainer());
        tray (c.g, seen.withTrimmedTop (top ? 0 : -10.0f).withTrimmedBottom (bottom ? 0 : -10.0f));
    };
}

/** A window without a title bar of its own has one light edge; here the sides that this part of it has. */
Face windowPart (ZTRole ground, bool isHead)
{
    return [=] (ZTCanvas& c)
    {
        c.g.fillAll (colour (ground));
        c.g.setColour (windowEdge());
        c.g.fillRect (c.area.withWidth (1));
        c.g.fillRect (c.area.withLeft (c.area.getRight() - 1));
        c.g.fillRect (isHead ? c.area.withHeight (1) : c.area.withTop (c.area.getBottom() - 1));
        if (isHead)
            grooveAcross (c.g, c.area.withTop (c.area.getBottom() - 2).reduced (1, 0));
    };
}

Face swatch (ZTRole role)
{
    return [=] (ZTCanvas& c) { c.g.fillAll (colour (role)); };
}

Face iconOf (ZTSign which)
{
    return [=] (ZTCanvas& c) { sign (c.g, which, c.area, colour (ZTRole::value)); };
}

Face nothing() { return nullptr; }

ZTKeys outline (ZTRole role, int inset, float corner)
{
    const juce::String side (inset);
    return { { "color-outline",
               ZTPalette::asSkinText (role == ZTRole::chosen ? ZTPalette::asLight (role) : colour (role)) },
             { "outline-corner", corner },
             { "outline-thickness", 2 },
             { "inset-outline", side + " " + side + " " + side + " " + side } };
}

std::vector<Row> windows()
{
    return {
        { "Title-Bar", stretched (48, 22), bar (ZTRole::column) },
        { "Menu-Bar-Background", stretched (48, 40), windowPart (ZTRole::column, true) },
        { "Popup-Menu-Background", stretched (32, 24),
          [] (ZTCanvas& c)
          {
              c.g.fillAll (colour (ZTRole::column));
              c.g.setColour (windowEdge());
              c.g.drawRect (c.area, 1);
          } },
        { "Popover-Header", stretched (48, 40), windowPart (ZTRole::column, true) },
        { "Dialog-Header", stretched (48, 40), windowPart (ZTRole::column, true) },
        { "Sends-Popover-Header", stretched (48, 40), windowPart (ZTRole::column, true) },
        { "Popover-Content", stretched (48, 40), windowPart (ZTRole::strip, false) },
        { "File-Operations-Background", stretched (48, 40), bar (ZTRole::column) },
        { "Plug-In-Header", stretched (48, 40), bar (ZTRole::column) },
        { "Settings-Background", stretched (48, 48), flat (ZTRole::strip) },
        { "Hardware-Setup-Device-Header", stretched (48, 40), bar (ZTRole::column) },
        { "Core-Audio-Setup-Header", stretched (48, 55), bar (ZTRole::column) },
        { "Device-Settings-Background", stretched (48, 48), flat (ZTRole::strip) },
        { "No-Device-Settings-Background", stretched (48, 48), flat (ZTRole::well) },
        { "List-Background",
          stretched (48, 40),
          sunken (0, 0),
          { { "color-outline", ZTPalette::asSkinText (colour (ZTRole::strip)) },
            { "outline-thickness", 2 } } },
        { "Blank-Background", {}, nothing() },
        { "Blank", {}, nothing() },
    };
}

std::vector<Row> strips()
{
    const auto openCell = outline (ZTRole::value, (int) cellSides, popoverCorner);
    return {
        { "Channel-Top", stretched (96, 48), column (ZTRole::strip) },
        { "Channel-Bottom", stretched (96, 48), column (ZTRole::strip) },
        { "Aux-Channel-Bottom", stretched (96, 48), column (ZTRole::tinted) },
        { "Aux-Blank-Panel", stretched (96, 45), bar (ZTRole::column) },
        { "Monitor-Nav", stretched (96, 48), column (ZTRole::column) },
        { "Display-Nav", stretched (96, 175), sunken (4, 4) },
        { "Monitor-Meter", stretched (96, 120), sunken (4, 4) },
        { "Main-Bumper", stretched (96, 24), column (ZTRole::tinted) },
        { "Flex-Background", stretched (96, 40), trayPart (cellSides), openCell },
        { "Channel-Inserts-Rounded", stretched (96, 40), trayPart (cellSides), openCell },
        { "Channel-Sends-Rounded", stretched (96, 40), trayPart (cellSides), openCell },
        { "Channel-Input-Pre-Amp", stretched (96, 60), trayPart (cellSides), openCell },
        { "Channel-Input-SR-Or-Pad", stretched (96, 40), trayPart (cellSides), openCell },
        { "Meter-Well", stretched (40, 60), sunken (0, 0, ZTRole::readout) },
        { "Silk-Screen", stretched (48, 40), trayPart (silkScreenSides) },
        { "Silk-Screen-Top", stretched (48, 26), trayPart (silkScreenSides, true, false) },
        { "Silk-Screen-Middle", stretched (48, 26), trayPart (silkScreenSides, false, false) },
        { "Silk-Screen-Bottom", stretched (48, 26), trayPart (silkScreenSides, false, true) },
        { "Silk-Screen-Talkback-Send", stretched (96, 60), column (ZTRole::tinted) },
        { "Sends-Popover-Channel", stretched (96, 60), column (ZTRole::strip) },
        { "Sends-Popover-Content", stretched (48, 40),
          [] (ZTCanvas& c)
          {
              c.g.setColour (windowEdge());
              c.g.drawRect (c.area, 1);
          } },
        { "Meter-Bridge-Background", stretched (48, 45), bar (ZTRole::column) },
        { "Info-Bridge-Background", stretched (48, 40), bar (ZTRole::column) },
        { "Meter-Bridge-Panel", stretched (48, 37), sunken (1, 1) },
        { "Info-Bridge-Panel", stretched (48, 32), sunken (1, 1) },
        { "Meter-Bridge-Highlight", stretched (48, 27),
          [] (ZTCanvas& c)
          {
              c.g.setColour (light (0.14f));
              c.g.fillRoundedRectangle (c.area.reduced (0.5f), wellCorner);
              c.g.setColour (colour (ZTRole::text).withAlpha (0.75f));
              c.g.drawRoundedRectangle (c.area.reduced (0.75f), wellCorner, 1.5f);
          } },
    };
}

std::vector<Row> lines()
{
    return {
        { "Aux-Divider", stretched (9, 48),
          [] (ZTCanvas& c)
          {
              c.g.fillAll (colour (ZTRole::well));
              c.g.setColour (dark (0.5f));
              c.g.fillRect (c.area.withWidth (1));
              c.g.setColour (light (0.06f));
              c.g.fillRect (c.area.withLeft (c.area.getRight() - 1));
          } },
        { "Vertical-Divider", stretched (2, 16), [] (ZTCanvas& c) { grooveDown (c.g, c.area); } },
        { "Info-Bridge-Separator", stretched (3, 16),
          [] (ZTCanvas& c) { grooveDown (c.g, c.area.withTrimmedLeft (0.5f)); } },
        { "Horizontal-Divider", stretched (16, 2), [] (ZTCanvas& c) { grooveAcross (c.g, c.area); } },
        { "Main-Horizontal-Divider", stretched (16, 2), [] (ZTCanvas& c) { grooveAcross (c.g, c.area); } },
        { "Section-Separtor", stretched (96, 9),
          [] (ZTCanvas& c) { grooveAcross (c.g, c.area.reduced (silkScreenSides, 0).withTop (4)); } },
    };
}

std::vector<Row> swatches()
{
    std::vector<Row> rows;
    for (int i = 0; i < 4; ++i)
        rows.push_back (
            { "Device" + juce::String (i + 1) + "-Swatch", stretched (16, 2), swatch (ZTPalette::units[i]) });
    rows.push_back ({ "Device-Offline-Swatch", stretched (16, 2), swatch (ZTRole::away) });

    constexpr const char* sends[] = { "Aux1", "Aux2", "Cue1", "Cue2", "Cue3", "Cue4" };
    const ZTSize small = drawn (7, 6);
    for (int i = 0; i < 6; ++i)
        rows.push_back ({ juce::String (sends[i]) + "-Swatch",
                          fixedStretched (40, 6),
                          swatch (ZTPalette::sends[i]),
                          {},
                          small });
    rows.push_back ({ "Disabled-Swatch", fixedStretched (40, 6), swatch (ZTRole::away), {}, small });
    rows.push_back ({ "Aux1-Name-Swatch", fixedStretched (8, 8), swatch (ZTPalette::sends[0]) });
    rows.push_back ({ "Aux2-Name-Swatch", fixedStretched (8, 8), swatch (ZTPalette::sends[1]) });
    rows.push_back ({ "Talkback-Name-Swatch", fixedStretched (8, 8), swatch (ZTRole::text) });
    return rows;
}

std::vector<Row> marks()
{
    const auto dot = [] (float strength)
    {
        return [=] (ZTCanvas& c)
        {
            c.g.setColour (colour (ZTRole::value).withAlpha (strength));
            c.g.fillEllipse (c.area);
        };
    };
    const auto focus = [] (const ZTRole* lit)
    { return [=] (ZTCanvas& c) { ZTPaint::light (c.g, c.area, lit); }; };
    static constexpr ZTRole green = ZTRole::signal, orange = ZTRole::engaged;
    const auto thumb = [] (ZTCanvas& c)
    {
        c.g.setColour (colour (ZTRole::brightKey));
        c.g.fillRoundedRectangle (c.area, 3);
    };
    const auto reveal = [] (ZTRole role)
    {
        return [=] (ZTCanvas& c)
        { sign (c.g, ZTSign::chevronRight, c.area.withSizeKeepingCentre (18, 18), colour (role)); };
    };

    return {
        { "Fader-Ref-Mark-Dark", fixedStretched (3, 3), dot (0.95f) },
        { "Fader-Ref-Mark-Light", fixedStretched (3, 3), dot (0.95f) },
        { "Knob-Focus-Off", fixedStretched (6, 6), focus (nullptr) },
        { "Knob-Focus-Green", fixedStretched (6, 6), focus (&green) },
        { "Knob-Focus-Orange", fixedStretched (6, 6), focus (&orange) },
        { "Info-Bridge-Popup", fixed (8, 6),
          [] (ZTCanvas& c) {
              sign (c.g, ZTSign::arrowDown, c.area.withSizeKeepingCentre (9.5f, 9.5f), colour (ZTRole::text));
          } },
        { "ZT-Logo", fixed (96, 30),
          [] (ZTCanvas& c)
          {
              const juce::String name = "ZENTARA";
              const float step = 10.6f, first = c.area.getCentreX() - step * 3;
              for (int i = 0; i < name.length(); ++i)
                  lettering (c.g,
                             juce::Rectangle<float> (step, 30).withCentre ({ first + step * (float) i, 15 }),
                             name.substring (i, i + 1), 13, colour (ZTRole::value));
          } },
        { "Small-Vertical-Scroll-Bar",
          fixedStretched (12, 12),
          thumb,
          { { "inset-background", "2 2 2 2" } },
          drawn (8, 12) },
        { "Small-Horizontal-Scroll-Bar",
          fixedStretched (12, 12),
          thumb,
          { { "inset-background", "2 2 2 2" } },
          drawn (12, 8) },
        { "List-Reveal-Button-On", stretched (30, 40), reveal (ZTRole::value) },
        { "List-Reveal-Button-Off", stretched (30, 40), reveal (ZTRole::text) },
        { "Speaker-Icon", fixed (17, 17), iconOf (ZTSign::loudspeaker) },
        { "Microphone-Icon", fixed (17, 17), iconOf (ZTSign::microphone) },
        { "Keyboard-Focus", {}, nothing(), outline (ZTRole::chosen, 1, keyCorner + 1) },
        { "List-Keyboard-Focus", {}, nothing(), outline (ZTRole::chosen, 1, wellCorner) },
        { "Field-Keyboard-Focus", {}, nothing(), outline (ZTRole::chosen, 1, keyCorner) },
        { "Vidurev-Nav-Keyboard-Focus", {}, nothing(), outline (ZTRole::chosen, 2, keyCorner) },
        { "Meter-Bridge-Keyboard-Focus", {}, nothing(), outline (ZTRole::chosen, 1, keyCorner) },
        { "Info-Focus", {}, nothing(), outline (ZTRole::value, 1, wellCorner) },
    };
}

/** The plan of the room: the speakers' middles, ring by ring. */
void paintRoom (ZTCanvas& c)
{
    const juce::Point<float> middle (87, 95);
    const juce::Point<float> around[] = { { 27, 27 },   { 90, 23 },  { 159, 27 }, { 170, 99 },
                                          { 159, 175 }, { 90, 187 }, { 27, 175 }, { 20, 99 } };
    c.g.setColour (colour (ZTRole::edge));
    for (size_t i = 0; i < std::size (around); ++i)
    {
        c.g.drawLine ({ around[i], around[(i + 1) % std::size (around)] }, 1.5f);
        c.g.drawLine ({ around[i], middle }, 1);
    }
}

std::vector<Row> monitor()
{
    const auto panel = [] (ZTCanvas& c) { tray (c.g, c.area.reduced (2, 2)); };
    return {
        { "Monitor-Gain-Session", fixed (96, 140),
          [] (ZTCanvas& c)
          {
              plate (c.g, c.area.reduced (3, 2), ZTPalette::raised (colour (ZTRole::column), 4),
                     popoverCorner, Height::raised);
              grooveAcross (c.g, c.area.withTop (96).reduced (6, 0));
          } },
        { "Monitor-Popup-Monitor-Knob-Background", fixed (220, 100), panel },
        { "Monitor-Solo-Mute-Grid-Background", fixed (220, 230), panel },
        { "Monitor-Solo-Mute-Grid", fixed (180, 190), paintRoom },
        { "Monitor-Calibration-Knob-Background", fixed (260, 110), panel },
        { "Monitor-Calibration-Trim-Area-Background", fixedStretched (260, 315), panel },
    };
}

std::vector<Row> units()
{
    std::vector<Row> rows;
    for (int type = 0; type < kMixerTypeCount; ++type)
    {
        const auto& model = *ZTK2Models::FindMixer (type);
        const auto& unit = *findDrawing (model);
        rows.push_back (
            { "Device-Icon-" + juce::String (model.name).replaceCharacter (' ', '-'), fixed (72, 36),
              [&] (ZTCanvas& c) { device (c.g, c.area, unit.build == ZTDeviceDrawing::desk, unit.parts); } });
    }

    const auto row = [] (const ZTRole* unit)
    {
        return [=] (ZTCanvas& c)
        {
            c.g.fillAll (unit == nullptr ? colour (ZTRole::strip)
                                         : ZTPalette::mixed (colour (ZTRole::strip), colour (*unit), 0.3f));
            grooveAcross (c.g, c.area.withTop (c.area.getBottom() - 2));
            if (unit != nullptr)
            {
                c.g.setColour (colour (*unit));
                c.g.fillRect (c.area.withWidth (4).withTrimmedBottom (2));
            }
        };
    };
    for (int i = 0; i < 4; ++i)
    {
        const juce::String letter = juce::String::charToString ((juce::juce_wchar) ('A' + i));
        rows.push_back ({ "Device-" + letter + "-Background", drawn (200, 60), row (&ZTPalette::units[i]) });
        rows.push_back ({ "Device-" + letter + "-Settings-Background", stretched (48, 48),
                          [i] (ZTCanvas& c)
                          {
                              c.g.fillAll (ZTPalette::mixed (colour (ZTRole::strip),
                                                             colour (ZTPalette::units[i]), 0.08f));
                              c.g.setColour (colour (ZTPalette::units[i]));
                              c.g.fillRect (c.area.withHeight (2));
                          } });
    }
    rows.push_back ({ "New-Device-Background", drawn (200, 60), row (nullptr) });
    return rows;
}
} // namespace

ZTSkinRecords ZTSkin::backgrounds()
{
    ZTSkinRecords records;
    for (const auto& table : { windows(), strips(), lines(), swatches(), marks(), monitor(), units() })
        for (const auto& row : table)
        {
            ZTSkinRecord record{ row.name, {}, {}, {} };
            setSize (record, row.size);
            if (row.face != nullptr)
            {
                record.set ("retna", true);
                record.pictures.push_back ({ "img", "Backgrounds/" + row.name + ".png",
                                             row.picture.width > 0 ? row.picture : row.size, row.face });
            }
            for (const auto& key : row.more)
                record.set (key.name, key.value);
            records.push_back (std::move (record));
        }
    return records;
}
