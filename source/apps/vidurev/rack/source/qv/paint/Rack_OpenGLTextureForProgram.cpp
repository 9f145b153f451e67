/*
 * Holds a texture on the card with four bytes per pixel, made from an image or from raw pixels, or
 * borrowed by name. Both ways of making one end in the same upload, and only textures made here
 * are deleted again. Upload() later replaces a part without changing the size.
 */
#include "paint/Rack_OpenGLTextureForProgram.h"

#include "paint/Rack_OpenGLUtils.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
// `rowLength` counts pixels, not bytes, and 0 means that rows are as long as the width. It is put
// back to 0 afterwards, as it would otherwise skew every later upload in this context.
GLuint upload (const void* pixels, int width, int height, int rowLength)
{
    GLuint texture = 0;
    glGenTextures (1, &texture);
    const StBindTexture bound (texture);
    glPixelStorei (GL_UNPACK_ALIGNMENT, 1);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    glPixelStorei (GL_UNPACK_ROW_LENGTH, rowLength);
    glTexImage2D (GL_TEXTURE_2D, 0, GL_RGBA, width, height, 0, GL_BGRA, GL_UNSIGNED_BYTE, pixels);
    glPixelStorei (GL_UNPACK_ROW_LENGTH, 0);
    CheckAndClearGLError();
    return texture;
}

GLuint upload (const juce::Image& image)
{
    // The name 0 stands for no texture, and glDeleteTextures ignores it, so the destructor needs
    // no special case.
    if (image.isNull())
        return 0;

    // Other formats have rows that are padded, and fewer channels.
    const auto argb = image.convertedToFormat (juce::Image::ARGB);
    const juce::Image::BitmapData pixels (argb, juce::Image::BitmapData::readOnly);
    // Bytes per row become pixels per row: 400 bytes at 4 per pixel give 100.
    return upload (pixels.data, pixels.width, pixels.height, pixels.lineStride / pixels.pixelStride);
}
} // namespace

Rack_OpenGLTextureForProgram::Rack_OpenGLTextureForProgram (const juce::Image& image)
    : name (upload (image)), width (image.getWidth()), height (image.getHeight()), owned (true)
{
}

Rack_OpenGLTextureForProgram::Rack_OpenGLTextureForProgram (const void* pixels, int w, int h, int rowLength)
    : name (upload (pixels, w, h, rowLength)), width (w), height (h), owned (true)
{
}

Rack_OpenGLTextureForProgram::Rack_OpenGLTextureForProgram (GLuint texture, int w, int h)
    : name (texture), width (w), height (h), owned (false)
{
}

Rack_OpenGLTextureForProgram::~Rack_OpenGLTextureForProgram()
{
    if (owned)
        glDeleteTextures (1, &name);
}

// `pixels` points to the first pixel of the part, while x and y say where it goes. The part has to
// lie within the texture, or the card changes nothing and reports an error.
void Rack_OpenGLTextureForProgram::Upload (const void* pixels, int x, int y, int w, int h, int rowLength)
{
    const StBindTexture bound (name);
    glPixelStorei (GL_UNPACK_ROW_LENGTH, rowLength);
    glTexSubImage2D (GL_TEXTURE_2D, 0, x, y, w, h, GL_BGRA, GL_UNSIGNED_BYTE, pixels);
    glPixelStorei (GL_UNPACK_ROW_LENGTH, 0);
    CheckAndClearGLError();
}
