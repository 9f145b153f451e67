/*
 * Draws controls and units from a few shared shapes. Keys, wells, trays, slots, knobs, fader caps
 * and units go through plate(), which turns a height into shadow, edges and a slightly sloping
 * face, and some add their own marks on top. Colours come from the palette, mostly by role. Later
 * drawing covers earlier drawing, so the order of the steps in a function matters. Nothing is kept
 * between calls.
 */
#include "paint/ZTPaint.h"

#include "paint/ZTTypefaces.h"

using ZTPalette::colour;
using ZTPalette::dimmed;
using ZTPalette::mixed;
using ZTPalette::raised;

namespace
{
// The steps are in channel values of 255. Angles count clockwise from the top, so a knob turns
// from -135 to 135 degrees and a quarter of the circle stays open below.
constexpr int edgeStep = 20, slope = 3;
constexpr float pi = juce::MathConstants<float>::pi, quarterOpen = 0.75f * pi;

// The corner is held to half the shorter side, so a caller may ask for too much: a square with a
// corner of half its width or more becomes a circle.
juce::Path rounded (ZTPaint::Area area, float corner)
{
    juce::Path path;
    path.addRoundedRectangle (area, juce::jmin (corner, area.getWidth() / 2, area.getHeight() / 2));
    return path;
}

/** Two pixels wide and softer outwards, a little lower than the thing itself. */
void shadow (juce::Graphics& g, ZTPaint::Area area, float corner)
{
    // The layers overlap and add up: the outermost rim is 17% black, the next about 31%, and the
    // innermost about 43%. The sides reach 0.4 less than top and bottom.
    for (const float reach : { 1.6f, 1.1f, 0.6f })
    {
        g.setColour (juce::Colours::black.withAlpha (0.17f));
        g.fillPath (rounded (area.expanded (reach - 0.4f, reach).translated (0, 0.6f), corner + reach));
    }
}
} // namespace

namespace ZTPaint
{
// The edges come from three fills, each moved by one pixel and clipped to the ones before. The
// first stays visible only in the top row, the second only in the bottom row, and the gradient
// fills what lies between. A raised plate of grey 63 gets 83 on top, 43 below and a face from 66
// down to 60; a sunken one gets 43, 69 and a face from 60 up to 66. A level plate has neither
// edges nor slope.
void plate (juce::Graphics& g, Area area, juce::Colour c, float corner, Height height)
{
    if (height == Height::raised)
        shadow (g, area, corner);

    const auto shape = rounded (area, corner);
    if (height == Height::level)
    {
        g.setColour (c);
        g.fillPath (shape);
        return;
    }

    const bool up = height == Height::raised;
    if (! up)
    {
        // The lip below catches the light.
        g.setColour (juce::Colours::white.withAlpha (0.075f));
        g.fillPath (rounded (area.translated (0, 0.9f), corner));
    }

    // The clips below must end with this function, or the caller's next drawing would be cut to
    // this shape. Shadow and lip are painted before, because they reach beyond it.
    const juce::Graphics::ScopedSaveState state (g);
    g.setColour (raised (c, up ? edgeStep : -edgeStep));
    g.fillPath (shape);
    g.reduceClipRegion (shape);
    g.setColour (raised (c, up ? -edgeStep : edgeStep / 3));
    g.fillPath (rounded (area.translated (0, 1), corner));
    g.reduceClipRegion (rounded (area.translated (0, 1), corner));
    g.setGradientFill (juce::ColourGradient::vertical (raised (c, up ? slope : -slope), area.getY(),
                                                       raised (c, up ? -slope : slope), area.getBottom()));
    g.fillPath (rounded (area.translated (0, -1), corner));
}

// The body leaves the air round it free for the shadow. A pressed key is sunken and darker, less
// so when it is lit: a resting grey of 63 becomes 50 at 0.8.
void key (juce::Graphics& g, Area area, ZTRole lit, ZTKeyState state, ZTRole atRest)
{
    const auto body = area.reduced (keyAir);
    const float darker = ! state.pressed ? 1.0f : state.on ? 0.9f : 0.8f;
    plate (g, body, dimmed (colour (state.on ? lit : atRest), darker), keyCorner,
           state.pressed ? Height::sunken : Height::raised);

    // The bar is two pixels high, four short of the body at each side, and moves down by one pixel
    // with a pressed key.
    if (state.on)
    {
        // What tells a lit key from an unlit one without colour.
        const auto bar = body.withHeight (2).reduced (4, 0).translated (0, state.pressed ? 3 : 2);
        g.setColour (mixed (colour (lit), juce::Colours::white, 0.9f));
        g.fillRoundedRectangle (bar, 1);
    }
}

// Only `on` counts here: a pressed key keeps its text colour, and an unlit one has the same
// whatever its ground.
juce::Colour onKey (ZTRole lit, ZTKeyState state)
{
    return state.on ? ZTPalette::textOn (lit) : colour (ZTRole::text);
}

void well (juce::Graphics& g, Area area, ZTRole ground)
{
    plate (g, area, colour (ground), wellCorner, Height::sunken);
}

void tray (juce::Graphics& g, Area area, float corner)
{
    plate (g, area, colour (ZTRole::tray), corner, Height::sunken);
}

// The mark is optional, and null leaves it out. It stands two pixels inside the body, so it covers
// 8 to 10 pixels from the left side of the strip.
void slot (juce::Graphics& g, Area strip, juce::Colour c, Height height, const ZTRole* mark)
{
    const auto body = strip.reduced (silkScreenSides, 1.5f);
    plate (g, body, c, wellCorner, height);
    if (mark != nullptr)
    {
        g.setColour (ZTPalette::asLight (*mark));
        g.fillRect (body.withWidth (2).reduced (0, 2).translated (2, 0));
    }
}

void sign (juce::Graphics& g, ZTSign which, Area area, juce::Colour c)
{
    g.setColour (c);
    g.fillPath (ZTSigns::shape (which, area));
}

// The pale ellipse lies 0.6 lower and is then covered by the dark one, so that only a thin lit
// edge remains below.
void light (juce::Graphics& g, Area area, const ZTRole* lit)
{
    g.setColour (juce::Colours::white.withAlpha (0.09f));
    g.fillEllipse (area.translated (0, 0.6f));
    g.setColour (colour (ZTRole::readout));
    g.fillEllipse (area);

    // The rim takes 12% of the width at each side but at least one pixel. A light 10 wide has a
    // rim of 1.2, a lens of 7.6 and, when lit, a nearly white core of 3.8.
    const auto lens = area.reduced (juce::jmax (1.0f, area.getWidth() * 0.12f));
    if (lit == nullptr)
    {
        g.setColour (raised (colour (ZTRole::key), -8));
        g.fillEllipse (lens);
        g.setColour (colour (ZTRole::wellInTray));
        g.fillEllipse (lens.reduced (juce::jmax (0.75f, lens.getWidth() * 0.1f)));
        return;
    }
    g.setColour (ZTPalette::asLight (*lit));
    g.fillEllipse (lens);
    g.setColour (mixed (colour (*lit), juce::Colours::white, 0.8f));
    g.fillEllipse (lens.reduced (lens.getWidth() * 0.25f));
}

void lettering (juce::Graphics& g, Area area, const juce::String& text, float size, juce::Colour c,
                juce::Justification justification)
{
    // The middle of the capitals, not of the line, stands in the middle of the area.
    const auto font = ZTTypefaces::bold (size);
    // The text is laid out with its baseline at 0, so that moving the path sets the baseline
    // directly. It is neither shortened nor clipped: a text wider than the area runs over its
    // sides.
    juce::GlyphArrangement glyphs;
    glyphs.addLineOfText (font, text, 0, 0);
    juce::Path shape;
    glyphs.createPath (shape);
    // At a size of 12 the capitals count as about 7.3 high, so the baseline goes 3.6 below the
    // middle. Of the justification only left and right are looked at; anything else is centred.
    const float capital = 0.7109f * size / 1.1719f;
    const float width = font.getStringWidthFloat (text);
    const float x = justification.testFlags (juce::Justification::left)    ? area.getX()
                    : justification.testFlags (juce::Justification::right) ? area.getRight() - width
                                                                           : area.getCentreX() - width / 2;
    g.setColour (c);
    g.fillPath (shape, juce::AffineTransform::translation (x, area.getCentreY() + capital / 2));
}

// A place of 0 points to -135 degrees, 0.5 straight up and 1 to 135. The place isn't limited here,
// so callers must keep it from 0 to 1. The arcs run half a track inside the radius, which puts
// their outer edge exactly on it.
void knob (juce::Graphics& g, juce::Point<float> middle, float radius, float place, Arc arc, juce::Colour lit)
{
    const float track = radius * 0.2f, angle = juce::jmap (place, -quarterOpen, quarterOpen);
    auto strokeArc = [&] (float from, float to, float width, juce::Colour c)
    {
        juce::Path path;
        path.addCentredArc (middle.x, middle.y, radius - track / 2, radius - track / 2, 0, from, to, true);
        g.setColour (c);
        g.strokePath (path, juce::PathStrokeType (width));
    };

    // The dark track is wider than the lit arc and a little longer at both ends, so that it frames
    // the light all round.
    strokeArc (-quarterOpen - 0.03f, quarterOpen + 0.03f, track, colour (ZTRole::readout));
    // An arc from the top may grow to either side, hence the sorting of its ends: a place of 0.25
    // lights -67.5 to 0 degrees. Too close to its start there would be nothing to see, so an arc
    // from the top shows a short mark there, while one from the left stays dark.
    const float from = arc == Arc::left ? -quarterOpen : 0.0f, inner = track * 0.7f;
    if (std::abs (angle - from) > 0.02f)
        strokeArc (juce::jmin (from, angle), juce::jmax (from, angle), inner, lit);
    else if (arc == Arc::top)
        strokeArc (-0.07f, 0.07f, inner, lit);

    // The track ends at 0.8 of the radius and the cap at 0.68, which leaves a gap for the shadow.
    // A corner as large as the cap's radius makes the plate round.
    const float cap = radius * 0.68f;
    const Area body = Area (2 * cap, 2 * cap).withCentre (middle);
    plate (g, body, colour (ZTRole::key), cap, Height::raised);

    const float width = juce::jmax (1.8f, cap * 0.17f);
    juce::Path pointer;
    // The pointer is built upright round the origin, then turned, then moved to the middle. In
    // another order it would swing round the wrong point.
    pointer.addRoundedRectangle (-width / 2, -cap * 0.9f, width, cap * 0.62f, width / 2);
    g.setColour (colour (ZTRole::value));
    g.fillPath (pointer, juce::AffineTransform::rotation (angle).translated (middle));
}

void faderCap (juce::Graphics& g, Area area, juce::Colour c)
{
    plate (g, area, c, juce::jmin (keyCorner, area.getHeight() / 4), Height::raised);
    // A low cap has no room for the steps and gets only its line, one pixel high instead of two.
    if (area.getHeight() < 12)
    {
        g.setColour (colour (ZTRole::value));
        g.fillRect (area.withSizeKeepingCentre (area.getWidth(), 1));
        return;
    }

    // Four steps for the finger: lighter where they face up, darker where they face down.
    const float step = area.getHeight() / 4;
    // The clip spares the plate's top and bottom rows, so that its edges stay visible. In a cap 24
    // high the steps are 6 each: the top one is light, the last one dark, with a dark line at 6, a
    // light one at 17 and the middle line from 11 to 13.
    const juce::Graphics::ScopedSaveState state (g);
    g.reduceClipRegion (rounded (area.reduced (0, 1), keyCorner));
    g.setColour (raised (c, 14));
    g.fillRect (area.withHeight (step));
    g.setColour (raised (c, -18));
    g.fillRect (area.withTop (area.getBottom() - step));
    g.setColour (raised (c, -30));
    g.fillRect (area.withHeight (1).translated (0, step));
    g.setColour (raised (c, 22));
    g.fillRect (area.withHeight (1).translated (0, 3 * step - 1));
    g.setColour (colour (ZTRole::value));
    g.fillRect (area.withSizeKeepingCentre (area.getWidth(), 2));
}

// Only the first two rows of the area are painted, a dark one and a faint light one below it,
// where light from above would meet the far edge.
void grooveAcross (juce::Graphics& g, Area area)
{
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillRect (area.withHeight (1));
    g.setColour (juce::Colours::white.withAlpha (0.08f));
    g.fillRect (area.withHeight (1).translated (0, 1));
}

void grooveDown (juce::Graphics& g, Area area)
{
    g.setColour (juce::Colours::black.withAlpha (0.5f));
    g.fillRect (area.withWidth (1));
    g.setColour (juce::Colours::white.withAlpha (0.08f));
    g.fillRect (area.withWidth (1).translated (1, 0));
}

// The unit is drawn in proportion to its height, `unit`, so that it works at any size. The two
// helpers draw a small knob and a display with fixed contents; the desk form returns early and the
// rest is the rack form.
void device (juce::Graphics& g, Area area, bool standsOnDesk, int knobs, bool black)
{
    const auto metal = colour (black ? ZTRole::key : ZTRole::away);
    const auto small = [&] (juce::Point<float> middle, float radius, ZTRole ring)
    {
        juce::Path arc;
        // The arc covers two thirds of a knob's travel, and the pointer drawn below goes roughly
        // to where it ends.
        arc.addCentredArc (middle.x, middle.y, radius * 0.85f, radius * 0.85f, 0, -quarterOpen, 0.25f * pi,
                           true);
        g.setColour (colour (ZTRole::readout));
        g.fillEllipse (Area (2 * radius, 2 * radius).withCentre (middle));
        g.setColour (ZTPalette::asLight (ring));
        g.strokePath (arc, juce::PathStrokeType (radius * 0.3f));
        g.setColour (colour (ZTRole::brightKey));
        g.fillEllipse (Area (1.1f * radius, 1.1f * radius).withCentre (middle));
        g.setColour (colour (ZTRole::value));
        g.drawLine ({ middle, middle.translated (radius * 0.35f, -radius * 0.4f) }, radius * 0.2f);
    };
    const auto display = [&] (Area screen)
    {
        g.setColour (colour (ZTRole::readout));
        g.fillRoundedRectangle (screen, 1);
        constexpr float heights[] = { 0.35f, 0.6f, 0.45f, 0.8f, 0.55f, 0.7f };
        // The width is split into eighths: six bars start at 1.1 of them and end at 6.8, which
        // leaves about the same margin at both sides. The loop's count has to match the heights.
        const float bar = screen.getWidth() / 8, room = screen.getHeight() * 0.8f;
        g.setColour (ZTPalette::asLight (ZTRole::signal));
        for (int i = 0; i < 6; ++i)
            g.fillRect (screen.getX() + bar * (1.1f + (float) i),
                        screen.getBottom() - screen.getHeight() * 0.1f - heights[i] * room, bar * 0.7f,
                        heights[i] * room);
    };

    if (standsOnDesk)
    {
        const float unit = area.getHeight() * 0.9f;
        const auto body = area.withSizeKeepingCentre (juce::jmin (area.getWidth(), unit * 1.3f), unit);
        plate (g, body, metal, 3, Height::raised);
        display ({ body.getX() + unit * 0.12f, body.getY() + unit * 0.13f, body.getWidth() - unit * 0.24f,
                   unit * 0.27f });
        // The row of knobs is centred: one stands in the middle, two a quarter of a unit to each
        // side. Two need 0.94 of a unit in a body of at most 1.3; three would need 1.44.
        const float between = unit * 0.5f, first = body.getCentreX() - between * (float) (knobs - 1) / 2;
        for (int i = 0; i < knobs; ++i)
            small ({ first + between * (float) i, body.getY() + unit * 0.69f }, unit * 0.22f, ZTRole::chosen);
        return;
    }

    // A rack unit is 22% as high as it is wide, but at least 11 and never higher than the area. If
    // there is height enough, a width of 100 gives a unit of 22 with ears of 6.6.
    const float unit = juce::jmin (area.getHeight(), juce::jmax (11.0f, area.getWidth() * 0.22f)),
                ear = unit * 0.3f;
    const auto body = area.withSizeKeepingCentre (area.getWidth() - 2 * ear, unit);
    for (const float x : { area.getX(), area.getRight() - ear })
    {
        plate (g, { x, body.getY() + 1, ear, unit - 2 }, ZTPalette::dimmed (metal, 0.75f), 1, Height::level);
        g.setColour (colour (ZTRole::readout));
        for (const float y : { 0.27f, 0.73f })
            g.fillEllipse (
                Area (ear * 0.5f, ear * 0.5f).withCentre ({ x + ear / 2, body.getY() + unit * y }));
    }
    plate (g, body, metal, wellCorner, Height::raised);

    // Knobs stand at both sides of the display, the first ones outermost.
    const int left = knobs / 2, right = knobs - left;
    // An odd knob goes to the right: three become one and two. Their centres are 0.8 of a unit
    // apart and each is 0.68 wide, so neighbours don't touch.
    const float step = unit * 0.8f;
    for (int i = 0; i < left; ++i)
        small ({ body.getX() + step * ((float) i + 0.75f), body.getCentreY() }, unit * 0.34f,
               ZTRole::engaged);
    for (int i = 0; i < right; ++i)
        small ({ body.getRight() - step * ((float) i + 0.75f), body.getCentreY() }, unit * 0.34f,
               ZTRole::chosen);
    // The display is centred in the space the knobs leave, not in the body, so an odd number moves
    // it to the left. In a narrow unit with many knobs no space is left, and the display is
    // dropped.
    const float from = body.getX() + step * ((float) left + 0.45f),
                to = body.getRight() - step * ((float) right + 0.45f);
    if (to > from)
        display (Area::leftTopRightBottom (from, body.getY(), to, body.getBottom())
                     .withSizeKeepingCentre (juce::jmin (to - from, unit * 1.5f), unit * 0.6f));
}
} // namespace ZTPaint
