/*
 * Keeps a stack of transforms and fills beside the one inside the toolkit's context. Each method
 * here changes the top entry and then forwards the same call, so both stacks move together. The
 * ZTGraphics functions find this context again behind a juce::Graphics and read the top entry.
 */
#include "paint/ZTGraphicsContext.h"

#include "paint/Rack_OpenGLComponent.h"
#include "paint/Rack_OpenGLRenderer.h"

ZTGraphicsContext::ZTGraphicsContext (juce::LowLevelGraphicsContext& toolkits,
                                      const juce::AffineTransform& transform)
    : context (toolkits), states{ { transform, juce::Colours::black, 0 } }
{
}

void ZTGraphicsContext::setOrigin (juce::Point<int> origin)
{
    auto& transform = states.back().transform;
    // The new origin counts in the component's coordinates, so it applies before the older
    // transform: under a scale of 2, an origin of (10, 0) lands at x 20.
    transform = juce::AffineTransform::translation (origin).followedBy (transform);
    context.setOrigin (origin);
}

void ZTGraphicsContext::addTransform (const juce::AffineTransform& added)
{
    auto& transform = states.back().transform;
    transform = added.followedBy (transform);
    context.addTransform (added);
}

void ZTGraphicsContext::saveState()
{
    states.push_back (State (states.back()));
    context.saveState();
}

void ZTGraphicsContext::restoreState()
{
    // The first entry stays, since the getters read back() without a test.
    if (states.size() > 1)
        states.pop_back();
    context.restoreState();
}

void ZTGraphicsContext::beginTransparencyLayer (float opacity)
{
    states.push_back (State (states.back()));
    // Later saves copy the count, so a state saved inside a layer is still known to be in it.
    // Ending the layer pops the entry and the count with it.
    ++states.back().layers;
    context.beginTransparencyLayer (opacity);
}

void ZTGraphicsContext::endTransparencyLayer()
{
    if (states.size() > 1)
        states.pop_back();
    context.endTransparencyLayer();
}

void ZTGraphicsContext::setFill (const juce::FillType& fill)
{
    states.back().fill = fill;
    context.setFill (fill);
}

void ZTGraphicsContext::setOpacity (float opacity)
{
    states.back().fill.setOpacity (opacity);
    context.setOpacity (opacity);
}

//======================================================================================================================
namespace
{
ZTGraphicsContext* ours (juce::Graphics& g)
{
    return dynamic_cast<ZTGraphicsContext*> (&g.getInternalContext());
}
} // namespace

// True also means that ours() finds a context, which getTransform() and getFill() rely on.
bool ZTGraphics::isOpenGL (juce::Graphics& g)
{
    const auto* context = ours (g);
    return context != nullptr && ! context->isInLayer();
}

const juce::AffineTransform& ZTGraphics::getTransform (juce::Graphics& g) { return ours (g)->getTransform(); }
const juce::FillType& ZTGraphics::getFill (juce::Graphics& g) { return ours (g)->getFill(); }

void ZTGraphics::flush (juce::Graphics& g)
{
    // Looks up the renderer by the OpenGL context that is current on this thread; if there is
    // none, nothing is flushed.
    auto* renderer = Rack_OpenGLComponent::GetCurrentRenderer (juce::OpenGLContext::getCurrentContext());
    auto* context = ours (g);
    if (renderer != nullptr && context != nullptr)
        renderer->Flush (context->getToolkitsContext());
}
