#pragma once

#include "strips/Rack_ChannelStrips.h"

/** Shows the part of the row of strips that begins with the selection's left channel. */
class Rack_ChannelStripsContainer : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_ChannelStripsContainer (Rack_Window&);

    bool ShowInsertOperations() { return strips.ShowInsertOperations(); }

    void resized() override;
    void paint (juce::Graphics&) override;
    void SelectionChanged() override { resized(); }
    void VidurevOperationChanged() override { resized(); }
    void ScrollOffsetChanged() override;
    void preferenceChanged (ERackPreference) override;

    void RegisterMixerCallbackMethods() override;
    void DeviceOnlineChanged (int) override { resized(); }
    void ChannelShownChanged (EChannelArea, int) override;
    void StereoChannelChanged (EChannelArea, int) override { resized(); }
    void ActiveChannelChanged (EChannelArea, int) override { resized(); }

private:
    /** Brings that place of the row to the left edge, as far as the row reaches. */
    void scrollTo (int x);

    Rack_ChannelStrips strips;
};
