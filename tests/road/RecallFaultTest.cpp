// Something fails in the middle of the music. A song that is called up then comes up all the same, within a second after all is
// well again, and is never louder on the way than before or after.

#include "road/RunningSystem.h"

#include <optional>
#include <thread>

// Feeds a constant signal into a virtual card, calls songs up while the DSPs are frozen or the
// driver is killed, and records what leaves the card. RecallFault saves two songs of equal
// loudness on opposite sides; RecallWithInserts saves three on the same side that differ in
// preamp, insert and fader. Their tests hear the card through listen(), which fails when an output
// gets too loud, even while hears() polls. LooseCable has two units instead and counts the frames
// that go wrong on one while the other is pulled and plugged.
class RecallFault : public RunningSystem
{
protected:
    /** A song that is loud at the preamp, on the left, and one that is loud at the fader, on the right. */
    void SetUp() override
    {
        RunningSystem::SetUp();
        client.emplace (engine.getPort());
        client->set (monitor + "/CRMonitorLevel", "0.0");
        // Preamp and fader add up to 10 dB in both songs: 10 + 0 and 50 - 40. Should the second
        // song's gain meet the first one's fader on the way, that would be 50 + 0, which is 40 dB
        // too loud.
        for (const auto& [song, gain, fader, pan] :
             { std::tuple{ monitorRight, "10.0", "0.0", "1.0" }, { monitorLeft, "50.0", "-40.0", "-1.0" } })
        {
            client->set (input + "/FaderLevel", "-40.0");
            client->set (input + "/preamps/0/Gain", gain);
            client->set (input + "/FaderLevel", fader);
            client->set (input + "/Pan", pan);
            client->ask ("post /SaveAsSnapshot {\"snapshotName\": \"" + name (song) + "\"}");
        }
        ASSERT_TRUE (cables.feed ({ constant }));
        ASSERT_TRUE (eventually ([this] { return hears (monitorLeft); }));
    }

    static std::string name (CardOutput song)
    {
        return "001 - Night/00" + std::to_string (song + 1) + " - Song";
    }
    void recall (CardOutput song) { client->set ("/Snapshot", '"' + name (song) + '"'); }

    void tellDSPs (const std::string& command) const
    {
        for (const std::string dsp : { "0", "1", "2", "3" })
            driver.control (command + " " + card + " " + dsp);
    }

    static void pause (int milliseconds)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds));
    }

    // Records the card's outputs while the function runs. With a constant of 0.01 the peak has to
    // stay below 0.0106, about half a decibel more. It expects and doesn't assert, because ASSERT
    // needs a function that returns nothing.
    CardRecording listen (const std::function<void()>& meanwhile) const
    {
        auto recording = cables.record (meanwhile);
        for (const auto output : { monitorLeft, monitorRight })
            EXPECT_LT (recording.peak (output), 1.06 * constant) << "output " << output;
        return recording;
    }

    // Judges by the last frame, so the song may still come up during the 20 ms. The level has to
    // be within 2 percent, from 0.0098 to 0.0102. A recording without frames counts as not heard.
    bool hears (CardOutput song) const
    {
        const auto recording = listen ([] { pause (20); });
        return recording.numFrames() > 0
               && std::abs (recording.at (recording.numFrames() - 1, song) - constant) < 0.02 * constant;
    }

    static constexpr float constant = 0.01f;
    static constexpr auto aSecond = std::chrono::seconds (1);
    // Begins on the right because SetUp() leaves the left song on. Each differs from the one
    // before it, so the old song can't pass for the new one.
    static constexpr CardOutput otherSongs[] = { monitorRight, monitorLeft, monitorRight };

    std::optional<MixerClient> client;
    const CardCables cables{ driver, card };
};

TEST_F (RecallFault, DSPsStandStill)
{
    for (const auto& [song, milliseconds] : { std::pair{ monitorRight, 1100 }, { monitorLeft, 3000 } })
    {
        // Freeze, recall and thaw all lie within the recording, so the peak is watched during the
        // whole fault. The second for the song to come up counts from the end of it.
        listen (
            [&, milliseconds = milliseconds, song = song]
            {
                tellDSPs ("freeze");
                recall (song);
                pause (milliseconds);
                tellDSPs ("thaw");
            });
        EXPECT_TRUE (eventually ([&, song = song] { return hears (song); }, aSecond)) << name (song);
    }
}

TEST_F (RecallFault, TheDriverDies)
{
    for (const auto song : otherSongs)
    {
        recall (song);
        pause (15);
        driver.kill();
        ASSERT_TRUE (driver.start());
        ASSERT_TRUE (cables.feed ({ constant }));
        EXPECT_TRUE (eventually ([&] { return hears (song); }, aSecond)) << name (song);
    }
}

/** Songs that sound alike, with an insert that is soft in one, loud in another, and missing in the third. */
class RecallWithInserts : public RecallFault
{
protected:
    enum Song
    {
        soft,
        loud,
        dry
    };

    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        // Comes after the variable is gone, since a process gets its environment when it is
        // started.
        RecallFault::SetUp();
        const auto insert = input + "/effects/0", gain = insert + "/parameters/0/NormalizedValue";
        client->set (input + "/Pan", "-1.0");
        // All three come to 10 dB. The insert gives -12 dB at 0.25, so soft has 50 - 12 - 28. Loud
        // has 10 + 12 - 12 with the insert at 0.75, and dry 10 + 0 without one. Parts of two songs
        // don't fit together: loud's insert with dry's fader makes 10 + 12 + 0 = 22.
        for (const auto& [song, ofPreamp, ofInsert, fader] : { std::tuple{ soft, "50.0", "0.25", "-28.0" },
                                                               { loud, "10.0", "0.75", "-12.0" },
                                                               { dry, "10.0", "", "0.0" } })
        {
            client->set (input + "/FaderLevel", "-60.0");
            client->set (input + "/preamps/0/Gain", ofPreamp);
            client->set (insert + "/EffectName", song == dry ? "\"\"" : "\"ZTK Sample Strip\"");
            if (song != dry)
            {
                // The parameter can be set only once the plug-in is there, which may be later than
                // the answer to its name.
                ASSERT_TRUE (eventually ([&] { return ! client->get (gain).empty(); }));
                client->set (gain, ofInsert);
            }
            client->set (input + "/FaderLevel", fader);
            client->ask ("post /SaveAsSnapshot {\"snapshotName\": \"" + nameOf (song) + "\"}");
        }
    }

    static std::string nameOf (Song song)
    {
        return "002 - Inserts/00" + std::to_string (song + 1) + " - Song";
    }
    void recall (Song song) { client->set ("/Snapshot", '"' + nameOf (song) + '"'); }
};

/** A second song is called up within the first, and the DSPs stop somewhere in that. */
TEST_F (RecallWithInserts, DSPsStandStill)
{
    const struct
    {
        Song before, first, second;
        int stopsAfter, milliseconds; ///< of the recalls
    } cases[] = { { loud, loud, soft, 0, 1000 },
                  { soft, soft, dry, 2, 300 },
                  { dry, dry, soft, 1, 1000 },
                  { soft, dry, loud, 1, 300 },
                  { dry, loud, soft, 1, 3000 } };
    for (const auto& c : cases)
    {
        recall (c.before);
        pause (500);
        ASSERT_TRUE (hears (monitorLeft));
        int numRecalls = 0;
        // Called before the first recall, between the two and after the second, and freezes at the
        // call whose number, from 0 on, is stopsAfter. With 1 the DSPs stand still from just after
        // the first recall until the thaw.
        const auto stop = [&]
        {
            if (numRecalls++ == c.stopsAfter)
                tellDSPs ("freeze");
        };
        listen (
            [&]
            {
                stop();
                recall (c.first);
                stop();
                pause (50);
                recall (c.second);
                stop();
                pause (c.milliseconds);
                tellDSPs ("thaw");
            });
        EXPECT_TRUE (eventually ([&] { return hears (monitorLeft); }, aSecond)) << nameOf (c.second);
        // Once the level is right it has to stay so. Something left over from the first recall
        // could still arrive now, and would show as a peak here or as a wrong level below.
        listen ([] { pause (500); });
        EXPECT_TRUE (hears (monitorLeft)) << nameOf (c.second);
    }
}

class LooseCable : public RunningSystem
{
protected:
    LooseCable() : RunningSystem (2) {}
    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
    }
};

/** Whichever of them is the first. */
TEST_F (LooseCable, TheOtherUnitGoesOnWithItsPlugIns)
{
    MixerClient client (engine.getPort());
    ASSERT_TRUE (isOnline (true, 1));
    client.set (monitor + "/CRMonitorLevel", "0.0");
    for (const int unit : { 0, 1 })
    {
        const CardCables cables{ driver, cardOf (unit) };
        const auto channel = "/devices/" + std::to_string (unit) + "/inputs/0",
                   insert = channel + "/effects/0", gain = insert + "/parameters/0/NormalizedValue";
        ASSERT_TRUE (cables.feed ({ 0.01f }));
        client.set (channel + "/Pan", "-1.0");
        client.set (insert + "/EffectName", "\"ZTK Sample Strip\"");
        ASSERT_TRUE (eventually ([&] { return ! client.get (gain).empty(); }));
        client.set (gain, "0.25");

        // Counts the frames that are off by more than 6 percent. The insert at 0.25 gives -12 dB,
        // so 0.01 becomes 0.00251, and 0.00236 to 0.00266 will do.
        const auto countOthers = [level = 0.01 * std::pow (10, -12 / 20.)] (const CardRecording& recording)
        {
            // An empty recording counts as one bad frame, or it would pass for a perfect one.
            size_t count = recording.numFrames() == 0;
            for (size_t frame = 0; frame < recording.numFrames(); ++frame)
                count += std::abs (recording.at (frame, monitorLeft) / level - 1) > 0.06;
            return count;
        };
        const auto waitATenth = [] { std::this_thread::sleep_for (std::chrono::milliseconds (100)); };
        // Waits for a tenth of a second without a bad frame, so that the new gain has settled
        // before the recording that counts.
        ASSERT_TRUE (eventually ([&] { return countOthers (cables.record (waitATenth)) == 0; }));

        const auto recording = cables.record (
            [&]
            {
                pull (1 - unit);
                EXPECT_TRUE (isOnline (false, 1));
                plug (1 - unit);
                EXPECT_TRUE (isOnline (true, 1));
                waitATenth();
            });
        EXPECT_EQ (countOthers (recording), 0u) << "of " << recording.numFrames() << " frames";
        ASSERT_TRUE (cables.feed ({ 0 }));
    }
}
