#pragma once

#include "ZTToolkit.h"

class Rack_Button;

/** What a button asks its section about each gesture. A hook that answers true has taken the gesture over, and the
    button does nothing of its own. */
class Rack_ButtonOwner : public juce::Button::Listener
{
public:
    void buttonClicked (juce::Button*) override {}
    void buttonStateChanged (juce::Button*) override {}

    /** Draws over the button's content. */
    virtual void PaintContent (Rack_Button*, juce::Graphics&, juce::Rectangle<int> area, bool isMouseOver,
                               bool isButtonDown)
    {
    }

    /** Fills the menu that this press opens; false for none. */
    virtual bool SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick, juce::PopupMenu&)
    {
        return false;
    }
    /** The item chosen in that menu, 0 when it was closed. */
    virtual void HandleButtonPopup (Rack_Button*, bool isPopupClick, int itemId) {}

    virtual bool HandleMouseDown (Rack_Button*, const juce::MouseEvent&) { return false; }
    virtual bool HandleMouseDrag (Rack_Button*, const juce::MouseEvent&) { return false; }
    virtual bool HandleMouseUp (Rack_Button*, const juce::MouseEvent&) { return false; }

    /** What is dragged along: the button's own picture. */
    virtual juce::Image CreateDragAndDropImage (Rack_Button*, const juce::MouseEvent&);
    /** Answers true, with a description for the targets, when this drag carries something. */
    virtual bool StartDragAndDrop (Rack_Button*, const juce::MouseEvent&, juce::var& description)
    {
        return false;
    }
    virtual void EndDragAndDrop (Rack_Button*) {}

    /** How long a switch must be held to be momentary, in seconds. */
    virtual float GetButtonLatchTime() { return 0.5f; }
};
