#pragma once

#include "window/Rack_Refs.h"

class Rack_Popover;

/** Where a popover goes beside the control that launched it. */
enum EAnchor : int
{
    kAnchorLeft = 0,
    kAnchorRight = 1,
    kAnchorTop = 2,
    kAnchorBottom = 3,
    kAnchorUpperLeft = 4
};

/** The window without a frame that holds a popover beside its control. It grows out of the control, and closes on a
    click outside, on Escape, and when the program goes to the background. It deletes itself and the popover. */
class Rack_CalloutBox : public juce::Component, public Rack_Refs
{
public:
    /** Shows the popover. The area is the control's on the screen. */
    static Rack_CalloutBox* LaunchAsynchronously (Rack_Window&, std::unique_ptr<Rack_Popover>,
                                                  const juce::Rectangle<int>& area, EAnchor);

    ~Rack_CalloutBox() override;

    /** Those that are open in a window, or with null in all. */
    static std::vector<SafePointer<Rack_CalloutBox>> FindAll (const Rack_Window*);
    Rack_Popover& GetPopover() const { return *popover; }

    /** Where a box of that size goes. It never leaves the display as long as it fits. */
    static juce::Point<int> getPlace (juce::Point<int> size, const juce::Rectangle<int>& source,
                                      const juce::Rectangle<int>& display, EAnchor);

    /** While allowed, nothing that the user does outside closes a box. */
    static void AllowModalContent (bool);

    /** Whether an attempt to get past a modal part is the user's. The toolkit reports one, too, when the window manager frames
        a new window of ours, such as somebody else's question. */
    static bool IsHandAtMouse();

    /** Closes it as soon as no mouse button is held. The present handler can still use it. */
    void Dismiss();

    /** Moves it to another control, unless the user has placed it. */
    void SetSourceArea (const juce::Rectangle<int>&);
    /** From now on it keeps to that place. */
    void SetPositionFromUser (juce::Point<int>);
    int GetCalloutBoxBorder() const;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    /** Not while it grows: the second press of a double click is none on what it shows. */
    bool hitTest (int x, int y) override;
    void resized() override;
    void childBoundsChanged (juce::Component*) override;
    void inputAttemptWhenModal() override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    class ModalCallback;

    Rack_CalloutBox (Rack_Window&, std::unique_ptr<Rack_Popover>, const juce::Rectangle<int>& area, EAnchor);

    /** It is deleted a moment later. */
    void End();
    void UpdatePosition (const juce::Rectangle<int>& source, const juce::Rectangle<int>& display);

    std::unique_ptr<Rack_Popover> popover;
    const juce::Component::SafePointer<juce::Component> focusBefore;
    const EAnchor anchor;
    juce::Rectangle<int> sourceArea, displayArea;
    bool animateNextPlacement = true, placedByUser = false, isGrown = false;

    JUCE_DECLARE_NON_COPYABLE (Rack_CalloutBox)
};
