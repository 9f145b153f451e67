/*
 * Draws pictures as three by three slices with OpenGL, at once or gathered into batches. Each call
 * turns its area into a grid of drawn positions and texture fractions, clips the slices and adds
 * them to a mesh in normalised coordinates. Gathered meshes wait until their batch is flushed;
 * both ways end in DrawImageWithParams, which sends the mesh in portions that fit the vertex
 * buffer. Initialize has to come before any drawing, as it makes the index buffer and finds the
 * shader's variables.
 */
#include "paint/Rack_OpenGL9SliceProgram.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
// Positions arrive already normalised, so the vertex shader passes them through. When filling, the
// picture serves only as a stencil: its alpha scales the fill colour, and u_alpha plays no part.
const Rack_OpenGLProgram::Sources sources{ "Rack_OpenGL9SliceProgram",
                                           R"(
attribute vec2 a_position;
attribute vec2 a_texCoord;
varying vec2 v_texCoord;

void main()
{
    gl_Position = vec4 (a_position, 1.0, 1.0);
    v_texCoord = a_texCoord;
})",
                                           R"(
varying vec2 v_texCoord;
uniform sampler2D s_texture;
uniform float u_alpha;
uniform bool u_fillAlphaWithColor;
uniform vec4 u_fillColor;

void main()
{
    vec4 c = texture2D (s_texture, v_texCoord);
    gl_FragColor = u_fillAlphaWithColor ? c.a * u_fillColor : c * u_alpha;
})" };

/** Where the borders of one direction lie. */
void fillLine (std::array<float, 4>& drawn, std::array<float, 4>& fraction, float start, float length,
               float pixels, float scale, int before, int after, bool hasBorders)
{
    // Borders are in pixels of the picture. For 100 pixels at half scale, with borders of 10 and
    // 20, drawn from 50 over a length of 200, the lines lie at 50, 55, 240 and 250 and the
    // fractions at 0, 0.1, 0.8 and 1.
    float first = static_cast<float> (before) * scale, last = static_cast<float> (after) * scale;
    float firstFraction = static_cast<float> (before) / pixels,
          lastFraction = static_cast<float> (after) / pixels;
    if (! hasBorders)
    {
        // Without borders the outer slices are thirds: 90 pixels drawn over 300 at full scale give
        // 30, 240 and 30. If the area is smaller than the picture, the thirds are those of the
        // area: over 60 the outer slices are 20 long and show 20 of the 90 pixels, so they aren't
        // squeezed.
        const bool isLarger = length < scale * pixels;
        first = last = scale * (isLarger ? length : pixels) / 3.0f;
        firstFraction = lastFraction = (isLarger ? length / pixels : 1.0f) / 3.0f;
    }
    drawn = { start, start + first, start + length - last, start + length };
    fraction = { 0, firstFraction, 1.0f - lastFraction, 1 };
}
} // namespace

Rack_OpenGL9SliceProgram::Grid::Grid (juce::Rectangle<int> area, int imageWidth, int imageHeight,
                                      bool halfScale, const juce::BorderSize<int>* borders)
{
    const auto border = borders != nullptr ? *borders : juce::BorderSize<int>();
    // Decided for both directions together. With borders only at the left and right, the top and
    // bottom rows get no height, and Mesh::add skips them.
    const bool hasBorders = border.getTopAndBottom() + border.getLeftAndRight() != 0;
    const float scale = halfScale ? 0.5f : 1.0f;
    const auto place = area.toFloat();
    fillLine (x, u, place.getX(), place.getWidth(), static_cast<float> (imageWidth), scale, border.getLeft(),
              border.getRight(), hasBorders);
    fillLine (y, v, place.getY(), place.getHeight(), static_cast<float> (imageHeight), scale, border.getTop(),
              border.getBottom(), hasBorders);
}

// Slices share their corners, so an unclipped picture takes 16 vertices and 9 * 6 = 54 indices.
// Sharing holds under a clip too: where it cuts a slice short, the neighbour beyond that edge is
// gone and can't need the corner elsewhere.
void Rack_OpenGL9SliceProgram::Mesh::add (const Grid& grid, juce::Rectangle<float> clip,
                                          const TransformCoordinates& to)
{
    constexpr int unused = -1;
    std::array<int, 16> numbers; // of the grid's corners, in order of their first use
    numbers.fill (unused);
    const size_t before = vertices.count;
    Draw draw{ 0, 0 };

    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
        {
            float x = grid.x[column], y = grid.y[row];
            float width = grid.x[column + 1] - x, height = grid.y[row + 1] - y;
            float u = grid.u[column], v = grid.v[row];
            float uWidth = grid.u[column + 1] - u, vHeight = grid.v[row + 1] - v;
            ClipImageRects (clip, x, y, width, height, u, v, uWidth, vHeight);
            if (width <= 0 || height <= 0)
                continue;

            const auto corner = [&] (size_t across, size_t down)
            {
                auto& number = numbers[(row + down) * 4 + column + across];
                if (number == unused)
                {
                    const auto toRight = static_cast<float> (across), below = static_cast<float> (down);
                    const auto point = to.normalised (x + toRight * width, y + below * height);
                    vertices.Append ({ point.x, point.y, u + toRight * uWidth, v + below * vHeight });
                    number = static_cast<int> (draw.vertices++);
                }
                // Counts from the start of the whole mesh and wraps at 16 bits, so vertex 65540 is
                // stored as 4. DrawImageWithParams undoes this.
                indices.Append (static_cast<GLushort> (before + static_cast<size_t> (number)));
                ++draw.indices;
            };
            static constexpr size_t triangles[][2] = { { 0, 0 }, { 1, 0 }, { 1, 1 },
                                                       { 0, 0 }, { 1, 1 }, { 0, 1 } };
            for (const auto& [across, down] : triangles)
                corner (across, down);
        }

    if (draw.vertices > 0)
        draws.push_back (draw);
}

void Rack_OpenGL9SliceProgram::Mesh::clear()
{
    draws.clear();
    vertices.count = indices.count = 0;
}

// Dropping the texture keeps emptied parameters from holding on to it, and makes gather look it up
// again.
void Rack_OpenGL9SliceProgram::DrawParams::Reset()
{
    clear();
    texture = nullptr;
    alpha = 1;
    filled = false;
    colour = {};
}

//======================================================================================================================
Rack_OpenGL9SliceProgram::Rack_OpenGL9SliceProgram (GLuint buffer, size_t bufferSize)
    : Rack_OpenGLProgram (sources, buffer, bufferSize)
{
}

bool Rack_OpenGL9SliceProgram::Initialize (juce::OpenGLContext& context)
{
    if (! Rack_OpenGLProgram::Initialize (context))
        return false;

    glGenBuffers (1, &indexBuffer);
    const StBindBuffer bound (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    // Eight bytes for each vertex are four indices. A whole picture needs 54 for 16 vertices,
    // fewer than the 64 that this allows, so the vertex buffer is always the first to be full.
    glBufferData (GL_ELEMENT_ARRAY_BUFFER,
                  static_cast<GLsizeiptr> (vertexBufferSize / sizeof (gl_9slice_vertex) * 8), nullptr,
                  GL_STREAM_DRAW);

    position = attribute ("a_position");
    texCoord = attribute ("a_texCoord");
    alphaFactor = uniform ("u_alpha");
    fillColor = uniform ("u_fillColor");
    fillAlphaWithColor = uniform ("u_fillAlphaWithColor");
    return true;
}

void Rack_OpenGL9SliceProgram::Shutdown (juce::OpenGLContext& context)
{
    // The exchange leaves 0 behind, so a second call deletes nothing.
    if (const GLuint name = std::exchange (indexBuffer, 0))
        glDeleteBuffers (1, &name);
    Rack_OpenGLProgram::Shutdown (context);
}

void Rack_OpenGL9SliceProgram::Draw9SliceImage (juce::Graphics& g, juce::Rectangle<int> clip,
                                                juce::OpenGLContext& context, const std::string& name,
                                                const juce::Image& image, juce::Rectangle<int> area,
                                                bool halfScale, float alpha,
                                                const juce::BorderSize<int>* borders, bool fill,
                                                unsigned batch)
{
    if (clip.isEmpty() || area.isEmpty() || image.isNull())
        return;

    const auto colour = ZTGraphics::getFill (g).colour;
    auto& params = batch != 0 ? batches.gather (batch, name, image, alpha, fill, colour) : immediate;
    if (batch == 0)
        params.texture = batches.texture (name, image);

    params.alpha = alpha;
    params.filled = fill;
    // Draws that aren't filled share a batch entry whatever their colour, so the last one stands
    // here; the shader doesn't use it for them.
    params.colour = colour;
    // Transform and clip are applied now, because g may have others by the time the batch is
    // flushed.
    params.add (Grid (area, image.getWidth(), image.getHeight(), halfScale, borders), clip.toFloat(),
                TransformCoordinates (context, g));
    if (batch != 0)
        return;

    if (params.vertices.count > 0)
        DrawImageWithParams (g, params);
    params.Reset();
}

// Draws this batch only, and only if no lower number still waits: with 3 and 5 pending, 5 gives
// false until 3 is flushed. Inside a batch the order is that of the keys, not of the calls, so
// overlapping pictures whose order matters need different batches.
bool Rack_OpenGL9SliceProgram::FlushBatchImagesUpToID (juce::Graphics& g, juce::OpenGLContext&,
                                                       unsigned batch)
{
    return batches.flush (batch, [&] (const DrawParams& params) { DrawImageWithParams (g, params); });
}

void Rack_OpenGL9SliceProgram::DrawImageWithParams (juce::Graphics& g, const DrawParams& params)
{
    CheckAndClearGLError();
    ZTGraphics::flush (g);
    glUseProgram (program);
    // The clip has already been cut into the vertices.
    glDisable (GL_SCISSOR_TEST);

    const StSetBlendMode blend (GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    const StBindBuffer boundVertices (GL_ARRAY_BUFFER, vertexBuffer);
    const StBindBuffer boundIndices (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    const StBindTexture texture (params.texture->name);

    const auto& c = params.colour;
    const float alpha = c.getFloatAlpha();
    glUniform1f (alphaFactor, params.alpha);
    glUniform1i (fillAlphaWithColor, params.filled);
    // The blend mode expects colours multiplied by their alpha: white at half opacity is sent as
    // four times 0.5.
    glUniform4f (fillColor, c.getFloatRed() * alpha, c.getFloatGreen() * alpha, c.getFloatBlue() * alpha,
                 alpha);

    const StAttribute positions (position, 2, sizeof (gl_9slice_vertex), 0);
    const StAttribute texCoords (texCoord, 2, sizeof (gl_9slice_vertex), offsetof (gl_9slice_vertex, u));

    const size_t capacity = vertexBufferSize / sizeof (gl_9slice_vertex);
    size_t firstVertex = 0, firstIndex = 0;
    std::vector<GLushort> indices;
    for (size_t draw = 0; draw < params.draws.size();)
    {
        size_t vertices = 0;
        indices.clear();
        // Takes as many whole pictures as fit, since a picture's indices can't reach into another
        // portion. The buffer must hold at least one picture, 16 vertices or 256 bytes, or the
        // loop would never advance.
        for (; draw < params.draws.size() && vertices + params.draws[draw].vertices <= capacity; ++draw)
        {
            vertices += params.draws[draw].vertices;
            // Makes the index relative to this portion, and the 16-bit cast takes care of the
            // wrapping: a stored 4, meaning vertex 65540, in a portion that starts at 65000
            // becomes 540.
            for (size_t i = 0; i < params.draws[draw].indices; ++i)
                indices.push_back (static_cast<GLushort> (params.indices.data()[firstIndex++] - firstVertex));
        }

        stream (GL_ARRAY_BUFFER, params.vertices.data() + firstVertex, vertices * sizeof (gl_9slice_vertex));
        stream (GL_ELEMENT_ARRAY_BUFFER, indices.data(), indices.size() * sizeof (GLushort));
        glDrawElements (GL_TRIANGLES, static_cast<GLsizei> (indices.size()), GL_UNSIGNED_SHORT, nullptr);
        firstVertex += vertices;
    }
    CheckAndClearGLError();
}
