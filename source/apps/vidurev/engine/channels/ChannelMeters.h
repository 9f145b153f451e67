#pragma once

#include "vocabulary/Vocabulary.h"

/** The meters of a channel: two for the main mix, then a left and a right one for each send. Inputs have all
    of them, aux buses have no aux sends, outputs have the main mix only. */
enum EMxInputMeter : int
{
    kInputMeterMainA,
    kInputMeterMainB,
    kInputMeterAux1A,
    kInputMeterAux1B,
    kInputMeterAux2A,
    kInputMeterAux2B,
    kInputMeterCue1A,
    kInputMeterCue1B,
    kInputMeterCue2A,
    kInputMeterCue2B,
    kInputMeterCue3A,
    kInputMeterCue3B,
    kInputMeterCue4A,
    kInputMeterCue4B,
    kNumInputMeters
};

/** One of them, and the properties of the channel under which its changes are announced too. */
struct ChannelMeter
{
    const char* name;
    DMixer::Property level, peak, clip;
};

inline constexpr ChannelMeter kChannelMeters[kNumInputMeters] = {
    { "Main A", kPropMeterLevel, kPropMeterPeakLevel, kPropMeterClip },
    { "Main B", kPropMeterLevel2, kPropMeterPeakLevel2, kPropMeterClip2 },
    { "Aux 1A", kPropMeterLevelAux1L, kPropMeterPeakLevelAux1L, kPropMeterClipAux1L },
    { "Aux 1B", kPropMeterLevelAux1R, kPropMeterPeakLevelAux1R, kPropMeterClipAux1R },
    { "Aux 2A", kPropMeterLevelAux2L, kPropMeterPeakLevelAux2L, kPropMeterClipAux2L },
    { "Aux 2B", kPropMeterLevelAux2R, kPropMeterPeakLevelAux2R, kPropMeterClipAux2R },
    { "Cue 1A", kPropMeterLevelHP1L, kPropMeterPeakLevelHP1L, kPropMeterClipHP1L },
    { "Cue 1B", kPropMeterLevelHP1R, kPropMeterPeakLevelHP1R, kPropMeterClipHP1R },
    { "Cue 2A", kPropMeterLevelHP2L, kPropMeterPeakLevelHP2L, kPropMeterClipHP2L },
    { "Cue 2B", kPropMeterLevelHP2R, kPropMeterPeakLevelHP2R, kPropMeterClipHP2R },
    { "Cue 3A", kPropMeterLevelHP3L, kPropMeterPeakLevelHP3L, kPropMeterClipHP3L },
    { "Cue 3B", kPropMeterLevelHP3R, kPropMeterPeakLevelHP3R, kPropMeterClipHP3R },
    { "Cue 4A", kPropMeterLevelHP4L, kPropMeterPeakLevelHP4L, kPropMeterClipHP4L },
    { "Cue 4B", kPropMeterLevelHP4R, kPropMeterPeakLevelHP4R, kPropMeterClipHP4R },
};

/** What a property of a channel is to its meters. */
struct MeterProperty
{
    int meter = -1;                                ///< -1: it shows none
    DMixer::Property own = DMixer::kPropertyCount; ///< the meter's own name for it

    static constexpr MeterProperty Find (DMixer::Property property)
    {
        for (int i = 0; i < kNumInputMeters; ++i)
        {
            const auto& meter = kChannelMeters[i];
            if (property == meter.level)
                return { i, kPropMeterLevel };
            if (property == meter.peak)
                return { i, kPropMeterPeakLevel };
            if (property == meter.clip)
                return { i, kPropMeterClip };
        }
        return {};
    }
};
