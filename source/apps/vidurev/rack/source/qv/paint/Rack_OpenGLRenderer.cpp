/*
 * Builds a window's programs and their shared vertex buffer when its context arrives, and takes
 * them down while that context is still current. newOpenGLContextCreated() decides whether `ready`
 * is set, and openGLContextClosing() clears it before anything is let go. Between the two,
 * pictures handed to ThrowAway() wait under a lock until renderOpenGL() drops them. Flush() and
 * IsToolkitsContext() rely on what the creation step left in `flusher` and `contextType`.
 */
#include "paint/Rack_OpenGLRenderer.h"

#include "paint/Rack_OpenGLCachedImage.h"
#include "paint/ZTOpenGL.h"

using namespace juce::gl;

template <typename Visit>
void Rack_OpenGLRenderer::forEachProgram (Visit&& visit)
{
    visit (programs.lineSegments);
    visit (programs.line);
    visit (programs.vLineSegments);
    visit (programs.points);
    visit (programs.rects);
    visit (programs.overview);
    visit (programs.image);
    visit (programs.nineSlice);
    visit (programs.text);
}

void Rack_OpenGLRenderer::newOpenGLContextCreated()
{
    auto& context = *juce::OpenGLContext::getCurrentContext();

    glGenBuffers (1, &vertexBuffer);
    {
        const Rack_OpenGLUtils::StBindBuffer bound (GL_ARRAY_BUFFER, vertexBuffer);
        glBufferData (GL_ARRAY_BUFFER, bufferSize, nullptr, GL_STREAM_DRAW);
    }

    juce::String problem;
    // The class to make comes from the pointer's static type, so this works while the pointer is
    // null. A program that fails is shut down and stays null while the rest still load, and only
    // the first failure's text is kept.
    forEachProgram (
        [&] (auto& program)
        {
            using Program = typename std::decay_t<decltype (program)>::element_type;
            program = std::make_shared<Program> (vertexBuffer, bufferSize);
            if (! program->Initialize (context))
            {
                if (problem.isEmpty())
                    problem = program->GetProblem();
                program->Shutdown (context);
                program = nullptr;
            }
        });

    // Drawing nothing with a program of our own makes the toolkit finish what it has queued and drop its own program.
    flusher = std::make_unique<juce::OpenGLGraphicsContextCustomShader> (
        "void main() { gl_FragColor = frontColour; }");
    {
        const auto example = juce::createOpenGLGraphicsContext (context, 1, 1);
        // Through the reference, typeid gives the class that was really made. The type_info
        // outlives the example, so a plain pointer to it can be kept.
        const auto& type = *example;
        contextType = &typeid (type);
    }

    // Set before `ready`, so that whoever sees the window ready also finds the new time.
    lastStart = juce::Time::getMillisecondCounter();
    if (programs.image != nullptr && programs.nineSlice != nullptr && context.areShadersAvailable())
        ready = true;
    else
        ZTOpenGL::Refuse (problem.isNotEmpty() ? problem.toRawUTF8() : "its driver takes no programs");

    static std::atomic<bool> told{ false };
    if (ready && problem.isNotEmpty() && ! told.exchange (true))
        std::fprintf (stderr, "Not everything can be drawn with OpenGL: %s\n", problem.toRawUTF8());

    // The toolkit would leave it current on this thread when it gives up the first frame, and nobody else could end it.
    juce::OpenGLContext::deactivateCurrentContext();
}

void Rack_OpenGLRenderer::ThrowAway (std::shared_ptr<juce::OpenGLFrameBuffer> picture)
{
    const std::lock_guard<std::mutex> guard (discardedLock);
    discarded.push_back (std::move (picture));
}

void Rack_OpenGLRenderer::renderOpenGL()
{
    const std::lock_guard<std::mutex> guard (discardedLock);
    discarded.clear();
}

void Rack_OpenGLRenderer::openGLContextClosing()
{
    ready = false;
    // Called directly, because the discarded pictures have to go while the context can still free
    // them.
    renderOpenGL();
    auto& context = *juce::OpenGLContext::getCurrentContext();
    Rack_OpenGLCachedImage::OpenGLContextIsDestoying (context);

    forEachProgram (
        [&] (auto& program)
        {
            if (program != nullptr)
                program->Shutdown (context);
            program = nullptr;
        });
    flusher = nullptr;
    // The name is zeroed as it is taken, so a second close would delete nothing.
    if (const GLuint name = std::exchange (vertexBuffer, 0))
        glDeleteBuffers (1, &name);
}

void Rack_OpenGLRenderer::Flush (juce::LowLevelGraphicsContext& context) const
{
    if (flusher != nullptr)
        flusher->fillRect (context, {});
}

bool Rack_OpenGLRenderer::IsToolkitsContext (juce::LowLevelGraphicsContext& context) const
{
    return contextType != nullptr && typeid (context) == *contextType;
}
