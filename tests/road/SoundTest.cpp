// What a client sets is heard: a file lies on the card's inputs, and another one takes what leaves its outputs.

#include "device-info/CZTK2Info.h"
#include "platform/ZTFolders.h"
#include "road/DSPGuest.h"
#include "road/RunningSystem.h"

#include <atomic>
#include <fstream>
#include <functional>
#include <thread>

class SoundRoad : public RunningSystem
{
protected:
    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
    }

    // Static, because it is the default argument of listen(), which can't name a member that needs
    // an object.
    static void waitATenth() { std::this_thread::sleep_for (std::chrono::milliseconds (100)); }

    /** The largest sample of an output meanwhile, in decibels. */
    double listen (int output, const std::function<void()>& meanwhile = waitATenth) const
    {
        // The peak is taken over the whole time that the action runs, so even a short burst in the
        // middle of it counts.
        return CardRecording::toDecibels (cables.record (meanwhile).peak (output));
    }

    /** A file with -20 dB plays on the input, and the left monitor gets just that. */
    void feedFile (MixerClient& client)
    {
        // A peak of 0.1 is -20 dB. Hard left keeps that level on the left monitor, where the
        // centre would cost 3 dB.
        EXPECT_TRUE (cables.feed ({ 0.1f }));
        client.set (monitor + "/CRMonitorLevel", "0.0");
        client.set (input + "/Pan", "-1.0");
        EXPECT_TRUE (hears (monitorLeft, -20));
    }

    /** Of a unit that is nowhere. */
    static void addMixerToSession (const std::string& name)
    {
        const auto path = ZTFolders::documents() + "/Sessions/" + name + ".ztkmix";
        std::stringstream text;
        // The temporary stream is closed at the end of this statement, before the same path is
        // opened for writing below.
        text << std::ifstream (path).rdbuf();
        auto session = text.str();
        const std::string end = "\n      </mixer_object>\r\n";
        // The block runs from the first opening tag to just past the line end of its closing tag,
        // so a copy can be put in at "last" without any repair. The session must hold a mixer with
        // the id below: without the tag substr() throws, and without the id replace() does.
        const auto first = session.find ("      <mixer_object changed"),
                   last = session.find (end, first) + end.size();
        auto mixer = session.substr (first, last - first);
        const std::string id = ">" + std::to_string (0xA1B2C3) + "<";
        // Ids stand in the file as decimal numbers between the angle brackets of their tags. The
        // copy gets another one, so that it isn't taken for the same unit.
        mixer.replace (mixer.find (id), id.size(), ">" + std::to_string (0xA1B2D4) + "<");
        session.insert (last, mixer);
        std::ofstream (path) << session;
    }

    /** True when an output gets that loud. */
    bool hears (int output, double decibels)
    {
        // Keeps the level of the last try, for the message when the wait fails.
        double heard = 0;
        const bool result = eventually (
            [&]
            {
                // Each try makes a recording of its own, so a burst before the level settles
                // spoils only that try. What happens on the way has to be checked with listen()
                // around the change.
                heard = listen (output);
                return std::abs (heard - decibels) < 0.1;
            });
        if (! result)
            std::printf ("output %d has %.1f dB\n", output, heard);
        return result;
    }

    // As a member it is built after the base, whose driver and card it uses, and before SetUp()
    // runs.
    const CardCables cables{ driver, card };
};

TEST_F (SoundRoad, AFileGoesInAndComesOutAsTheMixerIsSet)
{
    // About -3 dB, which a channel panned to the centre loses on each side.
    const auto half = 20 * std::log10 (std::sqrt (0.5));
    MixerClient client (engine.getPort());
    EXPECT_TRUE (hears (monitorLeft, -140));
    feedFile (client);

    // The substr() leaves "/effects/0", so the model's path is that of the preamp with the same
    // ending as the insert's.
    const auto preamp = input + "/preamps/0", cue = input + "/sends/2", insert = input + "/effects/0",
               model = preamp + insert.substr (input.size());
    const struct
    {
        std::string path, value;
        CardOutput output;
        double level;
    } gestures[] = {
        { input + "/FaderLevel", "-6.0", monitorLeft, -26 },
        { input + "/Pan", "0.0", monitorRight, -26 + half },
        { monitor + "/MixToMono", "true", monitorRight, -26 + half },
        { preamp + "/Gain", "20.0", monitorLeft, -16 + half },
        { preamp + "/Pad", "true", monitorLeft, -36 + half },
        { preamp + "/Pad", "false", monitorLeft, -16 + half },
        { secondInput + "/Solo", "true", monitorLeft, -140 },
        { secondInput + "/Solo", "false", monitorLeft, -16 + half },
        { monitor + "/DimOn", "true", monitorLeft, -16 + half - 120.0 / 7 },
        { monitor + "/DimOn", "false", monitorLeft, -16 + half },
        { monitor + "/CRMonitorLevel", "-20.0", monitorLeft, -36 + half },
        { monitor + "/Mute", "true", monitorLeft, -140 },
        { monitor + "/Mute", "false", monitorLeft, -36 + half },
        { "/devices/0/outputs/18/MixInSource", "\"cue\"", phonesLeft, -140 },
        { cue + "/Gain", "-10.0", phonesLeft, -20 + half },
        { input + "/OutputDestination", "\"Line 1\"", line1, -10 },
        { insert + "/EffectName", "\"ZTK Sample Strip\"", line1, -10 },
        { insert + "/parameters/0/NormalizedValue", "0.25", line1, -22 },
        { insert + "/Power", "false", line1, -10 },
        { model + "/EffectName", "\"ZTK Sample Preamp\"", line1, -20 },
        { preamp + "/GainTapered", "0.2", line1, -9 },
        { model + "/Power", "false", line1, -10 },
        { model + "/Power", "true", line1, -9 },
    };
    for (const auto& gesture : gestures)
    {
        client.set (gesture.path, gesture.value);
        // The next row sets a parameter of this plug-in, which must be there by then.
        if (gesture.path == insert + "/EffectName")
            EXPECT_TRUE (
                eventually ([&] { return ! client.get (insert + "/parameters/0/NormalizedValue").empty(); }));
        EXPECT_TRUE (hears (gesture.output, gesture.level)) << gesture.path << " " << gesture.value;
    }
}

/** Two mixes that sound alike, one by a fader and one by an insert in front of it. */
TEST_F (SoundRoad, NoMixIsLouderOnTheWayThanBeforeAndAfter)
{
    MixerClient client (engine.getPort());
    // The driver itself puts a steady -20 on the input here, in place of a file.
    driver.control ("level " + card + " 0 -20");
    client.set (monitor + "/CRMonitorLevel", "0.0");
    client.set (input + "/Pan", "-1.0");

    const auto save = [&] (const std::string& name)
    { client.ask ("post /SaveAsSnapshot {\"snapshotName\": \"001 - Song/" + name + "\"}"); };
    const auto expectNoBurst = [&] (const std::string& property, const std::string& value)
    {
        // Runs inside the recording: it asks for the change, waits until the property reads back
        // as the new value, and stays 300 ms longer to catch a burst that comes late.
        const auto load = [&]
        {
            client.set (property, '"' + value + '"');
            EXPECT_TRUE (eventually ([&] { return client.get (property) == '"' + value + '"'; }));
            std::this_thread::sleep_for (std::chrono::milliseconds (300));
        };
        // Both mixes give -20, and 3 dB are left for the change. A fader that opened to 0 while
        // the strip was still at +18 would give -2.
        EXPECT_LT (listen (monitorLeft, load), -17) << value;
        EXPECT_TRUE (hears (monitorLeft, -20)) << value;
    };
    // The first round tests the input. Its last lines send the sound through the aux instead,
    // which the second round needs.
    for (const auto& channel : { input, std::string ("/devices/0/auxs/0") })
    {
        const auto insert = channel + "/effects/0", gain = insert + "/parameters/0/NormalizedValue";
        client.set (insert + "/EffectName", "\"ZTK Sample Strip\"");
        ASSERT_TRUE (eventually ([&] { return ! client.get (gain).empty(); }));
        // Fader and strip must cancel out, or the check for -20 fails. The strip spans 48 dB from
        // -24 up: 0.375 * 48 - 24 is -6, which makes up for a fader at 6, and 0.875 gives +18 for
        // one at -18.
        const auto set = [&] (const char* fader, const char* insertGain)
        {
            client.set (channel + "/FaderLevel", fader);
            client.set (gain, insertGain);
            EXPECT_TRUE (hears (monitorLeft, -20));
        };
        set ("6.0", "0.375"); // -6 dB
        client.ask ("post /SaveSessionAs {\"name\": \"Damped\"}");
        set ("0.0", "0.5");
        save ("001 - Fader");
        set ("-18.0", "0.875"); // +18 dB
        save ("002 - Insert");

        expectNoBurst ("/Snapshot", "001 - Song/001 - Fader");
        expectNoBurst ("/Snapshot", "001 - Song/002 - Insert");
        expectNoBurst ("/Session", "Damped");
        // The session has just brought back the fader at 6 and the strip at -6. Without this,
        // loading it again would change nothing that could be heard.
        set ("-18.0", "0.875");
        addMixerToSession ("Damped"); // all mixers are made anew for it
        expectNoBurst ("/Session", "Damped");

        // Copies the settings that the session brought, 6 and -6; the channel is then moved away
        // from them, so that pasting is a real change.
        client.ask ("post /CopyChannel {\"channelPath\": \"" + channel + "\"}");
        set ("-18.0", "0.875");
        const auto paste = [&]
        {
            client.ask ("post /PasteChannel {\"channelPaths\": [\"" + channel + "\"]}");
            // Unlike a snapshot or a session, pasting has no property here that could be read
            // back, so a fixed wait has to do.
            std::this_thread::sleep_for (std::chrono::milliseconds (300));
        };
        EXPECT_LT (listen (monitorLeft, paste), -17);
        EXPECT_TRUE (hears (monitorLeft, -20));

        // Next, the sound goes by the aux alone.
        client.set (gain, "0.5");
        // With its fader down the input no longer reaches the monitor directly. The send must
        // therefore be taken before the fader, or the aux would get nothing either.
        client.set (input + "/FaderLevel", "-144.0");
        client.set ("/devices/0/auxs/0/SendPostFader", "false");
        client.set (input + "/sends/0/Pan", "-1.0");
        client.set (input + "/sends/0/Gain", "0.0");
    }
}

/** A fader that rises waits for its own channel's gain to fall, whatever else the card is told meanwhile. */
TEST_F (SoundRoad, OtherHandsHoldNoFaderUp)
{
    MixerClient client (engine.getPort());
    feedFile (client);
    // Read by the other thread while this one writes it, hence atomic.
    std::atomic<bool> isOver{ false };
    std::thread others (
        [&]
        {
            // The thread has a client of its own and moves the faders of inputs 2 to 17 without a
            // pause, through levels from 0 down to -59, until it is told to stop.
            MixerClient hand (engine.getPort());
            for (int step = 0; ! isOver; ++step)
                hand.set ("/devices/0/inputs/" + std::to_string (2 + step % 16) + "/FaderLevel",
                          std::to_string (-(step % 60)) + ".0");
        });
    const auto set = [&] (const char* gain, const char* fader)
    {
        client.set (input + "/preamps/0/Gain", gain);
        client.set (input + "/FaderLevel", fader);
    };
    for (int i = 0; i < 5; ++i)
    {
        // A gain of 30 is 20 more than the file's -20 was taken with, so with the fader at -30 the
        // output has -30.
        set ("30.0", "-30.0");
        EXPECT_TRUE (hears (monitorLeft, -30));
        set ("10.0", "0.0");
        std::this_thread::sleep_for (std::chrono::milliseconds (500));
        // One look after half a second, and not hears(), which would go on trying and so forgive a
        // fader that is held back for longer.
        EXPECT_NEAR (listen (monitorLeft), -20, 0.1);
    }
    isOver = true;
    // The flag must be set first, or this never returns. A thread that is still joinable when it
    // is destroyed ends the program, so the checks above are EXPECTs, which don't leave the test
    // early.
    others.join();
}

/** A preamp by the unit and one by a model, which must never both be at work. */
TEST_F (SoundRoad, NoPreampIsLouderOnTheWayThanBeforeAndAfter)
{
    MixerClient client (engine.getPort());
    feedFile (client);

    const auto preamp = input + "/preamps/0", model = preamp + "/effects/0";
    const auto save = [&] (const std::string& name)
    { client.ask ("post /SaveAsSnapshot {\"snapshotName\": \"001 - Song/" + name + "\"}"); };
    client.set (preamp + "/Gain", "20.0");
    ASSERT_TRUE (hears (monitorLeft, -10));
    save ("001 - Unit");
    client.set (model + "/EffectName", "\"ZTK Sample Preamp\"");
    // The model's gain is 10 dB plus 55 times this value, so 0.181818 gives 20, the same as the
    // unit's own. Both ways sound alike at -10, and a difference during a change comes from the
    // change itself.
    client.set (preamp + "/GainTapered", "0.181818"); // 20 dB there, too
    ASSERT_TRUE (hears (monitorLeft, -10));
    save ("002 - Model");

    // Starts with the model at work, and each row hands over to the other preamp, by the power
    // switch or by a snapshot.
    const std::pair<std::string, std::string> changes[] = {
        { model + "/Power", "false" },
        { model + "/Power", "true" },
        { "/Snapshot", "\"001 - Song/001 - Unit\"" },
        { "/Snapshot", "\"001 - Song/002 - Model\"" },
        { model + "/Power", "false" },
    };
    for (const auto& change : changes)
    {
        const auto& [property, value] = change;
        // Lambdas can't capture structured bindings before C++20, so the pair's members are
        // captured under names of their own.
        const auto make = [&, &path = change.first, &wanted = change.second]
        {
            client.set (path, wanted);
            EXPECT_TRUE (eventually ([&] { return client.get (path) == wanted; }));
            std::this_thread::sleep_for (std::chrono::milliseconds (500));
        };
        EXPECT_LT (listen (monitorLeft, make), -9) << property << ' ' << value;
        // An ASSERT, as the next change makes sense only from a settled -10.
        ASSERT_TRUE (hears (monitorLeft, -10)) << property << ' ' << value;
    }
}

/** One lifts the sound, and the next one takes that back. */
TEST_F (SoundRoad, PlugInsThatFindRoomComeInTogether)
{
    MixerClient client (engine.getPort());
    feedFile (client);
    DSPGuest program;
    // The guest must have the DSPs before the strips are asked for, so that they find no room.
    program.come();
    // +12 and -12 dB, which cancel out only when both strips are at work.
    const std::pair<const char*, const char*> inserts[] = { { "/effects/0", "0.75" },
                                                            { "/effects/1", "0.25" } };
    for (const auto& [insert, gain] : inserts)
    {
        client.set (input + insert + "/EffectName", "\"ZTK Sample Strip\"");
        client.set (input + insert + "/parameters/0/NormalizedValue", gain);
        client.send ("subscribe " + input + insert + "/EffectStatus");
    }
    const auto tells = [&] (const char* insert, const std::string& status)
    {
        // Values come as JSON, so the text is compared with its quotes.
        return client.hears (input + insert + "/EffectStatus",
                             [&] (const std::string& told) { return told == '"' + status + '"'; });
    };
    EXPECT_TRUE (tells ("/effects/1", "There is no room on the DSPs."));

    const auto leave = [&]
    {
        // Room is made while the recording runs. If the first strip came in ahead of the second,
        // the peak would be -8 in place of -20.
        program.go();
        EXPECT_TRUE (tells ("/effects/1", ""));
        waitATenth();
    };
    EXPECT_NEAR (listen (monitorLeft, leave), -20, 0.5);
    // Without the second strip the +12 of the first is heard, which proves that the -20 came from
    // both and not from neither.
    client.set (input + "/effects/1/Power", "false");
    EXPECT_TRUE (hears (monitorLeft, -8));
}

/** Nobody had chosen to do without it: its unit was switched off for plug-ins when the session was saved. */
TEST_F (SoundRoad, AModelThatGaveUpIsHeardAgainWithItsSession)
{
    MixerClient client (engine.getPort());
    feedFile (client);
    const auto preamp = input + "/preamps/0", model = preamp + "/effects/0";
    client.set (preamp + "/Gain", "20.0");
    client.set (model + "/EffectName", "\"ZTK Sample Preamp\"");
    // The two preamps differ on purpose: 20 dB by the unit gives -10 and 15 dB by the model gives
    // -15, so the level tells which one is at work.
    client.set (preamp + "/GainTapered", "0.090909"); // 15 dB
    ASSERT_TRUE (hears (monitorLeft, -15));

    auto* const info = CZTK2Info::GetInstance (true);
    ASSERT_TRUE (info->SetEnabled (0, false));
    const auto loseIt = [&]
    {
        // Off and on again makes the model ask for its place anew, now that plug-ins are switched
        // off for the unit.
        client.set (model + "/Power", "false");
        client.set (model + "/Power", "true");
        client.send ("subscribe " + model + "/EffectStatus");
        EXPECT_TRUE (client.hears (model + "/EffectStatus", [] (const std::string& why)
                                   { return why == "\"The interface is switched off for plug-ins.\""; }));
        std::this_thread::sleep_for (
            std::chrono::milliseconds (2500)); // the card lets it play on for a while
    };
    EXPECT_LT (listen (monitorLeft, loseIt), -9); // never together with the unit's own preamp
    EXPECT_TRUE (hears (monitorLeft, -10));
    // Saved while the unit's preamp stands in, with the model's power still set to on.
    client.ask ("post /SaveSessionAs {\"name\": \"Take\"}");

    ASSERT_TRUE (info->SetEnabled (0, true));
    info->Release();
    client.set ("/Session", "\"Take\"");
    // -15 is the model's level; -10 would mean that the session had kept the unit's preamp in its
    // place.
    EXPECT_TRUE (hears (monitorLeft, -15));
}

/** A pad in front of an insert that makes up for it, and the sound as it comes. */
TEST_F (SoundRoad, NoPadIsOutBeforeTheInsertBehindItIsDown)
{
    MixerClient client (engine.getPort());
    feedFile (client);

    const auto pad = input + "/preamps/0/Pad", insert = input + "/effects/0",
               gain = insert + "/parameters/0/NormalizedValue";
    client.set (insert + "/EffectName", "\"ZTK Sample Strip\"");
    ASSERT_TRUE (eventually ([&] { return ! client.get (gain).empty(); }));
    const auto save = [&] (const std::string& name)
    {
        // Ends only this lambda when it fails, so the snapshot is then not saved but the test goes
        // on.
        ASSERT_TRUE (hears (monitorLeft, -22));
        client.ask ("post /SaveAsSnapshot {\"snapshotName\": \"001 - Song/" + name + "\"}");
    };
    client.set (gain, "0.458333"); // -2 dB
    save ("001 - Plain");
    driver.control ("panel " + card + " 0 2 2"); // by hand, at the unit
    EXPECT_TRUE (eventually ([&] { return client.get (pad) == "true"; }));
    // The pad takes 20 dB and the strip gives 18, where it took 2 before: -20 - 20 + 18 is again
    // -22.
    client.set (gain, "0.875"); // +18 dB
    save ("002 - Padded");

    // The padded mix is the current one, so each of the three recalls is a change, and the pad
    // goes out twice.
    for (const std::string name : { "001 - Plain", "002 - Padded", "001 - Plain" })
    {
        const auto recall = [&]
        {
            client.set ("/Snapshot", "\"001 - Song/" + name + '"');
            std::this_thread::sleep_for (std::chrono::milliseconds (500));
        };
        // Were the pad out with the strip still at +18, the peak would be -2.
        EXPECT_LT (listen (monitorLeft, recall), -19) << name;
        ASSERT_TRUE (hears (monitorLeft, -22)) << name;
    }
}

/** The unit plays on with its inserts, whoever else comes, until the next mixer has them. */
TEST_F (SoundRoad, AMixerThatEndsLeavesTheMixAsItIs)
{
    {
        MixerClient client (engine.getPort());
        feedFile (client);
        const auto insert = input + "/effects/0", gain = insert + "/parameters/0/NormalizedValue";
        client.set (insert + "/EffectName", "\"ZTK Sample Strip\"");
        ASSERT_TRUE (eventually ([&] { return ! client.get (gain).empty(); }));
        client.set (gain, "0.083333"); // -20 dB
        ASSERT_TRUE (hears (monitorLeft, -40));
        client.ask ("post /SaveLastUsedSession {}");
    }
    for (const bool dies : { true, false })
    {
        const auto end = [&]
        {
            // Both branches of the conditional must be void, hence the cast of what stop()
            // returns.
            dies ? engine.kill() : void (engine.stop());
            std::this_thread::sleep_for (std::chrono::milliseconds (300));
            // Comes after the mixer has ended, when nobody but the unit itself holds on to the
            // insert, and is gone again at the end of this lambda.
            DSPGuest guest;
            guest.come();
            waitATenth();
        };
        // Losing the strip's -20 dB would give -20. Silence would pass here, so the next line
        // checks that the sound is still there.
        EXPECT_LT (listen (monitorLeft, end), -39) << dies;
        EXPECT_TRUE (hears (monitorLeft, -40)) << dies;
        // The start is recorded as well, since the new mixer takes over the inserts while the
        // sound plays on.
        EXPECT_LT (listen (monitorLeft, [&] { EXPECT_TRUE (engine.start()); }), -39) << dies;
        MixerClient (engine.getPort())
            .set (monitor + "/CRMonitorLevel", "0.0"); // may not have been saved yet
        EXPECT_TRUE (hears (monitorLeft, -40)) << dies;
    }
}
