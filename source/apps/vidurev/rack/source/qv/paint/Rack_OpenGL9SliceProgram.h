#pragma once

#include "paint/Rack_OpenGLBatches.h"
#include "paint/Rack_OpenGLProgram.h"
#include "paint/ZTMemoryBlock.h"

/** Draws a picture cut into three by three slices, whose corners keep their size while the others stretch. */
class Rack_OpenGL9SliceProgram : public Rack_OpenGLProgram
{
public:
    struct gl_9slice_vertex
    {
        float x, y, u, v;
    };

    /** Where the slices begin and end: drawn, and as fractions of the picture. */
    struct Grid
    {
        Grid (juce::Rectangle<int> area, int imageWidth, int imageHeight, bool halfScale,
              const juce::BorderSize<int>* borders);

        std::array<float, 4> x, y, u, v;
    };

    /** What is sent to the card: pictures one after the other, each with its own count. */
    struct Mesh
    {
        /** Adds the slices that the clip leaves. */
        void add (const Grid&, juce::Rectangle<float> clip, const Rack_OpenGLUtils::TransformCoordinates&);
        void clear();

        struct Draw
        {
            size_t vertices, indices;
        };
        std::vector<Draw> draws;
        ZTMemoryBlock<gl_9slice_vertex> vertices;
        ZTMemoryBlock<GLushort> indices; ///< they count all vertices, modulo 65536
    };

    Rack_OpenGL9SliceProgram (GLuint vertexBuffer, size_t vertexBufferSize);

    bool Initialize (juce::OpenGLContext&) override;
    void Shutdown (juce::OpenGLContext&) override;

    /** A batch of 0 draws at once. */
    void Draw9SliceImage (juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&,
                          const std::string& name, const juce::Image&, juce::Rectangle<int> area,
                          bool halfScale, float alpha, const juce::BorderSize<int>* borders, bool fill,
                          unsigned batch);

    bool FlushBatchImagesUpToID (juce::Graphics&, juce::OpenGLContext&, unsigned batch);

private:
    struct DrawParams : Mesh
    {
        void Reset();

        std::shared_ptr<Rack_OpenGLTextureForProgram> texture;
        float alpha = 1;
        bool filled = false;
        juce::Colour colour;
    };

    void DrawImageWithParams (juce::Graphics&, const DrawParams&);

    Rack_OpenGLBatches<DrawParams> batches{ 256 };
    DrawParams immediate;
    GLuint indexBuffer = 0;
    GLint position = -1, texCoord = -1, alphaFactor = -1, fillColor = -1, fillAlphaWithColor = -1;
};
