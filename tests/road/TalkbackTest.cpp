// A voice from the control room: who hears it, how loud, and for how long.

#include "road/RunningSystem.h"

namespace
{
/** For the system that begins after it. */
struct Studio
{
    // Bases are built in the order in which Talkback lists them, so the variable is set before
    // RunningSystem is constructed, and unset after that is destroyed.
    explicit Studio (const char* cards) { ::setenv ("ZT_WALK_CARDS", cards, 1); }
    ~Studio() { ::unsetenv ("ZT_WALK_CARDS"); }
};

class Talkback : Studio, public RunningSystem
{
protected:
    Talkback() : Talkback ("corvane_r8", 1, 18) {}
    // The microphone hangs at the last unit, while cables listens at card. With two units the
    // voice therefore has to get from one to the other.
    Talkback (const char* cards, int numUnits, size_t socketOfMicrophone)
        : Studio (cards), RunningSystem (numUnits), microphone (socketOfMicrophone),
          atMicrophone (driver, cardOf (numUnits - 1))
    {
    }

    void SetUp() override
    {
        RunningSystem::SetUp();
        client.emplace (engine.getPort());
        ASSERT_TRUE (isOnline (true));
        // All sockets up to the microphone get 0 and that one the voice: for socket 18 these are
        // 19 values, of which the last is 0.01.
        std::vector<float> constants (microphone + 1);
        constants[microphone] = loudness;
        ASSERT_TRUE (atMicrophone.feed (constants));
        client->set (monitor + "/CRMonitorLevel", "0.0");
        client->set (phones + "/MixInSource", "\"cue\"");
        client->set ("/TalkbackInPhysicalCR", "false"); // it outlives the mixer
    }

    /** True once monitors and phones have the voice at these levels, in dB. */
    bool isHeard (double inMonitors, double inPhones)
    {
        // The sign doesn't matter, and 0.2 dB either way is close enough.
        const auto isAt = [] (double sample, double level)
        { return std::abs (CardRecording::toDecibels (std::abs (sample)) - level) < 0.2; };
        return eventually (
            [&]
            {
                const auto sound =
                    cables.record ([] { std::this_thread::sleep_for (std::chrono::milliseconds (50)); });
                // The last frame is the one judged, as a fade may still be under way in the
                // earlier ones. For an empty recording this number wraps around, but the check of
                // numFrames() comes first and it isn't used.
                const auto last = sound.numFrames() - 1;
                return sound.numFrames() > 0 && isAt (sound.at (last, monitorLeft), inMonitors)
                       && isAt (sound.at (last, phonesLeft), inPhones);
            });
    }

    /** Phones that play the mix have the voice just as loud as those with a mix of their own, and once. */
    void expectInPhonesWithTheMix()
    {
        client->set (phones + "/MixInSource", "\"mon\"");
        EXPECT_TRUE (isHeard (silence, silence));
        client->set ("/TalkbackOn", "true");
        // The phones have -28 - 6 = -34 dB. Were the voice in them twice, once by way of the mix,
        // they would be 6 dB louder.
        EXPECT_TRUE (isHeard (silence, atUnity - 6));
        client->set ("/TalkbackInPhysicalCR", "true");
        EXPECT_TRUE (isHeard (atUnity - 6, atUnity - 6));
    }

    // 0.01 is -40 dB, the first term of atUnity, which comes to -28.
    static constexpr float loudness = 0.01f;
    /** It arrives with a trim of 15 dB, and in the middle of two sides. */
    static constexpr double atUnity = -40 + 15 - 3, silence = -140;
    const std::string voice = "/devices/0/inputs/26", phones = "/devices/0/outputs/18";
    const size_t microphone; ///< its socket, at the last unit
    const CardCables atMicrophone, cables{ driver, card };
    std::optional<MixerClient> client;
};

class TalkbackFromASecondUnit : public Talkback
{
protected:
    TalkbackFromASecondUnit() : Talkback ("corvane corvane_brisa_mk2", 2, 12) {}
};
} // namespace

TEST_F (Talkback, ReachesPhonesThatPlayTheMix) { expectInPhonesWithTheMix(); }

TEST_F (TalkbackFromASecondUnit, ReachesPhonesThatPlayTheMix)
{
    // SetUp has asked for the first unit, but here the voice comes in at the second.
    ASSERT_TRUE (isOnline (true, 1));
    expectInPhonesWithTheMix();
}

TEST_F (Talkback, ReachesThePhonesAndWhoeverElseIsToHearIt)
{
    EXPECT_TRUE (isHeard (silence, silence));
    client->set ("/TalkbackOn", "true");
    EXPECT_TRUE (isHeard (silence, atUnity - 6));
    client->set ("/TalkbackInPhysicalCR", "true");
    client->set (voice + "/sends/2/Gain", "-12.0");
    // The send changes the phones alone, to -28 - 12 = -40 dB; the monitors stay at -34.
    EXPECT_TRUE (isHeard (atUnity - 6, atUnity - 12));
    // Solo on another input must not take the voice away from anybody.
    client->set (input + "/Solo", "true");
    EXPECT_TRUE (isHeard (atUnity - 6, atUnity - 12));

    driver.control ("panel " + card + " d 100 0"); // the unit's own switch
    EXPECT_TRUE (isHeard (silence, silence));
    // What was switched at the unit must also reach the clients, not just the sound.
    EXPECT_TRUE (eventually ([&] { return client->get ("/TalkbackOn") == "false"; }));

    client->set ("/TalkbackOn", "true");
    // A unit that goes takes the talkback with it, so it isn't still on when one returns.
    pull();
    EXPECT_TRUE (eventually ([&] { return client->get ("/TalkbackOn") == "false"; }));
}

TEST_F (Talkback, GoesOnWhileSongsChange)
{
    const std::string songs[] = { "\"001 - Song/001 - Soft\"", "\"001 - Song/002 - Loud\"" };
    for (const auto& song : songs)
    {
        // Compares addresses: the first song is the soft one, the second the loud one.
        const bool isLoud = &song != songs;
        client->set (voice + "/sends/2/Gain", isLoud ? "0.0" : "-30.0");
        client->set (input + "/preamps/0/Gain", isLoud ? "40.0" : "10.0");
        client->set (input + "/Stereo", isLoud ? "true" : "false");
        // The song's name already has its quotation marks.
        client->ask ("post /SaveAsSnapshot {\"snapshotName\": " + song + "}");
    }
    // Neither song has this level. If a recall brought back the saved send, the phones would go
    // from -34 dB to -58 or -28.
    client->set (voice + "/sends/2/Gain", "-6.0");
    client->set ("/TalkbackOn", "true");
    ASSERT_TRUE (isHeard (silence, atUnity - 6));
    for (const auto& song : songs)
    {
        const auto sound = cables.record (
            [&]
            {
                // The recall happens while the recording runs, so that its first frame still has
                // the level from before and the fades after it are included.
                client->set ("/Snapshot", song);
                std::this_thread::sleep_for (std::chrono::milliseconds (400));
            });
        ASSERT_GT (sound.numFrames(), 0u);
        const double before = sound.at (0, phonesLeft);
        // 5 % is about 0.4 dB. ASSERT ends the test at the first frame that is off, where EXPECT
        // would report thousands.
        for (size_t frame = 0; frame < sound.numFrames(); ++frame)
            ASSERT_NEAR (sound.at (frame, phonesLeft), before, 0.05 * before) << song << ", frame " << frame;
    }
}

/** The unit's own switches count as soon as it has reported what was clicked. */
TEST_F (Talkback, IsSwitchedOffAtTheUnitRightAfterAClick)
{
    // Each row has what is clicked at the mixer, and the words that go to the driver for the
    // switch at the unit that turns it off.
    const struct
    {
        std::string path, wordAndMask;
    } switches[] = { { "/TalkbackOn", "d 100" },
                     { monitor + "/Mute", "2 10000" },
                     { monitor + "/DimOn", "2 80000000" } };
    std::this_thread::sleep_for (std::chrono::milliseconds (500)); // the unit has just come
    for (const auto& [path, wordAndMask] : switches)
    {
        client->set (path, "true");
        // Gives the unit time to report the click, from when on its switch counts.
        std::this_thread::sleep_for (std::chrono::milliseconds (100));
        driver.control ("panel " + card + " " + wordAndMask + " 0");
        // A lambda can't capture a structured binding by name in C++17, hence the reference p.
        EXPECT_TRUE (eventually ([&, &p = path] { return client->get (p) == "false"; })) << path;
    }
}
