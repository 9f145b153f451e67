// What two linked inputs sound like.

#include "road/RunningSystem.h"

class PairRoad : public RunningSystem
{
protected:
    /** What leaves the monitors, the first phones and two line outputs. */
    std::vector<double> listen() const
    {
        // The inputs get constant levels, so the last frame of a short recording is enough to tell
        // the level of an output. A recording without frames gives -1, which none of the expected
        // values comes near.
        const auto sound =
            cables.record ([] { std::this_thread::sleep_for (std::chrono::milliseconds (50)); });
        std::vector<double> heard;
        for (const int output : { int (monitorLeft), int (monitorRight), int (phonesLeft), int (phonesRight),
                                  int (line1), line1 + 1 })
            heard.push_back (sound.numFrames() > 0 ? sound.at (sound.numFrames() - 1, output) : -1);
        return heard;
    }

    bool hears (const std::vector<double>& wanted)
    {
        // It lives outside the attempts, so that what the last one heard can still be printed when
        // time runs out.
        std::vector<double> heard;
        const bool isSame = eventually (
            [&]
            {
                heard = listen();
                // The length is that of what was heard, so wanted needs six values in the order of
                // listen().
                return std::equal (heard.begin(), heard.end(), wanted.begin(),
                                   [] (double a, double b) { return std::abs (a - b) < 1e-4; });
            },
            std::chrono::seconds (10));
        if (! isSame)
            for (const double value : heard)
                std::printf ("%.5f ", value);
        return isSame;
    }

    bool feed() const { return cables.feed ({ 0.01f, 0.02f }); }

    const CardCables cables{ driver, card };
};

TEST_F (PairRoad, SoundsTheSameAfterALinkARecallAReplugAndARestart)
{
    MixerClient client (engine.getPort());
    client.set (monitor + "/CRMonitorLevel", "0.0");
    client.set ("/devices/0/outputs/18/MixInSource", "\"cue\"");
    client.set (input + "/preamps/0/Gain", "30.0");
    client.set (input + "/sends/2/Gain", "-20.0");
    // None of these is what the left strip has. If the right side kept them after the link, its
    // level and its phase would give it away.
    const std::vector<std::pair<std::string, std::string>> ofRight{
        { "/preamps/0/Gain", "20.0" }, { "/preamps/0/Pad", "true" }, { "/preamps/0/Phase", "true" },
        { "/sends/2/Gain", "0.0" },    { "/FaderLevel", "-10.0" },
    };
    for (const auto& [name, value] : ofRight)
        client.set (secondInput + name, value);
    ASSERT_TRUE (feed());

    client.set (input + "/Stereo", "true");
    // Both sides follow the left strip: 30 dB of gain make 0.1 and 0.2 out of 0.01 and 0.02, and
    // the send at -20 dB leaves a tenth of that for the phones. The lines stay silent until the
    // pair is sent there.
    EXPECT_TRUE (hears ({ 0.1, 0.2, 0.01, 0.02, 0, 0 }));
    client.set (input + "/OutputDestination", "\"Line 1-2\"");
    const std::vector<double> wanted{ 0.1, 0.2, 0.01, 0.02, 0.1, 0.2 };
    EXPECT_TRUE (hears (wanted));

    client.ask (R"(post /SaveAsSnapshot {"snapshotName": "001 - Song/001 - Pair"})");
    // The link goes and the right strip gets its own settings again, so it takes the recall to
    // bring back the wanted levels.
    client.set (input + "/Stereo", "false");
    for (const auto& [name, value] : ofRight)
        client.set (secondInput + name, value);
    client.set ("/Snapshot", "\"001 - Song/001 - Pair\"");
    EXPECT_TRUE (hears (wanted)) << "after a recall";

    pull();
    ASSERT_TRUE (isOnline (false));
    plug();
    ASSERT_TRUE (isOnline (true) && feed());
    EXPECT_TRUE (hears (wanted)) << "after a replug";

    ASSERT_TRUE (engine.stop());
    driver.kill();
    // The order counts: the engine starts only once the driver runs and the inputs are fed.
    ASSERT_TRUE (driver.start() && feed() && engine.start());
    EXPECT_TRUE (hears (wanted)) << "after a restart";
}
