// The computer goes to sleep in the middle of the work, with two units that are one mixer.

#include "road/RunningSystem.h"
#include "support/SleepyComputer.h"

/** Its bus must be there before the programs are. */
class SleepRoad : private SleepyComputer, public RunningSystem
{
protected:
    // SleepyComputer stands first among the bases, so C++ builds it before RunningSystem and takes
    // it down after it.
    SleepRoad() : RunningSystem (2) {}

    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
        ASSERT_TRUE (isOnline (true, 1));
        ASSERT_TRUE (computer().isHeldBackBy (2));
    }

    // The base is private, so a test body, being a derived class, needs this to reach it.
    SleepyComputer& computer() { return *this; }
};

TEST_F (SleepRoad, TheMixComesBackAsItWasAndNeverLouder)
{
    MixerClient client (engine.getPort());
    const CardCables first{ driver, cardOf (0) }, second{ driver, cardOf (1) };
    client.set (monitor + "/CRMonitorLevel", "0.0");
    for (const std::string device : { "/devices/0", "/devices/1" })
    {
        const auto channel = device + "/inputs/0", gain = channel + "/effects/0/parameters/0/NormalizedValue";
        client.set (channel + "/Pan", "-1.0");
        client.set (channel + "/effects/0/EffectName", "\"ZTK Sample Strip\"");
        // The gain can be read only once the plug-in is there, so setting it waits for that.
        ASSERT_TRUE (eventually ([&] { return ! client.get (gain).empty(); }));
        client.set (gain, "0.083333"); // -20 dB
    }
    // Two inputs at 0.5, both panned hard left, add up to 1.0, which is 0 dB; the two strips bring
    // that to -20.
    EXPECT_TRUE (first.feed ({ 0.5f }));
    EXPECT_TRUE (second.feed ({ 0.5f }));

    const auto isAsBefore = [&]
    {
        return eventually (
            [&]
            {
                const auto now =
                    first.record ([] { std::this_thread::sleep_for (std::chrono::milliseconds (100)); });
                // A recording without frames proves nothing, so it counts as a failed try.
                return now.numFrames() > 0
                       && std::abs (CardRecording::toDecibels (now.peak (monitorLeft)) + 20) < 0.2;
            });
    };
    ASSERT_TRUE (isAsBefore());
    for (int night = 0; night < 3; ++night)
    {
        const auto sleepAndWake = [&]
        {
            EXPECT_TRUE (computer().sleep());
            computer().wake();
            EXPECT_TRUE (computer().isHeldBackBy (2));
            std::this_thread::sleep_for (std::chrono::milliseconds (700));
        };
        // The recording spans the whole night. If one strip dropped out, 0.5 + 0.05 would peak at
        // about -5 dB, far above this limit.
        EXPECT_LT (CardRecording::toDecibels (first.record (sleepAndWake).peak (monitorLeft)), -19);
        EXPECT_TRUE (isAsBefore());
    }
}
