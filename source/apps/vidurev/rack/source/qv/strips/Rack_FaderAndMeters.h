#pragma once

#include "strips/Rack_ChannelStripSection.h"
#include "strips/Rack_Fader.h"
#include "strips/Rack_FaderMarks.h"
#include "strips/Rack_Meter.h"
#include "strips/Rack_MeterMarks.h"
#include "widgets/Rack_StaticText.h"

/** A channel's fader, and beside it its meters with the level in numbers. Sends of aux buses have no meters. */
class Rack_FaderAndMeters : public Rack_ChannelStripSection, public Rack_ButtonOwner
{
public:
    explicit Rack_FaderAndMeters (Rack_Window&);

    /** In a lower one a knob takes the fader's place. */
    static constexpr int aboveFader = 4, lowestHeight = aboveFader + Rack_Fader::lowestWithCap;

    void SetShowChannelIndex (bool);
    void UpdateFaderValue();

    void GetHeights (std::vector<int>&) override;
    bool HasFlexibleHeight() override { return GetFixedHeight() == 0; }
    void updateChannel() override;
    void resized() override;
    void paint (juce::Graphics&) override {}

    void RegisterMixerCallbackMethods() override;
    void GainDBChanged (EChannelArea, int) override;
    void StereoChannelChanged (EChannelArea, int) override;
    void ActiveChannelChanged (EChannelArea, int) override;

private:
    bool hasMeters() const { return ! IsAuxSendArea (GetChannelArea()); }
    bool hasTwoMeters() { return IsStereo() || GetChannelArea() == kAreaAux; }

    Rack_Background meterWell{ "Meter-Well" };
    Rack_StaticText readout{ {} };
    Rack_MeterMarks meterMarks{ Rack_MeterMarks::kRightWithText };
    Rack_Background referenceMark{ "Fader-Ref-Mark-Dark" };
    Rack_FaderMarks faderMarks;
    Rack_Fader fader;
    Rack_Meter leftMeter, rightMeter;
    bool showChannelIndex = true;
};
