/*
 * Shows and sets whether a channel is recorded before its effects. A press flips the channel's
 * value and remembers the result, and the rest of the gesture hands that same value to other
 * strips, either to all at once or to those that a drag passes. The lights follow through the
 * mixer's callback.
 */
#include "monitor/Rack_ZTKRecord.h"
#include "client/MxClnt_Mixer.h"
#include "strips/StripChannels.h"
#include "window/AddOwned.h"
#include "window/SectionUnderMouse.h"
#include "window/SetShown.h"

Rack_ZTKRecord::Rack_ZTKRecord (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window),
      insertSwitch (AddOwned<Rack_TextButton> (*this, "INS", nullptr)),
      lights (AddOwned<Rack_TextButton> (*this, "", nullptr))
{
    insertSwitch.SetButtonInfoID ("Switch");
    lights.SetButtonInfoID ("ZTK-Record-LEDs");
    insertSwitch.SetOwner (this);
    lights.SetOwner (this);
}

void Rack_ZTKRecord::resized()
{
    insertSwitch.setBounds (getWidth() / 2, -2, 40, getHeight());
    lights.setBounds (6, -2, 43, getHeight());
}

void Rack_ZTKRecord::GetHeights (std::vector<int>& heights) { heights.push_back (42); }

void Rack_ZTKRecord::updateChannel()
{
    // The sense is inverted: the lights are shown when the recording is not taken before the
    // effects.
    SetShown (lights, ! GetMixer()->GetRecordPreEffects (GetChannelArea(), GetChannel()));
}

void Rack_ZTKRecord::RegisterMixerCallbackMethods() { RegisterMixerCallback (kRecordPreEffectsChanged); }

void Rack_ZTKRecord::RecordPreEffectsChanged (EChannelArea area, int channel)
{
    // The callback comes for other channels as well, and each strip picks out its own.
    if (area == GetChannelArea() && channel == GetChannel())
        updateChannel();
}

//======================================================================================================================

bool Rack_ZTKRecord::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    auto& mixer = *GetMixer();
    const auto area = GetChannelArea();

    StartMouseGesture();
    SetShown (insertSwitch, true);
    // Flipped once here and then only copied. If the pressed channel goes from false to true, a
    // passed strip that is already true stays true instead of flipping back.
    recordsBeforeInserts = ! mixer.GetRecordPreEffects (area, GetChannel());
    mixer.SetRecordPreEffects (area, GetChannel(), recordsBeforeInserts);
    if (IsDoToAll())
        for (const int other : StripChannels::others (*GetWindow(), area, GetChannel()))
            mixer.SetRecordPreEffects (area, other, recordsBeforeInserts);
    return true;
}

bool Rack_ZTKRecord::HandleMouseDrag (Rack_Button*, const juce::MouseEvent& e)
{
    // The press has already set the other strips.
    if (IsDoToAll())
        return true;
    // Takes the whole range from the pressed strip to the one under the mouse, so strips that a
    // fast move jumps over are set too.
    if (const auto* passed = SectionUnderMouse<Rack_ZTKRecord> (*this, e))
        for (const int i :
             StripChannels::between (*GetWindow(), GetChannelArea(), GetChannel(), passed->GetChannel()))
            GetMixer()->SetRecordPreEffects (GetChannelArea(), i, recordsBeforeInserts);
    return true;
}

bool Rack_ZTKRecord::HandleMouseUp (Rack_Button*, const juce::MouseEvent&)
{
    EndMouseGesture();
    return true;
}

// The insert switch is shown only during a gesture, so hiding it belongs to the gesture's end,
// before the base class does its part.
void Rack_ZTKRecord::EndMouseGesture()
{
    SetShown (insertSwitch, false);
    Rack_DoToAllHelper::EndMouseGesture();
}
