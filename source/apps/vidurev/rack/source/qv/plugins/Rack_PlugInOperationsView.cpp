/*
 * Offers a power and a remove button for the insert given by area, channel and slot. A click only
 * sends a request to the mixer. The buttons are brought up to date by UpdateGUI, which runs on
 * construction, on a new address and when the mixer reports a change in the same channel.
 */
#include "plugins/Rack_PlugInOperationsView.h"

#include "plugins/PowerKey.h"

Rack_PlugInOperationsView::Rack_PlugInOperationsView (Rack_Window& window, EChannelArea a, int c, int s)
    : Rack_Refs (window), Rack_MixerListener (window), area (a), channel (c), slot (s)
{
    remove.SetButtonInfoID ("Remove-Popover-Text-Button");
    for (auto* button : { &power, &remove })
    {
        button->SetOwner (this);
        // Added without being shown: UpdateGUI decides whether there is a plug-in to operate.
        addChildComponent (button);
    }
    // Clicks beside the buttons pass through to what lies behind, while the buttons still get
    // theirs.
    setInterceptsMouseClicks (false, true);
    UpdateGUI();
}

void Rack_PlugInOperationsView::SetChannelInfo (EChannelArea newArea, int newChannel, int newSlot)
{
    area = newArea;
    channel = newChannel;
    slot = newSlot;
    UpdateGUI();
}

void Rack_PlugInOperationsView::UpdateGUI()
{
    // A negative slot means no insert, and is tested first so that the mixer is never asked about
    // it.
    const bool hasPlugIn = slot >= 0 && GetMixer()->HasEffect (area, channel, slot);
    if (hasPlugIn)
        ShowPowerOf (*GetMixer(), area, channel, slot, power, "Plug-In-Popover-Power-Button");
    power.setVisible (hasPlugIn);
    remove.setVisible (hasPlugIn);
}

void Rack_PlugInOperationsView::resized()
{
    power.setBounds (0, 0, 45, 40);
    remove.setBounds (45, 0, 80, 40);
}

void Rack_PlugInOperationsView::buttonClicked (juce::Button* button)
{
    // The power request inverts the mixer's state, not the look of the button.
    if (button == &remove)
        GetMixer()->ClearEffect (area, channel, slot, true);
    else
        GetMixer()->SetEffectPower (area, channel, slot, ! GetMixer()->GetEffectPower (area, channel, slot),
                                    true);
}

void Rack_PlugInOperationsView::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kInsertChanged);
    RegisterMixerCallback (kPowerChanged);
    RegisterMixerCallback (kStatusChanged);
}

void Rack_PlugInOperationsView::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PlugInOperationsView::InsertChanged (EChannelArea changedArea, int changedChannel, int)
{
    // The slot isn't compared, so a change in slot 2 also refreshes a view of slot 0.
    if (changedArea == area && changedChannel == channel)
        UpdateGUI();
}

void Rack_PlugInOperationsView::PowerChanged (EChannelArea changedArea, int changedChannel, int changedSlot)
{
    InsertChanged (changedArea, changedChannel, changedSlot);
}

void Rack_PlugInOperationsView::StatusChanged (EChannelArea changedArea, int changedChannel, int changedSlot)
{
    InsertChanged (changedArea, changedChannel, changedSlot);
}
