#pragma once

#include "client/MxClnt_Types.h"
#include "widgets/Rack_Popover.h"
#include "window/Rack_MixerListener.h"

class Rack_CalloutBoxHeader;
class Rack_SendChannelStrip;

/** All sends of one channel, each with its own strip. The arrows show those of the next channel. */
class Rack_SendsPopover : public Rack_Popover, public Rack_MixerListener, private juce::Timer
{
public:
    static Rack_SendsPopover* show (Rack_Window&, juce::Component* source, EChannelArea, int channel,
                                    Rack_PopoverListener*);

    Rack_SendsPopover (Rack_Window&, EChannelArea, int channel, Rack_PopoverListener*);
    ~Rack_SendsPopover() override;

    void SetChannel (int);

    void UpdateGUI() override;
    void resized() override;
    void paint (juce::Graphics&) override;

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void ChannelNameChanged (EChannelArea, int channel) override;
    void ActiveChannelChanged (EChannelArea, int channel) override;
    void DeviceListChanged() override;

private:
    void addStrip (EChannelArea);
    void timerCallback() override;

    const EChannelArea area;
    int channel;
    Rack_CalloutBoxHeader& header;
    std::vector<std::unique_ptr<Rack_SendChannelStrip>> strips;
};
