/*
 * Runs the network server over a real engine with a mixer and talks to it as its clients would;
 * one test adds a pipe server. The fixture builds the tree and starts the server, then tests
 * connect TestClients to its port, change the tree through them or directly, and check answers,
 * the order of updates and the time spent. Clients wait by running the message loop, which gives
 * work on that thread its turn. The program's fdatasync is replaced by one that sleeps, to tell
 * which thread waits for the disk.
 */
#include "engine/model/StMixerState.h"
#include "engine/plugins/CMxPlugIn.h"
#include "mixer/TestEngine.h"
#include "network/PipeClient.h"
#include "server/mixer/CMxNtwk_Server.h"
#include "server/pipe/PipeServer.h"

#include <atomic>
#include <deque>
#include <set>
#include <thread>
#include <unistd.h>

namespace
{
// Shared by all tests of the program, so a test that slows the disk down has to set this back to
// 0.
std::atomic<int> diskMs{ 0 };
std::atomic<bool> hasMessageThreadWaited{ false };
} // namespace

/** A disk that takes its time. */
extern "C" int fdatasync (int)
{
    // This definition takes the place of the C library's, so a sync called from the program sleeps
    // and writes nothing. Once set, the flag stays set, whatever later syncs do.
    hasMessageThreadWaited = hasMessageThreadWaited || juce::MessageManager::existsAndIsCurrentThread();
    std::this_thread::sleep_for (std::chrono::milliseconds (diskMs));
    return 0;
}

namespace
{
using namespace std::string_literals;

class RealTree : public TestEngine
{
protected:
    RealTree()
    {
        // The mixer has to be there first: input() takes the front of the mixers, and the tests'
        // paths start with /devices/0.
        AddMixer (kMixerTypeCorvane);
        server.setBindAddress ("127.0.0.1");
        server.initializeServer ("_test._tcp.", "Test", 0, {}, false);
        server.ZTSrv_Server::startNetworking();
    }

    // The server stops while the engine still exists, because the base class is destroyed after
    // this body and the members.
    ~RealTree() override { server.shutdown(); }

    CMxInput& input() { return Input (*Root().MixersInStorageOrder().front(), 0); }

    /** The longest that the message thread works before somebody has an answer who moves a fader, until another client has
        got its whole one. */
    double longestWaitBeside (TestClient& busy, const std::string& endOfAnswer)
    {
        TestClient hand (server.getBoundPort());
        double longest = 0;

        // Goes on until the busy client has its answer, for 5000 rounds at most. The answer stays
        // in received, so that the caller can still take it.
        for (int i = 0; i < 5000 && busy.received.find (endOfAnswer) == std::string::npos; ++i)
        {
            const auto start = getThreadTime();
            // Each round sets another level than the one before: round 7 sends -7.5, round 8 sends
            // -8.5, and round 50 starts again at -0.5.
            hand.ask ("set /devices/0/inputs/0/FaderLevel -" + std::to_string (i % 50) + ".5");
            longest = juce::jmax (longest, getThreadTime() - start);
            // Without this read the busy client's bytes would stay in the socket and the loop
            // would not see the end of the answer.
            busy.readAvailable();
        }

        EXPECT_NE (std::string::npos, busy.received.find (endOfAnswer));
        return longest;
    }

    CMxNtwk_Server server;
};
} // namespace

TEST_F (RealTree, AFaderMovesInItsTaperAndShowsInDecibels)
{
    TestClient client (server.getBoundPort());
    client.ask ("subscribe /devices/0/inputs/0/FaderLevel");
    client.sendText ("set /devices/0/inputs/0/FaderLevelTapered/value 0.5");

    // One set brings two messages, the tapered value first and then the subscribed level.
    // Declarators are initialised from left to right, so each variable gets its own message.
    const auto tapered = client.takeUpdate(), level = client.takeUpdate();
    EXPECT_EQ (0.5, static_cast<double> (tapered["data"]));
    EXPECT_EQ (input().GetFloat (kPropFaderLevel), static_cast<float> (level["data"]));
    EXPECT_LT (static_cast<float> (level["data"]), 0.0f);

    // The answer holds the server's spelling of the value, not the client's.
    EXPECT_EQ ("Line", text (client.ask ("set /devices/0/inputs/0/IOType \"line\"")["data"]));
}

TEST_F (RealTree, WhoFollowsAllOutputsHearsOfNothingElse)
{
    TestClient client (server.getBoundPort());
    client.sendText ("subscribe /devices/0/outputs?recursive=1");
    // Marks the end: its update comes after those for the outputs, so the loop knows when to stop.
    client.sendText ("subscribe /SampleRate");

    std::set<std::string> objects;
    // The sizeof is 11 with the NUL, so the search starts behind the slash after "/devices/0".
    // "/devices/0/outputs/3/Name" is thus cut at position 18, to "/devices/0/outputs".
    for (auto path = text (client.takeUpdate()["path"]); path != "/SampleRate/value";
         path = text (client.takeUpdate()["path"]))
        objects.insert (path.substr (0, path.find ('/', sizeof ("/devices/0"))));
    EXPECT_EQ (std::set<std::string>{ "/devices/0/outputs" }, objects);
}

/** Or a client would keep what went with a value in between, when the old one is back before it has heard of another. */
TEST_F (RealTree, AnAnswerComesAfterTheChangesThatItKnows)
{
    TestClient client (server.getBoundPort()), other (server.getBoundPort());
    client.ask ("subscribe /devices/0/inputs/2/Stereo");
    other.ask ("set /devices/0/inputs/2/Stereo true");
    // The default name depends on the stereo link, which the other client has just changed. The
    // answer may therefore not overtake the news of the link.
    client.sendText ("get /devices/0/inputs/2/Name/default");

    const auto isDefault = [] (const juce::var& news)
    { return text (news["path"]).find ("/default") != std::string::npos; };
    auto news = client.takeUpdate();
    bool knowsLink = false;
    // An update that doesn't come is void, which ends the loop instead of waiting for the next
    // one.
    for (; ! isDefault (news) && ! news.isVoid(); news = client.takeUpdate())
        knowsLink |= text (news["path"]) == "/devices/0/inputs/2/Stereo/value" && news["data"];
    EXPECT_TRUE (knowsLink);
    // Indexes count from 0 and names from 1, so the linked inputs 2 and 3 are called 3/4.
    EXPECT_EQ ("ANALOG 3/4", text (news["data"]));
}

TEST_F (RealTree, ASetOnItsWayHitsNoOtherUnit)
{
    TestClient script (server.getBoundPort()), fader (server.getBoundPort());
    script.ask ("subscribe /MixerState");
    fader.ask ("set /devices/0/inputs/0/FaderLevel -3");
    const std::string late = "set /devices/0/inputs/0/FaderLevel -20";

    // After a change of order the same path may mean another unit. Sets from a client that knew
    // the old order are refused until it has looked at /devices again.
    Root().SetInt (kPropMixerState, kMixerStateOrderChanged);
    Root().SetInt (kPropMixerState, kMixerStateReady);
    EXPECT_NE ("", text (fader.ask (late)["error"]));
    fader.ask ("get /Type/value");
    fader.ask ("get /devices/0/inputs/0/FaderLevel/value");
    EXPECT_NE ("", text (fader.ask (late)["error"])) << "neither says which unit is where";
    EXPECT_FLOAT_EQ (-3, input().GetFloat (kPropFaderLevel));
    // The path in the body of a post is held to the same rule as the path of a set.
    const auto isRefused = [&fader]
    {
        const auto answer = fader.ask ("post /CopyChannel {\"channelPath\": \"/devices/0/inputs/0\"}");
        return text (answer["error"]).find ("changed places") != std::string::npos;
    };
    EXPECT_TRUE (isRefused());

    // Connected after the change, this client can't have an old order in mind, so its set is
    // accepted at once.
    TestClient newcomer (server.getBoundPort());
    EXPECT_EQ ("", text (newcomer.ask ("set /devices/0/inputs/1/FaderLevel -20")["error"]));
    fader.ask ("get /devices?recursive=0");
    EXPECT_FALSE (isRefused());
    EXPECT_EQ ("", text (fader.ask (late)["error"]));
    EXPECT_FLOAT_EQ (-20, input().GetFloat (kPropFaderLevel));

    TestClient console (server.getBoundPort());
    // Sent without taking a reply. A reply left in the queue would shift each later ask by one
    // message.
    console.sendText ("subscribe mode=asks");
    console.ask ("get /Type/value");
    Root().SetInt (kPropMixerState, kMixerStateOrderChanged);
    // Blocks this thread without running the message loop. After the pause the fader's set is
    // accepted although it has asked for nothing since the change, while the console has to look
    // at /devices first.
    juce::Thread::sleep (1050);
    EXPECT_EQ ("", text (fader.ask ("set /devices/0/inputs/0/FaderLevel -5")["error"])) << "it never asks";
    EXPECT_NE ("", text (console.ask (late)["error"])) << "it will ask, whenever it hears of the change";
    console.ask ("get /devices?recursive=0");
    EXPECT_EQ ("", text (console.ask (late)["error"]));
}

TEST_F (RealTree, WhoHearsOfPlacesKeepsSubscriptionsAndKnowsWhatTheyMean)
{
    AddMixer (kMixerTypeCorvane);
    const auto before = Root().MixersByPosition();
    TestClient console (server.getBoundPort()), other (server.getBoundPort());
    other.ask ("subscribe /MixerState");
    const auto first = console.ask ("subscribe mode=places")["data"];
    ASSERT_EQ (2, first.size());
    const std::string name = "/devices/0/inputs/0/Name";
    for (const auto& path : { name, "/devices/1/inputs/0/Name"s })
        console.ask ("subscribe " + path);

    // The two names are set on either side of the move, through one path that means another unit
    // each time.
    Input (*before[0], 0).SetString (kPropName, "old");
    before[1]->SetInt (kPropMultiUnitOrder, 0);
    ASSERT_EQ (before[1], Root().MixersByPosition()[0]);
    Input (*before[1], 0).SetString (kPropName, "new");

    // The order is what counts: "old" belongs to the unit that was first, and the console must
    // hear of the new places before "new" arrives under the same path.
    const auto old = console.takeUpdate(), places = console.takeUpdate(), now = console.takeUpdate();
    EXPECT_EQ ("old", text (old["data"]));
    EXPECT_EQ ("/Places", text (places["path"]));
    // The two units have swapped, so what stood first in the earlier list is now second.
    EXPECT_EQ (first[0], places["data"][1]);
    EXPECT_EQ (first[1], places["data"][0]);
    EXPECT_EQ (name + "/value", text (now["path"]));
    EXPECT_EQ ("new", text (now["data"]));
}

TEST_F (RealTree, NobodyWaitsForWhatAnotherOneWants)
{
    constexpr double bearable = 250; // with all checks; else it is a few milliseconds
    TestClient client (server.getBoundPort());

    client.sendText ("get /?recursive=1&cmdID=5");
    // The suffix s keeps the NUL. A plain "\0" would become an empty string, which is found at
    // once, and the loop would end before it measured anything.
    EXPECT_LT (longestWaitBeside (client, "\0"s), bearable);
    const auto tree = client.takeUpdate()["data"]["children"]["devices"]["children"]["0"];
    EXPECT_EQ ("float",
               text (tree["children"]["inputs"]["children"]["0"]["properties"]["FaderLevel"]["type"]));

    // 30000 paths of 34 characters make a request of about a megabyte that names each of the eight
    // faders 3750 times. /SampleRate comes last, so its value shows that the whole list is done.
    std::string paths;
    for (int i = 0; i < 30000; ++i)
        paths += "\"/devices/0/inputs/" + std::to_string (i % 8) + "/FaderLevel\", ";
    client.sendText ("subscribe {\"paths\": [" + paths + "\"/SampleRate\"]}");
    EXPECT_LT (longestWaitBeside (client, "/SampleRate/value"), bearable);
}

TEST_F (RealTree, WhoCameFirstHasTheWholeTreeFirstAndWhoWantsLittleWaitsForNoTree)
{
    const auto isAnswered = [] (TestClient& client)
    {
        client.readAvailable();
        return client.received.find ('\0') != std::string::npos;
    };
    // A deque builds its clients in place and doesn't move them when it grows. A copied TestClient
    // would close the socket of the other when destroyed.
    std::deque<TestClient> clients;
    for (int i = 0; i < 6; ++i)
        clients.emplace_back (server.getBoundPort()).sendText ("get /?recursive=1");
    TestClient late (server.getBoundPort());
    late.sendText ("get /devices/0/inputs/0/preamps/0");

    const auto start = getThreadTime();
    double little = 0, firstTree = 0, lastTree = 0;
    // Notes the first time only; 0 stands for "not yet".
    const auto note = [start] (double& when, bool isThere)
    {
        if (when == 0 && isThere)
            when = getThreadTime() - start;
    };
    EXPECT_TRUE (waitUntil (
        [&]
        {
            note (little, isAnswered (late));
            note (firstTree, std::any_of (clients.begin(), clients.end(), isAnswered));
            note (lastTree, std::all_of (clients.begin(), clients.end(), isAnswered));
            return little > 0 && lastTree > 0;
        }));
    EXPECT_LT (little, lastTree);
    // Six trees made one after another have the first done after about a sixth of the time. Made
    // in turns, piece by piece, they would all be done near the end.
    EXPECT_LT (firstTree, lastTree / 2) << "or each would need memory for a half";
}

TEST_F (RealTree, SavedMeansOnTheDisk)
{
    TestClient client (server.getBoundPort());
    diskMs = 500;
    const auto start = juce::Time::getMillisecondCounter();
    client.sendText (
        R"(post /SaveAsPreset {"pluginName": "Channel Strip", "path": "/devices/0/inputs/0", "presetName": "Kick"})");
    // Called for the fader moves during the save, not for the time it returns. It also makes sure
    // that the answer is there before the disk gets fast again.
    longestWaitBeside (client, "\0"s);
    EXPECT_FALSE (hasMessageThreadWaited);
    // An answer sent before the sync had ended would arrive sooner than the 500 ms that the sync
    // sleeps.
    EXPECT_GE (juce::Time::getMillisecondCounter() - start, 500u);
    diskMs = 0;
    EXPECT_EQ ("", text (client.takeUpdate()["error"]));
}

TEST_F (RealTree, NobodyFromOutsideNamesAFolder)
{
    Root().AddChild (std::make_unique<CMxPlugIn> ("Comp", "", "", false));
    TestClient client (server.getBoundPort());
    // A plug-in's name leads to folders, so a path in it is refused and the old name stays. For an
    // input the same text is just a name.
    EXPECT_NE ("", text (client.ask ("set /plugins/0/Name \"../../..\"")["error"]));
    EXPECT_EQ ("Comp", text (client.ask ("get /plugins/0/Name/value")["data"]));
    EXPECT_EQ ("", text (client.ask ("set /devices/0/inputs/0/Name \"../../..\"")["error"]))
        << "is no folder's";
    EXPECT_TRUE (CMxPlugIn::GetPresetFolderBasePath ("../../..").isEmpty());
    EXPECT_TRUE (CMxPlugIn::GetRemoteGUIFolderBasePath ("../../..").isEmpty());
}

TEST_F (RealTree, ASessionGoesOutOverAPipeAndComesBack)
{
    PipeServer pipes;
    ASSERT_EQ (0, pipes.Init());
    ASSERT_EQ (0, requestPipe ("ZTPipeClient-1"));
    PipeClient client;
    ASSERT_EQ (0, client.open ("ZTPipeClient-1"));

    // the root is the object 0
    EXPECT_EQ (0, client.ask (kPipeNumChildrenOfType, pack (kMixer, 0)));
    EXPECT_EQ (1, unpack<int> (client.answer));

    const auto name = juce::String::fromUTF8 ("Gro\xc3\x9f 1");
    input().SetString (kPropName, name);
    input().SetFloat (kPropFaderLevel, -20);
    EXPECT_EQ (0, client.ask (kPipeSaveToSessionXml, {}));
    const auto session = client.answer.toString();
    EXPECT_TRUE (session.startsWith ("<?xml version=\"1.0\" encoding=\"UTF-8\"?>"));

    // Both values differ from the saved ones now, so the checks below can succeed only if the
    // session brings them back.
    input().SetString (kPropName, "changed");
    input().SetFloat (kPropFaderLevel, 0);
    EXPECT_EQ (0, client.ask (kPipeLoadFromSessionXml, {}, session));
    EXPECT_EQ (name, input().GetString (kPropName));
    EXPECT_FLOAT_EQ (-20, input().GetFloat (kPropFaderLevel));
    // Loading a session doesn't count as a modification, although it changes values.
    EXPECT_FALSE (DMixer::HasMixerTreeBeenModified());
}
