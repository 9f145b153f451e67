#pragma once

#include "support/ScreenHand.h"
#include "ZTToolkit.h"

/** A user's hand on the mouse and the keyboard of the display. Its events go through the window system, and the toolkit
    works meanwhile. Start HiddenDisplay first. */
class Hand
{
public:
    /** Places are those of a component; without one its middle is meant. */
    void moveTo (const juce::Component&, juce::Point<int>);
    void moveTo (const juce::Component& c) { moveTo (c, c.getLocalBounds().getCentre()); }

    void click (const juce::Component& c, int button = 1)
    {
        click (c, c.getLocalBounds().getCentre(), button);
    }
    void click (const juce::Component&, juce::Point<int>, int button = 1);
    void press (int button = 1);
    void release (int button = 1);

    /** From the middle of a component, in steps as a real mouse makes them. */
    void drag (const juce::Component& c, juce::Point<int> by)
    {
        drag (c, c.getLocalBounds().getCentre(), by);
    }
    void drag (const juce::Component&, juce::Point<int> from, juce::Point<int> by);

    /** Notches away from the user; negative ones towards him. */
    void turnWheel (const juce::Component&, int notches);

    void type (const juce::String& text);
    /** A key as the toolkit names it, with the keys that are held meanwhile. */
    void type (const juce::KeyPress&);
    /** "Control_L", "Shift_L", "Alt_L" and so on. */
    void hold (const char* key, bool isDown);

    int countWindows() const { return screen.countWindows(); }

private:
    void sendKey (ScreenHand::Key, bool isDown);
    static void work();

    ScreenHand screen;
};
