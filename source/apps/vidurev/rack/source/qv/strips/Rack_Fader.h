#pragma once

#include "client/MxClnt_Types.h"
#include "strips/FaderGeometry.h"
#include "strips/FollowedKnob.h"

class Rack_FaderInfo;

/** The level of one channel. It follows the mixer, but never against the hand that holds it.

    A drag moves the cap with the pointer, from wherever it was taken: it never jumps. What the modifier keys do is
    settled by the press. Where it is too low for a cap, a small knob takes its place.
*/
class Rack_Fader : public juce::Component,
                   public Rack_Refs,
                   public Rack_MixerListener,
                   public juce::Slider::Listener,
                   public Rack_DoToAllHelper,
                   public juce::Timer
{
public:
    explicit Rack_Fader (Rack_Window&);
    ~Rack_Fader() override;

    void SetFaderInfo (EChannelArea, int channel);
    void SetFaderInfoID (const juce::String&);
    /** Null for a record that the skin doesn't have. */
    Rack_FaderInfo* GetFaderInfo() const;

    /** Positions, from 0 at the lower end to 1. */
    float GetFaderValue (int channel);
    /** With doToAll the other channels follow when this gesture says so. */
    void SetFaderValue (int channel, float value, bool doToAll);

    /** What the scale beside it needs. */
    int GetTopOfFaderSlot() const;
    int GetBottomOfFaderSlot() const;
    juce::Font GetMarkFont() const;
    juce::Colour GetMarkColor() const;

    void PaintFader (juce::Graphics&, float x, float y, float width, float height, float value);
    /** For a moment after each movement of the wheel. */
    bool IsMouseWheelMoving() const;
    /** A lower one is a knob. */
    static constexpr int lowestWithCap = 120;
    virtual bool ShowKnob();

    void mouseEnter (const juce::MouseEvent&) override { repaint(); }
    void mouseExit (const juce::MouseEvent&) override { repaint(); }
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

    void sliderValueChanged (juce::Slider*) override;
    void timerCallback() override;
    void StartMouseGesture() override;
    void EndMouseGesture() override;
    void GoOnFromHere() override;

    void RegisterMixerCallbackMethods() override;
    void GainChanged (EChannelArea, int channel) override;

private:
    enum class Press
    {
        none,
        besideCap, ///< moves nothing
        drag,
        sweepToDefault
    };

    FaderGeometry getGeometry() const;
    bool showsOwnValue() const { return press == Press::drag || IsMouseWheelMoving(); }
    void HandlePopupMenu (const juce::MouseEvent&);

    /** Resets the strips between this one and the pointer, and gives those that it leaves their levels back. */
    void MouseDragDefault (const juce::MouseEvent&);
    /** The channel whose strip lies under the pointer; between strips the last one. */
    int GetCurrentChannel (const juce::MouseEvent&);
    /** False when it is known already. */
    bool CaptureOriginalValue (int channel);
    void RestoreOriginalValues (const std::vector<int>& exceptFor);

    void SetDefaultValue (const Rack_DoToAllHelper& gesture);
    void setFollowers (Rack_DoToAllHelper& gesture, float value);
    void noteOffsets (Rack_DoToAllHelper& gesture);
    /** Cue sends of aux buses end at 0 dB in one way of connecting the units. */
    void limitGain();

    EChannelArea channelArea = kAreaInput;
    int channelIndex = -1;
    juce::String infoId;
    mutable Rack_FaderInfo* info = nullptr;

    Press press = Press::none;
    bool isFine = false;
    float startValue = 0;
    float way = 0, wayToStart = 0;       ///< of the pointer, down from the press
    float localValue = 0;                ///< shown while the user's hand is on it
    std::map<int, float> originalValues; ///< of the strips that are swept at the moment
    int sweepEnd = -1;
    std::optional<juce::uint32> lastWheelTime;

    FollowedKnob knob;

    JUCE_DECLARE_NON_COPYABLE (Rack_Fader)
};
