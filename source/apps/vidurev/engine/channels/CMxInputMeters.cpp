#include "engine/buses/CMxMeter.h"
#include "engine/channels/CMxInput.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

using namespace DMixer;
using ChannelMath::meterLevel;

namespace
{
/** The first of the two meters that belong to a send. */
constexpr int firstMeterOf (int send) { return kInputMeterAux1A + 2 * send; }
} // namespace

void CMxInput::CreateMeters()
{
    for (size_t i = 0; i < m_meters.size(); ++i)
    {
        const auto& meter = kChannelMeters[i];
        m_ownedMeters[i] = std::make_unique<CMxMeter> (
            meter.name, CMxMeter::Forward{ this, meter.level, meter.peak, meter.clip });
        m_meters[i] = m_ownedMeters[i].get();
    }
}

void CMxInput::UpdateMeter (int index, float dB, const MeterTick& tick, float highest)
{
    if (auto* meter = m_meters[static_cast<size_t> (index)])
        meter->Update (std::min (dB, highest), tick.now, ChannelMath::isClipping (dB), tick.peakHold,
                       tick.clipHold);
}

void CMxInput::ClearMeters()
{
    for (auto* meter : m_meters)
        if (meter != nullptr)
            meter->ClearClips (true);
}

bool CMxInput::IsSilent() const { return m_mute != 0 || (m_soloInProgress && m_soloSafe == 0); }

void CMxInput::DoMetersMono (float amplitude, juce::uint32 now, int peakHold, int clipHold)
{
    const MeterTick tick{ now, peakHold, clipHold };
    const float level = meterLevel (amplitude);

    if (! GetGlobalSettings()->GetPostFaderMetering())
        UpdateMeter (kInputMeterMainA, level, tick);
    else
        UpdateMeter (kInputMeterMainA, IsSilent() ? ChannelMath::kMeterFloorDB : level + m_fader, tick);

    for (int send = 0; send < kNumChannelSends; ++send)
        UpdateMeter (firstMeterOf (send),
                     m_sends[static_cast<size_t> (send)].bypass != 0 ? ChannelMath::kMeterFloorDB
                                                                     : GetSendLevel (send) + level,
                     tick, 0);
}

void CMxInput::DoMetersStereo (float left, float right, juce::uint32 now, int peakHold, int clipHold)
{
    const MeterTick tick{ now, peakHold, clipHold };
    const float levels[] = { meterLevel (left), meterLevel (right) };

    float main[] = { levels[0], levels[1] };
    if (GetGlobalSettings()->GetPostFaderMetering())
    {
        const auto fromLeft = ChannelMath::panLaw (m_pan[0]);
        const auto fromRight = ChannelMath::panLaw (m_pan[1]);
        const float gain = ChannelMath::linearGain (m_fader);
        main[0] = IsSilent() ? ChannelMath::kMeterFloorDB
                             : meterLevel ((fromLeft.left * left + fromRight.left * right) * gain);
        main[1] = IsSilent() ? ChannelMath::kMeterFloorDB
                             : meterLevel ((fromLeft.right * left + fromRight.right * right) * gain);
    }
    UpdateMeter (kInputMeterMainA, main[0], tick);
    UpdateMeter (kInputMeterMainB, main[1], tick);

    for (int send = 0; send < kNumChannelSends; ++send)
    {
        const int first = firstMeterOf (send);
        if (m_ownedMeters[static_cast<size_t> (first)] != nullptr)
            continue; // the unit does not show this send
        const bool isBypassed = m_sends[static_cast<size_t> (send)].bypass != 0;
        for (int side = 0; side < 2; ++side)
            UpdateMeter (first + side,
                         isBypassed ? ChannelMath::kMeterFloorDB : GetSendLevel (send) + levels[side], tick);
    }
}
