#pragma once

#include "paint/ZTGraphicsContext.h"

/** What all programs on the graphics card share: where a point lies on the screen, and objects that change the card's
    state and put it back. Only where a context is current.
*/
namespace Rack_OpenGLUtils
{
/** Forgets pending errors; false when there were any. */
bool CheckAndClearGLError();

/** Cuts a destination back to the clip, and its source by as much; false when nothing sticks out. A source of negative
    height is upside down. */
bool ClipImageRects (const juce::Rectangle<float>& clip, float& x, float& y, float& width, float& height,
                     float& sourceX, float& sourceY, float& sourceWidth, float& sourceHeight);

/** The logical size of the frame buffers that are bound on this thread, the current one last. None when drawing goes to
    the window itself. */
std::vector<juce::Rectangle<int>>& sFrames();

/** From the coordinates of the component that is painted to those of the card, which go from -1 to 1 and upwards. */
struct TransformCoordinates
{
    TransformCoordinates (juce::OpenGLContext&, juce::Graphics&);
    TransformCoordinates (juce::Rectangle<int> frame, float scale, const juce::AffineTransform&);

    /** Scale and translation only. */
    juce::Point<float> normalised (float x, float y) const;

    /** The same as matrices for a shader. */
    std::array<float, 9> localToGlobal() const;
    std::array<float, 9> globalToNormalised() const;

    juce::AffineTransform transform;
    float scale, xToNormalised, yToNormalised, yFlip;
};

//======================================================================================================================
class StOpenGLContext
{
public:
    explicit StOpenGLContext (juce::OpenGLContext&);
    ~StOpenGLContext();

private:
    juce::OpenGLContext* const previous;
};

/** Cuts everything to a rectangle, once the toolkit has drawn what it had queued. */
class StScissorClip
{
public:
    StScissorClip (const TransformCoordinates&, juce::Graphics&, bool enable, juce::Rectangle<int>);
    ~StScissorClip();

private:
    const bool wasEnabled;
};

class StUseProgram
{
public:
    StUseProgram (const TransformCoordinates&, juce::Graphics&, bool enableClip, juce::Rectangle<int>,
                  GLuint program);

private:
    const StScissorClip clip;
};

/** `target` is GL_ARRAY_BUFFER or GL_ELEMENT_ARRAY_BUFFER. */
class StBindBuffer
{
public:
    StBindBuffer (GLenum target, GLuint buffer);
    /** Only puts back what is bound now. */
    explicit StBindBuffer (GLenum target);
    ~StBindBuffer();

private:
    const GLenum target;
    const GLuint previous;
};

/** On the first texture unit, which all our programs read. */
class StBindTexture
{
public:
    explicit StBindTexture (GLuint texture);
    ~StBindTexture();

private:
    GLint unit = 0, previous = 0;
};

class StBindFramebuffer
{
public:
    StBindFramebuffer();
    ~StBindFramebuffer();

private:
    GLint draw = 0, read = 0;
};

class StJuceBindFrameBuffer
{
public:
    StJuceBindFrameBuffer (juce::OpenGLFrameBuffer&, float scale);
    ~StJuceBindFrameBuffer();

private:
    const StBindFramebuffer previous;
    juce::OpenGLFrameBuffer& frameBuffer;
};

class StViewport
{
public:
    StViewport (int x, int y, int width, int height);
    ~StViewport();

private:
    GLint previous[4] = {};
};

class StSetBlendMode
{
public:
    StSetBlendMode (GLenum sourceColour, GLenum destinationColour, GLenum sourceAlpha,
                    GLenum destinationAlpha);
    StSetBlendMode (GLenum source, GLenum destination)
        : StSetBlendMode (source, destination, source, destination)
    {
    }
    ~StSetBlendMode();

private:
    GLint previous[4] = {};
    const bool wasEnabled;
};

class StSetPointSize
{
public:
    explicit StSetPointSize (float size);
    ~StSetPointSize();

private:
    float previous = 1;
};
} // namespace Rack_OpenGLUtils
