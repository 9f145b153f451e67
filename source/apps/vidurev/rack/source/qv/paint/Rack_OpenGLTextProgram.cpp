/*
 * Draws a piece of a text texture with a separate coverage for red, green and blue, which takes a
 * shader with two outputs and a blend mode that reads the second. Initialize() looks up the
 * shader's inputs once, and DrawImage() fills them in for each call. DrawImage() sets up the
 * card's state through local objects, streams six corners into the shared vertex buffer and draws
 * them. StockTexture() keeps one texture that can be used again as long as it is large enough.
 */
#include "paint/Rack_OpenGLTextProgram.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
// Each colour of a pixel takes its coverage from one texel column, averaged over three rows. With
// coverage 1, 0.5 and 0, red is replaced, green is mixed half and half, and blue keeps what was
// there. Where nothing is covered both outputs are zero, so the pixel stays as it was, alpha
// included. The vectors stand left of the matrices, so every three floats that are uploaded act as
// one row of the transform.
const Rack_OpenGLProgram::Sources sources{ "RackText",
                                           R"(#version 410
in vec2 a_position;
in vec2 a_texCoord;
out vec2 v_texCoord;
uniform mat3 u_localToGlobal;
uniform float u_yFlip;
uniform mat3 u_globalToNormalized;

void main()
{
    vec3 global = vec3 (a_position, 1.0) * u_localToGlobal;
    vec3 normalized = vec3 (global.x, u_yFlip - global.y, 1.0) * u_globalToNormalized;
    gl_Position = vec4 (normalized.xy, 0.0, 1.0);
    v_texCoord = a_texCoord;
})",
                                           R"(#version 410
in vec2 v_texCoord;
layout (location = 0, index = 0) out vec4 color;
layout (location = 0, index = 1) out vec4 coverage;
uniform sampler2D s_texture;
uniform vec2 u_xstep;
uniform vec4 u_gradColor0;
uniform vec4 u_gradColor1;
uniform vec2 u_gradPoint0;
uniform vec2 u_gradPoint1;

float column (float i)
{
    vec2 at = v_texCoord + vec2 (i * u_xstep.x, 0.0);
    return (texture (s_texture, at).r + texture (s_texture, at + vec2 (0.0, u_xstep.y)).r
            + texture (s_texture, at + vec2 (0.0, 2.0 * u_xstep.y)).r) / 3.0;
}

void main()
{
    float a = clamp ((gl_FragCoord.x - u_gradPoint0.x) / (u_gradPoint1.x - u_gradPoint0.x), 0.0, 1.0);
    vec4 k = mix (u_gradColor0, u_gradColor1, a);
    vec3 covered = vec3 (column (0.0), column (1.0), column (2.0));
    bool any = covered.r + covered.g + covered.b > 0.0;
    color = any ? k : vec4 (0.0);
    coverage = any ? vec4 (covered * k.a, 1.0) : vec4 (0.0);
})",
                                           true };

struct Corner
{
    float x, y, u, v;
};
} // namespace

Rack_OpenGLTextProgram::Rack_OpenGLTextProgram (GLuint buffer, size_t bufferSize)
    : Rack_OpenGLProgram (sources, buffer, bufferSize)
{
}

bool Rack_OpenGLTextProgram::Initialize (juce::OpenGLContext& context)
{
    // Locations exist only once the program does; after a failure they all stay -1.
    if (! Rack_OpenGLProgram::Initialize (context))
        return false;

    position = attribute ("a_position");
    texCoord = attribute ("a_texCoord");
    localToGlobal = uniform ("u_localToGlobal");
    yFlip = uniform ("u_yFlip");
    globalToNormalized = uniform ("u_globalToNormalized");
    xStep = uniform ("u_xstep");
    gradColor0 = uniform ("u_gradColor0");
    gradColor1 = uniform ("u_gradColor1");
    gradPoint0 = uniform ("u_gradPoint0");
    gradPoint1 = uniform ("u_gradPoint1");
    return true;
}

Rack_OpenGLTextProgram::Texture Rack_OpenGLTextProgram::StockTexture (int width, int height,
                                                                      juce::OpenGLContext&)
{
    // A replacement has just the size asked for: after 200 by 50, a request for 100 by 80 gives
    // 100 by 80, not 200 by 80. Whoever still holds the old texture keeps it alive. The pixels of
    // a new one are undefined until something is written to them.
    if (stock == nullptr || stock->width < width || stock->height < height)
        stock = std::make_shared<Rack_OpenGLTextureForProgram> (nullptr, width, height, 0);
    return stock;
}

void Rack_OpenGLTextProgram::DrawImage (juce::Graphics& g, juce::Rectangle<int> clip,
                                        juce::OpenGLContext& context, const Texture& texture,
                                        juce::Rectangle<int> destination, juce::Rectangle<int> source)
{
    const TransformCoordinates to (context, g);
    // Comes before the blend mode, buffer and texture, because it first flushes what the toolkit
    // has queued, and that has to be drawn with the state the toolkit left.
    const StUseProgram use (to, g, true, clip, program);
    // The factors for colour read the shader's second output, channel by channel; alpha is blended
    // as for premultiplied pictures.
    const StSetBlendMode blend (GL_SRC1_COLOR, GL_ONE_MINUS_SRC1_COLOR, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    const StBindBuffer buffer (GL_ARRAY_BUFFER, vertexBuffer);
    const StBindTexture bound (texture->name);
    // The texture may be one that somebody else made. Without these two settings, a filter that
    // expects smaller levels would make it incomplete, and it would read as black.
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);

    const auto width = static_cast<float> (texture->width), height = static_cast<float> (texture->height);
    glUniformMatrix3fv (localToGlobal, 1, GL_FALSE, to.localToGlobal().data());
    glUniform1f (yFlip, to.yFlip);
    glUniformMatrix3fv (globalToNormalized, 1, GL_FALSE, to.globalToNormalised().data());
    glUniform2f (xStep, 1.0f / width, 1.0f / height);

    const auto setColour = [] (GLint location, juce::Colour c)
    { glUniform4f (location, c.getFloatRed(), c.getFloatGreen(), c.getFloatBlue(), c.getFloatAlpha()); };
    const auto& fill = ZTGraphics::getFill (g);
    if (fill.isGradient() && fill.gradient->getNumColours() > 1)
    {
        // The shader compares with gl_FragCoord.x, so the gradient's points have to be in pixels
        // of the target. Only their x counts, and only the first two colours are used.
        const auto global = [&] (juce::Point<float> p)
        { return p.x * to.transform.mat00 + to.transform.mat02; };
        setColour (gradColor0, fill.gradient->getColour (0));
        setColour (gradColor1, fill.gradient->getColour (1));
        glUniform2f (gradPoint0, global (fill.gradient->point1), 0);
        glUniform2f (gradPoint1, global (fill.gradient->point2), 0);
    }
    else if (fill.isColour())
    {
        // Both ends get the same colour, so the position along the gradient doesn't matter. The
        // points still have to differ, as the shader divides by their distance.
        setColour (gradColor0, fill.colour);
        setColour (gradColor1, fill.colour);
        glUniform2f (gradPoint0, 0, 0);
        glUniform2f (gradPoint1, 1, 0);
    }

    const auto place = destination.toFloat(), part = source.toFloat();
    // Texels become fractions of the texture: in one of 300 by 60, a source at 30, 0 that is 90 by
    // 30 runs from 0.1 to 0.4 across and from 0 to 0.5 down.
    const Corner topLeft{ place.getX(), place.getY(), part.getX() / width, part.getY() / height };
    const Corner bottomRight{ place.getRight(), place.getBottom(), part.getRight() / width,
                              part.getBottom() / height };
    const Corner topRight{ bottomRight.x, topLeft.y, bottomRight.u, topLeft.v };
    const Corner bottomLeft{ topLeft.x, bottomRight.y, topLeft.u, bottomRight.v };
    // Two triangles that share the diagonal from top right to bottom left. They wind in opposite
    // directions, so face culling would drop one of them.
    const Corner corners[] = { topLeft, topRight, bottomLeft, topRight, bottomLeft, bottomRight };

    // Attributes refer to the buffer that is bound when they are set up, so `buffer` has to come
    // first, and both have to live until the draw call.
    const StAttribute positions (position, 2, sizeof (Corner), 0);
    const StAttribute texCoords (texCoord, 2, sizeof (Corner), offsetof (Corner, u));
    stream (GL_ARRAY_BUFFER, corners, sizeof (corners));
    glDrawArrays (GL_TRIANGLES, 0, static_cast<GLsizei> (std::size (corners)));
    CheckAndClearGLError();
}
