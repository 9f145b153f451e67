/*
 * Keeps a component's picture in a frame buffer on the graphics card, so that a repaint costs only
 * the areas that have become invalid. A paint first asks findCard whether it draws the component's
 * own window; if not, the component is painted directly. Otherwise PaintToTexture repaints what
 * `valid` lacks and BlitImage draws the frame into the window. Invalidation paints nothing itself:
 * it shrinks `valid` and wakes the clock of the surrounding Rack_OpenGLComponent. The frame and
 * its context are set and dropped together, also when the context closes.
 */
#include "paint/Rack_OpenGLCachedImage.h"

#include "paint/Rack_OpenGLComponent.h"
#include "paint/Rack_OpenGLRenderer.h"

using namespace juce::gl;
using namespace Rack_OpenGLUtils;

namespace
{
/** More separate places than this are painted as one. */
constexpr int mostPasses = 4;

float scaleOf (juce::Graphics& g) { return g.getInternalContext().getPhysicalPixelScaleFactor(); }
} // namespace

std::set<Rack_OpenGLCachedImage*>& Rack_OpenGLCachedImage::s_caches()
{
    static std::set<Rack_OpenGLCachedImage*> all;
    return all;
}

Rack_OpenGLCachedImage::Rack_OpenGLCachedImage (juce::Component& o) : owner (o) { s_caches().insert (this); }

Rack_OpenGLCachedImage::~Rack_OpenGLCachedImage()
{
    // OpenGLContextIsDestoying follows each pointer in the set, so a destroyed image must not stay
    // there.
    s_caches().erase (this);
    freeAtOpenGLThread();
}

bool Rack_OpenGLCachedImage::invalidateAll()
{
    valid.clear();
    if (auto* card = owner.findParentComponentOfClass<Rack_OpenGLComponent>())
        card->ContentRepainted();
    // True lets the toolkit pass the repaint on to the window; false would end it here.
    return true;
}

bool Rack_OpenGLCachedImage::invalidate (const juce::Rectangle<int>& area)
{
    valid.subtract (area);
    if (auto* card = owner.findParentComponentOfClass<Rack_OpenGLComponent>())
        card->ContentRepainted();
    return true;
}

void Rack_OpenGLCachedImage::releaseResources() { freeAtOpenGLThread(); }

void Rack_OpenGLCachedImage::forgetFrame()
{
    valid.clear();
    frameBuffer = nullptr;
    context = nullptr;
}

// Hands the frame to the renderer of its context instead of deleting it here, where that context
// may not be current.
void Rack_OpenGLCachedImage::freeAtOpenGLThread()
{
    // A frame only exists as long as its context, so that is still attached.
    if (auto* renderer =
            frameBuffer != nullptr ? Rack_OpenGLComponent::GetCurrentRenderer (context) : nullptr)
        renderer->ThrowAway (std::move (frameBuffer));
    // Needed without a renderer too: with `valid` cleared, the next frame is painted in full.
    forgetFrame();
}

void Rack_OpenGLCachedImage::OpenGLContextIsDestoying (juce::OpenGLContext& closing)
{
    for (auto* image : s_caches())
    {
        // Images without a frame have a null context and are skipped here, so frameBuffer is never
        // null below.
        if (image->context != &closing)
            continue;

        image->frameBuffer->release();
        image->forgetFrame();
    }
}

Rack_OpenGLComponent* Rack_OpenGLCachedImage::findCard (juce::Graphics& g) const
{
    auto* card = owner.findParentComponentOfClass<Rack_OpenGLComponent>();
    auto* current = juce::OpenGLContext::getCurrentContext();
    if (card == nullptr || current == nullptr || current != card->GetOpenGLContext())
        return nullptr;

    // A current context isn't enough, as g may draw somewhere else meanwhile. The renderer is
    // asked about the toolkit's own context, so our wrapper has to come off first.
    auto* inner = &g.getInternalContext();
    if (auto* ours = dynamic_cast<ZTGraphicsContext*> (inner))
        inner = &ours->getToolkitsContext();
    const auto* renderer = Rack_OpenGLComponent::GetCurrentRenderer (current);
    return renderer != nullptr && renderer->IsReady() && renderer->IsToolkitsContext (*inner) ? card
                                                                                              : nullptr;
}

//======================================================================================================================
void Rack_OpenGLCachedImage::paint (juce::Graphics& g)
{
    if (findCard (g) == nullptr)
    {
        owner.paintEntireComponent (g, false);
        return;
    }

    PaintToTexture (g);
    BlitImage (g, false);
}

bool Rack_OpenGLCachedImage::initFramebuffer (juce::Graphics& g)
{
    const float scale = scaleOf (g);
    // Fractions of a pixel are cut off: 101 units at a scale of 1.5 give 151 pixels, not 152.
    const int width = static_cast<int> (static_cast<float> (owner.getWidth()) * scale);
    const int height = static_cast<int> (static_cast<float> (owner.getHeight()) * scale);
    if (width <= 0 || height <= 0)
        return false;
    if (frameBuffer != nullptr && frameBuffer->getWidth() == width && frameBuffer->getHeight() == height)
        return true;

    // A new size makes the whole picture invalid. The old frame may end here because the callers
    // have checked with findCard that a context is current.
    forgetFrame();
    const StBindFramebuffer bound;
    auto fresh = std::make_shared<juce::OpenGLFrameBuffer>();
    auto* current = juce::OpenGLContext::getCurrentContext();
    if (! fresh->initialise (*current, width, height))
    {
        if (auto* renderer = Rack_OpenGLComponent::GetCurrentRenderer (current))
            renderer->GiveUp();
        // frameBuffer stays null, so PaintToTexture and BlitImage return early and this pass shows
        // no picture.
        return false;
    }

    const StBindTexture texture (fresh->getTextureID());
    // The frame is drawn pixel for pixel, so neighbouring pixels must not be mixed.
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri (GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    frameBuffer = std::move (fresh);
    context = current;
    return true;
}

void Rack_OpenGLCachedImage::drawIntoFrame (juce::Graphics& g,
                                            const std::function<void (juce::Graphics&)>& draw)
{
    // The toolkit's second context changes what its first one relies on.
    if (dynamic_cast<ZTGraphicsContext*> (&g.getInternalContext()) != nullptr)
        ZTGraphics::flush (g);
    else if (const auto* renderer = Rack_OpenGLComponent::GetCurrentRenderer (context))
        renderer->Flush (g.getInternalContext());

    const StBindBuffer vertices (GL_ARRAY_BUFFER), indices (GL_ELEMENT_ARRAY_BUFFER);
    const StBindTexture texture (0);
    const StSetBlendMode blend (GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    const float scale = scaleOf (g);
    // These objects end in reverse order, so the drawing contexts made below are gone before the
    // frame is unbound.
    const StBindFramebuffer target;
    const StJuceBindFrameBuffer frame (*frameBuffer, scale);
    const StViewport viewport (0, 0, frameBuffer->getWidth(), frameBuffer->getHeight());

    const auto toolkits = juce::createOpenGLGraphicsContext (*context, *frameBuffer);
    // Drawing code keeps using the component's units: at a scale of 2, a component 100 wide fills
    // the 200 pixels of its frame.
    const auto enlarged = juce::AffineTransform::scale (scale);
    toolkits->addTransform (enlarged);
    ZTGraphicsContext ours (*toolkits, enlarged);
    juce::Graphics into (ours);
    draw (into);
}

void Rack_OpenGLCachedImage::PaintToTexture (juce::Graphics& g)
{
    // initFramebuffer has to come first, because it clears `valid` when it makes a new frame.
    // Asked the other way round, a resized component could pass as painted.
    if (! initFramebuffer (g) || valid.containsRectangle (owner.getLocalBounds()))
        return;

    juce::RectangleList<int> invalid (owner.getLocalBounds());
    invalid.subtract (valid);
    invalid.consolidate();
    // Each area costs a walk through the whole component, so five or more are replaced by the one
    // rectangle around them, even if that repaints some valid parts.
    if (invalid.getNumRectangles() > mostPasses)
        invalid = juce::RectangleList<int> (invalid.getBounds());

    // What becomes invalid while this paints has to stay so.
    valid = owner.getLocalBounds();
    try
    {
        drawIntoFrame (g, [&] (juce::Graphics& into) { paintInvalid (into, invalid); });
    }
    catch (const std::exception& problem)
    {
        // The areas count as unpainted again and are tried in the next pass. Whatever was
        // invalidated in the meantime stays invalid as well.
        valid.subtract (invalid);
        std::fprintf (stderr, "A part of the console could not be painted: %s\n", problem.what());
    }
}

void Rack_OpenGLCachedImage::paintInvalid (juce::Graphics& g, const juce::RectangleList<int>& invalid)
{
    for (const auto& area : invalid)
    {
        const juce::Graphics::ScopedSaveState state (g);
        // False means that nothing of the area is left inside the clip.
        if (! g.reduceClipRegion (area))
            continue;

        {
            const juce::Graphics::ScopedSaveState clearing (g);
            g.setColour (juce::Colours::transparentBlack);
            // The old pixels have to go, or they would show through wherever the component isn't
            // opaque. Only `true`, which replaces instead of blending, lets a transparent colour
            // erase them.
            g.getInternalContext().fillRect (area, true);
        }
        owner.paintEntireComponent (g, true);
    }
}

void Rack_OpenGLCachedImage::BlitImage (juce::Graphics& g, bool replace)
{
    // Asked again although paint has done so, since this method can also be called on its own.
    auto* renderer = findCard (g) != nullptr ? Rack_OpenGLComponent::GetCurrentRenderer (context) : nullptr;
    if (renderer == nullptr || frameBuffer == nullptr || ! ZTGraphics::isOpenGL (g))
        return;

    const int width = frameBuffer->getWidth(), height = frameBuffer->getHeight();
    const auto texture =
        std::make_shared<Rack_OpenGLTextureForProgram> (frameBuffer->getTextureID(), width, height);
    // The rows of a frame buffer count from the bottom, so the source starts at its far end and
    // runs backwards: with a height of 200, from 200 down to 0.
    renderer->programs.image->DrawImage (g, g.getClipBounds(), *context, texture, owner.getLocalBounds(), 0,
                                         height, width, -height, 1.0f, false, false, replace);
}
