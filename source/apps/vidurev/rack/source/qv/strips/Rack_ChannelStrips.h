#pragma once

#include "strips/Rack_ChannelStrip.h"

/** The strips of all shown inputs side by side. It is as wide as they are. */
class Rack_ChannelStrips : public Rack_Section, public Rack_MixerListener
{
public:
    explicit Rack_ChannelStrips (Rack_Window&);

    void CreateChannelStrips();
    void UpdateLayout();
    /** The left edge of an input's strip. An input without one has that of the next strip. */
    int GetChannelLocation (int input) const;
    bool ShowInsertOperations();

    void resized() override;
    void paint (juce::Graphics&) override {}
    void SelectionChanged() override { CreateChannelStrips(); }
    void VidurevOperationChanged() override { UpdateLayout(); }
    void preferenceChanged (ERackPreference) override;

    void RegisterMixerCallbackMethods() override;
    void ActiveChannelChanged (EChannelArea, int) override;
    void ChannelShownChanged (EChannelArea, int) override;
    void ChannelHiddenChanged (EChannelArea, int) override;
    void DeviceOnlineChanged (int) override
    {
        UpdateLayout();
        repaint(); // strips of units that are away are dimmed
    }
    void HasTalkbackChanged() override { CreateChannelStrips(); }

private:
    Rack_ChannelStrip& CreateChannelStrip (int input);

    std::vector<std::unique_ptr<Rack_ChannelStrip>> strips; ///< by input
    std::vector<int> locations;                             ///< of the last layout
    bool isLayingOut = false;
};
