#pragma once

#include "paint/Rack_Background.h"
#include "window/Rack_PathListener.h"
#include "window/Rack_PreferencesListener.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_SelectionListener.h"
#include "window/Rack_WindowRef.h"

/** One area of a page, which follows its window, the preferences and paths of the mixer. It deletes its children. */
class Rack_Section : public Rack_Background,
                     public Rack_RefObject,
                     public Rack_WindowRef,
                     public Rack_SelectionListener,
                     public Rack_PreferencesListener,
                     public Rack_PathListener
{
public:
    explicit Rack_Section (Rack_Window&);
    ~Rack_Section() override;

    void SelectionChanged() override {}
    void resetPaths() override {}
    void updatePath (const juce::String& path, const juce::var& value, const juce::var& parameters) override
    {
    }

    /** What lies under the pointer, in the window in which the drag began; null without one. */
    static juce::Component* GetComponentUnderMouse (juce::Component*, const juce::MouseEvent&);
};
