/*
 * Makes the faces of keys, switches, fields and lights as closures. A function in ZTFaces takes
 * what is fixed for one control, such as its role, sign and size, and returns a lambda that paints
 * later, when it is handed a canvas and a key state. Layers go down in order, the plate before the
 * sign or lettering, and the upper colour is chosen to suit the plate's role and state. The
 * lambdas change nothing they hold, so one face can paint its states in any order.
 */
#include "paint/skin/Faces.h"

using namespace ZTPaint;

namespace
{
// Must get the same state and role as the plate below it: a lit plate needs the text colour made
// for that role, an unlit one the plain text colour.
juce::Colour contrast (ZTKeyState state, ZTRole lit)
{
    return state.on ? ZTPalette::textOn (lit) : ZTPalette::colour (ZTRole::text);
}

void smallPlate (juce::Graphics& g, Area area, ZTKeyState state, ZTRole lit)
{
    plate (g, area.reduced (0.5f, 0.5f), ZTPalette::colour (state.on ? lit : ZTRole::wellInTray), wellCorner,
           state.on ? Height::raised : Height::sunken);
}

/** A line through the sign of a lit key, kept off it by a margin of the plate. */
void strikeThrough (juce::Graphics& g, Area area, ZTRole lit)
{
    const juce::Line<float> line (area.getBottomLeft(), area.getTopRight());
    // The wide line has to come first. The narrow one on top leaves (6 - 2.4) / 2 = 1.8 of the
    // plate's colour on either side, and that is the margin.
    g.setColour (ZTPalette::colour (lit));
    g.drawLine (line, 6);
    g.setColour (ZTPalette::textOn (lit));
    g.drawLine (line, 2.4f);
}
} // namespace

namespace ZTFaces
{
ZTFace key (ZTRole lit, ZTRole atRest)
{
    return [=] (ZTCanvas& c, ZTKeyState state) { ZTPaint::key (c.g, c.area, lit, state, atRest); };
}

ZTFace panelKey (ZTRole lit, ZTRole atRest)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    { ZTPaint::key (c.g, c.area.reduced (ZTPaint::panelKeyAir), lit, state, atRest); };
}

ZTFace key (ZTRole lit, Sign what)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        ZTPaint::key (c.g, c.area, lit, state);
        // Without a size the sign takes 0.55 of the shorter side, so a 40 by 30 area gives 16.5,
        // and x and y are ignored. With a size, x and y are used as canvas coordinates as they
        // stand.
        const float size =
            what.size > 0 ? what.size : juce::jmin (c.area.getWidth(), c.area.getHeight()) * 0.55f;
        const Area place = what.size > 0 ? Area (what.x, what.y, size, size)
                                         : Area (size, size).withCentre (c.area.getCentre());
        // A pressed key moves its sign down by 1, and the sign's colour follows the same role and
        // state as the key.
        sign (c.g, what.sign, place.translated (0, state.pressed ? 1 : 0), onKey (lit, state));
    };
}

ZTFace opener (Sign what)
{
    // The inner face is built once, here, and kept in the closure.
    return [atRest = key (ZTRole::text, what)] (ZTCanvas& c, ZTKeyState state)
    {
        // The key is told it's off even when it's on, so its plate never lights. The outline below
        // alone tells that state, and it's drawn last to lie on top.
        atRest (c, { false, state.pressed });
        if (! state.on)
            return;
        c.g.setColour (ZTPalette::colour (ZTRole::value));
        c.g.drawRoundedRectangle (c.area.reduced (keyAir), keyCorner, 2);
    };
}

ZTFace bare (ZTSign which, float size)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        if (state.pressed)
            plate (c.g, c.area.reduced (keyAir), ZTPalette::colour (ZTRole::well), keyCorner, Height::sunken);
        sign (c.g, which,
              Area (size, size).withCentre (c.area.getCentre()).translated (0, state.pressed ? 1 : 0),
              ZTPalette::colour (ZTRole::text));
    };
}

ZTFace choice (ZTRole lit)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        // Off is not quite empty: this alpha comes to about 3 of 255.
        c.g.setColour (state.on ? ZTPalette::colour (lit) : juce::Colours::white.withAlpha (0.012f));
        c.g.fillRoundedRectangle (c.area.reduced (keyAir), wellCorner);
    };
}

ZTFace namePlate (ZTRole role, ZTRole ground)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        // Fills the corners that the rounded key leaves free. The key gets the same role for lit
        // and at rest and is told it's off, so being on changes nothing and only a press shows.
        c.g.fillAll (ZTPalette::colour (ground));
        ZTPaint::key (c.g, c.area, role, { false, state.pressed }, role);
    };
}

ZTFace field()
{
    return [] (ZTCanvas& c, ZTKeyState) { well (c.g, c.area.reduced (keyAir), ZTRole::wellInTray); };
}

ZTFace nothing()
{
    // A face that can be called like the others and leaves the canvas as it was.
    return [] (ZTCanvas&, ZTKeyState) {};
}

ZTFace smallSwitch (const char* utf8, ZTRole lit)
{
    // Copied into the closure as a String, so the caller's bytes needn't outlive this call. The
    // length below counts characters, not bytes: one character that takes three bytes still gets
    // size 13.
    const auto text = juce::String::fromUTF8 (utf8);
    const float size = text.length() == 1 ? 13 : text.length() == 2 ? 10.5f : 9.5f;
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        smallPlate (c.g, c.area, state, lit);
        lettering (c.g, c.area, text, size, contrast (state, lit));
    };
}

ZTFace smallSwitch (ZTSign which, ZTRole lit)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        smallPlate (c.g, c.area, state, lit);
        sign (c.g, which, c.area.withSizeKeepingCentre (12, 12), contrast (state, lit));
    };
}

// The closure keeps the pointer to the word, not its text, so the word must live as long as the
// face; a literal does.
ZTFace source (ZTSign which, const char* word)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        const auto colour = ZTPalette::colour (state.on ? ZTRole::value : ZTRole::text);
        // Without a word a raised plate shows that the source is on. With one there is no plate,
        // and only the colour changes.
        if (word == nullptr)
        {
            if (state.on)
                plate (c.g, c.area.reduced (2), ZTPalette::colour (ZTRole::engaged), wellCorner,
                       Height::raised);
            sign (c.g, which, c.area.withSizeKeepingCentre (16, 16), contrast (state, ZTRole::engaged));
            return;
        }
        // The sign spans 4 to 18 across, so the word starts at 20 with a gap of 2.
        sign (c.g, which, { 4, c.area.getCentreY() - 7, 14, 14 }, colour);
        lettering (c.g, c.area.withLeft (20), word, 11, colour, juce::Justification::left);
    };
}

ZTFace roundLight (ZTRole lit, float size)
{
    // The light takes a pointer to its role, with null for dark. It points at the closure's own
    // copy, which is valid during the call.
    return [=] (ZTCanvas& c, ZTKeyState state)
    { light (c.g, Area (size, size).withCentre (c.area.getCentre()), state.on ? &lit : nullptr); };
}

ZTFace speaker (float x, float y, ZTRole lit, bool crossedOut)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        const auto middle = c.area.getCentre();
        // The angle runs clockwise from straight up, as y grows downwards: (0, -1) gives 0, (1, 0)
        // a quarter turn to the right.
        const float turn = std::atan2 (x, -y);
        ZTPaint::key (c.g, c.area.reduced (1), lit, state);

        // A cabinet whose front is the long side of the horn.
        juce::Path shape;
        // Drawn around the origin and facing up, so that the rotation turns it about its own
        // middle before it's moved to the key's.
        shape.addRectangle (-6.5f, 1.5f, 13, 7.5f);
        shape.addQuadrilateral (-5, 0, 5, 0, 9, -7, -9, -7);
        const auto colour = onKey (lit, state);
        c.g.setColour (colour);
        c.g.fillPath (shape, juce::AffineTransform::rotation (turn).translated (middle.translated (0, 1)));
        if (crossedOut && state.on)
            strikeThrough (c.g, c.area.reduced (9).translated (0, 1), lit);
    };
}

ZTFace woofer (ZTRole lit, bool crossedOut)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        const auto middle = c.area.getCentre().translated (0, 1);
        ZTPaint::key (c.g, c.area.reduced (1), lit, state);
        const auto colour = onKey (lit, state);
        c.g.setColour (colour);
        c.g.drawEllipse (Area (18, 18).withCentre (middle), 2.2f);
        c.g.fillEllipse (Area (8, 8).withCentre (middle));
        if (crossedOut && state.on)
            strikeThrough (c.g, c.area.reduced (9).translated (0, 1), lit);
    };
}

// Like the word of a source, the name is kept as a pointer and must outlive the face.
ZTFace sendName (const char* name, ZTRole own, bool mutes)
{
    return [=] (ZTCanvas& c, ZTKeyState state)
    {
        if (state.on && ! mutes)
        {
            c.g.setColour (ZTPalette::colour (ZTRole::signal));
            c.g.fillRoundedRectangle (c.area, 1);
            lettering (c.g, c.area, name, 9, ZTPalette::textOn (ZTRole::signal));
            return;
        }
        // A send that is on gets here only if it mutes, so on means the alarm colour and the line
        // through the name from here down.
        const auto colour = ZTPalette::asText (state.on ? ZTRole::alarm : own);
        lettering (c.g, c.area, name, 9.5f, colour);
        if (state.on)
        {
            c.g.setColour (colour);
            c.g.fillRect (c.area.withSizeKeepingCentre (c.area.getWidth(), 1.5f));
        }
    };
}
} // namespace ZTFaces
