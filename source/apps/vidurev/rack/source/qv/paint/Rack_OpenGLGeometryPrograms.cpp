/*
 * Draws lines, points and rectangles with small shader programs, each fed from a vertex buffer
 * that is handed to its constructor. A draw method creates a StDraw, which selects the program,
 * sets the blending and sends the matrices; it has to live until the last draw call. The method
 * then sets its own uniforms and sends its vertices in portions, since the buffer has a fixed
 * size. Where a method takes its colour from the fill of the Graphics, it draws nothing for
 * gradients and images.
 */
#include "paint/Rack_OpenGLGeometryPrograms.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
// g++ takes no raw texts in macros.
#define ZT_TRANSFORM                                                                                         \
    "uniform mat3 localToGlobal; uniform float yFlip; uniform mat3 globalToNormalized;"                      \
    "vec4 place (vec2 local, vec2 offset)"                                                                   \
    "{"                                                                                                      \
    "    vec3 global = vec3 (local, 1.0) * localToGlobal;"                                                   \
    "    vec3 normalized = vec3 (global.x + offset.x, yFlip - global.y + offset.y, 1.0) * "                  \
    "globalToNormalized;"                                                                                    \
    "    return vec4 (normalized.xy, 0.0, 1.0);"                                                             \
    "}"

// For shapes with an area, whose corners lie on the edges of pixels and need no shift.
constexpr auto plainVertex = "attribute vec2 position;" ZT_TRANSFORM R"(
void main() { gl_Position = place (position, vec2 (0.0, 0.0)); })";

/** Lines that are one pixel wide run through the middle of pixels. */
constexpr auto centredVertex = "attribute vec2 position;" ZT_TRANSFORM R"(
void main() { gl_Position = place (position, vec2 (0.5, -0.5)); })";

// Gives out the colour without multiplying it by alpha, so it needs GL_SRC_ALPHA as the source
// factor.
constexpr auto plainFragment = "uniform vec4 color; void main() { gl_FragColor = color; }";

void setColour (GLint location, juce::Colour c)
{
    glUniform4f (location, c.getFloatRed(), c.getFloatGreen(), c.getFloatBlue(), c.getFloatAlpha());
}

/** In pixels of the screen. */
float deviceThickness (float thickness, float scale) { return std::round (thickness * scale); }
} // namespace

bool Rack_OpenGLGeometryProgram::Initialize (juce::OpenGLContext& context)
{
    // Locations can be asked for only once the program is linked, so the base class goes first.
    if (! Rack_OpenGLProgram::Initialize (context))
        return false;

    position = attribute ("position");
    localToGlobal = uniform ("localToGlobal");
    yFlip = uniform ("yFlip");
    globalToNormalized = uniform ("globalToNormalized");
    return true;
}

// The source factor has to fit the fragment shader: GL_ONE where that multiplies the colour by
// alpha, GL_SRC_ALPHA where it doesn't. For red at half alpha the first kind gives out a red of
// 0.5 and the second a red of 1, and both add 0.5 to the picture.
Rack_OpenGLGeometryProgram::StDraw::StDraw (const Rack_OpenGLGeometryProgram& p, juce::Graphics& g,
                                            juce::OpenGLContext& context, juce::Rectangle<int> clip,
                                            GLenum sourceFactor)
    : to (context, g), use (to, g, true, clip, p.program), blend (sourceFactor, GL_ONE_MINUS_SRC_ALPHA),
      buffer (GL_ARRAY_BUFFER, p.vertexBuffer)
{
    // glUniform calls act on the program in use, so they come after `use`. The shader has the
    // vector on the left of the matrix, so three floats in a row belong to one result: a, b, c
    // give x = a * x + b * y + c. That is why nothing is transposed.
    glUniformMatrix3fv (p.localToGlobal, 1, GL_FALSE, to.localToGlobal().data());
    // OpenGL counts rows from the bottom. With a yFlip of 600, a y of 10 becomes 590.
    glUniform1f (p.yFlip, to.yFlip);
    glUniformMatrix3fv (p.globalToNormalized, 1, GL_FALSE, to.globalToNormalised().data());
}

// Needs a living StDraw, whose buffer is the one filled and read here. The callers cut their
// points so that `count` of them fit into it.
void Rack_OpenGLGeometryProgram::drawPoints (GLenum mode, const juce::Point<float>* points,
                                             size_t count) const
{
    const StAttribute positions (position, 2, sizeof (juce::Point<float>), 0);
    stream (GL_ARRAY_BUFFER, points, count * sizeof (juce::Point<float>));
    glDrawArrays (mode, 0, static_cast<GLsizei> (count));
}

//======================================================================================================================
Rack_OpenGLLineSegmentsProgram::Rack_OpenGLLineSegmentsProgram (GLuint buffer, size_t size)
    : Rack_OpenGLGeometryProgram ({ "RackLineSegments", plainVertex, R"(
uniform vec3 color;
uniform float alpha;
void main() { gl_FragColor = vec4 (color, 1.0) * alpha; })" },
                                  buffer, size)
{
}

// Makes a line into a rectangle of two triangles by moving both ends sideways by half the
// thickness. From (0, 0) to (10, 0) with thickness 2 at scale 1, `length` is 10 * 2 / 2 = 10 and
// `side` is (0, -1), so the rectangle reaches from y = -1 to y = 1.
std::array<juce::Point<float>, 6> Rack_OpenGLLineSegmentsProgram::triangles (juce::Point<float> from,
                                                                             juce::Point<float> to,
                                                                             float thickness, float scale)
{
    const auto along = to - from;
    const float length = along.getDistanceFromOrigin() * scale * 2 / deviceThickness (thickness, scale);
    // Above 0.1 an offset is rounded up, otherwise down: 0.5 becomes 1, 0.05 becomes 0 and -0.5
    // becomes -1.
    const auto whole = [] (float offset) { return offset > 0.1f ? std::ceil (offset) : std::floor (offset); };
    // Two equal points give a length of 0, and a thickness that rounds to no pixels gives an
    // infinite one. `side` is then zero and the triangles cover nothing.
    const bool hasLength = length > 0 && std::isfinite (length);
    const float x = hasLength ? whole (along.y / length) : 0, y = hasLength ? whole (along.x / length) : 0;
    const juce::Point<float> side (x, -y);
    // Both triangles share the diagonal from the first corner to the third, so they meet without a
    // gap.
    return { from + side, from - side, to - side, from + side, to - side, to + side };
}

// Takes the points in pairs, each a line of its own; a single point left at the end is ignored.
void Rack_OpenGLLineSegmentsProgram::DrawLineSegments (juce::Graphics& g, juce::OpenGLContext& context,
                                                       const Points& points, float thickness)
{
    const auto& fill = ZTGraphics::getFill (g);
    if (! fill.isColour())
        return;

    const StDraw draw (*this, g, context, g.getClipBounds(), GL_ONE);
    glUniform3f (uniform ("color"), fill.colour.getFloatRed(), fill.colour.getFloatGreen(),
                 fill.colour.getFloatBlue());
    glUniform1f (uniform ("alpha"), fill.colour.getFloatAlpha());

    // Rounded down to whole lines of six corners, or 48 bytes: a buffer of 1000 bytes takes 20
    // lines, so 120 corners. The buffer has to hold at least one line.
    const size_t capacity = vertexBufferSize / sizeof (std::array<juce::Point<float>, 6>) * 6;
    Points corners;
    for (size_t i = 1; i < points.size(); i += 2)
    {
        const auto segment = triangles (points[i - 1], points[i], thickness, draw.to.scale);
        corners.insert (corners.end(), segment.begin(), segment.end());
        // The second condition finds the last pair for even and odd counts alike: with 4 or 5
        // points it is the one at i = 3.
        if (corners.size() == capacity || i + 2 >= points.size())
        {
            drawPoints (GL_TRIANGLES, corners.data(), corners.size());
            corners.clear();
        }
    }
}

//======================================================================================================================
Rack_OpenGLLineProgram::Rack_OpenGLLineProgram (GLuint buffer, size_t size)
    : Rack_OpenGLGeometryProgram ({ "RackLine", centredVertex, plainFragment }, buffer, size)
{
}

// Cuts a line into pieces that fit the buffer. Each piece begins with the last point of the one
// before, or a gap would show: 10 points with a capacity of 4 give (0, 4), (3, 4) and (6, 4).
// Fewer than two points give none. The capacity has to be at least 2, or `start` would not move
// on.
std::vector<std::pair<size_t, size_t>> Rack_OpenGLLineProgram::strips (size_t points, size_t capacity)
{
    std::vector<std::pair<size_t, size_t>> all;
    for (size_t start = 0; start + 1 < points; start += capacity - 1)
        all.emplace_back (start, juce::jmin (capacity, points - start));
    return all;
}

void Rack_OpenGLLineProgram::DrawLine (juce::Graphics& g, juce::Rectangle<int> clip,
                                       juce::OpenGLContext& context, const Points& points, float thickness)
{
    const auto& fill = ZTGraphics::getFill (g);
    if (! fill.isColour() || points.size() < 2)
        return;

    const StDraw draw (*this, g, context, clip, GL_SRC_ALPHA);
    setColour (uniform ("color"), fill.colour);

    const auto drawStrips = [&] (const Points& line)
    {
        for (const auto& [start, length] :
             strips (line.size(), vertexBufferSize / sizeof (juce::Point<float>)))
            drawPoints (GL_LINE_STRIP, line.data() + start, length);
    };

    // This is a state of the whole context, so it has to be switched off again below, or later
    // lines would be smoothed too.
    glEnable (GL_LINE_SMOOTH);
    drawStrips (points);
    // A strip is one pixel wide, so from two pixels on a second one is drawn. Greater thicknesses
    // add no further strips.
    if (deviceThickness (thickness, draw.to.scale) >= 2)
    {
        auto beside = points;
        juce::Point<float> offset;
        for (size_t i = 0; i < points.size(); ++i)
        {
            // The last point has no line after it and keeps the offset of the one before.
            if (i + 1 < points.size())
            {
                const auto along = points[i + 1] - points[i];
                const float length = along.getDistanceFromOrigin() * draw.to.scale;
                offset = length > 0 ? juce::Point<float> (along.y, along.x) / length : juce::Point<float>();
            }
            beside[i] += offset;
        }
        drawStrips (beside);
    }
    glDisable (GL_LINE_SMOOTH);
}

//======================================================================================================================
Rack_OpenGLPointsProgram::Rack_OpenGLPointsProgram (GLuint buffer, size_t size)
    : Rack_OpenGLGeometryProgram ({ "RackPoints", plainVertex, R"(
uniform vec4 color;
uniform float pointSize;

float covered (float x, float y)
{
    vec2 at = gl_PointCoord + vec2 (x, y) / (3.0 * pointSize);
    return smoothstep (0.5, 0.49, distance (at, vec2 (0.5, 0.5)));
}

void main()
{
    float coverage = (covered (-1.0, -1.0) + covered (1.0, -1.0) + covered (-1.0, 1.0) + covered (1.0, 1.0)) / 16.0
                   + (covered (0.0, -1.0) + covered (-1.0, 0.0) + covered (1.0, 0.0) + covered (0.0, 1.0)) / 8.0
                   + covered (0.0, 0.0) / 4.0;
    gl_FragColor = vec4 (color.rgb, color.a * coverage);
})" },
                                  buffer, size)
{
}

// The card makes each point a square, and the shader cuts a disc out of it. To soften the edge it
// averages nine places a third of a pixel apart, whose weights of 4/16, 4/8 and 1/4 add up to 1.
void Rack_OpenGLPointsProgram::DrawPoints (juce::Graphics& g, juce::OpenGLContext& context,
                                           const Points& points, float size)
{
    const auto& fill = ZTGraphics::getFill (g);
    if (! fill.isColour())
        return;

    const StDraw draw (*this, g, context, g.getClipBounds(), GL_SRC_ALPHA);
    const StSetPointSize pointSize (size * draw.to.scale);
    setColour (uniform ("color"), fill.colour);
    // Has to equal the size set above. The shader uses it to turn a third of a pixel into a part
    // of the square, 1/24 for a point of 8 pixels.
    glUniform1f (uniform ("pointSize"), size * draw.to.scale);

    // Points don't depend on their neighbours, so these portions need no overlap, unlike the
    // strips of a line.
    const size_t capacity = vertexBufferSize / sizeof (juce::Point<float>);
    for (size_t start = 0; start < points.size(); start += capacity)
        drawPoints (GL_POINTS, points.data() + start, juce::jmin (capacity, points.size() - start));
}

//======================================================================================================================
namespace
{
// One end of a line, copied to the card just as it lies in memory. The attributes below rely on
// its order and size.
struct ColouredLine
{
    float x;
    juce::uint32 colour;
};
} // namespace

// Both ends of a line carry the same data, and the shader tells them apart by number: even ones go
// to the top, odd ones to the bottom. A colour is stored as one ARGB number, whose lowest byte,
// blue, comes first on a little-endian processor; `bgra` puts red first again.
Rack_OpenGLVLineSegmentsProgram::Rack_OpenGLVLineSegmentsProgram (GLuint buffer, size_t size)
    : Rack_OpenGLGeometryProgram ({ "RackVLineSegments",
                                    "attribute float a_position; attribute vec4 a_color;" ZT_TRANSFORM R"(
uniform float u_ytop;
uniform float u_ybottom;
varying vec4 v_color;

void main()
{
    v_color = a_color.bgra;
    gl_Position = place (vec2 (a_position, gl_VertexID % 2 == 0 ? u_ytop : u_ybottom), vec2 (0.5, 0.0));
})",
                                    R"(
varying vec4 v_color;
void main() { gl_FragColor = vec4 (v_color.rgb, 1.0) * v_color.a; })" },
                                  buffer, size)
{
}

// `colours` needs an entry for each x. The fill of the Graphics isn't used.
void Rack_OpenGLVLineSegmentsProgram::DrawVLineSegments (juce::Graphics& g, juce::OpenGLContext& context,
                                                         const std::vector<float>& x, float top, float height,
                                                         const juce::uint32* colours)
{
    if (x.empty())
        return;

    const StDraw draw (*this, g, context, g.getClipBounds(), GL_ONE);
    glUniform1f (uniform ("u_ytop"), top);
    glUniform1f (uniform ("u_ybottom"), top + height);

    // A line is one pixel of the screen wide, so a finer screen needs two for each.
    const bool isFine = std::round (draw.to.scale) >= 2;
    // At a scale of 2, an x of 10 gives lines at 10 and 10.5, which are the pixels 20 and 21. Each
    // is entered twice, once for either end.
    std::vector<ColouredLine> ends;
    for (size_t i = 0; i < x.size(); ++i)
        for (int line = 0; line < (isFine ? 2 : 1); ++line)
            ends.insert (ends.end(), 2, { x[i] + 0.5f * static_cast<float> (line), colours[i] });

    const StAttribute positions (attribute ("a_position"), 1, sizeof (ColouredLine), 0);
    // `true` turns bytes from 0 to 255 into values from 0 to 1.
    const StAttribute lineColours (attribute ("a_color"), 4, GL_UNSIGNED_BYTE, true, sizeof (ColouredLine),
                                   offsetof (ColouredLine, colour));
    // Numbering starts at 0 in each draw call, so each portion has to begin with the upper end of
    // a line. Lists longer than the buffer therefore need an even capacity.
    const size_t capacity = vertexBufferSize / sizeof (ColouredLine);
    for (size_t start = 0; start < ends.size(); start += capacity)
    {
        const size_t count = juce::jmin (capacity, ends.size() - start);
        stream (GL_ARRAY_BUFFER, ends.data() + start, count * sizeof (ColouredLine));
        glDrawArrays (GL_LINES, 0, static_cast<GLsizei> (count));
    }
    CheckAndClearGLError();
}

//======================================================================================================================
namespace
{
// One portion has 512 corners of 8 bytes, so the vertex buffer needs room for 4096 bytes. Their
// numbers also have to fit into a GLushort.
constexpr size_t mostRects = 128;
} // namespace

Rack_OpenGLRectsProgram::Rack_OpenGLRectsProgram (GLuint buffer, size_t size)
    : Rack_OpenGLGeometryProgram ({ "RackRects", plainVertex, plainFragment }, buffer, size)
{
}

bool Rack_OpenGLRectsProgram::Initialize (juce::OpenGLContext& context)
{
    if (! Rack_OpenGLGeometryProgram::Initialize (context))
        return false;

    // The order never changes, so it is written once and used for each portion. Corners come as
    // top left, top right, bottom left, bottom right; the second rectangle gets 4, 5, 6 and 5, 6,
    // 7.
    std::vector<GLushort> indices;
    for (size_t rect = 0; rect < mostRects; ++rect)
        for (const size_t corner : { 0, 1, 2, 1, 2, 3 })
            indices.push_back (static_cast<GLushort> (rect * 4 + corner));

    glGenBuffers (1, &indexBuffer);
    const StBindBuffer bound (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    glBufferData (GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr> (indices.size() * sizeof (GLushort)),
                  indices.data(), GL_STATIC_DRAW);
    return true;
}

void Rack_OpenGLRectsProgram::Shutdown (juce::OpenGLContext& context)
{
    // The name is set to 0 as it is taken, so a second call deletes nothing. The context has to be
    // current.
    if (const GLuint name = std::exchange (indexBuffer, 0))
        glDeleteBuffers (1, &name);
    Rack_OpenGLGeometryProgram::Shutdown (context);
}

void Rack_OpenGLRectsProgram::FillFloatRects (juce::Graphics& g, juce::Rectangle<int> clip,
                                              juce::OpenGLContext& context,
                                              const std::vector<juce::Rectangle<float>>& rects)
{
    const auto& fill = ZTGraphics::getFill (g);
    if (! fill.isColour())
        return;

    const StDraw draw (*this, g, context, clip, GL_SRC_ALPHA);
    // With an index buffer bound, the null pointer given to glDrawElements means its beginning.
    const StBindBuffer indices (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    const StAttribute positions (position, 2, sizeof (juce::Point<float>), 0);
    setColour (uniform ("color"), fill.colour);

    // Huge rectangles are cut to a little more than the clip of g. The ten units of margin keep
    // the new edges out of sight.
    const auto visible = g.getClipBounds().expanded (10).toFloat();
    for (size_t start = 0; start < rects.size(); start += mostRects)
    {
        Points corners;
        for (size_t i = start; i < juce::jmin (rects.size(), start + mostRects); ++i)
        {
            // A rectangle that is wholly outside becomes an empty one. It still adds four corners,
            // which keeps the indices in step, but covers no pixels.
            const auto part = rects[i].getIntersection (visible);
            corners.insert (corners.end(), { part.getTopLeft(), part.getTopRight(), part.getBottomLeft(),
                                             part.getBottomRight() });
        }
        stream (GL_ARRAY_BUFFER, corners.data(), corners.size() * sizeof (juce::Point<float>));
        // Six indices for every four corners: a last portion of 3 rectangles has 12 corners and
        // uses the first 18 indices.
        glDrawElements (GL_TRIANGLES, static_cast<GLsizei> (corners.size() / 4 * 6), GL_UNSIGNED_SHORT,
                        nullptr);
    }
}
