#pragma once

#include "paint/Rack_OpenGL9SliceProgram.h"
#include "paint/Rack_OpenGLGeometryPrograms.h"
#include "paint/Rack_OpenGLImageProgram.h"
#include "paint/Rack_OpenGLTextProgram.h"

/** What one window keeps on the graphics card: the programs, and the buffer that they stream their vertices through.

    All of it lives as long as the toolkit's context, which ends whenever the window is hidden. Who lets go of what follows
    from one rule: the message thread never waits for the render thread, which draws all windows and may be waiting for
    the message thread. So nothing is ever queued with the toolkit, which finishes its queue before it ends a context;
    what is thrown away lies here until the render thread comes by, or the context closes.
*/
class Rack_OpenGLRenderer : public juce::OpenGLRenderer
{
public:
    /** Has the toolkit draw what it has queued, and forget which program is current. */
    void Flush (juce::LowLevelGraphicsContext& toolkitsContext) const;

    /** Whether a context is one that the toolkit draws this window with. */
    bool IsToolkitsContext (juce::LowLevelGraphicsContext&) const;

    /** True once a context has come with the programs that windows need. */
    bool IsReady() const { return ready; }

    /** When a window last became ready. */
    static juce::uint32 GetLastStart() { return lastStart; }

    /** Frees a picture with the next frame. */
    void ThrowAway (std::shared_ptr<juce::OpenGLFrameBuffer>);

    /** For a card that has no room for the window's picture. */
    void GiveUp() { failed = true; }
    bool HasFailed() const { return failed; }

    void newOpenGLContextCreated() override;
    void renderOpenGL() override;
    void openGLContextClosing() override;

    /** Null for a program that the driver didn't take. */
    struct Programs
    {
        std::shared_ptr<Rack_OpenGLLineSegmentsProgram> lineSegments;
        std::shared_ptr<Rack_OpenGLLineProgram> line;
        std::shared_ptr<Rack_OpenGLVLineSegmentsProgram> vLineSegments;
        std::shared_ptr<Rack_OpenGLPointsProgram> points;
        std::shared_ptr<Rack_OpenGLRectsProgram> rects;
        std::shared_ptr<Rack_OpenGLOverviewProgram> overview;
        std::shared_ptr<Rack_OpenGLImageProgram> image;
        std::shared_ptr<Rack_OpenGL9SliceProgram> nineSlice;
        std::shared_ptr<Rack_OpenGLTextProgram> text;
    };
    Programs programs;

private:
    /** Calls `visit` with each program, in this order. */
    template <typename Visit>
    void forEachProgram (Visit&&);

    static constexpr size_t bufferSize = 32768;

    GLuint vertexBuffer = 0;
    std::unique_ptr<juce::OpenGLGraphicsContextCustomShader> flusher;
    const std::type_info* contextType = nullptr;
    std::atomic<bool> ready{ false }, failed{ false };

    std::mutex discardedLock;
    std::vector<std::shared_ptr<juce::OpenGLFrameBuffer>> discarded;
    static inline std::atomic<juce::uint32> lastStart{ 0 };
};
