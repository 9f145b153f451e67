/*
 * Draws a band as one vertical line for each column and lets the fragment shader work out how much
 * of each pixel it covers. The lines are deliberately longer than the band: columns() stretches
 * them to their neighbours' edges, so that there are fragments wherever a slope passes. The exact
 * edges travel separately, in a one-dimensional texture that DrawOverview fills along with the
 * vertex buffer. Line n of an upload must therefore match texels 2n (bottom) and 2n + 1 (top).
 */
#include "paint/Rack_OpenGLGeometryPrograms.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
struct End
{
    float x, y;
    juce::uint32 colour;
};

// Two vertices make a line, so half the vertex number is the column within the upload. The
// colour's lowest byte is blue and arrives first on a little-endian machine, hence the swap to
// bgra.
constexpr auto vertex = R"(
attribute vec2 position;
attribute vec4 yColor;
uniform mat3 localToGlobal;
uniform float yFlip;
uniform mat3 globalToNormalized;
varying vec4 v_color;
varying float v_x;
flat varying int v_line;

void main()
{
    vec3 global = vec3 (position, 1.0) * localToGlobal;
    vec3 normalized = vec3 (global.x + 0.5, yFlip - (global.y + 0.5), 1.0) * globalToNormalized;
    gl_Position = vec4 (normalized.xy, 0.0, 1.0);
    v_color = yColor.bgra;
    v_x = position.x;
    v_line = gl_VertexID / 2;
})";

// Pixels down to the middle of the band, plus 2, are measured against the upper edge and the
// others against the lower. Half of a pixel is covered when a level edge runs through its centre;
// with the upper edge at 10, a pixel centred on 10.25 gets 0.75. Neighbours are held between 0 and
// lastLine, so that no texel beyond the upload is read.
constexpr auto fragment = R"(
uniform sampler1D lines;
uniform int lastLine;
uniform float xPosScaleFactor;
uniform mat3 localToGlobal;
uniform float yFlip;
varying vec4 v_color;
varying float v_x;
flat varying int v_line;

vec2 device (float x, float y) { return (vec3 (x, y, 1.0) * localToGlobal).xy; }

/** How much of the pixel around `at` lies below the line through two points; `below` is 1 for the upper edge of the
    band and -1 for its lower one. The pixel is cut into 8 columns, in each of which the line is all but level. */
float filled (vec2 at, vec2 from, vec2 to, float below)
{
    float slope = (to.y - from.y) / max (to.x - from.x, 0.0001);
    float sum = 0.0;
    for (int i = 0; i < 8; ++i)
    {
        float x = at.x - 0.5 + (float (i) + 0.5) / 8.0;
        float edge = from.y + slope * (clamp (x, from.x, to.x) - from.x);
        sum += clamp (0.5 + below * (at.y - edge), 0.0, 1.0) * (x >= from.x && x < to.x ? 1.0 : 0.0);
    }
    return sum / 8.0;
}

void main()
{
    int before = max (v_line - 1, 0), after = min (v_line + 1, lastLine);
    vec2 at = vec2 (gl_FragCoord.x, yFlip - gl_FragCoord.y);
    float top = texelFetch (lines, v_line * 2 + 1, 0).r, bottom = texelFetch (lines, v_line * 2, 0).r;
    float middle = (device (v_x, top).y + device (v_x, bottom).y) * 0.5 + 2.0;
    int edge = at.y <= middle ? 1 : 0;
    float below = edge == 1 ? 1.0 : -1.0;

    vec2 offset = vec2 (0.5, 0.0);
    vec2 previous = device (v_x - xPosScaleFactor, texelFetch (lines, before * 2 + edge, 0).r) + offset;
    vec2 current = device (v_x, edge == 1 ? top : bottom) + offset;
    vec2 next = device (v_x + xPosScaleFactor, texelFetch (lines, after * 2 + edge, 0).r) + offset;
    float coverage = min (filled (at, previous, current, below) + filled (at, current, next, below), 1.0);
    gl_FragColor = vec4 (v_color.rgb, v_color.a * coverage);
})";
} // namespace

Rack_OpenGLOverviewProgram::Rack_OpenGLOverviewProgram (GLuint buffer, size_t size)
    : Rack_OpenGLGeometryProgram ({ "RackOverview", vertex, fragment }, buffer, size)
{
}

bool Rack_OpenGLOverviewProgram::Initialize (juce::OpenGLContext& context)
{
    if (! Rack_OpenGLGeometryProgram::Initialize (context))
        return false;

    glGenTextures (1, &edges);
    glBindTexture (GL_TEXTURE_1D, edges);
    // There is only one level, and the default filter for shrinking would want mipmaps, without
    // which the texture is incomplete.
    glTexParameteri (GL_TEXTURE_1D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri (GL_TEXTURE_1D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glTexParameteri (GL_TEXTURE_1D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    // One texel for each End that fits the vertex buffer, so an upload that fits one fits the
    // other. The format keeps coordinates above 1 as they are.
    glTexImage1D (GL_TEXTURE_1D, 0, GL_R32F, static_cast<GLsizei> (vertexBufferSize / sizeof (End)), 0,
                  GL_RED, GL_FLOAT, nullptr);
    glBindTexture (GL_TEXTURE_1D, 0);
    return CheckAndClearGLError();
}

void Rack_OpenGLOverviewProgram::Shutdown (juce::OpenGLContext& context)
{
    if (const GLuint name = std::exchange (edges, 0))
        glDeleteTextures (1, &name);
    Rack_OpenGLGeometryProgram::Shutdown (context);
}

std::vector<Rack_OpenGLOverviewProgram::Column>
Rack_OpenGLOverviewProgram::columns (const overviews_t& overview, float scale)
{
    std::vector<Column> all;
    const int count = overview.numValues / 2;
    // Nothing but the number of columns ends this walk, so the segments have to cover them. A
    // segment without values still takes one column, which keeps the loop moving.
    for (const auto* segment = overview.segments; static_cast<int> (all.size()) < count; ++segment)
    {
        const int first = static_cast<int> (all.size());
        const int end = juce::jmin (first + juce::jmax (1, segment->numValues / 2), count);
        for (int column = first; column < end; ++column)
        {
            // The lines reach as far as their neighbours' edges do, but not into the next segment.
            float bottom = overview.values[2 * column], top = overview.values[2 * column + 1];
            // Since y grows downwards, bottom takes the largest and top the smallest value. Two
            // columns with bottoms 10 and 14 and tops 6 and 12 both become lines from 6 to 14.
            for (const int neighbour : { column - 1, column + 1 })
                if (neighbour >= 0 && neighbour < end)
                {
                    bottom = juce::jmax (bottom, overview.values[2 * neighbour]);
                    top = juce::jmin (top, overview.values[2 * neighbour + 1]);
                }
            // Columns are one physical pixel apart, which is 0.5 at a scale of 2.
            all.push_back ({ segment->x + static_cast<float> (column - first) / scale, std::floor (top),
                             std::ceil (bottom), segment->colour });
        }
    }
    return all;
}

void Rack_OpenGLOverviewProgram::DrawOverview (juce::Graphics& g, juce::OpenGLContext& context,
                                               const overviews_t& overview)
{
    if (overview.numValues < 2)
        return;

    // Has to come before the uniforms, which go to the program in use. The shader's colour isn't
    // multiplied by its alpha, so the blending does that.
    const StDraw draw (*this, g, context, g.getClipBounds(), GL_SRC_ALPHA);
    const auto all = columns (overview, draw.to.scale);
    glUniform1i (uniform ("lines"), 0);
    glUniform1f (uniform ("xPosScaleFactor"), 1.0f / draw.to.scale);

    const StAttribute positions (position, 2, sizeof (End), 0);
    const StAttribute colours (attribute ("yColor"), 4, GL_UNSIGNED_BYTE, true, sizeof (End),
                               offsetof (End, colour));
    glActiveTexture (GL_TEXTURE0);
    glBindTexture (GL_TEXTURE_1D, edges);

    // Counts lines, each of which takes two Ends of 12 bytes: 1200 bytes hold 50.
    const size_t capacity = vertexBufferSize / sizeof (End) / 2;
    for (size_t start = 0; start < all.size(); start += capacity)
    {
        const size_t count = juce::jmin (capacity, all.size() - start);
        std::vector<End> ends;
        for (size_t i = start; i < start + count; ++i)
            for (const float y : { all[i].bottom, all[i].top })
                ends.push_back ({ all[i].x, y, all[i].colour });

        // These are the values as given, not the stretched ones from columns(), or the smoothing
        // would follow the wrong edge.
        glTexSubImage1D (GL_TEXTURE_1D, 0, 0, static_cast<GLsizei> (2 * count), GL_RED, GL_FLOAT,
                         overview.values + 2 * start);
        glUniform1i (uniform ("lastLine"), static_cast<GLint> (count) - 1);
        stream (GL_ARRAY_BUFFER, ends.data(), ends.size() * sizeof (End));
        glDrawArrays (GL_LINES, 0, static_cast<GLsizei> (ends.size()));
    }
    glBindTexture (GL_TEXTURE_1D, 0);
    CheckAndClearGLError();
}
