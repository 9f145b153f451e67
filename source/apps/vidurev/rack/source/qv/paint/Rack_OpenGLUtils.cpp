/*
 * Maps painted coordinates to the card's and wraps changes of the card's state in objects that
 * live for a scope. TransformCoordinates measures against the innermost frame buffer listed in
 * sFrames(), or against the component when there is none; StJuceBindFrameBuffer keeps that list.
 * The state objects read the old values in the constructor, before changing them, so nested ones
 * have to end in reverse order, as locals do. StScissorClip also flushes the toolkit, so it
 * belongs before other changes of state.
 */
#include "paint/Rack_OpenGLUtils.h"

using namespace juce::gl;

namespace Rack_OpenGLUtils
{
bool CheckAndClearGLError()
{
    // A context that is lost may answer with errors for ever.
    int errors = 0;
    // More than one error can be pending, so a single call wouldn't clear them. After 16 it gives
    // up.
    while (glGetError() != GL_NO_ERROR && errors < 16)
        ++errors;
    return errors == 0;
}

bool ClipImageRects (const juce::Rectangle<float>& clip, float& x, float& y, float& width, float& height,
                     float& sourceX, float& sourceY, float& sourceWidth, float& sourceHeight)
{
    const juce::Rectangle<float> destination (x, y, width, height);
    if (clip.contains (destination))
        return false;

    // Works on one axis at a time. With a clip from 0 to 100, a destination at -10 of length 40
    // and a source at 0 of length 80, each pixel takes 2 of the source: the destination becomes 0
    // and 30, the source 20 and 60. A source that is upside down gives a negative `perPixel`, so
    // its start moves the other way.
    const auto cut = [] (float clipStart, float clipEnd, float& start, float& length, float& sourceStart,
                         float& sourceLength)
    {
        const float perPixel = juce::approximatelyEqual (length, 0.0f) ? 0.0f : sourceLength / length;
        // Both overhangs are measured before `start` and `length` change, as each depends on the
        // old values.
        const float before = juce::jmax (0.0f, clipStart - start);
        const float after = juce::jmax (0.0f, start + length - clipEnd);
        start += before;
        length -= before + after;
        sourceStart += before * perPixel;
        sourceLength -= (before + after) * perPixel;
    };
    cut (clip.getX(), clip.getRight(), x, width, sourceX, sourceWidth);
    cut (clip.getY(), clip.getBottom(), y, height, sourceY, sourceHeight);
    return true;
}

std::vector<juce::Rectangle<int>>& sFrames()
{
    // One list per thread, since each thread has its own current context and its own nesting of
    // frame buffers.
    static thread_local std::vector<juce::Rectangle<int>> frames;
    return frames;
}

//======================================================================================================================
TransformCoordinates::TransformCoordinates (juce::OpenGLContext& context, juce::Graphics& g)
    : TransformCoordinates (sFrames().empty() ? context.getTargetComponent()->getLocalBounds()
                                              : sFrames().back(),
                            static_cast<float> (context.getRenderingScale()), ZTGraphics::getTransform (g))
{
}

// The frame is in logical units, the factors are for pixels. 400 by 300 at scale 2 is 800 by 600
// pixels, so `xToNormalised` is 2 / 800 and `yFlip` is 600.
TransformCoordinates::TransformCoordinates (juce::Rectangle<int> frame, float renderScale,
                                            const juce::AffineTransform& t)
    : transform (t), scale (renderScale),
      xToNormalised (2.0f / (static_cast<float> (frame.getWidth()) * renderScale)),
      yToNormalised (2.0f / (static_cast<float> (frame.getHeight()) * renderScale)),
      yFlip (static_cast<float> (frame.getHeight()) * renderScale)
{
}

juce::Point<float> TransformCoordinates::normalised (float x, float y) const
{
    // The transform has to include the scale to pixels already. In a target of 800 by 600 pixels,
    // the pixel 400, 150 lands at 0, 0.5: y is turned over first, because the card counts upwards.
    const float globalX = transform.mat00 * x + transform.mat02;
    const float globalY = transform.mat11 * y + transform.mat12;
    return { globalX * xToNormalised - 1.0f, (yFlip - globalY) * yToNormalised - 1.0f };
}

std::array<float, 9> TransformCoordinates::localToGlobal() const
{
    // Row by row, for shaders that multiply with the vector on the left and upload without
    // transposing. The last row is zero, so only x and y of the product mean anything.
    return { transform.mat00,
             transform.mat01,
             transform.mat02,
             transform.mat10,
             transform.mat11,
             transform.mat12,
             0,
             0,
             0 };
}

std::array<float, 9> TransformCoordinates::globalToNormalised() const
{
    return { xToNormalised, 0, -1, 0, yToNormalised, -1, 0, 0, 0 };
}

//======================================================================================================================
StOpenGLContext::StOpenGLContext (juce::OpenGLContext& context)
    : previous (juce::OpenGLContext::getCurrentContext())
{
    if (! context.isActive())
        context.makeActive();
}

StOpenGLContext::~StOpenGLContext()
{
    // When no context was current, none is left current. When this one already was, nothing
    // changes here.
    if (previous == nullptr)
        juce::OpenGLContext::deactivateCurrentContext();
    else if (! previous->isActive())
        previous->makeActive();
}

StScissorClip::StScissorClip (const TransformCoordinates& to, juce::Graphics& g, bool enable,
                              juce::Rectangle<int> area)
    : wasEnabled (glIsEnabled (GL_SCISSOR_TEST) != GL_FALSE)
{
    // Old errors are dropped first, so that later checks don't report them as their own.
    CheckAndClearGLError();
    // What is queued was meant for the old clip, so it has to be drawn before the scissor changes.
    ZTGraphics::flush (g);
    if (! enable)
    {
        glDisable (GL_SCISSOR_TEST);
        return;
    }

    auto corner = area.getPosition().toFloat();
    corner.applyTransform (to.transform);
    const float height = static_cast<float> (area.getHeight()) * to.scale;
    glEnable (GL_SCISSOR_TEST);
    // The card wants the lower left corner, counted from the bottom. With `yFlip` 600, a top edge
    // at 100 and a height of 100 pixels, that is 400.
    glScissor (static_cast<GLint> (corner.x), static_cast<GLint> (to.yFlip - corner.y - height),
               static_cast<GLsizei> (static_cast<float> (area.getWidth()) * to.scale),
               static_cast<GLsizei> (height));
}

StScissorClip::~StScissorClip()
{
    if (! wasEnabled)
        glDisable (GL_SCISSOR_TEST);
    CheckAndClearGLError();
}

StUseProgram::StUseProgram (const TransformCoordinates& to, juce::Graphics& g, bool enableClip,
                            juce::Rectangle<int> area, GLuint program)
    : clip (to, g, enableClip, area)
{
    // The member `clip` is built before this, so the toolkit's queue is drawn before our program
    // takes over. The program stays current when the object ends.
    glUseProgram (program);
}

namespace
{
GLuint boundBuffer (GLenum target)
{
    GLint bound = 0;
    glGetIntegerv (target == GL_ARRAY_BUFFER ? GL_ARRAY_BUFFER_BINDING : GL_ELEMENT_ARRAY_BUFFER_BINDING,
                   &bound);
    return static_cast<GLuint> (bound);
}
} // namespace

StBindBuffer::StBindBuffer (GLenum bufferTarget)
    : target (bufferTarget), previous (boundBuffer (bufferTarget))
{
}

StBindBuffer::StBindBuffer (GLenum bufferTarget, GLuint buffer) : StBindBuffer (bufferTarget)
{
    if (buffer != previous)
        glBindBuffer (target, buffer);
}

StBindBuffer::~StBindBuffer()
{
    // Asked again instead of remembered, since other code may have bound something else in the
    // meantime.
    if (boundBuffer (target) != previous)
        glBindBuffer (target, previous);
}

StBindTexture::StBindTexture (GLuint texture)
{
    glGetIntegerv (GL_ACTIVE_TEXTURE, &unit);
    // Each unit has a binding of its own, so the first unit has to be active before the old
    // texture is read.
    glActiveTexture (GL_TEXTURE0);
    glGetIntegerv (GL_TEXTURE_BINDING_2D, &previous);
    glBindTexture (GL_TEXTURE_2D, texture);
}

StBindTexture::~StBindTexture()
{
    // Other code may have switched units since, and the old texture has to go back to the first
    // one.
    glActiveTexture (GL_TEXTURE0);
    glBindTexture (GL_TEXTURE_2D, static_cast<GLuint> (previous));
    glActiveTexture (static_cast<GLenum> (unit));
}

StBindFramebuffer::StBindFramebuffer()
{
    glGetIntegerv (GL_DRAW_FRAMEBUFFER_BINDING, &draw);
    glGetIntegerv (GL_READ_FRAMEBUFFER_BINDING, &read);
}

StBindFramebuffer::~StBindFramebuffer()
{
    // Drawing and reading can have different frame buffers, so each is put back by itself.
    glBindFramebuffer (GL_DRAW_FRAMEBUFFER, static_cast<GLuint> (draw));
    glBindFramebuffer (GL_READ_FRAMEBUFFER, static_cast<GLuint> (read));
}

StJuceBindFrameBuffer::StJuceBindFrameBuffer (juce::OpenGLFrameBuffer& buffer, float scale)
    : frameBuffer (buffer)
{
    frameBuffer.makeCurrentRenderingTarget();
    // Logical size, as for a component: 800 pixels at scale 2 are listed as 400.
    // TransformCoordinates multiplies by the rendering scale again, so both scales should agree.
    sFrames().push_back ({ juce::roundToInt (static_cast<float> (buffer.getWidth()) / scale),
                           juce::roundToInt (static_cast<float> (buffer.getHeight()) / scale) });
}

StJuceBindFrameBuffer::~StJuceBindFrameBuffer()
{
    // After this body, the member `previous` binds the outer frame buffer again, whatever the
    // release has left bound. By then the outer size is also last in the list.
    sFrames().pop_back();
    frameBuffer.releaseAsRenderingTarget();
}

StViewport::StViewport (int x, int y, int width, int height)
{
    glGetIntegerv (GL_VIEWPORT, previous);
    glViewport (x, y, width, height);
    CheckAndClearGLError();
}

StViewport::~StViewport()
{
    glViewport (previous[0], previous[1], previous[2], previous[3]);
    CheckAndClearGLError();
}

StSetBlendMode::StSetBlendMode (GLenum sourceColour, GLenum destinationColour, GLenum sourceAlpha,
                                GLenum destinationAlpha)
    : wasEnabled (glIsEnabled (GL_BLEND) != GL_FALSE)
{
    // In the order that glBlendFuncSeparate takes them, which the destructor relies on.
    const GLenum names[] = { GL_BLEND_SRC_RGB, GL_BLEND_DST_RGB, GL_BLEND_SRC_ALPHA, GL_BLEND_DST_ALPHA };
    for (size_t i = 0; i < std::size (names); ++i)
        glGetIntegerv (names[i], &previous[i]);

    glEnable (GL_BLEND);
    glBlendFuncSeparate (sourceColour, destinationColour, sourceAlpha, destinationAlpha);
}

StSetBlendMode::~StSetBlendMode()
{
    // The factors go back even if blending was off, for whoever turns it on next without setting
    // them.
    glBlendFuncSeparate (static_cast<GLenum> (previous[0]), static_cast<GLenum> (previous[1]),
                         static_cast<GLenum> (previous[2]), static_cast<GLenum> (previous[3]));
    if (! wasEnabled)
        glDisable (GL_BLEND);
}

StSetPointSize::StSetPointSize (float size)
{
    glGetFloatv (GL_POINT_SIZE, &previous);
    glPointSize (size);
}

StSetPointSize::~StSetPointSize() { glPointSize (previous); }
} // namespace Rack_OpenGLUtils
