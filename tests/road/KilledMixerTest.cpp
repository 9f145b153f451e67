// Somebody who ends the mixer at a bad moment, as a power switch does, for $ZT_WALK_KILLS times from $ZT_WALK_SEED on. Each
// next start is left alone, and has all as it was.

#include "platform/ZTFolders.h"
#include "road/RunningSystem.h"
#include "support/NumberFrom.h"

#include <fstream>
#include <random>

// SetUp() saves a few songs that share their plug-ins and differ in the gains, which valueIn()
// computes from song and channel. The tests then let killEngine() end the engine during song
// changes or during its start, start it again and compare with expectSong(), which needs no record
// of its own because valueIn() gives the same numbers again.
class KilledMixerTest : public RunningSystem
{
protected:
    static constexpr int numSongs = 4, numChannels = 6;

    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
        MixerClient client (engine.getPort());
        for (int channel = 0; channel < numChannels; ++channel)
            client.set (insert (channel) + "/EffectName", "\"ZTK Sample Strip\"");
        // The song saved last stays the open one, on which the test of the cut-off start relies.
        for (int song = 0; song < numSongs; ++song)
        {
            for (int channel = 0; channel < numChannels; ++channel)
                client.set (gain (channel), valueIn (song, channel));
            EXPECT_EQ ("{}", client.ask ("post /SaveSessionAs {\"name\": \"" + nameOf (song) + ".ztkmix\"}"));
        }
    }

    static std::string insert (int channel)
    {
        return "/devices/0/inputs/" + std::to_string (channel) + "/effects/0";
    }
    static std::string gain (int channel) { return insert (channel) + "/parameters/0/NormalizedValue"; }
    static std::string nameOf (int song) { return "Song " + std::to_string (song); }
    // Song 2 on channel 4 has 0.35, and any other pair is at least 0.01 away, a hundred times what
    // expectSong() forgives. Both counts have to stay below ten: a tenth channel of song 0 would
    // get 0.110, the same as its first.
    static std::string valueIn (int song, int channel)
    {
        return "0." + std::to_string (song + 1) + std::to_string (channel + 1);
    }

    void expectSong (MixerClient& client, int song, int kill)
    {
        for (int channel = 0; channel < numChannels; ++channel)
        {
            EXPECT_EQ (client.get (insert (channel) + "/EffectName"), "\"ZTK Sample Strip\"");
            EXPECT_EQ (client.get (insert (channel) + "/Power"), "true");
            EXPECT_NEAR (std::atof (client.get (gain (channel)).c_str()),
                         std::atof (valueIn (song, channel).c_str()), 0.0001)
                << "song " << song << ", channel " << channel << ", after kill " << kill;
        }
    }

    // From 0 to count - 1, so count has to be above 0.
    int pick (int count) { return int (random() % unsigned (count)); }

    /** Within so many milliseconds; each second time, in the middle of a plug-in that is being loaded. */
    void killEngine (int kill, int milliseconds)
    {
        std::this_thread::sleep_for (std::chrono::milliseconds (pick (milliseconds)));
        // Stops the engine for each look, so that a loading that is found can't end before the
        // kill. Without a find the engine goes on until the next look.
        auto isLoading = [this, numLetPass = pick (3)]() mutable
        {
            ::kill (engine.id(), SIGSTOP);
            bool isIt = false;
            // A file of this name whose first line has ".vst" in it is taken as the sign that a
            // plug-in is being loaded.
            for (const auto& file : std::filesystem::directory_iterator (ZTFolders::runtime()))
                if (file.path().stem() == "ZT Mixer Engine Plugin")
                {
                    std::string now;
                    std::getline (std::ifstream (file.path()), now);
                    isIt = isIt || now.find (".vst") != now.npos;
                }
            // The count goes down just when a loading is seen, as && skips it otherwise. With 2 to
            // let pass, the third such look is the one that holds the engine.
            isIt = isIt && numLetPass-- == 0;
            if (! isIt)
                ::kill (engine.id(), SIGCONT);
            return isIt;
        };
        if (kill % 2 == 0)
            EXPECT_TRUE (eventually (isLoading));
        // After a find the engine is still stopped here; a kill ends a stopped process as well.
        engine.kill();
    }

    const int numKills = numberFrom ("ZT_WALK_KILLS", 2);
    std::mt19937 random{ unsigned (numberFrom ("ZT_WALK_SEED", 1)) };
};

TEST_F (KilledMixerTest, EachSongSoundsAsSaved)
{
    for (int kill = 0; kill < numKills && ! HasFailure(); ++kill)
    {
        {
            MixerClient client (engine.getPort());
            // Neighbours in the line name different songs, so each request asks for a real change.
            for (int i = 0; i < 5000; ++i) // more than it gets through before its end
                client.send ("set /Session/value \"" + nameOf (i % numSongs) + "\"");
            killEngine (kill, 1500);
        }
        ASSERT_TRUE (engine.start());
        MixerClient client (engine.getPort());
        for (int song = 0; song < numSongs; ++song)
        {
            EXPECT_EQ ("\"" + nameOf (song) + "\"", client.set ("/Session", "\"" + nameOf (song) + "\""));
            expectSong (client, song, kill);
        }
    }
}

TEST_F (KilledMixerTest, TheLastMixIsThereAfterAStartThatWasCutOff)
{
    const std::string fader = input + "/FaderLevel";
    // No session is saved after this, so the level has to come back from what the engine keeps by
    // itself.
    EXPECT_EQ ("-7.0", MixerClient (engine.getPort()).set (fader, "-7.0"));
    std::this_thread::sleep_for (std::chrono::seconds (2)); // the load is looked at once a second
    const double load = std::atof (MixerClient (engine.getPort()).get ("/TotalDSPLoad").c_str());
    ASSERT_TRUE (engine.stop());
    for (int kill = 0; kill < numKills && ! HasFailure(); ++kill)
    {
        // Named with its class, this start takes the program and its arguments, and the kill
        // follows without a look at whether the engine is ready.
        engine.ChildProgram::start ("zt-mixer-engine", { "-silent" });
        // Even kills wait for a loading, so they have to begin looking within 50 ms; odd ones may
        // fall anywhere in the first half second.
        killEngine (kill, kill % 2 == 0 ? 50 : 500); // a start soon has all its plug-ins
        ASSERT_TRUE (engine.start());
        MixerClient client (engine.getPort());
        EXPECT_EQ ("-7.0", client.get (fader)) << "after kill " << kill;
        expectSong (client, numSongs - 1, kill);
        EXPECT_TRUE (eventually ([&] { return std::atof (client.get ("/TotalDSPLoad").c_str()) >= load; }))
            << "not all plug-ins have a place";
        ASSERT_TRUE (engine.stop());
    }
}
