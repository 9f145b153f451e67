/*
 * Declares the strip for one send, which holds the parts of both its forms, normal and talkback,
 * at once and shows those that fit the selected channel.
 */
#pragma once

#include "strips/Rack_FaderAndMeters.h"
#include "strips/Rack_Pans.h"

class Rack_TalkbackToMons;

/** One send of one channel: its name and colour, pan and mute, and its fader with the channel's meters. */
class Rack_SendChannelStrip : public Rack_ChannelStripSection
{
public:
    explicit Rack_SendChannelStrip (Rack_Window&);

    void UpdateName();
    void UpdateSwatch();

    /* Extra height goes to the fader, which resized() gives all but 68 pixels. */
    void GetHeights (std::vector<int>& heights) override { heights.push_back (270); }
    bool HasFlexibleHeight() override { return true; }
    void updateChannel() override;
    void SelectionChanged() override { updateChannel(); }
    void resized() override;
    /* The background child does the drawing. */
    void paint (juce::Graphics&) override {}

    void RegisterMixerCallbackMethods() override;
    void ChannelNameChanged (EChannelArea, int) override;
    void MixInSourceChanged (int output) override;

private:
    Rack_Background background{ "Silk-Screen" };
    Rack_StaticText name{ {} };
    Rack_Background swatch;
    Rack_Pans pans;
    Rack_TalkbackToMons& talkbackToMonitors;
    Rack_FaderAndMeters faderAndMeters;
};
