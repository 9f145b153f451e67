#pragma once

#include "ZTToolkit.h"

/** What can have the keyboard in a window. */
enum EKeyboardFocus : int
{
    kFocusNone = -1,
    kFocusMeterBridge = 0,
    kFocusNavigator = 1,
    kFocusChannelStrips = 2,
    kFocusBrowserCategories = 4,
    kFocusBrowserPlugIns = 5,
    kFocusBrowserPresets = 6
};

/** Moves the keyboard between the places of one window, and draws where it is. */
class Rack_KeyboardFocus
{
public:
    /** Replaces what was there before. The component may go at any time. */
    void Attach (EKeyboardFocus, juce::Component*);

    void Select (EKeyboardFocus);
    /** Also when a child of the component has it. */
    bool HasFocus (EKeyboardFocus) const;
    /** The component that has it itself; kFocusNone when there is none. */
    EKeyboardFocus GetFocus() const;
    /** The last one selected. */
    EKeyboardFocus LastFocus() const { return lastFocus; }

    /** Outlines the area when that very component has the keyboard. */
    static void PaintFocus (juce::Graphics&, juce::Component*, juce::Rectangle<int>,
                            const juce::String& skinName = {});

    /** Gives the keyboard to a component in a moment, if it still exists then. */
    static void GrabFocus (juce::Component*);

private:
    EKeyboardFocus lastFocus = kFocusNone;
    std::map<EKeyboardFocus, juce::Component::SafePointer<juce::Component>> attached;
};
