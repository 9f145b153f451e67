#pragma once

#include "look/ZTSlider.h"
#include "window/Rack_DoToAllHelper.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Refs.h"

class Rack_Knob;
class Rack_KnobInfo;

class Rack_KnobOwner
{
public:
    virtual ~Rack_KnobOwner() = default;
    virtual void HandleKnobPopupMenu (Rack_Knob*, const juce::MouseEvent&) = 0;
};

/** A knob that the skin draws, turned in the way that the mixer's settings say. Each turn is one undo step; values from
    outside wait until the user lets go. */
class Rack_Knob : public juce::ZTSlider,
                  public Rack_Refs,
                  public Rack_DoToAllHelper,
                  public Rack_MixerListener
{
public:
    explicit Rack_Knob (Rack_Window&);
    ~Rack_Knob() override;

    void SetOwner (Rack_KnobOwner* newOwner) { owner = newOwner; }

    void SetKnobInfoID (const juce::String&);
    /** Null for a record that the skin doesn't have. */
    Rack_KnobInfo* GetKnobInfo() const;
    /** Takes more room than that where its picture sticks out. */
    void SetKnobBounds (int x, int y, int width, int height);

    /** Takes the wheel over from the toolkit: gets the notches that it was turned. */
    std::function<void (float notches)> onWheel;
    /** The same for the keys' fine step, where that is less than what the mixer keeps. */
    std::function<void (float notches)> onFineStep;
    /** A knob for a level, from 0 to 1 as on a fader: the wheel moves it as it moves faders. */
    void TurnLikeFader();

    /** Shows a value that came from the mixer; while the user turns the knob it waits. */
    void setExtValue (float);

    /** Whether the present press asks for the default value in place of a turn. */
    bool SettingDefault();

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override { repaint(); }
    void EndMouseGesture() override;
    void GoOnFromHere() override;
    void paint (juce::Graphics&) override;

    void RegisterMixerCallbackMethods() override;

    void ControlsModeChanged() override;

private:
    enum TurnMode
    {
        circular,
        relativeCircular,
        linear
    };

    void stepByKey (int direction, bool isCoarse) override;
    void beginDrag (const juce::MouseEvent&);
    void takeHold (juce::Point<float> place, bool isRelative);
    void showValueAfterTurn();
    void dragLinear (const juce::MouseEvent&);
    void dragCircular (const juce::MouseEvent&);
    void takeDraggedPosition (double position, DragMode);

    juce::Point<float> getCentre() const;
    /** Clockwise from the top, from 0 to a full turn. */
    double getAngle (juce::Point<float>) const;
    double getCurrentValueAngle();

    Rack_KnobOwner* owner = nullptr;
    juce::String infoId;
    mutable Rack_KnobInfo* info = nullptr;
    TurnMode dragMode = linear;
    bool isTurning = false, settingDefault = false;
    bool isTurnedByKeys = false;         ///< so the user has to see which one it is
    std::optional<float> valueAfterTurn; ///< the mixer's last one meanwhile
    juce::Point<float> way, wayToStart;  ///< of the pointer, from the press
    double angleOffset = 0, lastAngle = 0, angleOnMouseDown = 0;
};
