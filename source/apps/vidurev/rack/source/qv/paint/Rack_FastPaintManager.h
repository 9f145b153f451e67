#pragma once

#include "paint/Rack_FastPaintComponent.h"
#include "window/ZTSingleton.h"

/** Knows the fast-paint components of every window, and paints or repaints those that have changed. Use it under the
    message manager's lock.
*/
class Rack_FastPaintManager : public ZTSingleton<Rack_FastPaintManager>
{
public:
    /** A component and the part of it that isn't clipped away. */
    using Changed = std::vector<std::pair<Rack_FastPaintComponent*, juce::Rectangle<int>>>;

    Rack_FastPaintManager();
    ~Rack_FastPaintManager();

    void Initialize() {}
    void Shutdown() {}

    void Add (Rack_FastPaintComponent*);
    void Remove (Rack_FastPaintComponent*);

    /** Called when a component may have come into another window. */
    void AdjustPeer (Rack_FastPaintComponent*);

    /** Asks ahead for the next frame of a window, which then paints these components. False when none has changed. */
    bool PrepareFrame (juce::Component* topLevel);

    /** Paints what has changed in a window into the frame of its content. True when anything was drawn. */
    bool FastPaintComponents (juce::Graphics&, juce::Component* topLevel);

    /** For a window that is drawn without OpenGL: has the changed components painted again, and nothing else. */
    void RepaintFastComponents (juce::Component* topLevel);

    /** Asks the visible components of the set, each once, whether they have changed. */
    void GetAndCacheComponentsToFastPaint (const std::set<Rack_FastPaintComponent*>&, Changed&);

private:
    /** What has changed in a window that can be seen. */
    Changed ask (juce::Component* topLevel);

    /** The same without what lies below a shade, which is painted again together with that. */
    Changed askUnshaded (juce::Component* topLevel);

    /** Null when the window can't be seen or has no such components. */
    const std::set<Rack_FastPaintComponent*>* findShown (juce::Component* topLevel);
    bool isMinimised (juce::ComponentPeer*);

    std::map<Rack_FastPaintComponent*, juce::ComponentPeer*> peers;
    std::map<juce::ComponentPeer*, std::set<Rack_FastPaintComponent*>> components;
    std::map<juce::ComponentPeer*, Changed> prepared; ///< each component is asked once for a frame

    struct Answer
    {
        bool isMinimised;
        juce::uint32 time;
    };
    std::map<juce::ComponentPeer*, Answer> answers; ///< of the display

    JUCE_DECLARE_NON_COPYABLE (Rack_FastPaintManager)
};
