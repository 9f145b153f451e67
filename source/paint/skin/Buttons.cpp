/*
 * Describes the buttons, name plates, fields, lists and window controls of a skin as tables of
 * rows, and turns them into skin records whose pictures carry the code that paints them.
 * ZTSkin::buttons() goes through the tables in a fixed order, splits the names of a row and has
 * made() build one record for each name. made() sets the font, size, outline and extra keys, and
 * asks picturesOf() which keys, file endings and key states the pictures get. Overlays come last,
 * because they are matched by name against the records already made.
 */
#include "paint/skin/Faces.h"

using namespace ZTFaces;

namespace
{
/** Which pictures a record has, and under which keys. */
enum class States
{
    // The record still gets its size, outline, extra keys and, where it has text, a font; made()
    // adds neither pictures nor the "retna" key.
    none,
    one,
    onOnly,
    offOn,
    offPressed,
    four
};

// One picture of a record: the key it is stored under, the ending that made() puts between the
// shared name and ".png", and the state handed to the face when it is painted.
struct State
{
    const char* key;
    const char* file;
    ZTKeyState state;
};

// Gives the pictures in the order in which made() appends them. The endings within a group must
// differ, as nothing else tells the files of one row apart: "Switch" gets Buttons/Switch-off.png,
// Switch-on.png, Switch-off-down.png and Switch-on-down.png.
std::vector<State> picturesOf (States states)
{
    // The first value is "on", the second "pressed".
    const ZTKeyState off, on{ true, false }, offDown{ false, true }, onDown{ true, true };
    switch (states)
    {
        case States::none:
            return {};
        case States::one:
            return { { "img", "", off } };
        case States::onOnly:
            return { { "img-on", "", on } };
        case States::offOn:
            return { { "img-off", "-off", off }, { "img-on", "-on", on } };
        case States::offPressed:
            // The picture at rest has no ending, and the pressed one has a shorter ending than its
            // key suggests: "Popover-Close" gets Buttons/Popover-Close.png and
            // Buttons/Popover-Close-down.png.
            return { { "img", "", off }, { "img-off-down", "-down", offDown } };
        case States::four:
            return { { "img-off", "-off", off },
                     { "img-on", "-on", on },
                     { "img-off-down", "-off-down", offDown },
                     { "img-on-down", "-on-down", onDown } };
    }
    // Reached only by a value outside the enum, since each named case returns above.
    return {};
}

// One line of a table. Rows are filled in by position and may stop early, so a new field belongs
// at the end and needs a default; put in the middle, it would shift the values of the existing
// rows.
struct Row
{
    // The first name also names the picture files, so changing the order of the names changes the
    // paths.
    juce::String names; ///< separated by commas; they share their pictures
    // Goes to the record and to each of its state pictures alike; it is {} in the rows without
    // pictures.
    ZTSize size;
    States states;
    ZTFace face;
    float text = 0;            ///< its size; 0 where there is none
    // Read only where the text size is above 0, to choose the text colour of the "on" state. It
    // does not colour the picture: the face is given its own role, which is why a row such as
    // "Switch" names amber twice.
    ZTRole lit = ZTRole::text; ///< "text" when the text never changes
    ZTKeys more = {};
};

// Built when the program starts, so ZTSkin::buttons() must not be called from the initialiser of a
// global in another source file, where this string may not exist yet.
const juce::String white = "255,255,255";

juce::String text (ZTRole role) { return ZTPalette::asSkinText (ZTPalette::asText (role)); }

/** Keys whose text is a name or a value. */
ZTKeys value (ZTKeys more = {})
{
    // The white colours go in front, so made() sets them before the caller's own keys: a lone
    // "inset-text" comes back as "font-color-off", "font-color-on", "inset-text".
    more.insert (more.begin(), { { "font-color-off", white }, { "font-color-on", white } });
    return more;
}

ZTKeys alwaysOff (ZTKeys more = {})
{
    // Appended at the back, while value() inserts at the front: the result is the two colours,
    // then the caller's keys, then this one.
    more.push_back ({ "disabled-opacity", 1 });
    return value (more);
}

/** The keys of a text field. */
ZTKeys editing (const char* insetText)
{
    return value ({ { "inset-text", insetText },
                    { "inset-text-edit", "2 1 2 3" },
                    { "font-color-highlight", ZTPalette::asSkinText (ZTPalette::colour (ZTRole::chosen)) },
                    { "font-color-selected", white } });
}

constexpr auto four = States::four, press = States::offPressed, offOn = States::offOn, one = States::one;
// plain is also the mark for text that keeps its colour: made() compares Row::lit with it, so it
// must stay equal to the default of that field.
constexpr auto amber = ZTRole::engaged, red = ZTRole::alarm, blue = ZTRole::chosen, green = ZTRole::signal,
               plain = ZTRole::text;

// leftArrow begins 5 from the left edge and rightArrow() mirrors it: on a key 80 wide that one
// starts at 66, and its 9 reach 75, which leaves 5 at the right.
const Sign leftArrow{ ZTSign::arrowLeft, 5, 15.5f, 9 }, openedWindow{ ZTSign::window, 65, 5, 10 };

/** The arrow at the right edge of a key this wide. */
Sign rightArrow (float width) { return { ZTSign::arrowRight, width - 14, 15.5f, 9 }; }
// Counted from the right edge, so the arrow starts at 63 on a key 80 wide and at 103 on one 120
// wide.
Sign downArrow (float width) { return { ZTSign::arrowDown, width - 17, 16, 9 }; }
// On a key 40 high, 12 above and 16 for the sign leave 12 below, so it stands in the middle of the
// height.
Sign beside (ZTSign sign) { return { sign, 7, 12, 16 }; }

/** Lists paint what is "on" without the air that a button has round it; with it they would be lower than the fields and
    keys beside them. */
const ZTFace listField = [] (ZTCanvas& c, ZTKeyState state)
{
    // The first inset is for the sides, which both states keep; only the one above and below goes
    // away.
    ZTPaint::well (c.g, c.area.reduced (ZTPaint::keyAir, state.on ? 0 : ZTPaint::keyAir), ZTRole::wellInTray);
};

/** As high as a list, though its place ends higher. */
const ZTFace lowField = [] (ZTCanvas& c, ZTKeyState)
{
    // The air comes off the sides and the top only, so the well runs down to the bottom edge of
    // its picture.
    ZTPaint::well (c.g, c.area.reduced (ZTPaint::keyAir, 0).withTrimmedTop (ZTPaint::keyAir),
                   ZTRole::wellInTray);
};

// Text is kept clear of a sign by hand: a sign on the left goes with the first number of
// "inset-text", one on the right with the third number or with "bounds-text". Whoever moves a sign
// must look at these keys too, and the width passed to rightArrow() or downArrow() has to equal
// the width in the row's size, or the arrow leaves its place at the edge.
std::vector<Row> keys()
{
    return {
        { "Switch", stretched (40, 40), four, key (amber), 12, amber },
        { "Switch-Red", stretched (40, 40), four, key (red), 12, red },
        { "Switch-Blue", stretched (40, 40), four, key (blue), 12, blue },
        { "On-Switch", stretched (40, 40), four, key (green), 12, green },
        { "HPF-Switch", drawn (40, 40), four, key (amber, { ZTSign::lowCut }), 0, amber },
        { "Phase-Switch", stretched (40, 40), four, key (amber), 19, amber },
        { "Switch-Open-Window-Small", drawn (40, 40), press, key (amber, { ZTSign::window, 11, 11, 18 }) },
        { "Switch-Large", stretched (80, 40), four, key (amber), 13, amber },
        { "Switch-Popover-Left",
          drawn (80, 40),
          four,
          key (amber, leftArrow),
          13,
          amber,
          { { "inset-text", "10 0 0 0" } } },
        { "Switch-Popover-Right",
          stretched (96, 40),
          four,
          opener (rightArrow (96)),
          13,
          plain,
          { { "inset-text", "0 0 10 0" } } },
        { "Switch-Revel-Right",
          drawn (80, 40),
          four,
          opener (rightArrow (80)),
          13,
          plain,
          { { "inset-text", "0 0 10 0" } } },
        { "Switch-Revel-Left",
          drawn (80, 40),
          four,
          opener (leftArrow),
          13,
          plain,
          { { "inset-text", "10 0 0 0" } } },
        { "Switch-Open-Window", drawn (80, 40), press, key (amber, openedWindow), 13 },
        { "Switch-Power-Mode",
          drawn (80, 40),
          four,
          key (green, beside (ZTSign::power)),
          13,
          green,
          { { "inset-text", "20 0 0 0" } } },
        { "Switch-Remove-Mode",
          drawn (80, 40),
          four,
          key (red, beside (ZTSign::cross)),
          13,
          red,
          { { "inset-text", "20 0 0 0" } } },
        { "Switch-Copy-Mode",
          drawn (80, 40),
          four,
          key (blue, beside (ZTSign::sheets)),
          13,
          blue,
          { { "inset-text", "20 0 0 0" } } },
        { "Switch-Isolate-Mode",
          drawn (80, 40),
          four,
          key (amber, beside (ZTSign::isolate)),
          13,
          amber,
          { { "inset-text", "20 0 0 0" } } },
        { "Popover-Close", fixed (40, 40), press, bare (ZTSign::cross, 20) },
        { "Popover-Left", fixed (40, 40), press, bare (ZTSign::chevronLeft, 22) },
        { "Popover-Right", fixed (40, 40), press, bare (ZTSign::chevronRight, 22) },
        { "Popover-Up", fixed (40, 40), press, bare (ZTSign::chevronUp, 22) },
        { "Popover-Down", fixed (40, 40), press, bare (ZTSign::chevronDown, 22) },
        { "Popover-Text-Button", stretched (80, 40), four, panelKey (amber), 13, amber },
        { "Dialog-Default-Text-Button", stretched (80, 40), press, panelKey (amber, ZTRole::brightKey), 13,
          plain, value() },
        { "Remove-Popover-Text-Button",
          stretched (80, 40),
          press,
          panelKey (red),
          13,
          plain,
          { { "font-color-off", text (red) }, { "font-color-on", text (red) } } },
        { "Plug-In-Popover-Power-Button", drawn (45, 40), four,
          key (green, { ZTSign::power, 12.5f, 9.5f, 20 }), 0, green },
        { "Plug-In-Power-Button", drawn (40, 40), four, key (green, { ZTSign::power, 10, 9.5f, 20 }), 0,
          green },
        { "Failed-Plug-In-Popover-Power-Button", drawn (45, 40), four,
          key (red, { ZTSign::power, 12.5f, 9.5f, 20 }), 0, red },
        { "Failed-Plug-In-Power-Button", drawn (40, 40), four, key (red, { ZTSign::power, 10, 9.5f, 20 }), 0,
          red },
        { "Channel-Strip-Button", drawn (40, 40), four, key (blue, { ZTSign::channelStrip, 10, 10.5f, 20 }),
          0, blue },
        { "Plug-In-Copy-Button, Plug-In-Paste-Button", drawn (40, 40), press, key (amber), 11 },
        { "Small-Plug-In-Presets-Button", drawn (40, 40), four, key (amber, { ZTSign::list, 10, 10.5f, 20 }),
          0, amber },
        { "Plug-In-Presets-Button, Channel-Strip-Presets-Button",
          drawn (80, 40),
          four,
          key (amber, downArrow (80)),
          13,
          amber,
          { { "inset-text", "0 0 12 0" } } },
        { "Plug-In-Assign-Button",
          drawn (120, 40),
          four,
          key (amber, downArrow (120)),
          13,
          amber,
          { { "bounds-text", "8 0 96 40" } } },
        { "Small-Plug-In-Assign-Button",
          drawn (80, 40),
          four,
          key (amber, downArrow (80)),
          13,
          amber,
          { { "bounds-text", "6 0 60 40" } } },
        { "Display-Select", stretched (40, 16), offOn, choice (blue), 13, blue },
    };
}

std::vector<Row> windowButtons()
{
    const auto windowKeys = [] (const char* bounds) {
        return ZTKeys{ { "bounds-background", bounds }, { "disabled-opacity", 1 } };
    };
    // The last two numbers of the bounds repeat the size of the picture, 20 by 20 here and 16 by
    // 16 in small, so the two have to change together.
    const auto large = [&] (const char* names, ZTSign sign)
    { return Row{ names, fixed (20, 20), press, bare (sign, 13), 0, plain, windowKeys ("4 3 20 20") }; };
    const auto small = [&] (const char* name, ZTSign sign)
    { return Row{ name, fixed (16, 16), press, bare (sign, 11), 0, plain, windowKeys ("4 3 16 16") }; };

    // A large button goes by two names, and both records point to the files of the first:
    // "Window-Button-Close" uses Buttons/Window-Close-Button.png and its "-down" partner.
    return { large ("Window-Close-Button, Window-Button-Close", ZTSign::cross),
             large ("Window-Min-Button, Window-Button-Min", ZTSign::line),
             large ("Window-Max-Button, Window-Button-Max", ZTSign::frame),
             small ("Small-Window-Button-Close", ZTSign::cross),
             small ("Small-Window-Button-Min", ZTSign::line),
             small ("Small-Window-Button-Max", ZTSign::frame) };
}

ZTFace readout()
{
    // In an area of 96 by 40 the well is 76 by 18, which leaves 10 at each side and 11 above and
    // below.
    return [] (ZTCanvas& c, ZTKeyState)
    { ZTPaint::well (c.g, c.area.withSizeKeepingCentre (c.area.getWidth() - 20, 18), ZTRole::readout); };
}

/** Which way the inserts work: on what is recorded, or only on what is heard. */
ZTFace recordLights()
{
    return [] (ZTCanvas& c, ZTKeyState state)
    {
        const ZTRole lit = blue;
        const auto row = [&] (float y, const char* word, const ZTRole* lit)
        {
            // The light is 10 high in a row of 18, so 4 above it centres it beside the word.
            ZTPaint::light (c.g, { 3, y + 4, 10, 10 }, lit);
            ZTPaint::lettering (c.g, { 16, y, 27, 18 }, word, 11, ZTPalette::colour (ZTRole::text),
                                juce::Justification::left);
        };
        // Whatever the state, one row gets the role and the other null, so the two work as a
        // changeover. The rows are 18 high and start at 3 and 21: they meet without overlapping
        // and end at 39, within the picture's 42.
        row (3, "REC", state.on ? &lit : nullptr);
        row (21, "MON", state.on ? nullptr : &lit);
    };
}

std::vector<Row> stripButtons()
{
    // The face is given the word and paints it into the picture, so the text size stays 0 and
    // made() sets no font.
    const auto icon = [] (const char* name, ZTSign sign, const char* word) {
        return Row{ name, drawn (48, 24), one, source (sign, word) };
    };
    const auto large = [] (const char* name, ZTSign sign) {
        return Row{ name, fixed (24, 24), offOn, source (sign) };
    };
    // Here the state comes from the table and not from the key. Each record has a single picture,
    // which made() paints with the "off" state, so the lit jack has to carry its own "on" and pass
    // that to the face in place of the state it receives.
    const auto jack = [] (const char* names, bool on)
    {
        return Row{ names,
                    fixed (24, 24),
                    one,
                    [on] (ZTCanvas& c, ZTKeyState) {
                        source (ZTSign::jack) (c, { on, false });
                    },
                    0,
                    plain,
                    { { "disabled-opacity", 1 } } };
    };

    return {
        { "Channel-Input-Name", stretched (96, 40), press, namePlate (ZTRole::inputPlate, ZTRole::strip), 13,
          plain, value() },
        { "Channel-Aux-Name", stretched (96, 40), one, namePlate (ZTRole::auxPlate, ZTRole::tinted), 13,
          plain, alwaysOff() },
        { "Channel-Talkback-Name", stretched (96, 40), one, namePlate (ZTRole::talkbackPlate, ZTRole::tinted),
          13, plain, alwaysOff() },
        { "Control-Room-Name", stretched (96, 40), one, namePlate (ZTRole::inputPlate, ZTRole::tinted), 13,
          plain, alwaysOff() },
        { "Main-Readout", stretched (96, 40), one, readout(), 13, plain, alwaysOff() },
        { "Input-48v", drawn (20, 16), offOn, smallSwitch ("48", red) },
        { "Input-HPF", drawn (20, 16), offOn, smallSwitch (ZTSign::lowCut, amber) },
        { "Input-Pad", drawn (20, 16), offOn, smallSwitch ("PAD", amber) },
        { "Input-Phase", drawn (20, 16), offOn, smallSwitch ("\xc3\xb8", amber) },
        icon ("Input-Mic-Small", ZTSign::microphone, "MIC"),
        icon ("Input-Line-Small", ZTSign::plug, "LINE"),
        icon ("Input-Line-PGA-Bypass-Small", ZTSign::plugPastAmplifier, "LINE"),
        { "Input-HiZ-Small",
          drawn (48, 24),
          one,
          source (ZTSign::jack, "HI-Z"),
          0,
          plain,
          { { "disabled-opacity", 1 } } },
        large ("Input-Mic-Big", ZTSign::microphone),
        large ("Input-Line-Big", ZTSign::plug),
        large ("Input-Line-PGA-Bypass-Big", ZTSign::plugPastAmplifier),
        jack ("Input-HiZ-Big, Input-HiZ-Big-Off", false),
        jack ("Input-HiZ-Big-On", true),
        { "ZTK-Record-LEDs", drawn (43, 42), offOn, recordLights() },
        { "ZTK-Overview", drawn (16, 16), offOn, roundLight (blue, 9) },
        { "Insert-Button", stretched (96, 18), press,
          [] (ZTCanvas& c, ZTKeyState state)
          {
              // A press changes both the shade and the relief. The role passed by address is a
              // constant of this namespace, so the pointer stays valid however long the lambda is
              // kept.
              ZTPaint::slot (
                  c.g, c.area,
                  ZTPalette::dimmed (ZTPalette::colour (ZTRole::edge), state.pressed ? 0.7f : 0.9f),
                  state.pressed ? ZTPaint::Height::sunken : ZTPaint::Height::raised, &green);
          },
          11, plain, value ({ { "inset-outline", "6 1 6 1" } }) },
        { "Small-Inserts-Label",
          stretched (96, 16),
          offOn,
          choice (blue),
          11,
          plain,
          { { "font-color-on", white } } },
        { "Large-Inserts-Label",
          stretched (96, 33),
          offOn,
          choice (blue),
          11,
          plain,
          { { "font-color-on", white } } },
    };
}

// Gives twenty rows: two round lights, then nine solo keys in amber and nine mute keys in red, one
// of each for every place in the table below.
std::vector<Row> monitorButtons()
{
    // Where the speakers stand, seen from the middle of the room.
    struct Place
    {
        const char* name;
        // -1 is left or top, 0 the middle, 1 right or bottom.
        float x, y;
    };
    constexpr Place places[] = { { "Top-Left", -1, -1 },   { "Top-Center", 0, -1 },
                                 { "Top-Right", 1, -1 },   { "Middle-Left", -1, 0 },
                                 { "LFE", 0, 0 },          { "Middle-Right", 1, 0 },
                                 { "Bottom-Left", -1, 1 }, { "Bottom-Center", 0, 1 },
                                 { "Bottom-Right", 1, 1 } };

    std::vector<Row> rows = { { "Monitor-LEDs-Solo", fixed (24, 24), offOn, roundLight (amber, 17) },
                              { "Monitor-LEDs-Mute", fixed (24, 24), offOn, roundLight (red, 17) } };
    for (const bool mutes : { false, true })
        for (const auto& place : places)
        {
            const auto lit = mutes ? red : amber;
            const auto name = juce::String (mutes ? "Monitor-Mute-" : "Monitor-Solo-") + place.name;
            // The middle has no direction to face, so it gets the woofer instead of a speaker.
            const bool isWoofer = place.x == 0 && place.y == 0;
            // The signs are turned round to point from the speaker back to the middle: "Top-Left"
            // stands at (-1, -1) and passes on (1, 1).
            rows.push_back ({ name, fixed (40, 40), offOn,
                              isWoofer ? woofer (lit, mutes) : speaker (-place.x, -place.y, lit, mutes), 0,
                              lit });
        }
    return rows;
}

std::vector<Row> sendButtons()
{
    struct Send
    {
        const char* name;
        // What the face paints, which need not be the name in the key: "Line-3-4" shows "34".
        const char* shown;
        ZTRole own;
    };
    // "HP" takes the same colour as "C1", and "Line-3-4" the same as "C2", so eight sends need
    // only six entries of the palette.
    constexpr Send sends[] = {
        { "A1", "A1", ZTPalette::sends[0] }, { "A2", "A2", ZTPalette::sends[1] },
        { "C1", "C1", ZTPalette::sends[2] }, { "C2", "C2", ZTPalette::sends[3] },
        { "C3", "C3", ZTPalette::sends[4] }, { "C4", "C4", ZTPalette::sends[5] },
        { "HP", "HP", ZTPalette::sends[2] }, { "Line-3-4", "34", ZTPalette::sends[3] }
    };

    std::vector<Row> rows;
    // Eight mute rows come first, then eight "on" rows, with names such as
    // "Sends-Overview-Mute-A1" and "Sends-Overview-On-A1".
    for (const bool mutes : { true, false })
        for (const auto& send : sends)
        {
            const auto name =
                juce::String (mutes ? "Sends-Overview-Mute-" : "Sends-Overview-On-") + send.name;
            rows.push_back ({ name, fixed (11, 8), offOn, sendName (send.shown, send.own, mutes) });
        }
    return rows;
}

// The fill has to come first, or it would cover the grooves. withTop() and withLeft() move one
// edge and keep the opposite one, which leaves strips 2 thick along the bottom and the right.
void cell (ZTCanvas& c, juce::Colour colour)
{
    c.g.fillAll (colour);
    ZTPaint::grooveAcross (c.g, c.area.withTop (c.area.getBottom() - 2));
    ZTPaint::grooveDown (c.g, c.area.withLeft (c.area.getRight() - 2));
}

/** Two cells of a route table in their unit's colour: the unit's name and the route; lit, a light over both. */
ZTFace routeCells (ZTRole unit)
{
    constexpr float nameWidth = 95;
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        // The "on" picture is nothing but translucent white; it has no cells or unit colour of its
        // own and does not show the route by itself.
        if (state.on)
        {
            c.g.fillAll (juce::Colours::white.withAlpha (0.22f));
            return;
        }
        cell (c, ZTPalette::mixed (ZTPalette::colour (ZTRole::well), ZTPalette::colour (unit), 0.2f));
        // Parts the name from the route. In a picture 172 wide the name takes 95 and the route the
        // remaining 77.
        ZTPaint::grooveDown (c.g, c.area.withLeft (nameWidth - 1).withTrimmedBottom (1));
        // The strip of 3 at the left edge is painted after cell(), whose fill would otherwise hide
        // it.
        c.g.setColour (ZTPalette::colour (unit));
        c.g.fillRect (c.area.withWidth (3).withTrimmedBottom (1));
    };
}

/** The cell where a route gets a name of its own. */
ZTFace nameCell (ZTRole unit)
{
    return [=] (ZTCanvas& c, ZTKeyState)
    { cell (c, ZTPalette::mixed (ZTPalette::colour (ZTRole::wellInTray), ZTPalette::colour (unit), 0.15f)); };
}

// Starts from a fixed table and then adds a pair of rows for each of four devices. The rows
// without pictures are there for their font, colours and insets alone.
std::vector<Row> fieldsAndLists()
{
    const auto veil = [] (ZTCanvas& c, ZTKeyState)
    { c.g.fillAll (ZTPalette::colour (ZTRole::readout).withAlpha (0.85f)); };
    const auto cover = [] (ZTCanvas& c, ZTKeyState state)
    {
        const auto body = c.area.reduced (2);
        // Pressing only makes the plate denser, from 0.7 to 0.9, so less of what lies beneath
        // shows through.
        ZTPaint::plate (c.g, body, ZTPalette::colour (ZTRole::well).withAlpha (state.pressed ? 0.9f : 0.7f),
                        ZTPaint::wellCorner, ZTPaint::Height::level);
    };

    std::vector<Row> rows = {
        { "Meter-Bridge-Left",
          stretched (120, 45),
          press,
          cover,
          0,
          plain,
          { { "bounds-overlay", "16 10 25 25" } } },
        { "Meter-Bridge-Right",
          stretched (120, 45),
          press,
          cover,
          0,
          plain,
          { { "bounds-overlay", "16 10 25 25" } } },
        { "Text-Edit-Field", stretched (120, 40), one, field(), 15, plain, editing ("10 0 6 0") },
        { "Large-Text-Edit-Field", stretched (300, 40), one, field(), 17, plain, editing ("10 0 6 0") },
        { "Mini-Text-Edit-Field", stretched (40, 38), one, lowField, 13, plain, editing ("4 0 4 0") },
        { "Combo-Box", stretched (140, 40), offOn, listField, 13, plain,
          value ({ { "inset-text", "6 0 14 0" } }) },
        { "Combo-Box-Italic", stretched (140, 40), offOn, listField, 13, plain,
          value ({ { "inset-text", "6 0 14 0" }, { "font-style", "bold italic" } }) },
        { "Core-Audio-Channel", stretched (40, 40), offOn,
          [] (ZTCanvas& c, ZTKeyState state)
          { cell (c, ZTPalette::colour (state.on ? blue : ZTRole::column)); },
          13, blue },
        { "Core-Audio-Device-Offline",
          drawn (172, 40),
          offOn,
          routeCells (ZTRole::away),
          13,
          plain,
          { { "font-color-on", white }, { "disabled-opacity", 0.4 } } },
        { "Menu-Bar-Item",
          {},
          States::none,
          nothing(),
          17,
          plain,
          { { "font-color-on", white },
            { "bounds-background", "0 0 80 40" },
            { "inset-overlay", "0 8 2 8" } } },
        { "Popup-Menu-Item",
          {},
          States::none,
          nothing(),
          15,
          plain,
          { { "font-color-on", white }, { "inset-background", "2 1 2 1" } } },
        { "List-View-Row",
          {},
          States::none,
          nothing(),
          15,
          plain,
          { { "font-color-on", white }, { "inset-text", "10 0 6 0" } } },
        { "List-Language-Name, List-Plug-In-Name",
          {},
          States::none,
          nothing(),
          15,
          plain,
          { { "font-color-on", white }, { "inset-text", "8 0 8 0" } } },
        { "List-Plug-In-Status",
          {},
          States::none,
          nothing(),
          13,
          plain,
          { { "font-color-on", white }, { "inset-text", "8 0 8 0" } } },
        { "List-Plug-In-Icon",
          {},
          States::none,
          nothing(),
          13,
          plain,
          { { "inset-background", "8 4 8 4" } } },
        { "List-Plug-In-Info", drawn (40, 40), offOn, key (blue), 11, blue },
        { "Loading-Message", stretched (40, 40), one, veil, 19, plain,
          value ({ { "disabled-opacity", 0.8 } }) },
        { "Silk-Screen", stretched (48, 40), States::onOnly,
          [] (ZTCanvas& c, ZTKeyState)
          { ZTPaint::tray (c.g, c.area.reduced (ZTPaint::silkScreenSides, 1).withTrimmedBottom (1)); },
          11 },
        { "Label-Button", {}, States::none, nothing(), 11 },
        { "Blank", {}, States::none, nothing(), 17, plain, value() },
        { "Button-Focus", {}, States::none, nothing() },
    };

    constexpr const char* cells[] = { "Core-Audio-Device-A", "Core-Audio-Device-B", "Core-Audio-Device-C",
                                      "Core-Audio-Device-D" };
    constexpr const char* names[] = { "Core-Audio-Text-Edit-Field-A", "Core-Audio-Text-Edit-Field-B",
                                      "Core-Audio-Text-Edit-Field-C", "Core-Audio-Text-Edit-Field-D" };
    // The same i picks the cells, the name field and the unit's colour, which keeps a device's
    // parts together. A fifth device needs an entry in both arrays, a fifth colour in
    // ZTPalette::units and a higher limit here, and its name in overlays() if it is to have the
    // arrow.
    for (int i = 0; i < 4; ++i)
    {
        rows.push_back ({ cells[i],
                          drawn (172, 40),
                          offOn,
                          routeCells (ZTPalette::units[i]),
                          13,
                          plain,
                          { { "font-color-on", white }, { "disabled-opacity", 0.4 } } });
        rows.push_back ({ names[i], stretched (120, 40), one, nameCell (ZTPalette::units[i]), 13, plain,
                          editing ("8 0 6 0") });
    }
    return rows;
}

/** Pictures that lie over those of the state. */
struct Overlay
{
    // Each must be spelled exactly like a name in the tables above. The first one names the file.
    juce::String names;
    ZTSize size;
    // Takes no state, so the same overlay serves a record in all its states.
    std::function<void (ZTCanvas&)> paint;
};

std::vector<Overlay> overlays()
{
    const auto arrow = [] (ZTSign sign, float size)
    {
        // The sign and its size are copied, since the lambda outlives this call. The square may be
        // larger than the picture: 12 in an area of 10 by 6 runs 1 past each side and 3 past the
        // top and bottom.
        return [=] (ZTCanvas& c)
        { ZTPaint::sign (c.g, sign, c.area.withSizeKeepingCentre (size, size), ZTPalette::colour (plain)); };
    };
    return {
        { "Combo-Box, Combo-Box-Italic, Core-Audio-Device-A, Core-Audio-Device-B, Core-Audio-Device-C, "
          "Core-Audio-Device-D, Core-Audio-Device-Offline",
          drawn (10, 6), arrow (ZTSign::arrowDown, 12) },
        { "Meter-Bridge-Left", drawn (25, 25), arrow (ZTSign::chevronLeft, 25) },
        { "Meter-Bridge-Right", drawn (25, 25), arrow (ZTSign::chevronRight, 25) },
        { "Menu-Bar-Item", drawn (2, 12), [] (ZTCanvas& c) { ZTPaint::grooveDown (c.g, c.area); } },
    };
}

// Trimming matters because the tables write a space after each comma; untrimmed, a second name
// would begin with that space. The order is kept, as the callers take the first name for the
// files.
juce::StringArray split (const juce::String& names)
{
    auto each = juce::StringArray::fromTokens (names, ",", {});
    each.trim();
    return each;
}

// name is the record's own and shared is the first of its row; they differ for the later names. So
// "Plug-In-Paste-Button" gets a record of its own whose pictures lie at
// Buttons/Plug-In-Copy-Button.png.
ZTSkinRecord made (const juce::String& name, const juce::String& shared, const Row& row)
{
    ZTSkinRecord record{ name, {}, {}, {} };
    const auto rest = ZTPalette::colour (ZTRole::text);
    // With plain, both states get the same colour; "Switch", lit in amber, gets what textOn()
    // gives for amber when it is on.
    if (row.text > 0)
        ZTSkin::setFont (record, row.text, rest, row.lit == plain ? rest : ZTPalette::textOn (row.lit));
    ZTSkin::setSize (record, row.size);
    ZTSkin::setOutline (record, ZTPalette::colour (ZTRole::value));
    if (row.states != States::none)
        record.set ("retna", true);
    // The lambda copies the face and the state, because the records outlive both the row and this
    // temporary list; references to them would dangle by the time a picture is painted.
    for (const auto& state : picturesOf (row.states))
        record.pictures.push_back ({ state.key, "Buttons/" + shared + state.file + ".png", row.size,
                                     [face = row.face, state = state.state] (ZTCanvas& c)
                                     { face (c, state); } });
    // The row's own keys come after the font, size and outline. "Small-Inserts-Label" relies on
    // this order: setFont() is given the same colour for both states, and then "font-color-on" is
    // set to white.
    for (const auto& key : row.more)
        record.set (key.name, key.value);
    return record;
}
} // namespace

ZTSkinRecords ZTSkin::buttons()
{
    ZTSkinRecords records;
    // The tables are temporaries that last until this loop ends, so rows can be taken by reference
    // here but not kept. Their order here is the order of the records.
    for (const auto& table :
         { keys(), windowButtons(), stripButtons(), monitorButtons(), sendButtons(), fieldsAndLists() })
        for (const auto& row : table)
        {
            const auto names = split (row.names);
            for (const auto& name : names)
                records.push_back (made (name, names[0], row));
        }

    // Has to follow the loop above, as it only adds to records that exist; a name that matches
    // none is passed over without a message.
    for (const auto& overlay : overlays())
    {
        const auto names = split (overlay.names);
        // Each matching record gets an entry of its own after its state pictures, but the file is
        // shared: seven records point to Buttons/Combo-Box-overlay.png.
        for (auto& record : records)
            if (names.contains (record.name))
                record.pictures.push_back (
                    { "img-overlay", "Buttons/" + names[0] + "-overlay.png", overlay.size, overlay.paint });
    }
    return records;
}
