#pragma once

#include "strips/Rack_ChannelStripSection.h"

/** A gap between two cells of a strip. */
class Rack_ChannelStripSectionSpacer : public Rack_ChannelStripSection
{
public:
    using Rack_ChannelStripSection::Rack_ChannelStripSection;

    void GetHeights (std::vector<int>& heights) override { heights.push_back (4); }
    void updateChannel() override {}
    void RegisterMixerCallbackMethods() override {}
};
