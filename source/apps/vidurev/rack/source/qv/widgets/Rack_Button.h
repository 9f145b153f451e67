#pragma once

#include "widgets/Rack_BlinkListener.h"
#include "widgets/Rack_ButtonOwner.h"
#include "widgets/Rack_DelayedMouseDown.h"
#include "widgets/Rack_Press.h"

class Rack_ButtonInfo;

/** A button that the skin draws. Its owner hears every gesture first. */
class Rack_Button : public juce::TextButton,
                    public juce::DragAndDropContainer,
                    public Rack_BlinkListener,
                    public Rack_DelayedMouseDown
{
public:
    /** Without a blink manager it never flashes. */
    Rack_Button (const juce::String& name, Rack_BlinkManager*);
    ~Rack_Button() override;

    //==================================================================================================================
    /** The name of its record in the skin. Without one it has the plain backgrounds below. */
    void SetButtonInfoID (const juce::String&);
    const juce::String& GetButtonInfoID() const { return infoId; }
    /** Null for a record that the skin doesn't have. */
    Rack_ButtonInfo* GetButtonInfo() const;
    int GetInfoWidth() const;
    int GetInfoHeight() const;

    /** Also makes it a listener, so its buttonClicked() is called. The owner must outlive the button or call this with
        null. */
    void SetOwner (Rack_ButtonOwner*);
    Rack_ButtonOwner* GetOwner() const { return owner; }

    /** Marks the button whose popover is open. */
    void SetShowOutline (bool);
    /** While set, a button that is on flashes. */
    void SetBlinking (bool);
    /** Shades it as if the mouse were over it; a target does so while something is dragged over it. */
    void SetHighlighted (bool);
    /** Pictures for on and off, which the caller keeps; null for none. */
    void SetDrawables (juce::Drawable* whenOn, juce::Drawable* whenOff, int inset = 0);
    /** Free space round the plain button, and which of its edges touch a neighbour: see GetButtonBounds(). */
    void SetMargin (int margin, int edgePosition = 1);
    /** Numbers of the look-and-feel's plain backgrounds; -1 paints none. */
    void SetBackgrounds (int off, int on, int offPressed, int onPressed);

    //==================================================================================================================
    /** The part of the component in which it is drawn. */
    void GetButtonBounds (juce::Rectangle<int>&) const;
    void PaintOutline (juce::Graphics&, juce::Rectangle<int>);
    static float GetDrawableAlpha (bool isMouseOver, bool isButtonDown);

    /** While a gesture sweeps over buttons, these are drawn as if the mouse were over them. Null is allowed. */
    static void SetTracking (Rack_Button*, bool);
    static bool IsTracking (Rack_Button*);
    static void RemoveTracking (Rack_Button*);

    /** On a touch screen nothing is shaded for a mouse that isn't there. */
    static void SetTouchMode (bool);
    static bool TouchMode();

    //==================================================================================================================
    void blink() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paintOverChildren (juce::Graphics&) override;
    void paintButton (juce::Graphics&, bool isMouseOver, bool isButtonDown) override;

protected:
    virtual void PaintBackground (juce::Graphics&, juce::Rectangle<int>, bool isMouseOver, bool isButtonDown);
    virtual void PaintMouseOverState (juce::Graphics&, juce::Rectangle<int>, bool isMouseOver,
                                      bool isButtonDown);
    virtual void PaintRevealIcon (juce::Graphics&, juce::Rectangle<int>, bool isMouseOver, bool isButtonDown);
    virtual void PaintDrawable (juce::Graphics&, juce::Rectangle<int>, bool isMouseOver, bool isButtonDown);
    virtual void PaintContent (juce::Graphics&, juce::Rectangle<int>, bool isMouseOver, bool isButtonDown);
    void DoDelayedMouseDown() override;

    /** Off, too, while a flashing button is in its dark half. */
    bool isShownOn() const;

    bool showRevealIcon = false; ///< the small arrow that tells of a popover

private:
    void setAndRepaint (bool& flag, bool value);
    void paintSkinBackground (juce::Graphics&, const Rack_ButtonInfo&, bool isButtonDown);

    juce::String infoId;
    mutable Rack_ButtonInfo* info = nullptr;
    Rack_ButtonOwner* owner = nullptr;

    int margin = 0, edgePosition = 1;
    int backgrounds[2][2] = { { 0, 21 }, { 6, 21 } }; ///< by on, pressed
    juce::Drawable* drawables[2] = {};                ///< by on
    int drawableInset = 0;
    bool blinking = false, highlighted = false, showOutline = false;

    Rack_Press press;
    juce::PopupMenu popup;
    bool popupPending = false, isPopupClick = false, ignoreNextDrag = false, dragStarted = false;

    JUCE_DECLARE_WEAK_REFERENCEABLE (Rack_Button)
    JUCE_DECLARE_NON_COPYABLE (Rack_Button)
};
