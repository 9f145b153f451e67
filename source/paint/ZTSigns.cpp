/*
 * Holds each sign as one to three pieces of SVG path text on a grid of 24 by 24 and turns it into
 * a path to be filled or into SVG text. Both ways look the sign up in the same table, walk its
 * parts in order up to the first empty one, and fit the grid into the middle of the wanted size by
 * its shorter side. They share no changing state, so calls need no order. A change to how parts
 * are read or fitted has to be made in both, or painted and written signs drift apart.
 */
#include "paint/ZTSigns.h"

namespace
{
/** A line of this width, or a filled shape where the width is 0. */
struct Part
{
    // Null marks an unused place. Readers stop at the first null, so the parts of a row must be
    // filled from the front without gaps.
    const char* path = nullptr;
    // In units of the grid, so it grows and shrinks with the sign.
    float line = 0;
};

// Places left out of the braces keep a null path and a width of 0, which is how a row with one
// part ends.
struct Row
{
    ZTSign sign;
    Part parts[3];
};

// A circle of radius 9.5 about 12, 12. SVG drops an arc whose ends coincide, so this one stops at
// 11.99 and Z closes the tiny gap. Filled it gives the disc, with a line width the ring.
constexpr auto ring = "M12 2.5A9.5 9.5 0 1 1 11.99 2.5Z";

// Found by the sign, not by position, so the order of rows is free, but a new sign needs a row
// here. The first row also stands in for a sign that has none.
constexpr Row rows[] = {
    { ZTSign::power, { { "M7.2 5.6A8.2 8.2 0 1 0 16.8 5.6", 2.6f }, { "M12 2V11.5", 2.6f } } },
    { ZTSign::cross, { { "M5 5L19 19M19 5L5 19", 2.8f } } },
    { ZTSign::sheets, { { "M3 3H15V7H7V15H3Z" }, { "M9 9H21V21H9Z" } } },
    { ZTSign::clipboard,
      { { "M5 4.5H19V21H5Z", 2.0f }, { "M8.5 2H15.5V7H8.5Z" }, { "M8.5 11.5H15.5M8.5 15.5H15.5", 2.0f } } },
    { ZTSign::isolate,
      { { "M3 8.5V3H8.5M15.5 3H21V8.5M21 15.5V21H15.5M8.5 21H3V15.5", 2.4f }, { "M8 8H16V16H8Z" } } },
    { ZTSign::lowCut, { { "M3 18.5L8.6 8.2Q9.6 6.5 11.5 6.5H21.5", 2.6f } } },
    { ZTSign::pad, { { "M3 6.5H11V17.5H21", 2.6f } } },
    { ZTSign::window, { { "M3.5 5H20.5V19H3.5Z", 2.0f }, { "M3 4H21V9H3Z" } } },
    { ZTSign::channelStrip,
      { { "M5.5 3V21M12 3V21M18.5 3V21", 1.8f },
        { "M2.5 12H8.5V16H2.5ZM9 5.5H15V9.5H9ZM15.5 14H21.5V18H15.5Z" } } },
    { ZTSign::list,
      { { "M8.5 6H21M8.5 12H21M8.5 18H21", 2.4f },
        { "M3 4.7H5.8V7.3H3ZM3 10.7H5.8V13.3H3ZM3 16.7H5.8V19.3H3Z" } } },
    { ZTSign::chevronLeft, { { "M15.5 4L7.5 12L15.5 20", 2.8f } } },
    { ZTSign::chevronRight, { { "M8.5 4L16.5 12L8.5 20", 2.8f } } },
    { ZTSign::chevronUp, { { "M4 15.5L12 7.5L20 15.5", 2.8f } } },
    { ZTSign::chevronDown, { { "M4 8.5L12 16.5L20 8.5", 2.8f } } },
    { ZTSign::arrowLeft, { { "M17 2L7 12L17 22Z" } } },
    { ZTSign::arrowRight, { { "M7 2L17 12L7 22Z" } } },
    { ZTSign::arrowUp, { { "M2 17L12 7L22 17Z" } } },
    { ZTSign::arrowDown, { { "M2 7L12 17L22 7Z" } } },
    { ZTSign::backwards, { { "M21 12H6", 2.6f }, { "M11 4.5L3 12L11 19.5Z" } } },
    { ZTSign::forwards, { { "M3 12H18", 2.6f }, { "M13 4.5L21 12L13 19.5Z" } } },
    { ZTSign::line, { { "M4 18.5H20", 2.8f } } },
    { ZTSign::frame, { { "M4.5 4.5H19.5V19.5H4.5Z", 2.4f } } },
    { ZTSign::menu, { { "M3 6H21M3 12H21M3 18H21", 2.6f } } },
    { ZTSign::microphone,
      { { "M12 1.5C14.2 1.5 15.8 3.1 15.8 5.3V11.2C15.8 13.4 14.2 15 12 15C9.8 15 8.2 13.4 8.2 11.2V5.3C8.2 "
          "3.1 9.8 "
          "1.5 12 1.5Z" },
        { "M4.8 10.5C4.8 15 8 18 12 18C16 18 19.2 15 19.2 10.5", 2.2f },
        { "M12 18V22M8 22H16", 2.2f } } },
    { ZTSign::plug, { { "M1 12H7", 2.6f }, { "M6 7.5H17V16.5H6Z" }, { "M17 12H23", 4.2f } } },
    { ZTSign::plugPastAmplifier,
      { { "M1 12H6M18 12H23", 2.4f }, { "M7 5L18 12L7 19Z", 2.2f }, { "M4 21L20 3", 2.2f } } },
    { ZTSign::jack,
      { { "M2 8H10.5V16H2Z" }, { "M11.8 12H17.2", 4.4f }, { "M18.6 9.6L22.5 12L18.6 14.4Z" } } },
    { ZTSign::plus, { { "M12 3V21M3 12H21", 2.2f } } },
    { ZTSign::loudspeaker,
      { { "M2 8.5H6L12 3.5V20.5L6 15.5H2Z" },
        { "M15 8.3C17 10.3 17 13.7 15 15.7", 2.0f },
        { "M18 5.3C21.6 9 21.6 15 18 18.7", 2.0f } } },
    { ZTSign::disc, { { ring } } },
    { ZTSign::ring, { { ring, 2.4f } } },
    { ZTSign::ringUp, { { ring, 2.0f }, { "M7.5 14L12 9.2L16.5 14", 2.4f } } },
    { ZTSign::ringDown, { { ring, 2.0f }, { "M7.5 10L12 14.8L16.5 10", 2.4f } } },
    { ZTSign::ringPlus, { { ring, 2.0f }, { "M12 7V17M7 12H17", 2.4f } } },
    { ZTSign::ringMinus, { { ring, 2.0f }, { "M7 12H17", 2.4f } } },
    { ZTSign::ringCross, { { ring, 2.0f }, { "M8.3 8.3L15.7 15.7M15.7 8.3L8.3 15.7", 2.4f } } },
    { ZTSign::corner, { { "M21 7L7 21M21 14L14 21", 2.2f } } },
    { ZTSign::camera,
      { { "M2.5 7H7L9 4H15L17 7H21.5V19.5H2.5Z", 2.0f }, { "M12 9A4 4 0 1 1 11.99 9Z", 2.2f } } },
    { ZTSign::lock,
      { { "M4.5 10.5H19.5V21.5H4.5Z" }, { "M8 11V7C8 4.6 9.6 3 12 3C14.4 3 16 4.6 16 7V11", 2.4f } } },
    { ZTSign::folder, { { "M2 5H9.5L11.5 7.5H22V19.5H2Z" } } },
    { ZTSign::newFolder,
      { { "M10 19H3V5.5H9.5L11.5 8H21V11", 2.0f }, { "M17 13V22M12.5 17.5H21.5", 2.4f } } },
    { ZTSign::file, { { "M5 2.5H14L19 7.5V21.5H5Z", 2.0f }, { "M13 2.5H14L19 7.5V9H13Z" } } },
    { ZTSign::moveInto, { { "M11 5H21V19H11", 2.2f }, { "M2 12H12", 2.6f }, { "M10 7L16 12L10 17Z" } } },
    { ZTSign::save,
      { { "M12 2.5V12", 2.6f }, { "M6.5 10L12 16.5L17.5 10Z" }, { "M3.5 15V20.5H20.5V15", 2.2f } } },
    { ZTSign::trash, { { "M3.5 6H20.5M9 5.5V3H15V5.5", 2.0f }, { "M5.5 8H18.5L17.5 21.5H6.5Z" } } },
    { ZTSign::document,
      { { "M5 2.5H14L19 7.5V21.5H5Z", 2.0f }, { "M8.5 11.5H15.5M8.5 14.5H15.5M8.5 17.5H13", 1.6f } } },
    { ZTSign::gear,
      { { "M12 7.2A4.8 4.8 0 1 1 11.99 7.2Z", 3.4f },
        { "M12 1.5V6M12 18V22.5M1.5 12H6M18 12H22.5M4.6 4.6L7.8 7.8M16.2 16.2L19.4 19.4M4.6 19.4L7.8 "
          "16.2M16.2 7.8L19.4 4.6",
          3.0f } } },
    { ZTSign::gain, { { "M5.6 18.4A9 9 0 1 1 18.4 18.4", 2.4f }, { "M12 12L16 6.8", 2.6f } } },
    { ZTSign::soundCheck, { { ring, 2.0f }, { "M7.5 12.2L10.8 15.5L16.8 8.8", 2.4f } } },
    { ZTSign::delays, { { ring, 2.0f }, { "M12 6V12.5L16 15", 2.2f } } },
    { ZTSign::insert, { { "M3 5H21V19H3Z", 2.0f }, { "M12 8V16M8 12H16", 2.2f } } },
    { ZTSign::tick, { { "M4 12.5L9.5 18L20 6.5", 3.0f } } },
    { ZTSign::bolt, { { "M14.5 1.5L4.5 13.5H11L9 22.5L19.5 10H13Z" } } },
    { ZTSign::threeWays,
      { { "M12 12V4M12 12L5 18.5M12 12L19 18.5", 2.4f },
        { "M9.2 1.5H14.8V7.1H9.2ZM2 16H7.6V21.6H2ZM16.4 16H22V21.6H16.4Z" } } },
    { ZTSign::trident,
      { { "M12 20V4M12 16.5L6 13V9M12 13.5L18 10V7", 2.0f },
        { "M12 1L15.2 6H8.8ZM3.8 6.6H8.2V11H3.8ZM15.8 4H20.2V8.4H15.8Z" },
        { "M9.2 19.5A2.8 2.8 0 1 0 14.8 19.5A2.8 2.8 0 1 0 9.2 19.5Z" } } },
};

// Returns a reference into the constant table, so it stays good for the whole run.
const Row& rowOf (ZTSign sign)
{
    for (const auto& row : rows)
        if (row.sign == sign)
            return row;
    // A sign without a row stops a debug build here; a release build goes on and draws the first
    // row.
    jassertfalse;
    return rows[0];
}

// Fits the grid by the shorter side and centres it, so a sign is never stretched. An area of 16 by
// 12 at 0, 0 gives a scale of 0.5 and a shift of 2, 0: the sign covers x 2 to 14 and y 0 to 12.
juce::AffineTransform gridTo (juce::Rectangle<float> area)
{
    const float scale = juce::jmin (area.getWidth(), area.getHeight()) / 24.0f;
    // The scaling comes first, so the shift is in units of the area: the grid's centre, then at 12
    // * scale, moves onto the area's centre.
    return juce::AffineTransform::scale (scale).translated (area.getCentreX() - 12.0f * scale,
                                                            area.getCentreY() - 12.0f * scale);
}
} // namespace

namespace ZTSigns
{
// Gathers all parts in grid units and transforms them once at the end, so line widths scale
// together with the shapes. As one path, the sign is filled in a single go.
juce::Path shape (ZTSign sign, juce::Rectangle<float> area)
{
    juce::Path whole;
    for (const auto& part : rowOf (sign).parts)
    {
        if (part.path == nullptr)
            break;
        auto path = juce::Drawable::parseSVGPath (part.path);
        // Replaces the line by its outline, since the caller only fills; JUCE allows source and
        // target to be the same path. The last argument asks for finer curves, as the outline may
        // be enlarged afterwards. Mitred joints and flat ends are also what SVG uses by default,
        // so asSVG need not name them.
        if (part.line > 0)
            juce::PathStrokeType (part.line, juce::PathStrokeType::mitered)
                .createStrokedPath (path, path, {}, 4.0f);
        whole.addPath (path);
    }
    whole.applyTransform (gridTo (area));
    return whole;
}

// Keeps lines as strokes and writes one element per part, later parts lying over earlier ones.
juce::String asSVG (ZTSign sign, int width, int height, juce::Colour colour)
{
    // Without alpha, this gives the six digits that follow the # in SVG; a translucent colour
    // comes out opaque.
    const auto paint = "#" + colour.toDisplayString (false);
    // The same fit as gridTo, written as a translate and a scale: 16 by 12 gives size 12, scale
    // 0.5 and a shift of 2, 0.
    const float size = (float) juce::jmin (width, height), scale = size / 24.0f;

    juce::String svg;
    svg << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << width << "\" height=\"" << height
        << "\" viewBox=\"0 0 " << width << " " << height << "\">\n<g transform=\"translate("
        << ((float) width - size) / 2 << " " << ((float) height - size) / 2 << ") scale(" << scale
        << ")\">\n";
    for (const auto& part : rowOf (sign).parts)
    {
        if (part.path == nullptr)
            break;
        svg << "<path d=\"" << part.path << "\" ";
        // The width stays in grid units because the group's scale applies to strokes too: 2.4 at a
        // scale of 0.5 shows as 1.2.
        if (part.line > 0)
            svg << "fill=\"none\" stroke=\"" << paint << "\" stroke-width=\"" << part.line << "\"/>\n";
        else
            svg << "fill=\"" << paint << "\"/>\n";
    }
    return svg << "</g>\n</svg>\n";
}
} // namespace ZTSigns
