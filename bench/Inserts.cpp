// What the look at all inserts costs that the mixer takes once a second, with plug-ins on all channels of four units, beside the
// round in which it reads their meters.

#include "device-info/DriverAccess.h"
#include "engine/channels/TypedChildren.h"
#include "engine/root/MixerServerUpdateTimer.h"
#include "Figures.h"
#include "root/RunningEngine.h"
#include "support/DriverProcess.h"

namespace
{
constexpr int units = 4, rounds = 200;

struct EngineWithUnits : RunningEngine
{
    EngineWithUnits()
    {
        DriverAccess::SetOpener (nullptr);
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
    }
};

int fillInserts (CMxRoot& root)
{
    int count = 0;
    for (unsigned unit = 0; unit < units; ++unit)
        for (auto* input : TypedChildren<CMxBase> (*root.BaseFindMixer (unit), kInput))
            if (auto* insert = input->FindChild (kEffect, 0))
            {
                insert->SetString (kPropEffectName, "Sample Strip");
                count += insert->GetBool (kPropPower);
            }
    return count;
}
} // namespace

int main()
{
    const juce::ScopedJuceInitialiser_GUI toolkit;
    ::unsetenv ("DISPLAY");
    EngineWithUnits engine;
    DriverProcess driver (units);
    if (! driver.start())
        return 1;

    engine.StartWithUnits();
    for (int tries = 0; tries < 100 && engine.Root().OnlineMixerCount() < units; ++tries)
        engine.RunFor (100);
    auto& timer = *MixerServerUpdateTimer::sInstance;
    engine.RunFor (1000);
    const double meters = medianOf (rounds, [&] { timer.timerCallback ((int) MixerTimerPriority::high); });
    const int count = fillInserts (engine.Root()); // their own work in each round is no part of it
    engine.RunFor (1000);
    const double look = medianOf (rounds, [&] { engine.Root().UpdateEffectStatus(); });
    report ("a look at " + std::to_string (count) + " inserts", look, "ms", "a round of meters", meters,
            "(at most 0.1)");
}
