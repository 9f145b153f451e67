#pragma once

#include "paint/Rack_OpenGLBatches.h"
#include "paint/Rack_OpenGLProgram.h"
#include "paint/ZTMemoryBlock.h"

/** Draws a part of a picture into a rectangle: as it is, filled with the current colour, or tinted by it. */
class Rack_OpenGLImageProgram : public Rack_OpenGLProgram
{
public:
    using Texture = std::shared_ptr<Rack_OpenGLTextureForProgram>;

    Rack_OpenGLImageProgram (GLuint vertexBuffer, size_t vertexBufferSize);

    bool Initialize (juce::OpenGLContext&) override;
    void Shutdown (juce::OpenGLContext&) override;

    /** The source counts pixels of the picture. A batch of 0 draws at once. */
    void DrawImage (juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&, const std::string& name,
                    const juce::Image&, juce::Rectangle<int> destination, juce::Rectangle<int> source,
                    float alpha, bool fill, unsigned batch);

    /** The source may have a negative height, which turns it upside down. `replace` copies without blending. */
    void DrawImage (juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&, Texture,
                    juce::Rectangle<int> destination, int sourceX, int sourceY, int sourceWidth,
                    int sourceHeight, float alpha, bool fill, bool colourBlend, bool replace);

    /** An empty texture that is at least as large, for whoever needs one for a moment. */
    Texture StockTexture (int width, int height, juce::OpenGLContext&);

    bool FlushBatchImagesUpToID (juce::Graphics&, juce::OpenGLContext&, unsigned batch);

private:
    enum Mode
    {
        asItIs,
        filled,
        tinted,
        tintedByGradient
    };

    struct gl_image_vertex
    {
        float x, y, u, v;
    };

    struct DrawParams
    {
        void Reset();

        Texture texture;
        float alpha = 1;
        Mode mode = asItIs;
        juce::Colour colours[2];
        float gradientX[2] = {};
        bool replace = false;
        ZTMemoryBlock<gl_image_vertex> vertices;
    };

    bool PrecomputeParams (DrawParams&, juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&,
                           juce::Rectangle<float> destination, juce::Point<float> source,
                           juce::Point<float> sourceSize, float alpha, bool fill, bool colourBlend);
    void DrawImageWithParams (juce::Graphics&, const DrawParams&);

    Rack_OpenGLBatches<DrawParams> batches{ 1024 };
    DrawParams immediate;
    Texture stock;
    GLuint indexBuffer = 0;
    GLint position = -1, texCoord = -1, fillColor = -1, fillAlphaWithColor = -1, alphaFactor = -1,
          useColorBlending = -1, gradColor0 = -1, gradColor1 = -1, gradPoint0 = -1, gradPoint1 = -1;
};
