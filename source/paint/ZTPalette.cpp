/*
 * Turns roles into colours and derives further ones from them. colour() holds the base values;
 * asLight() and asText() mix them with white, while raised() and dimmed() work on a colour they
 * are given. Nothing is stored, so a changed value here reaches every caller that asks again.
 */
#include "paint/ZTPalette.h"

namespace
{
// These stand apart because mixtures use them too: another `aux` also changes the tinted ground,
// and another `amber` the talkback plate.
const juce::Colour strip{ 43, 42, 44 }, well{ 35, 31, 32 }, aux{ 3, 69, 99 }, amber{ 206, 157, 53 };
} // namespace

namespace ZTPalette
{
juce::Colour colour (ZTRole role)
{
    // Without a default, compilers can warn about a role that has no colour. The red at the end is
    // for values outside the list.
    switch (role)
    {
        case ZTRole::strip:
            return strip;
        case ZTRole::column:
            return { 50, 47, 49 };
        case ZTRole::tinted:
            // An eighth of the way to `aux`, about 38, 45, 51.
            return mixed (strip, aux, 0.125f);
        case ZTRole::tray:
            return { 37, 35, 36 };
        case ZTRole::well:
            return well;
        case ZTRole::wellInTray:
            return { 24, 22, 22 };
        case ZTRole::readout:
            return { 13, 13, 13 };
        case ZTRole::key:
            return { 63, 63, 63 };
        case ZTRole::brightKey:
            return { 114, 114, 114 };
        case ZTRole::edge:
            return { 83, 83, 83 };
        case ZTRole::inputPlate:
            return { 63, 63, 63 };
        case ZTRole::auxPlate:
            return aux;
        case ZTRole::talkbackPlate:
            return mixed (well, amber, 0.25f);
        case ZTRole::text:
            return { 194, 195, 196 };
        case ZTRole::value:
            return juce::Colours::white;
        case ZTRole::engaged:
            return amber;
        case ZTRole::alarm:
            return { 200, 38, 24 };
        case ZTRole::signal:
            return { 72, 153, 7 };
        case ZTRole::chosen:
            return { 0, 120, 193 };
        case ZTRole::alternate:
            return { 171, 167, 34 };
        case ZTRole::third:
            return { 57, 147, 175 };
        case ZTRole::violet:
            return { 146, 98, 178 };
        case ZTRole::away:
            return { 88, 88, 90 };
    }
    return juce::Colours::red;
}

juce::Colour textOn (ZTRole lit)
{
    // Black goes on the lighter plates. A new light role needs a case here, or its text will be
    // white.
    switch (lit)
    {
        case ZTRole::engaged:
        case ZTRole::alternate:
        case ZTRole::signal:
        case ZTRole::third:
            return juce::Colours::black;
        default:
            return juce::Colours::white;
    }
}

juce::Colour asLight (ZTRole role) { return mixed (colour (role), juce::Colours::white, 0.25f); }
juce::Colour asText (ZTRole role) { return mixed (colour (role), juce::Colours::white, 0.55f); }

juce::Colour raised (juce::Colour c, int by)
{
    // The limits keep the cast from wrapping: 13 lowered by 20 gives 0, where -7 would become 249.
    auto moved = [by] (int channel) { return (juce::uint8) juce::jlimit (0, 255, channel + by); };
    return { moved (c.getRed()), moved (c.getGreen()), moved (c.getBlue()), c.getAlpha() };
}

juce::Colour mixed (juce::Colour c, juce::Colour other, float amountOfOther)
{
    return c.interpolatedWith (other, amountOfOther);
}

// Nothing limits the result, so the factor has to stay between 0 and 1. The alpha is kept.
juce::Colour dimmed (juce::Colour c, float factor)
{
    return { (juce::uint8) juce::roundToInt ((float) c.getRed() * factor),
             (juce::uint8) juce::roundToInt ((float) c.getGreen() * factor),
             (juce::uint8) juce::roundToInt ((float) c.getBlue() * factor), c.getAlpha() };
}

juce::String asSkinText (juce::Colour c)
{
    auto text =
        juce::String (c.getRed()) + "," + juce::String (c.getGreen()) + "," + juce::String (c.getBlue());
    // An opaque grey is written as 63,63,63; at half alpha it ends in a fourth value, 0.50.
    return c.isOpaque() ? text : text + "," + juce::String (c.getFloatAlpha(), 2);
}
} // namespace ZTPalette
