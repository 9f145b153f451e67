/*
 * Checks how the latency of plug-ins in single inputs is evened out over a delay compensation
 * group. Plug-ins go into three of four inputs, and the latencies are read once with compensation
 * on and once with it off.
 */
#include "engine/root/MixerServerUpdateTimer.h"
#include "RunningEngine.h"
#include "support/InstalledPlugIns.h"

#include <gtest/gtest.h>

namespace
{
constexpr int kDelay = 64; ///< what the test plug-in states for itself

void Insert (CMxBase& input, unsigned slot)
{
    input.FindChild (kEffect, slot)->SetString (kPropEffectName, "Alpha");
    input.FindChild (kEffect, slot)->SetBool (kPropPower, true);
}

std::vector<int> Latencies (RunningEngine& engine)
{
    // The low priority callback is run by hand after the request, so the latencies can be read at
    // once without waiting for the timer.
    engine.Root().RequestLatencyUpdate();
    MixerServerUpdateTimer::sInstance->timerCallback ((int) MixerTimerPriority::low);
    std::vector<int> latencies{ engine.Root().GetInt (kPropLatency) };
    for (unsigned i = 0; i < 4; ++i)
        latencies.push_back (engine.Mixer().FindChild (kInput, i)->GetInt (kPropLatency));
    return latencies;
}
} // namespace

TEST (Latency, AGroupIsAsLateAsItsLatestInput)
{
    RunningEngine engine;
    InstalledPlugIns::folder().createDirectory();
    InstalledPlugIns::install ("ZTK Alpha");
    engine.driver.AddUnit (0x1000001, 5, 4).info.firmwareVersion = 9u << 24;
    engine.StartWithUnits();

    const auto input = [&] (unsigned index) -> CMxBase& { return *engine.Mixer().FindChild (kInput, index); };
    Insert (input (0), 0);
    Insert (input (1), 0);
    Insert (input (1), 1);
    Insert (input (3), 0);
    // Group -1 takes this input out of the compensation: it keeps its own 64, while input 2, which
    // has no plug-in, is raised to 128.
    input (3).SetInt (kPropDelayCompGroup, -1);

    engine.Root().SetInt (kPropMaxDelayComp, 3);
    EXPECT_EQ (Latencies (engine),
               (std::vector<int>{ 2 * kDelay, 2 * kDelay, 2 * kDelay, 2 * kDelay, kDelay }));

    engine.Root().SetInt (kPropMaxDelayComp, 0);
    EXPECT_EQ (Latencies (engine), (std::vector<int>{ 0, kDelay, 2 * kDelay, 0, kDelay }));
}
