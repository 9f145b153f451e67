#pragma once

#include "paint/Rack_Background.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_CalloutBox.h"
#include "widgets/Rack_DelayedMouseDown.h"
#include "widgets/Rack_PopoverListener.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_Refs.h"

/** A panel that opens beside the control that launched it. Make it with new, set its size and call _show(): from then on
    it owns itself, and its listener hears of its end. */
class Rack_Popover : public Rack_Background,
                     public Rack_RefObject,
                     public Rack_Refs,
                     public Rack_ButtonOwner,
                     public juce::ComponentListener
{
public:
    /** Without a listener it takes no keys and moves nowhere. */
    Rack_Popover (Rack_Window&, Rack_PopoverListener*);
    ~Rack_Popover() override;

    void _show (juce::Component* source, EAnchor);
    void ClosePopover();

    /** Deletes a window's popovers at once, or with null all that there are. For windows that are about to go: the
        messages by which popovers close otherwise come too late then. */
    static void CloseAll (Rack_Window*);

    /** The mixer's tree is read anew, and channels have no numbers meanwhile. All popovers close but those in which somebody writes:
        what he has begun, he ends. */
    static void CloseForReading();
    static void ReadingHasEnded();

    void AddCloseButton();
    void AddLeftButton();
    void AddRightButton();
    void AddUpButton();
    void AddDownButton();

    /** At once when hidden, else by and by. */
    void SetPopupSize (int width, int height);
    /** Shows that it now belongs to another control. */
    void SetPopoverSelection (juce::Component* source, Rack_PopoverListener*);

    /** The same for one of them: whether it stays. */
    virtual bool StaysWhileReading() { return false; }
    virtual void TreeWasRead() {}

    virtual int GetCalloutBoxBorder() { return 0; }
    virtual void PaintCalloutBoxBackground (juce::Graphics&, Rack_CalloutBox*) {}
    /** The box has grown to its full size. */
    virtual void PopoverNowVisible() {}
    /** Enables the arrows that lead somewhere. */
    virtual void UpdateGUI();
    virtual bool CanMoveSelection (EPopoverSelDir);
    virtual void MoveSelection (EPopoverSelDir);

    void visibilityChanged() override;
    void parentHierarchyChanged() override;
    void paint (juce::Graphics&) override;
    bool keyPressed (const juce::KeyPress&) override;
    void resized() override;
    void componentMovedOrResized (juce::Component&, bool moved, bool resized) override;
    void buttonClicked (juce::Button*) override;

protected:
    /** Null once it has gone. */
    Rack_PopoverListener* GetListener() const;

    /** Gets the keyboard when the popover opens. */
    juce::Component::SafePointer<juce::Component> focusTarget;

private:
    /** Holds the popover until its box takes it, and deletes it when the source has gone meanwhile. */
    class Launcher : public Rack_DelayedMouseDown
    {
    public:
        explicit Launcher (Rack_Popover& p) : popover (p) {}
        void Launch (juce::Component* source, EAnchor);

    private:
        void DoDelayedMouseDown() override;

        Rack_Popover& popover;
        juce::Component::SafePointer<juce::Component> source;
        EAnchor anchor = kAnchorLeft;
    };

    void addButton (Rack_Button*&, const juce::String& infoId);
    Rack_CalloutBox* getBox() const;

    /** In the order of EPopoverSelDir. */
    Rack_Button* directionButtons[4] = {};
    Rack_Button* closeButton = nullptr;
    Rack_RefObject::Ref listener;
    Launcher launcher{ *this };
};
