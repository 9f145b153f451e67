/*
 * Draws parts of textures as pairs of triangles, either at once or gathered in batches. Both ways
 * go through PrecomputeParams, which cuts a picture to the clip and records its corners, texture
 * coordinates and colours in a DrawParams, and both end in DrawImageWithParams, which makes the
 * OpenGL calls. As clip and transform are already worked into the vertices, a batch can be drawn
 * after both have changed. Initialize has to succeed first, because it builds the index buffer and
 * looks up the shader's variables.
 */
#include "paint/Rack_OpenGLImageProgram.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
// Filling is asked for first, so it wins over tinting. The tint runs along x only, in pixels of
// the target, and is multiplied by its alpha after mixing, which is why setColour passes its
// colours unmultiplied.
const Rack_OpenGLProgram::Sources sources{ "RackImage",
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
uniform bool u_fillAlphaWithColor;
uniform bool u_useColorBlending;
uniform float u_alpha;
uniform vec4 u_fillColor;
uniform vec4 u_gradColor0;
uniform vec4 u_gradColor1;
uniform vec2 u_gradPoint0;
uniform vec2 u_gradPoint1;

void main()
{
    vec4 c = texture2D (s_texture, v_texCoord);
    if (u_fillAlphaWithColor)
    {
        gl_FragColor = c.a * u_fillColor;
    }
    else if (u_useColorBlending)
    {
        float a = clamp ((gl_FragCoord.x - u_gradPoint0.x) / (u_gradPoint1.x - u_gradPoint0.x), 0.0, 1.0);
        vec4 k = mix (u_gradColor0, u_gradColor1, a);
        gl_FragColor = c * vec4 (k.rgb * k.a, k.a);
    }
    else
    {
        gl_FragColor = c * u_alpha;
    }
})" };

constexpr size_t verticesPerImage = 4, indicesPerImage = 6;

void setColour (GLint location, juce::Colour c)
{
    glUniform4f (location, c.getFloatRed(), c.getFloatGreen(), c.getFloatBlue(), c.getFloatAlpha());
}

/** Pictures hold their colours multiplied by their alpha, and are blended like that. */
void setPremultipliedColour (GLint location, juce::Colour c)
{
    // Red at an alpha of 0.5 goes over as (0.5, 0, 0, 0.5).
    const float alpha = c.getFloatAlpha();
    glUniform4f (location, c.getFloatRed() * alpha, c.getFloatGreen() * alpha, c.getFloatBlue() * alpha,
                 alpha);
}
} // namespace

// Colours and gradientX stay as they were, since the shader ignores them while the mode is asItIs.
// PrecomputeParams relies on that mode being set beforehand, as it leaves it alone for a plain
// picture.
void Rack_OpenGLImageProgram::DrawParams::Reset()
{
    texture = nullptr;
    alpha = 1;
    mode = asItIs;
    replace = false;
    vertices.count = 0;
}

Rack_OpenGLImageProgram::Rack_OpenGLImageProgram (GLuint buffer, size_t bufferSize)
    : Rack_OpenGLProgram (sources, buffer, bufferSize)
{
}

bool Rack_OpenGLImageProgram::Initialize (juce::OpenGLContext& context)
{
    if (! Rack_OpenGLProgram::Initialize (context))
        return false;

    // A vertex takes 16 bytes and a picture 64, so a buffer of 6400 bytes holds 100 pictures. The
    // indices have 16 bits, which is enough for 16384 pictures.
    const size_t images = vertexBufferSize / sizeof (gl_image_vertex) / verticesPerImage;
    std::vector<GLushort> indices;
    // The corners come in the order in which PrecomputeParams appends them: top left, top right,
    // bottom left, bottom right. The two triangles share the diagonal from 1 to 2, and the second
    // picture gets 4, 5, 6, 5, 6, 7.
    for (size_t image = 0; image < images; ++image)
        for (const size_t corner : { 0, 1, 2, 1, 2, 3 })
            indices.push_back (static_cast<GLushort> (image * verticesPerImage + corner));

    glGenBuffers (1, &indexBuffer);
    const StBindBuffer bound (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    glBufferData (GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr> (indices.size() * sizeof (GLushort)),
                  indices.data(), GL_STATIC_DRAW);

    position = attribute ("a_position");
    texCoord = attribute ("a_texCoord");
    fillColor = uniform ("u_fillColor");
    fillAlphaWithColor = uniform ("u_fillAlphaWithColor");
    alphaFactor = uniform ("u_alpha");
    useColorBlending = uniform ("u_useColorBlending");
    gradColor0 = uniform ("u_gradColor0");
    gradColor1 = uniform ("u_gradColor1");
    gradPoint0 = uniform ("u_gradPoint0");
    gradPoint1 = uniform ("u_gradPoint1");
    return true;
}

void Rack_OpenGLImageProgram::Shutdown (juce::OpenGLContext& context)
{
    if (const GLuint name = std::exchange (indexBuffer, 0))
        glDeleteBuffers (1, &name);
    Rack_OpenGLProgram::Shutdown (context);
}

//======================================================================================================================
void Rack_OpenGLImageProgram::DrawImage (juce::Graphics& g, juce::Rectangle<int> clip,
                                         juce::OpenGLContext& context, const std::string& name,
                                         const juce::Image& image, juce::Rectangle<int> destination,
                                         juce::Rectangle<int> source, float alpha, bool fill, unsigned batch)
{
    if (batch == 0)
    {
        DrawImage (g, clip, context, batches.texture (name, image), destination, source.getX(), source.getY(),
                   source.getWidth(), source.getHeight(), alpha, fill, false, false);
        return;
    }

    // A DrawParams has one texture, one alpha and one fill colour for all its vertices, so gather
    // is told each of them. The result of PrecomputeParams doesn't matter here: a picture that is
    // clipped away appends no vertices.
    auto& params = batches.gather (batch, name, image, alpha, fill, ZTGraphics::getFill (g).colour);
    PrecomputeParams (params, g, clip, context, destination.toFloat(), source.getPosition().toFloat(),
                      { static_cast<float> (source.getWidth()), static_cast<float> (source.getHeight()) },
                      alpha, fill, false);
}

void Rack_OpenGLImageProgram::DrawImage (juce::Graphics& g, juce::Rectangle<int> clip,
                                         juce::OpenGLContext& context, Texture texture,
                                         juce::Rectangle<int> destination, int sourceX, int sourceY,
                                         int sourceWidth, int sourceHeight, float alpha, bool fill,
                                         bool colourBlend, bool replace)
{
    // PrecomputeParams appends to the vertices, so those of the picture before have to go first.
    immediate.Reset();
    immediate.texture = std::move (texture);
    immediate.replace = replace;
    if (PrecomputeParams (immediate, g, clip, context, destination.toFloat(),
                          juce::Point<int> (sourceX, sourceY).toFloat(),
                          juce::Point<int> (sourceWidth, sourceHeight).toFloat(), alpha, fill, colourBlend))
        DrawImageWithParams (g, immediate);
    // Lets go of the texture, which the member would otherwise hold until the next picture is
    // drawn.
    immediate.Reset();
}

Rack_OpenGLImageProgram::Texture Rack_OpenGLImageProgram::StockTexture (int width, int height,
                                                                        juce::OpenGLContext&)
{
    // One texture serves all callers, so what it holds lasts only until the next of them draws
    // into it. It is replaced when either side is too short: after 100 by 50, a request for 50 by
    // 100 makes a new one of just that size.
    if (stock == nullptr || stock->width < width || stock->height < height)
        stock = std::make_shared<Rack_OpenGLTextureForProgram> (nullptr, width, height, 0);
    return stock;
}

bool Rack_OpenGLImageProgram::FlushBatchImagesUpToID (juce::Graphics& g, juce::OpenGLContext&, unsigned batch)
{
    return batches.flush (batch, [&] (const DrawParams& params) { DrawImageWithParams (g, params); });
}

bool Rack_OpenGLImageProgram::PrecomputeParams (DrawParams& params, juce::Graphics& g,
                                                juce::Rectangle<int> clip, juce::OpenGLContext& context,
                                                juce::Rectangle<float> destination, juce::Point<float> source,
                                                juce::Point<float> sourceSize, float alpha, bool fill,
                                                bool colourBlend)
{
    // A texture without a width has nothing to show, and the texture coordinates below are divided
    // by that width.
    if (clip.isEmpty() || destination.isEmpty() || params.texture->width == 0)
        return false;

    float x = destination.getX(), y = destination.getY(), w = destination.getWidth(),
          h = destination.getHeight();
    // Destination and source are cut together, so that the part that remains keeps its scale. This
    // is the only clipping, as the scissor test is off while drawing.
    ClipImageRects (clip.toFloat(), x, y, w, h, source.x, source.y, sourceSize.x, sourceSize.y);
    if (w <= 0 || h <= 0)
        return false;

    const auto width = static_cast<float> (params.texture->width),
               height = static_cast<float> (params.texture->height);
    const TransformCoordinates to (context, g);
    for (const float down : { 0.0f, 1.0f })
        for (const float across : { 0.0f, 1.0f })
        {
            // Texture coordinates are fractions of the whole texture: a source at 16 that is 32
            // wide gives 0.25 and 0.75 in a texture of 64. With a negative height v runs
            // backwards, from 32 to 0 for a source at 32 with a height of -32.
            const auto corner = to.normalised (x + across * w, y + down * h);
            params.vertices.Append ({ corner.x, corner.y, (source.x + across * sourceSize.x) / width,
                                      (source.y + down * sourceSize.y) / height });
        }

    params.alpha = alpha;
    const auto& current = ZTGraphics::getFill (g);
    if (fill)
    {
        params.mode = filled;
        params.colours[0] = current.colour;
    }
    else if (colourBlend && current.isGradient() && current.gradient->getNumColours() > 1)
    {
        const auto& gradient = *current.gradient;
        params.mode = tintedByGradient;
        for (int i = 0; i < 2; ++i)
            params.colours[i] = gradient.getColour (i);
        // Only x is carried over to pixels, to be compared with gl_FragCoord.x. With a scale of 2
        // and an offset of 10, a point at 5 lands on 20.
        params.gradientX[0] = gradient.point1.x * to.transform.mat00 + to.transform.mat02;
        params.gradientX[1] = gradient.point2.x * to.transform.mat00 + to.transform.mat02;
    }
    else if (colourBlend && current.isColour())
    {
        params.mode = tinted;
        params.colours[0] = params.colours[1] = current.colour;
        params.gradientX[0] = params.gradientX[1] = 0;
    }
    return true;
}

void Rack_OpenGLImageProgram::DrawImageWithParams (juce::Graphics& g, const DrawParams& params)
{
    CheckAndClearGLError();
    // What the context still has queued must be drawn before the program and the blending change,
    // and before this picture covers it.
    ZTGraphics::flush (g);
    glUseProgram (program);
    glDisable (GL_SCISSOR_TEST);

    // The colours are already multiplied by their alpha, hence GL_ONE for the source. GL_ZERO
    // drops what was in the target, even where the picture is transparent.
    const StSetBlendMode blend (GL_ONE, params.replace ? GL_ZERO : GL_ONE_MINUS_SRC_ALPHA);
    const StBindBuffer vertices (GL_ARRAY_BUFFER, vertexBuffer);
    const StBindBuffer indices (GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
    const StBindTexture texture (params.texture->name);

    glUniform1i (fillAlphaWithColor, params.mode == filled);
    glUniform1i (useColorBlending, params.mode == tinted || params.mode == tintedByGradient);
    glUniform1f (alphaFactor, params.alpha);
    setPremultipliedColour (fillColor, params.colours[0]);
    setColour (gradColor0, params.colours[0]);
    setColour (gradColor1, params.colours[1]);
    glUniform2f (gradPoint0, params.gradientX[0], 0);
    glUniform2f (gradPoint1, params.gradientX[1], 0);

    const StAttribute positions (position, 2, sizeof (gl_image_vertex), 0);
    const StAttribute texCoords (texCoord, 2, sizeof (gl_image_vertex), offsetof (gl_image_vertex, u));
    // Rounds down to whole pictures, so that none is split between two uploads: room for 10
    // vertices counts as 8. The buffer has to hold at least one picture for the loop to advance.
    const size_t capacity = vertexBufferSize / sizeof (gl_image_vertex) / verticesPerImage * verticesPerImage;
    for (size_t drawn = 0; drawn < params.vertices.count;)
    {
        const size_t count = juce::jmin (params.vertices.count - drawn, capacity);
        // Each part is written to the start of the buffer, where the indices begin too. With room
        // for 400 vertices, 1000 go out as 400, 400 and 200, the last with 300 indices.
        stream (GL_ARRAY_BUFFER, params.vertices.data() + drawn, count * sizeof (gl_image_vertex));
        glDrawElements (GL_TRIANGLES, static_cast<GLsizei> (count / verticesPerImage * indicesPerImage),
                        GL_UNSIGNED_SHORT, nullptr);
        drawn += count;
    }
    CheckAndClearGLError();
}
