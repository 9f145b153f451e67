#pragma once

#include "paint/Rack_OpenGLProgram.h"
#include "paint/Rack_OpenGLTextureForProgram.h"

/** Draws text whose picture is three times as fine as the screen, with a coverage of its own for each colour of a pixel. */
class Rack_OpenGLTextProgram : public Rack_OpenGLProgram
{
public:
    using Texture = std::shared_ptr<Rack_OpenGLTextureForProgram>;

    Rack_OpenGLTextProgram (GLuint vertexBuffer, size_t vertexBufferSize);

    bool Initialize (juce::OpenGLContext&) override;

    /** The source counts texels. */
    void DrawImage (juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&, const Texture&,
                    juce::Rectangle<int> destination, juce::Rectangle<int> source);

    /** An empty texture that is at least as large, for whoever needs one for a moment. */
    Texture StockTexture (int width, int height, juce::OpenGLContext&);

private:
    Texture stock;
    GLint position = -1, texCoord = -1, localToGlobal = -1, yFlip = -1, globalToNormalized = -1, xStep = -1,
          gradColor0 = -1, gradColor1 = -1, gradPoint0 = -1, gradPoint1 = -1;
};
