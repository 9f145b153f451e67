/*
 * Attaches an OpenGL context to the root of a window and decides when frames are presented.
 * Invalid content or moving meters make the clock tick every 17 ms; each tick asks for a repaint,
 * then waits until paintOverChildren reports it done. With nothing left to show, the clock slows
 * to 75 ms. A context that fails or never gets ready is taken away by the clock, and the window is
 * drawn in software. Context, renderer and clock are made and ended together.
 */
#include "paint/Rack_OpenGLComponent.h"

#include "paint/Rack_FastPaintManager.h"
#include "paint/Rack_OpenGLRenderer.h"
#include "paint/Rack_PaintHooks.h"
#include "paint/ZTOpenGL.h"

/** Presents frames while something changes. */
class Rack_OpenGLComponent::FrameClock : private juce::Timer
{
public:
    explicit FrameClock (Rack_OpenGLComponent& o) : owner (o) { startTimer (idle); }

    void contentRepainted()
    {
        // Set, not added to, so a burst of changes ends three frames after its last one.
        owed = framesAfterChange;
        run();
    }

    /** Told by the paint pass. */
    void framePainted() { waiting = false; }

private:
    static constexpr int frame = 17, idle = 75, framesAfterChange = 3;
    static constexpr int longestStart = 30000; ///< a busy processor takes long to play a card

    void run()
    {
        // Starting a running timer begins its interval anew, so changes that come faster than
        // every 17 ms would keep it from ever ticking.
        if (getTimerInterval() != frame)
            startTimer (frame);
    }

    void rest()
    {
        // A frame asked for just before the window was hidden may never be painted, and must not
        // block the clock later.
        waiting = false;
        startTimer (idle);
    }

    void timerCallback() override
    {
        auto* window = owner.getTopLevelComponent();
        if (! owner.isShowing())
        {
            shownSince = 0;
            rest();
            return;
        }
        if (owner.renderer->HasFailed())
        {
            std::fputs (
                "The graphics card has no room for a window's picture, so the window is drawn without it.\n",
                stderr);
            owner.isRefused = true;
            // This deletes the clock while its own method runs, so nothing but the return may
            // follow.
            owner.DisableOpenGL(); // ends this clock
            return;
        }
        if (! owner.renderer->IsReady())
        {
            waitForContext();
            return;
        }
        if (waiting)
            return;

        // Moving meters renew the three frames. Otherwise 3 owed frames give three repaints,
        // counting down to 0, and the fourth tick rests.
        auto* meters = Rack_FastPaintManager::GetInstance();
        if (meters != nullptr && meters->PrepareFrame (window))
            owed = framesAfterChange;
        else if (owed > 0)
            --owed;
        else
        {
            rest();
            return;
        }

        // Set before the request, so that a frame painted right after it finds the flag and clears
        // it.
        waiting = true;
        owner.repaint();
        run();
    }

    /** The toolkit's window already covers ours, so one that stays empty must not stay for long. */
    void waitForContext()
    {
        const auto now = juce::Time::getMillisecondCounter();
        if (shownSince == 0)
            shownSince = now;
        // Windows get their contexts one after the other. A driver that refuses one does so at once, but its programs
        // may take longer.
        const auto waited =
            static_cast<int> (now - std::max (shownSince, Rack_OpenGLRenderer::GetLastStart()));
        // In milliseconds. Shown at 1000 with the last start at 5000, a window has waited 16000 at
        // 21000: too long without a raw context, whose limit is 15000, but with one it may go on
        // until 35000.
        const auto patience = owner.context->getRawContext() != nullptr ? longestStart : longestStart / 2;
        if (ZTOpenGL::IsUsable() && waited < patience)
            return;

        ZTOpenGL::Refuse ("its driver gives no context");
        owner.DisableOpenGL(); // ends this clock
    }

    Rack_OpenGLComponent& owner;
    int owed = framesAfterChange;
    // In milliseconds; 0 while the window is hidden or hasn't been waited for yet.
    juce::uint32 shownSince = 0;
    std::atomic<bool> waiting{ false }; ///< for a frame to be painted
};

Rack_OpenGLComponent::Rack_OpenGLComponent() { EnableOpenGL(); }
Rack_OpenGLComponent::~Rack_OpenGLComponent() { DisableOpenGL(); }

void Rack_OpenGLComponent::EnableOpenGL()
{
    if (context == nullptr && ! isRefused && ZTOpenGL::IsUsable())
        CreateContext();
}

void Rack_OpenGLComponent::CreateContext()
{
    // The toolkit wants renderer and version set before the context is attached. The clock comes
    // last, as its ticks use both context and renderer.
    context = std::make_shared<juce::OpenGLContext>();
    renderer = std::make_shared<Rack_OpenGLRenderer>();
    context->setOpenGLVersionRequired (juce::OpenGLContext::openGL4_1);
    context->setImageCacheSize (256 << 20);
    context->setRenderer (renderer.get());
    context->setComponentPaintingEnabled (true);
    // Frames are drawn only on request, which leaves their pace to the clock.
    context->setContinuousRepainting (false);
    context->attachTo (*this);
    clock = std::make_unique<FrameClock> (*this);
}

void Rack_OpenGLComponent::DisableOpenGL()
{
    if (context != nullptr)
        DestroyContext();
}

void Rack_OpenGLComponent::DestroyContext()
{
    // The clock goes first, since a tick would use what is taken down here. The renderer has to
    // outlive detach, which still calls it to close the context.
    clock = nullptr;
    if (context->isActive())
        juce::OpenGLContext::deactivateCurrentContext();
    context->detach();
    context->setRenderer (nullptr);
    context = nullptr;
    renderer = nullptr;
    repaint();
}

// Finds the renderer through the component the context is attached to, so the context needn't be
// current. Contexts of other components give null.
Rack_OpenGLRenderer* Rack_OpenGLComponent::GetCurrentRenderer (juce::OpenGLContext* current)
{
    auto* target =
        current != nullptr ? dynamic_cast<Rack_OpenGLComponent*> (current->getTargetComponent()) : nullptr;
    return target != nullptr ? target->renderer.get() : nullptr;
}

void Rack_OpenGLComponent::ContentRepainted()
{
    if (clock != nullptr)
        clock->contentRepainted();
}

void Rack_OpenGLComponent::paintOverChildren (juce::Graphics& g)
{
    auto* hooks = dynamic_cast<Rack_PaintHooks*> (this);
    if (hooks == nullptr || context == nullptr || juce::OpenGLContext::getCurrentContext() != context.get()
        || ! renderer->IsReady() || ! renderer->IsToolkitsContext (g.getInternalContext()))
        return;

    const auto scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    ZTGraphicsContext ours (g.getInternalContext(), juce::AffineTransform::scale (scale));
    juce::Graphics over (ours);
    // Comes before the kept picture is drawn, so that what is painted into that picture is seen in
    // this same frame.
    if (hooks->wantsFastPaint())
        hooks->fastPaint (over);
    hooks->paintCachedOpenGLImage (over);
    hooks->drawLayers (over);
    clock->framePainted();
}
