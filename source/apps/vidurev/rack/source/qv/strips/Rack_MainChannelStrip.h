#pragma once

#include "strips/Rack_ChannelStripLabel.h"
#include "strips/Rack_FaderAndMeters.h"
#include "strips/Rack_MonoAndMute.h"
#include "strips/Rack_Pans.h"
#include "strips/Rack_PreAndPost.h"
#include "strips/Rack_SoloAndMute.h"

class Rack_Talkback;

/** The lower part of a strip: pan, switches, fader with meters, and the name. */
class Rack_MainChannelStrip : public Rack_ChannelStripSection
{
public:
    explicit Rack_MainChannelStrip (Rack_Window&);

    /** The least at which a strip with pans has a fader, and not a knob in its place. */
    static constexpr int faderTop = 98, nameHeight = 40,
                         lowestHeight = faderTop + Rack_FaderAndMeters::lowestHeight + nameHeight;

    void SetShowChannelIndex (bool show) { faderAndMeters.SetShowChannelIndex (show); }

    void GetHeights (std::vector<int>&) override;
    bool HasFlexibleHeight() override { return GetFixedHeight() == 0; }
    bool CanFlexSmaller() override { return true; }
    void updateChannel() override;
    void SelectionChanged() override { updateChannel(); }
    void resized() override;

    void RegisterMixerCallbackMethods() override;
    void SupportsFlexRoutingChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;

private:
    bool hasPans();

    Rack_Background background{ "Channel-Bottom" };
    Rack_Pans pans;
    Rack_SoloAndMute soloAndMute;
    Rack_Talkback& talkback;
    Rack_PreAndPost preAndPost;
    Rack_MonoAndMute monoAndMute;
    Rack_FaderAndMeters faderAndMeters;
    Rack_ChannelStripLabel label;
};
