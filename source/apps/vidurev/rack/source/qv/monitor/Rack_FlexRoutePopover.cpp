/*
 * Lays out one channel's routing panel: a route list, a switch that mirrors the channel to the
 * monitor and, outside the aux buses, a text with the routes that are available. UpdateGUI reads
 * the state afresh from the mixer, and the callbacks that concern this channel lead there. The
 * timer merely sends a question to the client; the answer shows when the mixer reports a change. A
 * new route can also change the height, so each update ends with a new layout.
 */
#include "monitor/Rack_FlexRoutePopover.h"
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "look/ZTFrame.h"
#include "strips/StripChannels.h"
#include "window/AddOwned.h"
#include "window/SetShown.h"

static constexpr int listHeight = 320;

Rack_FlexRoutePopover::Rack_FlexRoutePopover (Rack_Window& window, EChannelArea a, int c,
                                              Rack_PopoverListener* l)
    : Rack_Popover (window, l), Rack_MixerListener (window), Rack_DoToAllHelper (window), area (a),
      channel (c), hasArrows (! IsTalkbackChannel (a, c)),
      title (AddOwned<Rack_CalloutBoxHeader> (*this, "")),
      list (AddOwned<Rack_FlexRouteListBox> (*this, window, a, c)),
      mirror (AddOwned<Rack_TextButton> (*this, "MIRROR TO MONITOR", nullptr))
{
    title.SetButtonInfoID ("Blank");
    // For an aux bus both pointers stay null and no timer runs, so later code tests the pointer
    // before it uses the label or the text.
    if (ShowRoutesAvailable())
    {
        availableLabel = &AddOwned<Rack_SilkScreen> (*this, "ROUTES AVAILABLE:");
        availableLabel->SetJustification (juce::Justification::centredLeft);
        available = &AddOwned<Rack_StaticText> (*this, "");
        available->SetFontInfoID ("Small-Label-Font");
        available->SetJustification (juce::Justification::left);
    }
    if (hasArrows)
    {
        AddLeftButton();
        AddRightButton();
    }
    AddCloseButton();
    mirror.SetButtonInfoID ("Popover-Text-Button");
    mirror.addListener (this);
    focusTarget = &list;

    UpdateGUI();
    if (ShowRoutesAvailable())
    {
        // Empties the mixer's list before the first question, so that an answer from an earlier
        // time doesn't pass for the present one.
        GetMixer()->SetFlexRoutesAvailable (area, channel, {});
        askForRoutesAvailable();
        startTimer (100); // others take routes meanwhile
    }
}

Rack_FlexRoutePopover* Rack_FlexRoutePopover::show (Rack_Window& window, juce::Component* source,
                                                    EChannelArea area, int channel,
                                                    Rack_PopoverListener* listener)
{
    auto* popover = new Rack_FlexRoutePopover (window, area, channel, listener);
    popover->_show (source, kAnchorRight);
    return popover;
}

void Rack_FlexRoutePopover::SetChannel (int newChannel)
{
    // The list holds its own channel number, so both must change together. The next tick of the
    // timer asks for the new channel, since the number is read at each call.
    channel = newChannel;
    list.SetChannel (channel);
    UpdateGUI();
}

void Rack_FlexRoutePopover::askForRoutesAvailable()
{
    GetMixerClient()->GetAvailableFlexRoutes (area, channel);
}

void Rack_FlexRoutePopover::timerCallback() { askForRoutesAvailable(); }

//======================================================================================================================

bool Rack_FlexRoutePopover::ShowMirrorToMonitor (int c)
{
    // A channel that already goes to the monitor has nothing to mirror. The channel is an argument
    // because toggleMirror asks about others too.
    return area != kAreaAux && ! IsTalkbackChannel (area, c)
           && ! GetMixer()->GetFlexRoute (area, c).equalsIgnoreCase ("MONITOR");
}

void Rack_FlexRoutePopover::UpdateGUI()
{
    title.SetButtonText (GetMixer()->GetChannelName (area, channel));
    SetShown (mirror, GetMixer()->GetMirrorMonitor (channel));
    if (available != nullptr)
        available->SetButtonText (GetMixer()->GetFlexRoutesAvailable (area, channel));
    Rack_Popover::UpdateGUI();
    ResizeForMirrorToMonitor();
}

void Rack_FlexRoutePopover::ResizeForMirrorToMonitor()
{
    // Title and list take 40 + 320 = 360, which is all that an aux bus needs. Other areas add 28
    // for the text, making 388, and a visible mirror switch brings it to 424, just where its
    // bounds in resized end: 64 + 320 + 40.
    SetPopupSize (320, 40 + listHeight + (ShowRoutesAvailable() ? 28 : 0)
                           + (ShowMirrorToMonitor (channel) ? 36 : 0));
    // JUCE reports a new size only when it differs, so the layout is also run here for updates
    // that leave the size alone.
    resized();
}

void Rack_FlexRoutePopover::resized()
{
    Rack_Popover::resized();
    const int width = getWidth();
    title.setBounds (getLocalBounds().removeFromTop (40).reduced (hasArrows ? 80 : 40, 0));
    list.setBounds (ZTFrame::width, 40, width - 2 * ZTFrame::width, listHeight);
    if (available != nullptr)
    {
        availableLabel->setBounds (0, 44 + listHeight, width, 20);
        available->setBounds (113, 43 + listHeight, width - 100, 24);
    }
    mirror.setBounds (0, 64 + listHeight, 160, 40);
    mirror.setVisible (ShowMirrorToMonitor (channel));
}

void Rack_FlexRoutePopover::buttonClicked (juce::Button* button)
{
    if (button == &mirror)
        toggleMirror();
    else
        Rack_Popover::buttonClicked (button);
}

void Rack_FlexRoutePopover::toggleMirror()
{
    auto& mixer = *GetMixer();
    StartMouseGesture();
    // The new state comes from this channel alone and then goes to the others. If this one is off
    // and a neighbour is on, both end up on instead of swapping.
    const bool mirrored = ! mixer.GetMirrorMonitor (channel);
    mixer.SetMirrorMonitor (channel, mirrored);
    if (IsDoToAll())
        for (const int other : StripChannels::others (*GetWindow(), area, channel))
            if (ShowMirrorToMonitor (other))
                mixer.SetMirrorMonitor (other, mirrored);
    EndMouseGesture();
}

//======================================================================================================================

void Rack_FlexRoutePopover::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kChannelNameChanged, kFlexRouteChanged, kFlexRoutesAvailableChanged,
                                 kMirrorMonitorChanged, kActiveChannelChanged, kDeviceListChanged })
        RegisterMixerCallback (selector);
}

void Rack_FlexRoutePopover::ChannelNameChanged (EChannelArea changedArea, int changedChannel)
{
    // Also the filter for route, availability and mirror changes, which pass their channel on to
    // here.
    if (changedArea == area && changedChannel == channel)
        UpdateGUI();
}

void Rack_FlexRoutePopover::FlexRouteChanged (EChannelArea a, int c) { ChannelNameChanged (a, c); }

void Rack_FlexRoutePopover::FlexRoutesAvailableChanged (EChannelArea a, int c) { ChannelNameChanged (a, c); }

// This callback brings no area, so the own one is filled in and the channel number alone decides.
void Rack_FlexRoutePopover::MirrorMonitorChanged (int c) { ChannelNameChanged (area, c); }

/** The hidden half of a pair goes where the other one goes. */
void Rack_FlexRoutePopover::ActiveChannelChanged (EChannelArea changedArea, int changedChannel)
{
    if (changedArea == area && changedChannel == channel)
        ClosePopover();
}

void Rack_FlexRoutePopover::DeviceListChanged() { ClosePopover(); }
