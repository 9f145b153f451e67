// One unit plays another one's mix while that is away, and songs are recalled meanwhile.

#include "road/RunningSystem.h"

#include <atomic>
#include <optional>

// Two units are online before a test begins: the base is told 2, and SetUp insists on the second
// one.
class StandIn : public RunningSystem
{
protected:
    StandIn() : RunningSystem (2) {}

    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        // A process inherits the environment as it is when it starts, so the variable has to be
        // gone before the base sets anything up.
        RunningSystem::SetUp();
        ASSERT_TRUE (isOnline (true, 1));
    }

    bool hasPhantomPower (int unit) const
    {
        // The card's number of the register goes out in hexadecimal and the answer is read as
        // such. Bit 3 counts: "8" gives 8 >> 3 & 1 = 1, "17" is 23 and gives 2 & 1 = 0. An answer
        // without a number gives 0, thus false.
        std::ostringstream command;
        command << "peek " << cardOf (unit) << " " << std::hex << kRegMixerWindow + kMixerReadback;
        return (std::strtoul (driver.control (command.str()).c_str(), nullptr, 16) >> 3 & 1) != 0;
    }

    /** Whether each of the card's outputs goes on as loud as it begins. */
    static bool isEven (const CardRecording& sound, int output)
    {
        // The first frame sets the measure, and the others may differ by 1 %: after 0.1 anything
        // from 0.099 to 0.101 is even. An empty recording has level 0 and fails at the end, as
        // does one that is even but silent.
        const double level = sound.numFrames() > 0 ? sound.at (0, output) : 0;
        for (size_t frame = 0; frame < sound.numFrames(); ++frame)
            if (std::abs (sound.at (frame, output) - level) > 0.01 * level)
                return false;
        return level > 0.001;
    }
};

TEST_F (StandIn, ARecallSilencesNobodyAndLeavesPhantomPowerOn)
{
    constexpr int present = 0, absent = 1, stranger = 2;
    MixerClient client (engine.getPort());
    // Both mixes get the same settings, phantom power included, before the snapshot is saved, so a
    // recall has nothing to change in what is heard.
    for (const std::string unit : { "/devices/0", "/devices/1" })
    {
        client.set (unit + "/outputs/22/CRMonitorLevel", "0.0");
        client.set (unit + "/inputs/0/OutputDestination", "\"Line 1\"");
        client.set (unit + "/inputs/0/effects/0/EffectName", "\"ZTK Sample Strip\"");
        client.set (unit + "/inputs/0/effects/0/parameters/0/NormalizedValue", "0.25");
        client.set (unit + "/inputs/0/48V", "true");
    }
    EXPECT_EQ ("{}", client.ask (R"(post /SaveAsSnapshot {"snapshotName": "001 - Song/001 - Verse"})"));

    pull (absent);
    ASSERT_TRUE (isOnline (false, 1));
    plug (stranger);
    ASSERT_TRUE (isOnline (true, 1));
    EXPECT_FALSE (hasPhantomPower (stranger));
    client.get ("/devices/1/DeviceHwID"); // who has asked may set again
    EXPECT_EQ ("true", client.set ("/devices/1/inputs/0/48V", "true"));
    ASSERT_TRUE (eventually ([&] { return hasPhantomPower (stranger); }));

    const CardCables own{ driver, cardOf (present) }, other{ driver, cardOf (stranger) };
    // A constant signal makes any dip or jump show as a difference between frames.
    ASSERT_TRUE (own.feed ({ 0.1f, 0.1f }) && other.feed ({ 0.1f, 0.1f }));
    const auto listen = [] (const CardCables& card)
    { return card.record ([] { std::this_thread::sleep_for (std::chrono::milliseconds (500)); }); };
    const auto isSettled = [&] (const CardCables& card)
    {
        const auto sound = listen (card);
        return isEven (sound, monitorLeft) && isEven (sound, line1);
    };
    // Fades from the setup must be over, as isEven measures against the first frame of a
    // recording.
    ASSERT_TRUE (eventually ([&] { return isSettled (own) && isSettled (other); }));

    std::atomic<bool> isOver{ false };
    int timesOff = 0;
    // Looks at both cards without a pause during the recalls, to catch phantom power that goes off
    // just briefly. The plain counter is written by this thread alone and read after join().
    std::thread watch (
        [&]
        {
            while (! isOver)
                timesOff += hasPhantomPower (present) && hasPhantomPower (stranger) ? 0 : 1;
        });
    std::optional<CardRecording> heardThere;
    // One recording runs inside the other, so both cover the same three recalls and the half
    // second after each.
    const auto heard = own.record (
        [&]
        {
            heardThere = other.record (
                [&]
                {
                    for (int times = 0; times < 3; ++times)
                    {
                        client.set ("/Snapshot", "\"001 - Song/001 - Verse\"");
                        std::this_thread::sleep_for (std::chrono::milliseconds (500));
                    }
                });
        });
    isOver = true;
    watch.join();

    for (const int output : { int (monitorLeft), int (line1) })
    {
        EXPECT_TRUE (isEven (heard, output)) << output;
        EXPECT_TRUE (isEven (*heardThere, output)) << output << " of the stand-in";
    }
    EXPECT_EQ (timesOff, 0);
    EXPECT_EQ (client.get ("/Question"), "\"\"");
}
