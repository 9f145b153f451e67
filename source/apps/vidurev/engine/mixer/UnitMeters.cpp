#include "engine/mixer/UnitMeters.h"

#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxMeter.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"
#include "shared/ZTMillisecondsSinceBoot.h"

using namespace DMixer;

namespace
{
/** One meter tick: when it is, and how long peaks and clips are held. */
struct Tick
{
    explicit Tick (const CMxRoot& root)
        : now (ZTMillisecondsSinceBoot()), peakHold (root.PeakHoldDurationMs()),
          clipHold (root.ClipHoldDurationMs())
    {
        last = now;
    }

    void Update (CMxMeter* meter, float dB, bool clipping) const
    {
        if (meter != nullptr)
            meter->Update (dB, now, clipping, peakHold, clipHold);
    }

    static inline juce::uint32 last = 0;
    juce::uint32 now;
    int peakHold, clipHold;
};

/** Levels of buses and outputs: 16 bits on the left, 12 on the right. */
std::uint32_t busLevel (std::uint32_t word, bool right) { return right ? word & 0xFFF : word >> 16; }

float busLeveldB (std::uint32_t level)
{
    return level == 0 ? ChannelMath::kMeterFloorDB
                      : 20 * std::log10 (static_cast<float> (level) / kZTK2BusFullScale);
}

float inputLevel (std::uint32_t word, bool right)
{
    return static_cast<float> (right ? word & 0xFFFF : word >> 16) / kZTK2InputFullScale;
}

void MeterTimerCallback_Base (CMxMixer& mixer, const UnitPanel::Report& report)
{
    const Tick tick (*GetRoot());
    auto* settings = GetGlobalSettings();

    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
    {
        const int channel = input->GetHardwareChannel();
        if (! juce::isPositiveAndBelow (channel, 32) || input->IsLinkedRightChannel())
            continue;
        const auto word = report[ZTK2InputLevelWord (static_cast<std::uint32_t> (channel))];
        if (input->IsStereo())
            input->DoMetersStereo (inputLevel (word, false), inputLevel (word, true), tick.now, tick.peakHold,
                                   tick.clipHold);
        else
            input->DoMetersMono (inputLevel (word, channel % 2 != 0), tick.now, tick.peakHold, tick.clipHold);
    }

    if (auto* monitor = mixer.FindOutput (kIOMonitor))
    {
        const auto update = [&tick] (CMxMeter* meter, std::uint32_t word, bool right)
        {
            const auto level = busLevel (word, right);
            tick.Update (meter, busLeveldB (level), level == kZTK2BusFullScale);
        };
        for (bool right : { false, true })
            update (monitor->GetMeter (right), report[kZTK2ReadMonitorLevel], right);
        if (monitor->SupportsSurroundMetering())
            for (int channel = 0;
                 channel < static_cast<int> (settings->GetSurroundMonitorModeChannelCount()) - 2; ++channel)
                update (monitor->GetSurroundMeter (channel),
                        report[static_cast<size_t> (kZTK2ReadSurroundLevels + channel / 2)],
                        channel % 2 != 0);
    }

    for (auto* aux : TypedChildren<CMxAuxBus> (mixer, kAuxBus))
    {
        const auto word =
            report[aux->GetInt (kPropFWSynchIn) == 16 ? kZTK2ReadAux1Level : kZTK2ReadAux2Level];
        const auto left = busLevel (word, false), right = busLevel (word, true);
        aux->DoMeters (busLeveldB (left), busLeveldB (right), tick.now, left == kZTK2BusFullScale,
                       right == kZTK2BusFullScale, tick.peakHold, tick.clipHold,
                       settings->GetPostFaderMetering());
    }
}

void MeterTimerCallback_Vesk (CMxMixer& mixer, const UnitPanel::Report& report)
{
    constexpr size_t rawWords[] = { 16, 18, 19, 20, 22, 23, 24, 25 };
    const Tick tick (*GetRoot());
    const auto update = [&tick] (CMxBase& input, unsigned meter, float amplitude)
    {
        const float dB = ChannelMath::meterLevel (amplitude);
        tick.Update (static_cast<CMxMeter*> (input.FindChild (kMeter, meter)), dB,
                     ChannelMath::isClipping (dB));
    };

    for (unsigned index = 0; index < static_cast<unsigned> (mixer.NumChildrenOfType (kInput)); index += 2)
    {
        const auto pair = index / 2;
        const auto processed = pair < std::size (rawWords) ? report[kZTK2ReadInputLevels + pair] : 0;
        const auto raw = pair < std::size (rawWords) ? report[rawWords[pair]] : 0;
        auto& left = static_cast<CMxInput&> (*mixer.FindChild (kInput, index));
        auto* next = left.IsStereo() ? nullptr : mixer.FindChild (kInput, index + 1);

        update (left, 0, inputLevel (processed, false));
        update (left, 2, inputLevel (raw, false));
        update (next != nullptr ? *next : left, next != nullptr ? 0 : 1, inputLevel (processed, true));
        update (next != nullptr ? *next : left, next != nullptr ? 2 : 3, inputLevel (raw, true));
    }
}
} // namespace

void UnitMeters::MeterTimerCallback (CMxMixer& mixer, const UnitPanel::Report& report)
{
    if (auto* topology = mixer.GetTopology();
        topology != nullptr && topology->SupportsUnprocessedInputMeters())
        MeterTimerCallback_Vesk (mixer, report);
    else
        MeterTimerCallback_Base (mixer, report);
    mixer.SetFloat (kPropTemperature, static_cast<float> (report[kZTK2ReadTemperature] >> 8 & 0xFF));
}

void UnitMeters::doOfflineMeters (CMxMixer& mixer)
{
    constexpr float silence = ChannelMath::kMeterFloorDB;
    const Tick tick (*GetRoot());
    auto* settings = GetGlobalSettings();

    for (auto* input : TypedChildren<CMxInput> (mixer, kInput))
        if (input->IsStereo())
            input->DoMetersStereo (0, 0, tick.now, tick.peakHold, tick.clipHold);
        else
            input->DoMetersMono (0, tick.now, tick.peakHold, tick.clipHold);
    if (auto* monitor = mixer.FindOutput (kIOMonitor))
    {
        for (bool right : { false, true })
            tick.Update (monitor->GetMeter (right), silence, false);
        for (int channel = 0; channel < static_cast<int> (kMaxSurroundChannels) - 2; ++channel)
            tick.Update (monitor->GetSurroundMeter (channel), silence, false);
    }
    for (auto* aux : TypedChildren<CMxAuxBus> (mixer, kAuxBus))
        aux->DoMeters (silence, silence, tick.now, false, false, tick.peakHold, tick.clipHold,
                       settings->GetPostFaderMetering());
}

void UnitMeters::CatchUp()
{
    constexpr juce::uint32 interval = 30;
    auto* root = GetRoot();
    if (root == nullptr || root->GetInt (kPropMixerState) != kMixerStateReady
        || ZTMillisecondsSinceBoot() - Tick::last <= interval)
        return;
    Tick::last = ZTMillisecondsSinceBoot(); // also where no unit answers: many ask one after the other

    const StDisableUndo noUndo;
    for (auto* mixer : root->MixersInStorageOrder())
        if (UnitPanel::Report report; ! mixer->IsOnline())
            doOfflineMeters (*mixer);
        else if (UnitPanel::Ask (*mixer, report))
            MeterTimerCallback (*mixer, report);
}
