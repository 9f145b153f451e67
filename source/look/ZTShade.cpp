/*
 * Lays half-black components over windows, and keeps the windows round a dialog dimmed for as long
 * as it needs. Each OfOthers puts its dialog on a shared list, and dimAllBut() then brings the
 * shades in line with the newest dialog there. Shades tell the listeners when they come and go,
 * who can then ask liesOver(). The lists are shared by the whole program and have no lock, so all
 * this belongs on the message thread.
 */
#include "look/ZTShade.h"

namespace
{
/** A native window lies over the content where a graphics card draws it, so content and title bar have one each. */
struct Dimmed
{
    explicit Dimmed (juce::Component& w) : window (&w)
    {
        auto* const resizable = dynamic_cast<juce::ResizableWindow*> (&w);
        auto* const content = resizable != nullptr ? resizable->getContentComponent() : nullptr;
        shades.push_back (new ZTShade (content != nullptr ? *content : w));
        // What lies above the content is the title bar: content that begins at 30 gets a strip 30
        // high over it. A window without separate content has one shade for everything.
        if (content != nullptr && content->getY() > 0)
            shades.push_back (new ZTShade (w, content->getY()));
    }

    void end()
    {
        for (auto& shade : shades)
            shade.deleteAndZero(); // unless a parent has deleted all its children
    }

    // Windows may be deleted while they are dimmed; the pointer is null then, and dimAllBut()
    // drops the entry.
    const juce::Component::SafePointer<juce::Component> window;
    std::vector<juce::Component::SafePointer<juce::Component>> shades;
};

juce::ListenerList<ZTShade::Listener>& listeners()
{
    // Made at the first call, so it is there for whoever asks first.
    static juce::ListenerList<ZTShade::Listener> list;
    return list;
}

void tellListeners()
{
    listeners().call ([] (ZTShade::Listener& l) { l.shadesChanged(); });
}

std::vector<juce::Component*> dialogs; ///< the newest last
std::vector<Dimmed> dimmedWindows;

// One that can be dimmed: visible, with a native window, not marked as staying bright, and not
// temporary as menus are.
bool isOrdinaryWindow (juce::Component& window)
{
    const auto* const peer = window.getPeer();
    return window.isVisible() && peer != nullptr && ! window.getProperties().contains (ZTShade::staysBright)
           && (peer->getStyleFlags() & juce::ComponentPeer::windowIsTemporary) == 0;
}

void dimAllBut (juce::Component* front)
{
    // Takes the old list away and puts back only what stays dimmed, with the shades it has. The
    // new front window loses its shades here, and with no front all windows do.
    for (auto& dimmed : std::exchange (dimmedWindows, {}))
        if (front != nullptr && dimmed.window != nullptr && dimmed.window != front)
            dimmedWindows.push_back (dimmed);
        else
            dimmed.end();
    if (front == nullptr)
        return;

    auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
    {
        auto& window = *desktop.getComponent (i);
        // Windows that kept their shades are passed over, or they would be dimmed twice.
        const bool isDimmed = std::any_of (dimmedWindows.begin(), dimmedWindows.end(),
                                           [&] (const Dimmed& d) { return d.window == &window; });
        if (&window != front && ! isDimmed && isOrdinaryWindow (window))
            dimmedWindows.emplace_back (window);
    }
}
} // namespace

ZTShade::ZTShade (juce::Component& parent, int h) : height (h)
{
    setInterceptsMouseClicks (false, false);
    setAlwaysOnTop (true); // of its siblings
    parent.juce::Component::addAndMakeVisible (this);
    // Being added is no change of the parent's size, so the first bounds are set by hand.
    parentSizeChanged();
    // Comes last, so that a listener who asks liesOver() finds the shade in its place.
    tellListeners();
}

ZTShade::~ZTShade()
{
    // Leaves the parent before the listeners hear of it, or liesOver() would still find this
    // shade.
    if (auto* const parent = getParentComponent())
        parent->removeChildComponent (this);
    tellListeners();
}

void ZTShade::addListener (Listener* listener) { listeners().add (listener); }
void ZTShade::removeListener (Listener* listener) { listeners().remove (listener); }

bool ZTShade::liesOver (const juce::Component& component)
{
    // Goes up from the component to its window. At each level the shade and the part are children
    // of the same parent, so their bounds can be compared directly.
    for (const auto* part = &component; part->getParentComponent() != nullptr;
         part = part->getParentComponent())
        for (const auto* sibling : part->getParentComponent()->getChildren())
            if (dynamic_cast<const ZTShade*> (sibling) != nullptr && sibling->isVisible()
                && sibling->getBounds().intersects (part->getBounds()))
                return true;
    return false;
}

juce::RectangleList<int> ZTShade::getBrightAreas() const
{
    juce::RectangleList<int> areas;
    // Parts that were deleted or aren't showing are left out; the others are converted to the
    // shade's own coordinates.
    for (const auto& part : bright)
        if (part != nullptr && part->isShowing())
            areas.add (getLocalArea (part, part->getLocalBounds()));
    return areas;
}

// Says no over a bright area, so a click there reaches the part underneath.
bool ZTShade::hitTest (int x, int y) { return ! getBrightAreas().containsPoint (x, y); }

void ZTShade::paint (juce::Graphics& g)
{
    for (const auto& area : getBrightAreas())
        g.excludeClipRegion (area);
    g.fillAll (juce::Colours::black.withAlpha (0.5f));
}

void ZTShade::parentSizeChanged()
{
    // A height of 0 means all of the parent, and follows it.
    if (auto* const parent = getParentComponent())
        setBounds (0, 0, parent->getWidth(), height != 0 ? height : parent->getHeight());
}

//======================================================================================================================
ZTShade::OfOthers::OfOthers (juce::Component& d) : dialog (d)
{
    dialogs.push_back (&dialog);
    dimAllBut (&dialog);
}

ZTShade::OfOthers::~OfOthers()
{
    // Dialogs may close in any order. If A is open below B and closes first, B stays the bright
    // one; if B closes first, A becomes bright again.
    dialogs.erase (std::remove (dialogs.begin(), dialogs.end(), &dialog), dialogs.end());
    dimAllBut (dialogs.empty() ? nullptr : dialogs.back());
}
