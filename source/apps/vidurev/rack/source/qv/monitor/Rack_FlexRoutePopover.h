/*
 * Declares a popover whose area is fixed while its channel may change, so what depends on the area
 * alone is settled in the constructor and the rest is read again in UpdateGUI. The mixer's
 * callbacks and the clicks on the mirror switch come in here, and the timer keeps asking which
 * routes are available.
 */
#pragma once

#include "monitor/Rack_FlexRouteListBox.h"
#include "paint/Rack_SilkScreen.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "widgets/Rack_Popover.h"

/** Where a channel's signal goes besides the mix. Its arrows lead to the neighbours. */
class Rack_FlexRoutePopover : public Rack_Popover,
                              public Rack_MixerListener,
                              public Rack_DoToAllHelper,
                              private juce::Timer
{
public:
    Rack_FlexRoutePopover (Rack_Window&, EChannelArea, int channel, Rack_PopoverListener*);

    static Rack_FlexRoutePopover* show (Rack_Window&, juce::Component* source, EChannelArea, int channel,
                                        Rack_PopoverListener*);

    int GetChannel() const { return channel; }
    void SetChannel (int);
    // Follows from the area alone, so it holds for the popover's whole life, and with it whether
    // the label and the text exist and the timer runs.
    bool ShowRoutesAvailable() const { return area != kAreaAux; }
    bool ShowMirrorToMonitor (int channel);

    void resized() override;
    void buttonClicked (juce::Button*) override;
    void UpdateGUI() override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void ChannelNameChanged (EChannelArea, int) override;
    void FlexRouteChanged (EChannelArea, int) override;
    void FlexRoutesAvailableChanged (EChannelArea, int) override;
    void MirrorMonitorChanged (int) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void DeviceListChanged() override;

private:
    void ResizeForMirrorToMonitor();
    void toggleMirror();
    void askForRoutesAvailable();
    void timerCallback() override;

    const EChannelArea area;
    int channel;
    // Set from the first channel; SetChannel leaves it as it is.
    const bool hasArrows;
    Rack_CalloutBoxHeader& title;
    Rack_SilkScreen* availableLabel = nullptr; ///< null for aux buses, like the next one
    Rack_StaticText* available = nullptr;
    Rack_FlexRouteListBox& list;
    Rack_TextButton& mirror;
};
