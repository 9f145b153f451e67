// What holds for every command and every property of the mixer, also for those that are still to come.

#include "support/EveryRequest.h"
#include "road/PipeProgram.h"
#include "road/RunningSystem.h"
#include "support/SlowDisk.h"

#include <future>
#include <list>

namespace fs = std::filesystem;

class EveryRequestTest : public RunningSystem
{
protected:
    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
    }
};

TEST_F (EveryRequestTest, NobodyWaitsForTheDisk)
{
    ASSERT_TRUE (engine.stop());
    const SlowDisk disk (50);
    ASSERT_TRUE (engine.start());
    MixerClient client (engine.getPort());
    EveryRequest every (client);
    std::this_thread::sleep_for (std::chrono::seconds (3)); // until the state is kept
    disk.takeWaits();
    for (const auto& request : every.plain())
    {
        EXPECT_NE ("", every.carryOut (request)) << request.text;
        EXPECT_EQ ("", disk.takeWaits()) << request.text;
    }
}

/** And what was asked for meanwhile is done in the end. */
TEST_F (EveryRequestTest, NobodyWaitsForADiskThatGivesNoAnswer)
{
    ASSERT_TRUE (engine.stop());
    const SlowDisk disk (0);
    ASSERT_TRUE (engine.start());
    const auto preset = [this] (const std::string& name)
    {
        return R"(post /SaveAsPreset {"pluginName": "Channel Strip", "path": ")" + input
               + R"(", "presetName": ")" + name + R"("})";
    };
    MixerClient hand (engine.getPort());
    hand.ask (preset ("first"));
    hand.set (input + "/effects/0/EffectName", "\"ZTK Sample Strip\"");
    const auto list = "get " + input + "/Preset/values";
    EXPECT_NE (hand.ask ("get /?recursive=1").find ("first"), std::string::npos);
    const EveryRequest every (hand);
    std::vector<std::string> requests{ "get /?recursive=1", list, preset ("second") };
    for (const auto& request : every.plain())
        requests.push_back (request.text);
    PipeProgram recorder;
    ASSERT_TRUE (recorder.open());
    const auto song = recorder.saveSession();
    std::this_thread::sleep_for (std::chrono::seconds (3)); // until the state is kept
    disk.takeWaits();

    disk.fallSilent();
    const auto expectNoWait = [&] (const std::string& request)
    {
        for (const std::string level : { "-3.5", "-4.5" })
        {
            hand.ask ("get /devices?recursive=0"); // units may have changed places
            ASSERT_NE (hand.set (input + "/FaderLevel", level), "") << request << disk.takeWaits();
        }
        EXPECT_EQ (disk.takeWaits(), "") << request;
    };
    std::list<MixerClient> others;
    for (const auto& request : requests)
    {
        others.emplace_back (engine.getPort()).send (request);
        expectNoWait (request);
        if (HasFatalFailure())
            return;
    }
    EXPECT_NE (others.front().next().find ("first"), std::string::npos) << "the list is as it was";
    for (const auto verb : { PlugInNote::Verb::lives, PlugInNote::Verb::takes, PlugInNote::Verb::goes })
    {
        recorder.tell ({ verb, "tessary" });
        expectNoWait ("a plug-in of a recording program: " + std::to_string (int (verb)));
    }
    auto opening = std::async (std::launch::async, [&] { return recorder.loadSession (song); });
    std::this_thread::sleep_for (std::chrono::milliseconds (100)); // until it has come
    expectNoWait ("a song opens");

    disk.answerAgain();
    EXPECT_TRUE (opening.get());
    EXPECT_TRUE (eventually ([&] { return hand.ask (list).find ("second") != std::string::npos; }));
}

/** Files that could be loaded lie in a folder that no client has anything to do with. */
class OutsideTest : public EveryRequestTest
{
protected:
    void SetUp() override
    {
        EveryRequestTest::SetUp();
        MixerClient client (engine.getPort());
        client.set (input + "/Name", "\"" + mark + "\"");
        client.ask (R"(post /SaveSessionAs {"name": "known"})");
        client.ask (R"(post /SaveIOMapPreset {"ioPresetName": "known"})");
        client.ask (R"(post /SaveAsPreset {"pluginName": "Channel Strip", "path": ")" + input
                    + R"(", "presetName": "known"})");
        client.set (input + "/Name", "\"x\"");
        client.set (input + "/effects/0/EffectName", "\"ZTK Sample Strip\"");

        fs::create_directories (outside / mark);
        std::vector<fs::path> made;
        for (const auto& entry : fs::recursive_directory_iterator (home))
            if (entry.path().stem() == "known")
                made.push_back (entry.path());
        ASSERT_EQ (made.size(), 3u);
        for (const auto& file : made)
        {
            fs::copy_file (file, outside / (mark + file.extension().string()));
            fs::rename (file, outside / file.filename());
        }
        std::ofstream (outside / "known") << mark; // a file of any other program
    }

    std::string list() const
    {
        std::string files;
        for (const auto& entry : fs::recursive_directory_iterator (outside))
            files += entry.path().string() + " "
                     + std::to_string (entry.last_write_time().time_since_epoch().count()) + "\n";
        return files;
    }

    const std::string mark = "nobody else's";
    const fs::path home = std::getenv ("HOME"), outside = home / "outside";
};

TEST_F (OutsideTest, NoNameLeadsThere)
{
    const auto before = list();
    MixerClient client (engine.getPort());
    EveryRequest every (client);
    const std::string up = "../../../../../../../../../..";
    for (const auto& path : { outside, outside / "known" })
        for (const auto& name : { path.string(), up + path.string() })
        {
            const auto tells = [&] (const std::string& question)
            { return every.ask (question).find (mark) != std::string::npos; };
            for (const auto& request : every.with (juce::String (name)))
            {
                EXPECT_FALSE (tells (request.text)) << request.text;
                if (const auto end = request.name.rfind ('/'); end != std::string::npos)
                    EXPECT_FALSE (tells ("get " + request.name.substr (0, std::max<size_t> (end, 1))))
                        << request.text;
            }
            EXPECT_FALSE (tells ("get /?recursive=1")) << name;
        }
    EXPECT_EQ (before, list());
}
