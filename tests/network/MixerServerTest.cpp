/*
 * Runs a mixer server on the loopback address and checks it from both sides: clients send it text
 * requests, while the tests read and change a small tree of mixer objects directly. A client
 * either asks, which sends a request and returns an update, or sends a text and takes updates
 * later. Updates are taken in the order they arrive, so one that a test leaves unread would be
 * mistaken for the next. Where silence is expected, the test lets time pass and then finds nothing
 * received.
 */
#include "look/ZTPanel.h"
#include "network/TestClient.h"
#include "network/ToyTree.h"
#include "platform/app/ZTDialogs.h"
#include "server/mixer/CMxNtwk_Server.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>

namespace
{
struct TestServer : CMxNtwk_Server
{
    TestServer()
    {
        // any free port: several test processes run at once
        setBindAddress ("127.0.0.1");
        // Port 0 leaves the choice to the system, so clients have to ask getBoundPort() for the
        // real one. A failure is only an EXPECT, because the ASSERT macros return from the
        // function and cannot be used in a constructor.
        EXPECT_TRUE (initializeServer ("_test._tcp.", "Test", 0, {}, false));
        ZTSrv_Server::startNetworking();
    }

    ~TestServer() override { shutdown(); }
};

// The order of the members matters: the client needs the port of a server that is already bound,
// and destruction runs backwards, so the client goes first and the tree outlives the server.
class MixerServer : public testing::Test
{
protected:
    ToyTree tree;
    TestServer server;
    TestClient client{ server.getBoundPort() };
};

// Gives an empty string when the update carries no error.
std::string error (const juce::var& update) { return text (update["error"]); }
} // namespace

TEST (MixerServerPort, IsTriedAgainUntilItIsFree)
{
    // Declared before both servers, so that it is still there when they shut down.
    const ToyTree tree;
    auto first = std::make_unique<TestServer>();
    const int port = first->getBoundPort();

    struct SecondServer : CMxNtwk_Server
    {
        ~SecondServer() override { shutdown(); }
    } second;
    second.setBindAddress ("127.0.0.1");
    // The result is not checked, because the first server still holds the port at this point.
    second.initializeServer ("_test._tcp.", "Second", port, {}, false);
    EXPECT_NE (second.getBoundPort(), port);

    // The console of the second program meanwhile shows its own mixer, and keeps its way there.
    const auto within = Ntwk_Server::getPortWithinProgram (port);
    TestClient console (within);
    EXPECT_TRUE (console.ask ("get /MixerState/value")["data"].isInt());
    // The one socket shows that the console reached the second server, not the first, which holds
    // the public port.
    EXPECT_EQ (second.getSockets().size(), 1u);

    first.reset();
    // The port is not taken over at once, so this polls for up to 100 rounds and stops as soon as
    // it has moved.
    for (int i = 0; i < 100 && second.getBoundPort() != port; ++i)
        runFor (100);
    EXPECT_EQ (second.getBoundPort(), port);
    EXPECT_EQ (Ntwk_Server::getPortWithinProgram (port), within);
}

TEST_F (MixerServer, AnswersGetsOfObjectsPropertiesAndTheirAttributes)
{
    // The gain stands at 20 while its default is 10, so the two cannot be confused in the checks
    // below.
    EXPECT_EQ (20.0, static_cast<double> (client.ask ("get /devices/0/inputs/0/Gain/value")["data"]));

    const auto property = client.ask ("get /devices/0/inputs/0/Gain/?cmdID=7&who=me");
    EXPECT_EQ ("/devices/0/inputs/0/Gain", text (property["path"]));
    EXPECT_EQ (7, static_cast<int> (property["parameters"]["cmdID"]));
    EXPECT_EQ ("me", text (property["parameters"]["who"]));
    EXPECT_EQ ("float", text (property["data"]["type"]));
    EXPECT_EQ (10.0, static_cast<double> (property["data"]["default"]));

    // The filter thins out the properties only. Children are still listed, but without recursive=1
    // just one level deep, so devices has no children entry.
    const auto root = client.ask ("get /?propfilter=MixerState")["data"];
    EXPECT_EQ (1, static_cast<int> (root["properties"]["MixerState"]["value"]));
    EXPECT_EQ (1, root["properties"].getDynamicObject()->getProperties().size());
    EXPECT_TRUE (root["children"]["devices"].isObject());
    EXPECT_FALSE (root["children"]["devices"].hasProperty ("children"));

    const auto all = client.ask ("get /?recursive=1&flatvalue=1")["data"];
    const auto input = all["children"]["devices"]["children"]["0"]["children"]["inputs"]["children"]["1"];
    // With flatvalue=1 a property is its bare value, where the answer above had an object with the
    // value inside.
    EXPECT_EQ ("Input", text (input["properties"]["Name"]));

    EXPECT_TRUE (static_cast<bool> (client.ask ("get ping")["data"]));
    // A missing object, an unknown attribute and a ping with a slash behind it all fail in the
    // same way: the path does not resolve.
    EXPECT_EQ ("Unable to resolve path for get.", error (client.ask ("get /devices/0/inputs/9/Gain/value")));
    EXPECT_EQ ("Unable to resolve path for get.",
               error (client.ask ("get /devices/0/inputs/0/Gain/nothing")));
    EXPECT_EQ ("Unable to resolve path for get.", error (client.ask ("get ping/")));
}

TEST_F (MixerServer, SetsAnswerWithWhatTheEngineKept)
{
    const std::string gain ("/devices/0/inputs/0/Gain/value");
    const auto kept = client.ask ("set /devices/0/inputs/0/Gain/value/?trnsID=2 999.0");
    EXPECT_EQ (gain, text (kept["path"]));
    EXPECT_EQ (2, static_cast<int> (kept["parameters"]["trnsID"]));
    // The engine keeps floats, so the number from the JSON is narrowed before it is compared. The
    // answer has to be what the engine kept, here something below 999, not an echo of the request.
    EXPECT_EQ (tree.input (0).GetFloat (kPropGain), static_cast<float> (kept["data"]));
    EXPECT_LT (static_cast<float> (kept["data"]), 999.0f);

    // The word default, even with blanks around it, puts back the property's default of 10.
    EXPECT_EQ (10.0, static_cast<double> (client.ask ("set /devices/0/inputs/0/Gain \" default \"")["data"]));

    // half a message moves no fader
    for (const auto& request : { "set /devices/0/inputs/0/Gain/value", "set /devices/0/inputs/0/Gain \n",
                                 "set /devices/0/inputs/0/Gain {\"value", "set /devices/0/inputs/0/Mute" })
        EXPECT_EQ ("Unable to set value.  Status = -4", error (client.ask (request))) << request;

    // Still the 10 from the default above: none of the four refused requests reached the engine as
    // a zero or a false.
    EXPECT_EQ (10.0f, tree.input (0).GetFloat (kPropGain));

    // enumerated: a number in the engine, a text on the wire
    EXPECT_EQ ("Word Clock", text (client.ask ("set /ClockSource \"WORD clock\"")["data"]));
    // The text is matched without regard to case, kept as the number 1 and answered in the
    // engine's own spelling.
    EXPECT_EQ (1, tree.root().GetInt (kPropClockSource));
    EXPECT_EQ ("Unable to set value.  Status = -3", error (client.ask ("set /ClockSource \"Sundial\"")));
    const auto clock = client.ask ("get /ClockSource")["data"];
    EXPECT_EQ ("string", text (clock["type"]));
    EXPECT_FALSE (clock.hasProperty ("max"));
    EXPECT_EQ ("Internal", text (clock["values"][0]));

    EXPECT_EQ ("Unable to resolve path for set.", error (client.ask ("set /Nothing 1")));
    EXPECT_EQ ("Unable to resolve path for set.", error (client.ask ("post /nobody/Go {}")));

    // Status -3 means that a readable value was turned down, as with the unknown clock source
    // above; -4 was for data that is missing or broken.
    for (const auto& request :
         { "set /SessionName \"/etc/passwd\"", "set /MixerState 3", "set /devices/0/DeviceHwID 9",
           "set /devices/0/DeviceIndex 1", "set /devices/0/inputs/0/FWSynchIn 5" })
        EXPECT_EQ ("Unable to set value.  Status = -3", error (client.ask (request))) << request;
}

TEST_F (MixerServer, TellsSubscribersOfChangesAndTheSetterOfItsSet)
{
    TestClient other (server.getBoundPort());
    const std::string mute = "/devices/0/inputs/0/Mute";

    // Subscribing answers with the current value. Taking that answer here makes the next update of
    // each client the one for the change.
    for (auto* subscriber : { &client, &other })
        EXPECT_FALSE (static_cast<bool> (subscriber->ask ("subscribe " + mute)["data"]));

    client.sendText ("set " + mute + "/value?trnsID=5 true");
    const auto toSetter = client.takeUpdate(), toOther = other.takeUpdate();
    EXPECT_EQ (5, static_cast<int> (toSetter["parameters"]["trnsID"]));
    EXPECT_TRUE (static_cast<bool> (toSetter["data"]));
    EXPECT_TRUE (static_cast<bool> (toOther["data"]));
    // The parameters go back to the setter alone, so another client never sees a transaction
    // number that is not its own.
    EXPECT_FALSE (toOther.hasProperty ("parameters"));

    // nothing changes, so no update would answer this one
    EXPECT_EQ (6, static_cast<int> (client.ask ("set " + mute + "?trnsID=6 true")["parameters"]["trnsID"]));

    TestClient careless (server.getBoundPort());
    // The path has no leading slash here, yet the updates below name the property in its full
    // form, with the slash and /value.
    EXPECT_TRUE (static_cast<bool> (careless.ask ("subscribe devices/0/inputs/0/Mute")["data"]));
    tree.input (0).SetBool (kPropMute, false);

    for (auto* subscriber : { &client, &other, &careless })
        EXPECT_EQ (mute + "/value", text (subscriber->takeUpdate()["path"]));

    // a fader that moves faster than updates leave
    const std::string gain = "/devices/0/inputs/1/Gain";
    client.ask ("subscribe " + gain + "/value");

    // The loop lets no time pass, so the 50 changes merge into one update with the last value, 1 +
    // 49 = 50.
    for (int i = 0; i < 50; ++i)
        tree.input (1).SetFloat (kPropGain, 1.0f + static_cast<float> (i));

    EXPECT_EQ (50.0, static_cast<double> (client.takeUpdate()["data"]));

    // the engine corrects itself before the answer has left
    client.sendText ("set " + gain + "/value?trnsID=8 5.0");
    // Steps of 1 catch the moment when the set has reached the engine but its answer has not left.
    // The correction to 6 then falls in between, and the next update must still carry trnsID 8.
    while (tree.input (1).GetFloat (kPropGain) != 5.0f)
        runFor (1);
    tree.input (1).SetFloat (kPropGain, 6);
    EXPECT_EQ (8, static_cast<int> (client.takeUpdate()["parameters"]["trnsID"]));

    // The subscription was made with /value and is ended without it; both name the same property.
    client.sendText ("unsubscribe " + gain);
    // The request needs time to arrive, or the change below could still find the subscription in
    // place.
    runFor (20);
    tree.input (1).SetFloat (kPropGain, 3);
    runFor (150);
    EXPECT_EQ ("", client.received);
}

TEST_F (MixerServer, MultiModePutsABatchAndAFlushIntoOneMessage)
{
    // Sent without waiting for an answer: the next update taken is already the one for the batch.
    client.sendText ("subscribe mode=multi");
    const auto first =
        client.ask ("subscribe {\"paths\": [\"/devices/0/inputs/1/Mute\",\n \"/devices/0/inputs/0/Gain/\"]}");
    EXPECT_EQ ("multi", text (first["path"]));
    EXPECT_EQ (2, first["data"].size());
    // The answer to a batch follows the order of its paths.
    EXPECT_EQ ("/devices/0/inputs/1/Mute/value", text (first["data"][0]["path"]));
    EXPECT_EQ (20.0, static_cast<double> (first["data"][1]["data"]));

    tree.input (1).SetBool (kPropMute, true);
    tree.input (0).SetFloat (kPropGain, 12);
    const auto flush = client.takeUpdate();
    // The gain leads although the mute was both subscribed and changed first, so a flush follows
    // neither order.
    EXPECT_EQ ("/devices/0/inputs/0/Gain/value", text (flush["data"][0]["path"]));
    EXPECT_TRUE (static_cast<bool> (flush["data"][1]["data"]));
}

TEST_F (MixerServer, MetersLeaveWithThePulseAndOnlyToThoseAwake)
{
    client.sendText ("subscribe mode=multi");
    client.ask ("subscribe {\"paths\": [\"/devices/0/inputs/0/meters/0/MeterLevel\", \"/MeterPulse\"]}");
    // A subscription to a meter is what makes the server need meters at all.
    EXPECT_TRUE (server.ClientsRequireMeters());

    tree.meter().SetFloat (kPropMeterLevel, -20);
    // Long enough for an ordinary change to be sent; a meter level waits for the pulse instead.
    runFor (150);
    EXPECT_EQ ("", client.received);

    tree.root().SetInt64 (kPropMeterPulse, 1);
    const auto pulse = client.takeUpdate();
    // The pulse comes first and the level that was held back follows in the same message.
    EXPECT_EQ (2, pulse["data"].size());
    EXPECT_EQ ("/MeterPulse/value", text (pulse["data"][0]["path"]));
    EXPECT_EQ (-20.0, static_cast<double> (pulse["data"][1]["data"]));

    client.sendText ("set /Sleep true");
    // The sleep has to be in force before the next level is set, or the pulse could still send it.
    EXPECT_TRUE (waitUntil ([&] { return ! server.ClientsRequireMeters(); }));
    tree.meter().SetFloat (kPropMeterLevel, -30);
    tree.root().SetInt64 (kPropMeterPulse, 2);
    runFor (50);
    EXPECT_EQ ("", client.received);

    // A sleeping client still gets answers to what it asks; only the updates are held.
    const auto report = client.ask ("get /Sleep")["data"];
    EXPECT_TRUE (static_cast<bool> (report["value"]));
    EXPECT_EQ (1, report["sockets"].size());

    // a clip that is held comes only once
    client.sendText ("set /Sleep false");
    // Waking is enough to get this update. It holds the pulse and the newest level, -30, which
    // were missed during the sleep.
    const auto missed = client.takeUpdate()["data"];
    EXPECT_EQ (2, missed.size());
    EXPECT_EQ (-30.0, static_cast<double> (missed[1]["data"]));
}

TEST_F (MixerServer, AnUnloadedSessionKeepsTheRootsSubscriptionsOnly)
{
    client.ask ("subscribe /MixerState");
    client.ask ("subscribe /devices/0/inputs/0/Mute");

    tree.root().SetInt (kPropMixerState, 3);
    // Taking the 3 here shows that the server has dealt with the new state before the mute
    // changes.
    EXPECT_EQ (3, static_cast<int> (client.takeUpdate()["data"]));

    tree.input (0).SetBool (kPropMute, true);
    tree.root().SetInt (kPropMixerState, 1);
    // The mute changed before the state did, so if its subscription were still alive, its update
    // would turn up here or in the wait below.
    EXPECT_EQ ("/MixerState/value", text (client.takeUpdate()["path"]));
    runFor (100);
    EXPECT_EQ ("", client.received);
}

TEST_F (MixerServer, WhatAMeterSaidLastIsNotSaidOfTheOneThatTakesItsPlace)
{
    const std::string meter = "/devices/0/inputs/0/meters/0/MeterLevel";
    client.sendText ("subscribe mode=multi");
    client.ask ("subscribe {\"paths\": [\"/MixerState\", \"" + meter + "\"]}");
    tree.meter().SetFloat (kPropMeterLevel, 0);

    // No pulse was sent, yet the level of 0 set just before leaves with the change of state and
    // stands in first place.
    tree.root().SetInt (kPropMixerState, 2);
    EXPECT_EQ (0.0, static_cast<double> (client.takeUpdate()["data"][0]["data"]));
    tree.meter().SetFloat (kPropMeterLevel, -1);
    // The old meter goes while its -1 is still unsent. That level has to leave before the new
    // state is told, because afterwards the same path belongs to another meter.
    tree.replaceMeter();
    tree.root().SetInt (kPropMixerState, 1);
    EXPECT_EQ (-1.0, static_cast<double> (client.takeUpdate()["data"][0]["data"]));
    EXPECT_EQ (1, static_cast<int> (client.takeUpdate()["data"][0]["data"]));

    // whoever heard of the new state asks again
    EXPECT_EQ (-60.0, static_cast<double> (client.ask ("subscribe " + meter)["data"]));
    client.ask ("subscribe /MeterPulse");
    tree.root().SetInt64 (kPropMeterPulse, 1);
    EXPECT_EQ (1, client.takeUpdate()["data"].size()) << "the pulse alone";
}

TEST_F (MixerServer, AClientMayLeaveOrSetAgainWhileADialogIsOpen)
{
    {
        TestClient leaving (server.getBoundPort());
        // Setting Pad to true opens a dialog in the toy tree, so this client is gone while its set
        // is still under way. The set has to finish without it.
        leaving.sendText ("set /devices/0/inputs/0/Pad true");
        runFor (20);
    }

    runFor (200);
    EXPECT_TRUE (tree.input (0).GetBool (kPropPad));

    client.sendText ("set /devices/0/inputs/1/Pad true");
    client.sendText ("set /devices/0/inputs/0/Name Kick");
    // The answers come in the order in which the sets end: first the name is refused, then its
    // unchanged value is reported, and the pad comes last because its set had to wait for the
    // dialog.
    EXPECT_EQ ("Set was being re-entered most likely due to a dialog being posted.",
               error (client.takeUpdate()));
    EXPECT_EQ ("Input", text (client.takeUpdate()["data"]["value"]));
    EXPECT_TRUE (static_cast<bool> (client.takeUpdate()["data"]));

    // Puts the pad back, so that the next set is a change again and opens the dialog once more.
    client.sendText ("set /devices/0/inputs/0/Pad false");
    client.takeUpdate();
    client.sendText ("set /devices/0/inputs/0/Pad true");
    // These two are let through while the dialog is open, unlike the name above, and are answered
    // before the pad.
    client.sendText ("set /devices/0/UndoRecording false");
    client.sendText ("set /devices/0/inputs/0/Gain 3.0");
    EXPECT_FALSE (static_cast<bool> (client.takeUpdate()["data"]))
        << "or all later changes are one undo step";
    EXPECT_EQ (3.0, static_cast<double> (client.takeUpdate()["data"])) << "or it jumps back under the hand";
}

TEST_F (MixerServer, NonsenseIsIgnored)
{
    // Nesting this deep would use up the stack of a parser that calls itself for each bracket
    // without a limit.
    const auto deep = std::string (100000, '[');

    for (const auto& text :
         { std::string ("nonsense"), std::string ("\xff\xfe\x80 set"), std::string ("{\"path\": "),
           "{\"data\": " + deep, "subscribe {\"paths\": " + deep, std::string (5000, ' '), std::string() })
        client.sendText (text);

    // an object in the place of a path has no text but its address, and to look for a long one would take its time
    const auto longPath = "/" + std::string (20000, 'x');
    // Being the first update to arrive, this also shows that none of the texts above was answered
    // and that the first two paths of the batch were passed over.
    EXPECT_EQ ("/nobody",
               text (client.ask ("subscribe {\"paths\": [{}, \"" + longPath + "\", \"/nobody\"]}")["path"]));

    // A lone quote counts as an empty text, so it clears the name, whereas a set with no data at
    // all fails with -4.
    EXPECT_TRUE (error (client.ask ("set /devices/0/inputs/0/Name \"")).empty());
    EXPECT_EQ ("", tree.input (0).GetString (kPropName).toStdString());
}

TEST_F (MixerServer, OnlyWhatIsPlayedGoesOnWhileAQuestionIsOpen)
{
    const bool hasDisplay = HiddenDisplay::get().isRunning(); // the toolkit looks for one only once
    ZTPanel::install();
    if (! hasDisplay || ! ZTDialogs::canAsk())
        GTEST_SKIP() << "no display";

    // These four are only sent here. The server gets to them while the question below runs its own
    // message loop.
    client.sendText ("set /devices/0/inputs/0/Name Kick");
    client.sendText ("set /devices/0/inputs/0/Name Snare");
    client.sendText ("set /devices/0/inputs/0/Gain/value 1.0");
    client.sendText ("set /Sleep true");

    bool sleepsBehindQuestion = false;
    float gainBehindQuestion = 0;
    std::string nameBehindQuestion;
    // Runs on the message thread while ask() is still waiting. It writes to locals of the test,
    // which are alive because ask() returns only after the question is cancelled here.
    juce::Timer::callAfterDelay (1000,
                                 [&]
                                 {
                                     auto* socket = *server.getSockets().begin();
                                     sleepsBehindQuestion = server.GetSleepMode (socket);
                                     // Wakes the client again, or the updates checked at the end
                                     // would be held back.
                                     server.SetSleepMode ({ "/Sleep", false }, socket);
                                     gainBehindQuestion = tree.input (0).GetFloat (kPropGain);
                                     nameBehindQuestion = tree.input (0).GetString (kPropName).toStdString();
                                     ZTDialogs::cancelOpenOne();
                                 });
    ZTDialogs::ask ("Save?", {}, { "Yes" });

    // the names still wait, and at the next question a newer gain would overtake one that waited with them
    Ntwk_SetCommand next ("/devices/0/inputs/0/Gain/value", 2.0);
    // Called directly, so the gain is set before any waiting name gets its turn.
    server.commandReceived (*server.getSockets().begin(), next);
    EXPECT_EQ (2.0f, tree.input (0).GetFloat (kPropGain));

    EXPECT_TRUE (sleepsBehindQuestion);
    EXPECT_EQ (1.0f, gainBehindQuestion);
    EXPECT_EQ ("Input", nameBehindQuestion);
    // The order shows who had to wait: both gains are answered before the names, and the names
    // keep the order in which they were sent.
    EXPECT_EQ (1.0, static_cast<double> (client.takeUpdate()["data"]));
    EXPECT_EQ (2.0, static_cast<double> (client.takeUpdate()["data"]));
    EXPECT_EQ ("Kick", text (client.takeUpdate()["data"]));
    EXPECT_EQ ("Snare", text (client.takeUpdate()["data"]));
}

TEST_F (MixerServer, WhatIsKeptForAClientEndsWithIt)
{
    std::vector<int> ended;
    ZTSrv_ClientRecords<int> sets ([&] (int count) { ended.push_back (count); });
    std::uint64_t id = 0;
    // Counts a change in the record of the client whose set is being carried out. The lambda
    // captures nothing, so the records reach it through the context pointer.
    tree.input (0).SetPropertyChangeCallback (
        kPropGain,
        [] (DMixer::Property, const DMixer::PropValue&, void* context, DMixer::CMxObject*)
        {
            ++static_cast<ZTSrv_ClientRecords<int>*> (context)->get();
            return DMixer::kStatusOk;
        },
        &sets, id);

    auto other = std::make_unique<TestClient> (server.getBoundPort());
    // The counts are now 2 for the first client and 1 for the other. The set to 1.0 below raises
    // the first to 3.
    for (auto* setter : { &client, other.get(), &client })
        setter->ask ("set /devices/0/inputs/0/Gain " + std::to_string (setter->getHandle()) + ".0");
    client.ask ("set /devices/0/inputs/0/Gain 1.0");
    tree.input (0).SetFloat (kPropGain, 2);
    // A change made directly in the tree belongs to no client and has a record of its own.
    EXPECT_EQ (1, *sets.find()) << "what nobody asked for";

    other->sendText ("set /devices/0/inputs/0/Gain 5.0"); // is still carried out
    other.reset();
    ASSERT_TRUE (waitUntil ([&] { return ! ended.empty(); }));
    // One set from the loop and the 5.0 sent just before hanging up make 2. The first client has
    // not ended, so its 3 is not in the list.
    EXPECT_EQ (std::vector<int>{ 2 }, ended);

    // The callback points at a local of this test while the tree belongs to the fixture, so it has
    // to be removed before the records go.
    tree.input (0).RemovePropertyChangeCallback (kPropGain, id);
    EXPECT_EQ (1, sets.take());
    EXPECT_FALSE (sets.isEmpty()) << "the first client is still there";
}

TEST_F (MixerServer, NobodyIsToldWhoHasHungUp)
{
    struct Counting : TestServer
    {
        // Overridden only to count the calls; the empty pointer means that nothing is held during
        // a reading.
        std::shared_ptr<void> readTogether() override
        {
            ++readings;
            return {};
        }
        int readings = 0;
    } counting;
    auto curious = std::make_unique<TestClient> (counting.getBoundPort());
    for (int i = 0; i < 400; ++i)
        curious->sendText ("get /?recursive=1");
    curious->sendText ("set /devices/0/inputs/0/Gain 4.0");
    // Hangs up without taking a single answer, so most of the 400 gets are still waiting.
    curious.reset();

    // The set was sent last, so once it shows in the tree the gets before it have had their turn.
    // It is carried out although its sender is gone, while fewer than 100 of the 400 gets may cost
    // a reading.
    EXPECT_TRUE (waitUntil ([&] { return tree.input (0).GetFloat (kPropGain) == 4.0f; }));
    runFor (100);
    EXPECT_LT (counting.readings, 100);
}
