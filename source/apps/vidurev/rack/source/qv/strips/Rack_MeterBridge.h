#pragma once

#include "strips/Rack_Meter.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_RefObject.h"

/** A row of meters, one for each channel that its window displays, or for one fixed channel. Clicks go through it.

    Its owner calls CreateMeters() or SetChannelInfo() whenever the displayed channels change.
*/
class Rack_MeterBridge : public juce::Component,
                         public Rack_Refs,
                         public Rack_RefObject,
                         public Rack_MixerListener
{
public:
    /** With allDisplayChannels it shows every channel of the window, else those of the group on screen. */
    Rack_MeterBridge (Rack_Window&, bool allDisplayChannels, bool unused, bool metersTakeClicks);
    ~Rack_MeterBridge() override;

    /** A channel of -1 follows what the window displays. */
    void SetChannelInfo (EChannelArea, int channel);
    void CreateMeters (EChannelArea);

    /** Whether the meters are wide enough to be read. */
    bool CanShowMeters();
    int GetNumChannels();
    int GetStartChannel();
    float GetChannelWidth();

    bool hitTest (int, int) override { return false; }
    void resized() override;

    void RegisterMixerCallbackMethods() override;
    void StereoChannelChanged (EChannelArea, int) override;

private:
    struct Slot
    {
        int channel;
        bool isStereo;
    };
    /** The displayed channels from left to right. */
    std::vector<Slot> findSlots();
    Rack_Meter& getMeter (size_t index);
    int getEvenMeterWidth();

    EChannelArea area = kAreaInput;
    int fixedChannel = -1;
    const bool allDisplayChannels, metersTakeClicks;
    std::vector<std::unique_ptr<Rack_Meter>> meters;
};
