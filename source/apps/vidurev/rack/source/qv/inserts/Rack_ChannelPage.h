#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "window/Rack_Page.h"

class Rack_ChannelHeader;
class Rack_InsertsOverview;
class Rack_MainChannelStrip;
class Rack_PreampChannelStrip;
class Rack_SendChannelStrip;

/** One channel in full, side by side: preamp, inserts, each send, and the fader. */
class Rack_ChannelPage : public Rack_ChannelStripSection, public Rack_Page
{
public:
    explicit Rack_ChannelPage (Rack_Window&);
    ~Rack_ChannelPage() override;

    void updateChannel() override;
    void resized() override;
    void paint (juce::Graphics&) override;

    void SelectionChanged() override;
    void ChannelDisplayChanged() override;
    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void StereoChannelChanged (EChannelArea, int channel) override;
    void InputConfigurationChanged (int input) override;

private:
    bool hasPreamp();
    int getInsertsHeight (int room);

    Rack_ChannelHeader& header;
    Rack_PreampChannelStrip& preamp;
    Rack_InsertsOverview& inserts;
    Rack_MainChannelStrip& main;
    std::vector<std::unique_ptr<Rack_SendChannelStrip>> sends;
};
