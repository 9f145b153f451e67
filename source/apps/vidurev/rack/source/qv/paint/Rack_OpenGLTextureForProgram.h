#pragma once

#include "ZTToolkit.h"

/** A picture on the graphics card. Make it and let it go on the render thread of its context. */
class Rack_OpenGLTextureForProgram
{
public:
    /** Nothing is uploaded of an empty picture. */
    explicit Rack_OpenGLTextureForProgram (const juce::Image&);

    /** Pixels of four bytes, blue first; null for an empty texture. */
    Rack_OpenGLTextureForProgram (const void* pixels, int width, int height, int rowLength);

    /** One that somebody else owns. */
    Rack_OpenGLTextureForProgram (GLuint texture, int width, int height);

    ~Rack_OpenGLTextureForProgram();

    void Upload (const void* pixels, int x, int y, int width, int height, int rowLength);

    const GLuint name;
    const int width, height;

private:
    const bool owned;

    JUCE_DECLARE_NON_COPYABLE (Rack_OpenGLTextureForProgram)
};
