/*
 * Runs two switches side by side whose state lives behind isOn() and set(). A press fixes the new
 * state for the whole gesture and sets it on the strip's own channel, or on the others too with
 * do-to-all. A drag then carries the same state across further channels until the release ends the
 * gesture.
 */
#include "strips/Rack_SwitchPair.h"

#include "strips/StripChannels.h"

Rack_SwitchPair::Rack_SwitchPair (Rack_Window& window, Face leftFace, Face rightFace)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window), left (leftFace.text, nullptr),
      right (rightFace.text, nullptr)
{
    left.SetButtonInfoID (leftFace.record);
    right.SetButtonInfoID (rightFace.record);
    for (auto* button : { &left, &right })
    {
        button->SetOwner (this);
        addAndMakeVisible (button);
    }
}

void Rack_SwitchPair::resized()
{
    left.setBounds (8, 0, 40, getHeight());
    right.setBounds (48, 0, 40, getHeight());
}

void Rack_SwitchPair::updateChannel()
{
    // The mixer's state also under the finger: the switch itself never toggles.
    left.setToggleState (isOn (kLeft), juce::dontSendNotification);
    right.setToggleState (isOn (kRight), juce::dontSendNotification);
}

bool Rack_SwitchPair::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    StartMouseGesture();
    const auto state = stateAfterPress (sideOf (button));
    newState = state;
    // The pressed channel counts as done, so dragging back over it does not set it again.
    passed = { GetChannel() };
    set (sideOf (button), GetChannel(), state);
    if (IsDoToAll())
        for (const auto other : StripChannels::others (*GetWindow(), GetChannelArea(), GetChannel()))
            set (sideOf (button), other, state);
    return true;
}

bool Rack_SwitchPair::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent& event)
{
    // With do-to-all the press has already reached the others.
    if (! newState || IsDoToAll())
        return true;

    // The range starts at the pressed channel each time, so strips skipped by a fast drag are
    // still reached.
    if (const auto end = StripChannels::underMouse (*this, event, GetChannelArea()))
        for (const auto channel : StripChannels::between (*GetWindow(), GetChannelArea(), GetChannel(), *end))
            if (passed.insert (channel).second)
                set (sideOf (button), channel, *newState);
    return true;
}

bool Rack_SwitchPair::HandleMouseUp (Rack_Button*, const juce::MouseEvent&)
{
    EndMouseGesture();
    return true;
}

void Rack_SwitchPair::EndMouseGesture()
{
    // The strip may have gone under the hand.
    newState.reset();
    Rack_DoToAllHelper::EndMouseGesture();
}
