// Programs that die at a bad moment: nothing hangs, nothing saved is lost, and the system comes back by itself.

#include "device-info/CZTK2Info.h"
#include "road/RunningSystem.h"

// Each test brings one part to a sudden end, be it the driver, the engine, the unit's cable or a
// client, and then looks from both sides: at what the mixer answers to a MixerClient, and at what
// the card shows or mixes. Where settings change while the driver is away, the check at the card
// proves that they were handed on after its return.
class FaultTest : public RunningSystem
{
protected:
    /** Ends a connection with a reset, as a program that is killed does with data on the way. */
    static void die (MixerClient& client)
    {
        // With lingering on and a time of 0, closing the socket drops unsent data and sends a
        // reset instead of an orderly end. Nothing happens before the close.
        const linger atOnce{ 1, 0 };
        ::setsockopt (client.getHandle(), SOL_SOCKET, SO_LINGER, &atOnce, sizeof (atOnce));
    }
};

TEST_F (FaultTest, DriverIsKilledAndComesBack)
{
    MixerClient client (engine.getPort());
    const std::string route = "/outputroutes/4/Name";
    EXPECT_EQ ("\"Drums\"", client.set (route, "\"Drums\""));

    driver.kill();
    // The fader moves after the unit counts as offline, so the killed driver can't have passed the
    // new level on.
    EXPECT_TRUE (isOnline (false));
    EXPECT_EQ ("-6.0", client.set (input + "/FaderLevel", "-6.0"));

    ASSERT_TRUE (driver.start());
    EXPECT_TRUE (isOnline (true));
    // -6 dB is a factor of 0.501; times 0.707 for one of two sides, the card has to mix 0.354 left
    // and right.
    const auto level = std::pow (10, -6 / 20.) * std::sqrt (0.5);
    EXPECT_TRUE (cardMixes (0, level, level));
    EXPECT_TRUE (eventually ([&] { return client.get (route) == "\"Drums\""; }));
}

TEST_F (FaultTest, DriverStartsAnewBeforeAnybodyLooks)
{
    MixerClient client (engine.getPort());
    client.set (monitor + "/CRMonitorLevel", "-25.0");
    client.set (input + "/preamps/0/48V", "true");
    driver.kill();
    ASSERT_TRUE (driver.start());

    // 0x8e is 142 half decibels, so 71 dB above -96, which is the -25 set above.
    EXPECT_TRUE (cardShows (kZTK2ReadMonitor, 0xff, 0x8e)); // half decibels above -96
    EXPECT_TRUE (cardShows (kZTK2ReadSwitches, 8, 8));
    EXPECT_EQ ("-25.0", client.get (monitor + "/CRMonitorLevel"));
    EXPECT_EQ ("true", client.get (input + "/preamps/0/48V"));
}

TEST_F (FaultTest, PlugInsFindRoomOnAUnitThatIsSwitchedOnLater)
{
    ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
    ASSERT_TRUE (engine.stop());
    auto* const info = CZTK2Info::GetInstance (true);
    // Switched off while the engine is down, the unit is missing from the engine's start on.
    ASSERT_TRUE (info->SetEnabled (0, false));
    ASSERT_TRUE (engine.start());

    MixerClient client (engine.getPort());
    // An empty answer turns into 0 here, which the wait below takes for no load yet.
    const auto load = [&] { return std::atof (client.get ("/TotalDSPLoad").c_str()); };
    ASSERT_TRUE (eventually ([&] { return load() > 0; }));
    // The first load above 0 may still grow. Taken too early, it would be doubled without any
    // plug-in finding room.
    std::this_thread::sleep_for (std::chrono::seconds (2));
    const auto withoutPlugIns = load();
    ASSERT_TRUE (info->SetEnabled (0, true));
    EXPECT_TRUE (eventually ([&] { return load() > 2 * withoutPlugIns; })) << load();
    info->Release();
}

TEST_F (FaultTest, UnitComesBackBeforeAnybodyLooks)
{
    MixerClient client (engine.getPort());
    client.set (monitor + "/CRMonitorLevel", "-25.0");
    for (int i = 0; i < 3; ++i) // the list is looked at once a second
    {
        // The level has to be back before the next pull, so each return of the unit is checked,
        // not just the last.
        ASSERT_TRUE (cardShows (kZTK2ReadMonitor, 0xff, 0x8e));
        pull();
        std::this_thread::sleep_for (std::chrono::milliseconds (300));
        plug();
    }
    EXPECT_TRUE (cardShows (kZTK2ReadMonitor, 0xff, 0x8e));
    EXPECT_EQ ("-25.0", client.get (monitor + "/CRMonitorLevel"));
}

TEST_F (FaultTest, DriverIsFrozen)
{
    MixerClient client (engine.getPort());
    const auto freeze = [&] { ::kill (driver.id(), SIGSTOP); };
    const auto mixes = [&] (double decibels)
    {
        const auto level = std::pow (10, decibels / 20) * std::sqrt (0.5);
        return cardMixes (0, level, level);
    };

    freeze();
    // A stopped process keeps its connections open, so no closed socket tells of its state, and
    // the mixer has to answer all the same.
    EXPECT_EQ ("-6.0", client.set (input + "/FaderLevel", "-6.0"));
    EXPECT_TRUE (isOnline (false));
    // Differs from the level sent right after the freeze, so a card that is left with the older
    // one is noticed.
    EXPECT_EQ ("-7.0", client.set (input + "/FaderLevel", "-7.0"));
    ::kill (driver.id(), SIGCONT);
    EXPECT_TRUE (isOnline (true));
    EXPECT_TRUE (mixes (-7));

    freeze();
    EXPECT_TRUE (isOnline (false));
    ASSERT_TRUE (driver.start()); // the frozen one is killed
    EXPECT_TRUE (isOnline (true));
    EXPECT_TRUE (mixes (-7));
}

TEST_F (FaultTest, EngineIsKilledWhileItSaves)
{
    // Both rounds save under the same name. The second level differs, so a file left from the
    // first round can't pass for it.
    for (const std::string level : { "-3.0", "-9.0" })
    {
        MixerClient client (engine.getPort());
        client.set (input + "/FaderLevel", level);
        EXPECT_EQ ("{}", client.ask ("post /SaveSessionAs {\"name\": \"Take.ztkmix\"}"));

        // so many stand in line that the kill comes while one is under way
        for (int i = 0; i < 50; ++i)
            client.send ("post /SaveSession");
        // Five answers show that the saving has begun, while up to 45 requests still wait.
        for (int i = 0; i < 5; ++i)
            EXPECT_FALSE (client.next().empty());
        engine.kill();

        ASSERT_TRUE (engine.start());
        MixerClient next (engine.getPort());
        EXPECT_EQ ("\"Take\"", next.set ("/Session", "\"Take\""));
        EXPECT_EQ (level, next.get (input + "/FaderLevel"));
    }
}

TEST_F (FaultTest, ClientsDieInTheMiddleOfAMessage)
{
    // The empty one connects and says nothing. The last has its length given, since the zero byte
    // inside would otherwise end the text.
    const std::string halves[] = {
        "",
        "get /devices/0/inp",
        "set /devices/0/inputs/0/FaderLevel/value -",
        "subscribe {\"paths\": [\"/devices/0",
        "GET /devices HTTP/1.1\r\nUpgrade: webso",
        "GET / HTTP/1.1\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Version: 13\r\n"
        "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n\x81\xfe\x10",
        std::string ("subscribe /devices/0?recursive=1&levels=9\0get /devic",
                     53), // while answers are on the way
    };

    // Even rounds close in the usual way, odd ones with a reset.
    for (int round = 0; round < 5; ++round)
        for (const auto& half : halves)
        {
            MixerClient client (engine.getPort());
            ASSERT_TRUE (client.isOpen());
            client.sendBytes (half);
            if (round % 2 != 0)
                die (client);
        }

    // one that has said all it will still hears the answer
    MixerClient client (engine.getPort());
    // Shutting down the sending side leaves the receiving side open, so the answer can still
    // arrive.
    client.send ("set " + input + "/FaderLevel/value -5.0");
    ::shutdown (client.getHandle(), SHUT_WR);
    EXPECT_EQ ("-5.0", MixerClient::content (client.next()));
    EXPECT_TRUE (engine.stop());
}
