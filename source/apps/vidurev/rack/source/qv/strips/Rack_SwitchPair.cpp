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
    newState = stateAfterPress (sideOf (button));
    passed = { GetChannel() };
    set (sideOf (button), GetChannel(), newState);
    if (IsDoToAll())
        for (const auto other : StripChannels::others (*GetWindow(), GetChannelArea(), GetChannel()))
            set (sideOf (button), other, newState);
    return true;
}

bool Rack_SwitchPair::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent& event)
{
    if (const auto end = StripChannels::underMouse (*this, event, GetChannelArea()); end && ! IsDoToAll())
        for (const auto channel : StripChannels::between (*GetWindow(), GetChannelArea(), GetChannel(), *end))
            if (passed.insert (channel).second)
                set (sideOf (button), channel, newState);
    return true;
}

bool Rack_SwitchPair::HandleMouseUp (Rack_Button*, const juce::MouseEvent&)
{
    EndMouseGesture();
    return true;
}
