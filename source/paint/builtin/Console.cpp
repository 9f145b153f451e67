/*
 * Builds the list of pictures and drawings for the console: strips of keys, wells, a fader,
 * meters, icons, devices and the program's sign. Colours come from the palette by role while the
 * list is built or painted. Key strips go from a list of Key through keys(), which paints slide
 * after slide; small icons go from a table through ZTSigns::asSVG; the rest have painters of their
 * own. The file names and the order of slides within a strip are what users of the pictures depend
 * on, so neither can change alone.
 */
#include "paint/builtin/ZTBuiltIn.h"
#include "paint/ZTDevices.h"

using namespace ZTPaint;
using ZTPalette::colour;

namespace
{
// Slides are square: the 18 ordinary keys make a strip of 864 by 48.
constexpr float slide = 48;

/** One slide of a strip of keys. */
struct Key
{
    juce::Colour plate;
    Height height = Height::raised;
    ZTRole outline = ZTRole::edge; ///< "edge" for none
};

// Joins the slides from left to right in the order of the list. The painter borrows the list by
// reference, so it can run only while the caller's list is alive.
ZTBuiltIn::File keys (const char* name, const std::vector<Key>& slides)
{
    return ZTBuiltIn::picture (name, slide * (float) slides.size(), slide,
                               [&] (ZTCanvas& strip)
                               {
                                   float x = 0;
                                   for (const auto& key : slides)
                                   {
                                       // A canvas of its own lets each slide be painted from 0, 0
                                       // and keeps its painting off its neighbours; it is then
                                       // placed at x.
                                       ZTCanvas c (slide, slide, 1);
                                       const auto body = c.area.reduced (keyAir);
                                       plate (c.g, body, key.plate, keyCorner, key.height);
                                       // The role "edge" stands for no outline, so an outline in
                                       // that very colour cannot be asked for.
                                       if (key.outline != ZTRole::edge)
                                       {
                                           // Comes after the plate, which would otherwise cover
                                           // the inner half of the line.
                                           c.g.setColour (colour (key.outline));
                                           c.g.drawRoundedRectangle (body, keyCorner, 2);
                                       }
                                       strip.add (c, x, 0);
                                       x += slide;
                                   }
                               });
}

/** The states of a key that has no record of its own, by the numbers that views use. */
std::vector<Key> ordinaryKeys()
{
    // A slide's number is its place in the list below, counted from 0: 6 is the plain chosen key,
    // 10 the plain alarm one. A state put in between would shift all that follow, so new ones
    // belong at the end.
    const auto rest = colour (ZTRole::key), on = colour (ZTRole::chosen);
    const auto shade = [] (juce::Colour c, float by) { return ZTPalette::dimmed (c, by); };
    return {
        { rest },
        { shade (rest, 0.85f) },
        { shade (rest, 0.8f), Height::sunken },
        { shade (rest, 0.7f), Height::sunken },
        { rest, Height::raised, ZTRole::value },
        { shade (rest, 0.85f), Height::raised, ZTRole::value },
        { on },
        { colour (ZTRole::wellInTray), Height::sunken },
        { shade (on, 0.9f), Height::sunken },
        { shade (colour (ZTRole::alarm), 0.6f), Height::sunken },
        { colour (ZTRole::alarm) },
        { shade (colour (ZTRole::signal), 0.8f) },
        { shade (colour (ZTRole::engaged), 0.7f) },
        { colour (ZTRole::violet) },
        { colour (ZTRole::brightKey) },
        { shade (colour (ZTRole::brightKey), 0.85f) },
        { shade (colour (ZTRole::brightKey), 0.8f), Height::sunken },
        { colour (ZTRole::edge) },
    };
}

// Calls make with 0 to count - 1 in order, so the argument is the slide's number. A count of 0
// gives an empty strip.
std::vector<Key> all (int count, const std::function<Key (int)>& make)
{
    std::vector<Key> slides;
    for (int i = 0; i < count; ++i)
        slides.push_back (make (i));
    return slides;
}

/** The program's sign: a Z whose slope is a lit fader. */
juce::String programSign()
{
    // SVG takes six digits after the #, so alpha is left out.
    const auto hex = [] (juce::Colour c) { return "#" + c.toDisplayString (false); };
    // Round ends let the strokes of the Z meet without notches, since they share their end points.
    const auto line = [&] (ZTRole role, const char* path)
    {
        return "<path fill=\"none\" stroke=\"" + hex (colour (role))
               + "\" stroke-width=\"22\" stroke-linecap=\"round\" d=\"" + path + "\"/>\n";
    };
    // A rounded square from 14 to 242, with corners of 42.
    constexpr auto tile = "M56 14H200C223 14 242 33 242 56V200C242 223 223 242 200 242H56C33 242 14 223 14 "
                          "200V56C14 33 33 14 56 14Z";
    // Later elements lie on top: first the tile, then the slope, then the two bars, whose ends
    // cover those of the slope at 180, 76 and 76, 180.
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"256\" height=\"256\" viewBox=\"0 0 256 "
           "256\">\n<path fill=\""
           + hex (colour (ZTRole::strip)) + "\" stroke=\"" + hex (colour (ZTRole::away))
           + "\" stroke-width=\"4\" d=\"" + tile + "\"/>\n" + line (ZTRole::engaged, "M180 76L76 180")
           + line (ZTRole::value, "M76 76H180M76 180H180") + "</svg>\n";
}

// Width and height are those of the finished drawing; the sign itself takes the shorter of the
// two.
struct Icon
{
    const char* name;
    ZTSign sign;
    int width, height;
};

// All of these are drawn in one colour, so a pair such as on_icon and on_icon_white comes out
// alike under two names. At 16 by 12 the sign is 12 wide, with 2 free on either side.
constexpr Icon icons[] = {
    { "on_icon", ZTSign::disc, 20, 20 },
    { "off_icon", ZTSign::ring, 20, 20 },
    { "on_icon_white", ZTSign::disc, 20, 20 },
    { "off_icon_white", ZTSign::ring, 20, 20 },
    { "delete_icon", ZTSign::cross, 20, 20 },
    { "move_icon", ZTSign::sheets, 20, 20 },
    { "paste_icon", ZTSign::clipboard, 20, 20 },
    { "add_icon", ZTSign::plus, 20, 20 },
    { "resize_icon", ZTSign::corner, 20, 20 },
    { "back_icon", ZTSign::backwards, 20, 20 },
    { "forward_icon", ZTSign::forwards, 20, 20 },
    { "snapshots_icon", ZTSign::camera, 20, 20 },
    { "lock", ZTSign::lock, 20, 20 },
    { "folder", ZTSign::folder, 20, 20 },
    { "file", ZTSign::file, 20, 20 },
    { "new_folder", ZTSign::newFolder, 20, 20 },
    { "move", ZTSign::moveInto, 20, 20 },
    { "save", ZTSign::save, 20, 20 },
    { "trash", ZTSign::trash, 20, 20 },
    { "document_button", ZTSign::document, 20, 20 },
    { "reveal_white_up", ZTSign::chevronUp, 16, 12 },
    { "reveal_white_down", ZTSign::chevronDown, 16, 12 },
    { "reveal_white_left", ZTSign::chevronLeft, 12, 16 },
    { "reveal_white_right", ZTSign::chevronRight, 12, 16 },
    { "arrow_up", ZTSign::arrowUp, 16, 12 },
    { "arrow_down", ZTSign::arrowDown, 16, 12 },
    { "arrow_circle_up_white", ZTSign::ringUp, 20, 20 },
    { "arrow_circle_down_white", ZTSign::ringDown, 20, 20 },
    { "white_circle_plus", ZTSign::ringPlus, 20, 20 },
    { "white_circle_minus", ZTSign::ringMinus, 20, 20 },
    { "white_circle_cross", ZTSign::ringCross, 20, 20 },
    { "icon_insert_white", ZTSign::insert, 24, 24 },
    { "icon_channel_white", ZTSign::channelStrip, 24, 24 },
    { "gear_settings_icon", ZTSign::gear, 24, 24 },
    { "icon_gain_white", ZTSign::gain, 24, 24 },
    { "icon_sound_check_white", ZTSign::soundCheck, 24, 24 },
    { "icon_delaygroups_white", ZTSign::delays, 24, 24 },
};

// Captures the sign by value, so the painter outlives this call.
std::function<void (ZTCanvas&)> iconOf (ZTSign which)
{
    // Leaves 6 percent of the width free on all sides: 1.2 at 20, 3.84 at 64.
    return [=] (ZTCanvas& c)
    { sign (c.g, which, c.area.reduced (c.area.getWidth() * 0.06f), colour (ZTRole::value)); };
}

// On a slide of 48 the bar is 20 wide and 40 high. The upper quarter, 10 high, is painted over the
// first colour. The lit and the unlit picture share this code and differ in light alone, so they
// cover each other exactly.
void paintLevel (ZTCanvas& c, float light)
{
    const auto bar = c.area.reduced (14, 4);
    c.g.fillAll (colour (ZTRole::readout));
    c.g.setColour (ZTPalette::dimmed (colour (ZTRole::signal), light));
    c.g.fillRect (bar);
    c.g.setColour (ZTPalette::dimmed (colour (ZTRole::engaged), light));
    c.g.fillRect (bar.withHeight (bar.getHeight() * 0.25f));
}
} // namespace

ZTBuiltIn::Files ZTBuiltIn::console()
{
    // The local name well hides the function of that name, which is why the painters below write
    // ZTPaint::well in full.
    const auto well = colour (ZTRole::wellInTray), rest = colour (ZTRole::key);
    Files files = {
        keys ("button", ordinaryKeys()),
        keys ("button_inset",
              all (12,
                   [&] (int i)
                   {
                       // Groups of three, the last of each in the chosen colour; slides 6 to 11
                       // repeat 0 to 5 with a factor of 0.85. Slide 8 is thus chosen at 0.85.
                       return Key{ ZTPalette::dimmed (i % 3 == 2 ? colour (ZTRole::chosen) : well,
                                                      i < 6 ? 1.0f : 0.85f),
                                   Height::sunken };
                   })),
        keys ("button_simple", all (9,
                                    [&] (int i)
                                    {
                                        // Every third slide is chosen. The others take a factor
                                        // that falls by 0.04 per slide: 1 for slide 0, 0.72 for
                                        // slide 7.
                                        return Key{ i % 3 == 2
                                                        ? colour (ZTRole::chosen)
                                                        : ZTPalette::dimmed (rest, 1 - 0.04f * (float) i),
                                                    Height::level };
                                    })),
        keys ("button_plug_assign",
              { { colour (ZTRole::well), Height::level }, { colour (ZTRole::chosen), Height::level } }),
        picture ("scroll_well", 48, 16,
                 [] (ZTCanvas& c) { ZTPaint::well (c.g, c.area.reduced (1, 2), ZTRole::readout); }),
        picture ("scroll_bar", 48, 14,
                 [] (ZTCanvas& c) {
                     plate (c.g, c.area.reduced (1, 1), colour (ZTRole::brightKey), keyCorner,
                            Height::raised);
                 }),
        picture ("combobox", slide, slide,
                 [] (ZTCanvas& c) { ZTPaint::well (c.g, c.area.reduced (keyAir)); }),
        picture ("fader", slide, slide,
                 [] (ZTCanvas& c)
                 { faderCap (c.g, c.area.withSizeKeepingCentre (28, 44), colour (ZTRole::edge)); }),
        picture ("meter_small", slide, slide, [] (ZTCanvas& c) { paintLevel (c, 1); }),
        picture ("meter_small_background", slide, slide, [] (ZTCanvas& c) { paintLevel (c, 0.25f); }),
        picture ("stretch_test", slide, slide,
                 [] (ZTCanvas& c)
                 {
                     // A middle square of 16 and a frame of 1 on the outermost edge, over a plain
                     // ground.
                     c.g.fillAll (colour (ZTRole::key));
                     c.g.setColour (colour (ZTRole::engaged));
                     c.g.fillRect (c.area.reduced (16));
                     c.g.drawRect (c.area, 1);
                 }),
        picture ("locked_icon", 20, 20, iconOf (ZTSign::lock)),
        picture ("settings_icon", 24, 24, iconOf (ZTSign::gear)),
        picture ("window_icon_thunderbolt", 64, 64, iconOf (ZTSign::bolt)),
        picture ("window_icon_firewire", 64, 64, iconOf (ZTSign::threeWays)),
        picture ("window_icon_usb", 64, 64, iconOf (ZTSign::trident)),
        drawing ("zentaraaudioicon", programSign()),
    };

    // These stay drawings, while the icons above, made by iconOf, are painted as pictures.
    for (const auto& icon : icons)
        files.push_back (
            drawing (icon.name, ZTSigns::asSVG (icon.sign, icon.width, icon.height, colour (ZTRole::value))));
    // Devices that are not interfaces get no icon. The number of parts is capped at 2, so a unit
    // of three or more looks like one of two.
    for (const auto& unit : ztDeviceDrawings)
        if (unit.isInterface())
            files.push_back (picture (
                juce::String ("device_icon_") + unit.picture, 64, 72,
                [&] (ZTCanvas& c)
                { device (c.g, c.area, unit.build == ZTDeviceDrawing::desk, juce::jmin (2, unit.parts)); },
                2));
    // Painted from the same text as the drawing of this name above, so the two keep one shape. The
    // text must stay well-formed, as a failed parse gives null.
    files.push_back (picture ("zentaraaudioicon", 256, 256,
                              [] (ZTCanvas& c)
                              {
                                  const auto svg = juce::XmlDocument::parse (programSign());
                                  juce::Drawable::createFromSVG (*svg)->draw (c.g, 1);
                              }));
    return files;
}
