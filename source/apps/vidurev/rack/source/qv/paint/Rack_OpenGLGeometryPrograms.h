#pragma once

#include "paint/Rack_OpenGLProgram.h"
#include "paint/Rack_Painter.h"

/** Programs for line art. Their colour is the current fill, and with a gradient or a picture as fill most draw nothing. */
class Rack_OpenGLGeometryProgram : public Rack_OpenGLProgram
{
public:
    using Points = std::vector<juce::Point<float>>;

    using Rack_OpenGLProgram::Rack_OpenGLProgram;
    bool Initialize (juce::OpenGLContext&) override;

protected:
    /** Everything that is set while one of them draws. */
    class StDraw
    {
    public:
        StDraw (const Rack_OpenGLGeometryProgram&, juce::Graphics&, juce::OpenGLContext&,
                juce::Rectangle<int> clip, GLenum sourceFactor);

        const Rack_OpenGLUtils::TransformCoordinates to;

    private:
        const Rack_OpenGLUtils::StUseProgram use;
        const Rack_OpenGLUtils::StSetBlendMode blend;
        const Rack_OpenGLUtils::StBindBuffer buffer;
    };

    void drawPoints (GLenum mode, const juce::Point<float>*, size_t count) const;

    GLint position = -1;

private:
    GLint localToGlobal = -1, yFlip = -1, globalToNormalized = -1;
};

class Rack_OpenGLLineSegmentsProgram : public Rack_OpenGLGeometryProgram
{
public:
    Rack_OpenGLLineSegmentsProgram (GLuint, size_t);
    void DrawLineSegments (juce::Graphics&, juce::OpenGLContext&, const Points&, float thickness);

    /** The six corners of a segment's two triangles. */
    static std::array<juce::Point<float>, 6> triangles (juce::Point<float> from, juce::Point<float> to,
                                                        float thickness, float scale);
};

class Rack_OpenGLLineProgram : public Rack_OpenGLGeometryProgram
{
public:
    Rack_OpenGLLineProgram (GLuint, size_t);
    void DrawLine (juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&, const Points&,
                   float thickness);

    /** Where strips begin and how long they are, when the buffer holds `capacity` points: each begins where the one before
        ends. */
    static std::vector<std::pair<size_t, size_t>> strips (size_t points, size_t capacity);
};

class Rack_OpenGLPointsProgram : public Rack_OpenGLGeometryProgram
{
public:
    Rack_OpenGLPointsProgram (GLuint, size_t);
    void DrawPoints (juce::Graphics&, juce::OpenGLContext&, const Points&, float size);
};

class Rack_OpenGLVLineSegmentsProgram : public Rack_OpenGLGeometryProgram
{
public:
    Rack_OpenGLVLineSegmentsProgram (GLuint, size_t);
    void DrawVLineSegments (juce::Graphics&, juce::OpenGLContext&, const std::vector<float>& x, float top,
                            float height, const juce::uint32* colours);
};

class Rack_OpenGLRectsProgram : public Rack_OpenGLGeometryProgram
{
public:
    Rack_OpenGLRectsProgram (GLuint, size_t);
    bool Initialize (juce::OpenGLContext&) override;
    void Shutdown (juce::OpenGLContext&) override;
    void FillFloatRects (juce::Graphics&, juce::Rectangle<int> clip, juce::OpenGLContext&,
                         const std::vector<juce::Rectangle<float>>&);

private:
    GLuint indexBuffer = 0;
};

/** Draws a filled band whose upper and lower edge are given for each column of pixels. */
class Rack_OpenGLOverviewProgram : public Rack_OpenGLGeometryProgram
{
public:
    struct Column
    {
        float x, top, bottom; ///< the line that covers the band and its smoothed edges
        juce::uint32 colour;
    };

    Rack_OpenGLOverviewProgram (GLuint, size_t);
    bool Initialize (juce::OpenGLContext&) override;
    void Shutdown (juce::OpenGLContext&) override;
    void DrawOverview (juce::Graphics&, juce::OpenGLContext&, const overviews_t&);

    static std::vector<Column> columns (const overviews_t&, float scale);

private:
    GLuint edges = 0; ///< a texture with the values of the columns that are drawn
};
