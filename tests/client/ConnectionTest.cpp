#include "client/TestMixer.h"
#include "vocabulary/Refusals.h"

#include <arpa/inet.h>
#include <fstream>
#include <sys/socket.h>
#include <unistd.h>

namespace
{
/** A host that is there, and answers no call: somebody else waits at its port, which has room for one. */
class SilentHost
{
public:
    SilentHost()
    {
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
        socklen_t size = sizeof (address);
        EXPECT_EQ (0, ::bind (listener, getAddress(), size));
        EXPECT_EQ (0, ::listen (listener, 0));
        EXPECT_EQ (0, ::getsockname (listener, getAddress(), &size));
        EXPECT_EQ (0, ::connect (first, getAddress(), size));
    }
    ~SilentHost()
    {
        ::close (first);
        ::close (listener);
    }

    int getPort() const { return ntohs (address.sin_port); }

    /** Whether somebody is calling just now. */
    bool isCalled() const
    {
        const auto calling = juce::String::formatted ("0100007F:%04X 02", getPort()).toStdString();
        std::ifstream table ("/proc/self/net/tcp");
        for (std::string line; std::getline (table, line);)
            if (line.find (calling) != line.npos)
                return true;
        return false;
    }

private:
    sockaddr* getAddress() { return reinterpret_cast<sockaddr*> (&address); }

    const int listener = ::socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const int first = ::socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
};

struct Follower : ZTClnt_PathListener
{
    using ZTClnt_PathListener::ZTClnt_PathListener;

    void updatePath (const juce::String& path, const juce::var& data, const juce::var&) override
    {
        heard += path.toStdString() + "=" + text (data) + " ";
    }

    std::string take() { return std::exchange (heard, {}); }

    std::string heard;
};

const auto cTree =
    makeTree ({ " root", "devices/0 device", "devices/0/inputs/0 input", "devices/0/inputs/1 input" });
constexpr auto cMarker = "/Type/value";
} // namespace

TEST (Connection, SubscribesOnceToWhatSeveralFollow)
{
    ScriptedServer server;
    TestMixer app;
    Follower first (app), second (app);
    app.connectTo (server.getBoundPort());
    ASSERT_TRUE (server.hears ("set /Sleep"));
    server.requests.clear();

    first.addPath ("/a/value", kSubscribe);
    second.addPath ("/a/value", kSubscribe); // which needs the present value
    first.addPath ("", kSubscribe);
    first.removePath ("/a/value");
    second.removePath ("/a/value");
    first.addPath ("/b/enabled", kDontSubscribe);
    first.removePath ("/b/enabled");
    first.addPath ("/c/value", kDontSubscribe);
    second.addPath ("/c/value", kSubscribe);

    {
        const ZTClnt_SubscribeCache outer (app.client);
        const ZTClnt_UnsubscribeCache leaving (app.client);
        const ZTClnt_SubscribeCache inner (app.client);

        for (const auto* path : { "/1/value", "/2/value", "/3/value" })
            first.addPath (path, kSubscribe);

        first.removePath ("/2/value");
        second.removePath ("/c/value");
        first.removePath ("/c/value");
    }
    app.client.getValue ("/end");
    ASSERT_TRUE (server.hears ("get /end"));

    const std::vector<std::string> expected{ "subscribe /a/value",
                                             "get /a/value",
                                             "unsubscribe /a/value",
                                             "subscribe /c/value",
                                             "unsubscribe /c/value",
                                             "subscribe /1/value /3/value",
                                             "get /end" };
    EXPECT_EQ (expected, server.requests);
}

TEST (Connection, SetsAreHeardAtOnceAndPutRightByTheServer)
{
    ScriptedServer server;
    TestMixer app;
    Follower follower (app);
    app.connectTo (server.getBoundPort());
    follower.addPath ("/a/value", kSubscribe);

    follower.setValue ("/a/value", 1, true);
    follower.setValue ("/a/value", 2, true);
    EXPECT_EQ ("/a/value=1 /a/value=2 ", follower.take());
    ASSERT_TRUE (waitUntil ([&] { return server.count ("set /a/value") == 2; }));

    server.send ("/a/value?trnsID=2", 1); // the first one's echo is late
    server.send ("/a/value?trnsID=3", 5); // and the second value wasn't to be had
    server.send ("/a/value", 6);
    ASSERT_TRUE (waitUntil ([&] { return follower.heard.find ("=6") != std::string::npos; }));
    EXPECT_EQ ("/a/value=5 /a/value=6 ", follower.take());

    // with a period, only the last value counts
    follower.setupPathTimer (true, 300);
    server.send ("/a/value", 7);
    server.send ("/a/value", 8);
    ASSERT_TRUE (waitUntil ([&] { return ! follower.heard.empty(); }));
    EXPECT_EQ ("/a/value=8 ", follower.take());
}

TEST (Connection, OnlyTheNewestLoadEndsWithItsMarker)
{
    ScriptedServer server;
    TestMixer app;
    server.answers["/"] = cTree;
    app.connectTo (server.getBoundPort());
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 1; }));
    server.send ("/MixerState/value", 2); // busy: nothing happens
    server.send ("/MixerState/value", 1);
    ASSERT_TRUE (waitUntil (
        [&] { return app.numConnects == 2 && server.count (std::string ("get ") + cMarker) == 2; }));

    // what comes while it loads is told at its end
    struct View : MxClnt_Listener
    {
        using MxClnt_Listener::MxClnt_Listener;
        void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kGainChanged); }
        void GainChanged (EChannelArea, int) override { ++numGains; }
        int numGains = 0;
    };
    View view (app);
    server.send ("/devices/0/inputs/1/FaderLevelTapered/value", 0.5);
    server.send (juce::String (cMarker) + "?mixerInfoID=1&cmdID=27", 0);
    ASSERT_TRUE (waitUntil ([&] { return app.mixer.GetGain (kAreaInput, 1) == 0.5f; }));
    runFor (50);
    EXPECT_EQ (0, app.numLoads);
    EXPECT_EQ (0, view.numGains);

    server.send (juce::String (cMarker) + "?mixerInfoID=2&cmdID=27", 0);
    ASSERT_TRUE (waitUntil ([&] { return app.numLoads == 1; }));
    EXPECT_EQ (1, view.numGains);

    // an answer that is no tree, and one that nobody asked for, change nothing
    server.send ("/?cmdID=1", "no tree");
    server.send ("/x?cmdID=15", 3);
    server.send ("/devices/0/inputs/1/FaderLevelTapered/value", 0.25);
    ASSERT_TRUE (waitUntil ([&] { return view.numGains == 2; }));
    EXPECT_EQ (2, app.paths.GetNumInputs());
    EXPECT_EQ (1, app.numLoads);

    server.send ("/MixerState/value", 3);
    ASSERT_TRUE (waitUntil ([&] { return ! app.mixer.IsConnected(); }));
}

/** Two units, each with a microphone and a monitor; the first one's monitor is the studio's. */
static juce::var makeTwoUnits (const char* first, const char* second)
{
    return makeTree ({ " root", first, "devices/0/inputs/0 input",
                       "devices/0/outputs/0 output IOType=Monitor", second, "devices/1/inputs/0 input",
                       "devices/1/outputs/0 output IOType=Monitor" });
}

TEST (Connection, WhatIsSetWhileUnitsChangePlacesReachesWhatItWasMeantFor)
{
    ScriptedServer server;
    TestMixer app;
    Follower hand (app);
    const auto takeSets = [&]
    {
        app.client.getValue ("/end");
        EXPECT_TRUE (server.hears ("get /end"));
        std::vector<std::string> sets;
        for (auto& request : std::exchange (server.requests, {}))
            if (request.rfind ("set /devices", 0) == 0)
                sets.push_back (request);
        return sets;
    };
    using Sets = std::vector<std::string>;

    server.answers["/"] = makeTwoUnits ("devices/0 device ObjectID=7", "devices/1 device ObjectID=9");
    app.connectTo (server.getBoundPort());
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 1; }));
    app.mixer.SetMute (kAreaInput, 1, true);
    EXPECT_EQ (Sets{ "set /devices/1/inputs/0/Mute/value" }, takeSets());

    // refused on its way, before this end has heard of the change
    app.mixer.SetMute (kAreaInput, 0, true);
    EXPECT_EQ (Sets{ "set /devices/0/inputs/0/Mute/value" }, takeSets());
    Ntwk_UpdateCommand refusal (juce::URL ("/devices/0/inputs/0/Mute/value"));
    refusal.setError (Refusals::placesHaveChanged);
    for (auto* socket : server.getSockets())
        socket->sendCommand (refusal);

    server.answers.clear();
    server.send ("/MixerState/value", 1);
    ASSERT_TRUE (waitUntil ([&] { return server.count ("get /") == 1; }));
    hand.setValue ("/devices/1/inputs/0/FaderLevel/value", -20, true);
    hand.setValue ("/devices/0/outputs/0/DimOn/value", false, true);
    hand.setValue ("/devices/5/inputs/0/FaderLevel/value", -20, true);
    EXPECT_EQ (Sets{}, takeSets()) << "nobody knows yet whose they are";

    server.send ("/?cmdID=1", makeTwoUnits ("devices/0 device ObjectID=9", "devices/1 device ObjectID=7"));
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 2; }));
    EXPECT_EQ ((Sets{ "set /devices/0/inputs/0/FaderLevel/value", "set /devices/0/outputs/0/DimOn/value",
                      "set /devices/1/inputs/0/Mute/value" }),
               takeSets());
}

TEST (Connection, RoutesThatComeBackAreFollowedAnew)
{
    ScriptedServer server;
    TestMixer app;
    server.answers["/"] = cTree;
    server.answers["/outputroutes"] = makeTree ({ "0 outputroute", "1 outputroute" });
    app.connectTo (server.getBoundPort());
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 1; }));
    server.send (juce::String (cMarker) + "?mixerInfoID=1&cmdID=27", 0);

    const auto hasFollowed = [&]
    {
        return std::any_of (server.requests.begin(), server.requests.end(),
                            [] (auto& request)
                            {
                                return request.rfind ("subscribe", 0) == 0
                                       && request.find ("/outputroutes/1/Active/value") != request.npos;
                            });
    };
    for (const int number : { 2, 1, 2 })
    {
        server.requests.clear();
        server.send ("/TotalDriverOutputRoutes/value", number);
        ASSERT_TRUE (waitUntil ([&] { return app.mixer.GetNumRoutes (kAreaOutput) == number; }));
        if (number == 2)
            EXPECT_TRUE (waitUntil (hasFollowed));
    }
}

TEST (Connection, WhatIsKnownOfInputsGoesAlongWithTheirUnits)
{
    ScriptedServer server;
    TestMixer app;
    const auto tellPlaces = [&] (std::initializer_list<int> mixers)
    {
        juce::Array<juce::var> order;
        for (const int mixer : mixers)
            order.add (mixer);
        server.send ("/Places", order);
    };
    const auto takeRequests = [&]
    {
        app.client.getValue ("/end");
        EXPECT_TRUE (server.hears ("get /end"));
        std::string all;
        for (auto& request : std::exchange (server.requests, {}))
            all += request + "\n";
        return all;
    };

    server.answers["/"] = makeTwoUnits ("devices/0 device ObjectID=7", "devices/1 device ObjectID=9");
    app.connectTo (server.getBoundPort());
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 1; }));
    tellPlaces ({ 7, 9 });
    server.send ("/devices/0/inputs/0/Name/value", "Bass");
    server.send ("/devices/1/inputs/0/Name/value", "Keys");
    server.send (juce::String (cMarker) + "?mixerInfoID=1&cmdID=27", 0);
    ASSERT_TRUE (waitUntil ([&] { return app.numLoads == 1; }));
    server.answers.clear();
    takeRequests();

    // what comes before the new tree is meant for the new places, and everybody here knows the old ones
    server.send ("/MixerState/value", 3);
    tellPlaces ({ 9, 7 });
    server.send ("/devices/0/inputs/0/Mute/value", true);
    ASSERT_TRUE (waitUntil ([&] { return app.mixer.GetMute (kAreaInput, 1); }));
    EXPECT_FALSE (app.mixer.GetMute (kAreaInput, 0));
    EXPECT_TRUE (app.mixer.IsConnected());

    server.send ("/MixerState/value", 1);
    ASSERT_TRUE (server.hears ("get /"));
    server.send (
        "/?without=inputs&cmdID=1",
        makeTree ({ " root", "devices/0 device ObjectID=9", "devices/0/outputs/0 output IOType=Monitor",
                    "devices/1 device ObjectID=7", "devices/1/outputs/0 output IOType=Monitor" }));
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 2; }));
    EXPECT_EQ ("Keys", app.mixer.GetChannelName (kAreaInput, 0).toStdString());
    EXPECT_EQ ("Bass", app.mixer.GetChannelName (kAreaInput, 1).toStdString());
    EXPECT_TRUE (app.mixer.GetMute (kAreaInput, 0));
    EXPECT_FALSE (app.mixer.GetMute (kAreaInput, 1));
    const auto requests = takeRequests();
    EXPECT_EQ (std::string::npos, requests.find ("/inputs/0/Name/value")) << requests;
    EXPECT_NE (std::string::npos, requests.find ("/outputs/0/Name/value"));

    // nor does it know all of them as long as what follows a link is on its way
    server.answers.clear();
    server.send (juce::String (cMarker) + "?mixerInfoID=2&cmdID=27", 0);
    ASSERT_TRUE (waitUntil ([&] { return app.numLoads == 2; }));
    server.send ("/devices/0/inputs/0/Stereo/value", true);
    ASSERT_TRUE (server.hears ("get " + std::string (cMarker)));
    tellPlaces ({ 7, 9 });
    server.send ("/MixerState/value", 1);
    ASSERT_TRUE (server.hears ("get /"));
    server.requests.clear();
    server.send ("/?without=inputs&cmdID=1",
                 makeTree ({ " root", "devices/0 device ObjectID=7", "devices/1 device ObjectID=9" }));
    EXPECT_TRUE (server.hears ("get /")) << "it asks again, for all";
    EXPECT_EQ (2, app.numConnects);

    // when nobody can say since when places are others, all of it is read
    tellPlaces ({});
    tellPlaces ({ 7, 9 });
    server.answers["/"] = makeTwoUnits ("devices/0 device ObjectID=7", "devices/1 device ObjectID=9");
    server.send ("/MixerState/value", 1);
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 3; }));
    EXPECT_NE (std::string::npos, takeRequests().find ("/devices/0/inputs/0/Name/value"));
}

TEST (Connection, InputsOfAnotherModelAreReadAnew)
{
    ScriptedServer server;
    TestMixer app;
    server.answers["/"] = makeTree ({ " root", "devices/0 device ObjectID=7", "devices/0/inputs/0 input Pad",
                                      "devices/1 device ObjectID=9", "devices/1/inputs/0 input" });
    app.connectTo (server.getBoundPort());
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 1; }));
    server.send ("/Places", juce::Array<juce::var>{ 7, 9 });
    server.send (juce::String (cMarker) + "?mixerInfoID=1&cmdID=27", 0);
    ASSERT_TRUE (waitUntil ([&] { return app.numLoads == 1; }));
    ASSERT_TRUE (app.mixer.SupportsPad (kAreaInput, 0));
    ASSERT_FALSE (app.mixer.SupportsPad (kAreaInput, 1));

    server.answers["/"] = makeTree ({ " root", "devices/0 device ObjectID=9", "devices/0/inputs/0 input",
                                      "devices/1 device ObjectID=7", "devices/1/inputs/0 input Pad" });
    server.send ("/Places", juce::Array<juce::var>{ 9, 7 });
    server.send ("/MixerState/value", 1);
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 2; }));
    EXPECT_FALSE (app.mixer.SupportsPad (kAreaInput, 0));
    EXPECT_TRUE (app.mixer.SupportsPad (kAreaInput, 1));
}

TEST (Connection, ThatIsLostDuringALoadEndsItAndIsMadeAgain)
{
    auto server = std::make_unique<ScriptedServer>();
    const auto port = server->getBoundPort();
    TestMixer app;
    server->answers["/"] = cTree;
    app.connectTo (port);
    ASSERT_TRUE (waitUntil ([&] { return app.numConnects == 1; }));
    EXPECT_TRUE (ZTClnt_ChangedValueCache::IsActive());

    server.reset();
    ASSERT_TRUE (waitUntil ([&] { return ! app.mixer.IsConnected(); }));
    EXPECT_FALSE (ZTClnt_ChangedValueCache::IsActive());
}

TEST (Connection, ASlowHostHasTimeToAnswerAndNobodyWaitsForIt)
{
    const SilentHost slow, other;
    const auto getNow = [] { return juce::Time::getMillisecondCounterHiRes(); };
    auto start = getNow();
    {
        TestMixer app;
        app.client.SetServerInfo ({ {}, {}, {}, {}, "127.0.0.1", slow.getPort() });
        EXPECT_LT (getNow() - start, 400.0) << "who waits for it does so for seconds";
        ASSERT_TRUE (waitUntil ([&] { return slow.isCalled(); }));
        runFor (400);
        EXPECT_TRUE (slow.isCalled()) << "a distant one needs that long";
        EXPECT_FALSE (app.mixer.IsConnected());

        start = getNow();
        app.client.SetServerInfo ({ {}, {}, {}, {}, "127.0.0.1", other.getPort() });
        ASSERT_TRUE (waitUntil ([&] { return other.isCalled(); }));
        EXPECT_LT (getNow() - start, 1500.0) << "another one was chosen meanwhile";
        start = getNow();
    }
    EXPECT_LT (getNow() - start, 1500.0) << "the program ends";
}
