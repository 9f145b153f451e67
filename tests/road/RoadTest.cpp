// From a client's set to the words on the card's rings, and from the card back to the client.

#include "road/RunningSystem.h"

namespace
{
// Sets values through a client and looks at what arrives at the virtual card, then acts on the
// card and looks at what a client is told. The card's side is seen through cardMixes(),
// cardShows() and cardTakes(), which ask repeatedly, and the client's side through answers and
// subscriptions. The steps within a test build on one another, since the settings stay in the
// engine between them. The constant below is what each side gets of a channel that is panned to
// the middle.
const double half = std::sqrt (0.5);
double gain (double decibels) { return std::pow (10, decibels / 20); }

// Keeps a copy of the text, since the function that it returns outlives the argument.
auto equals (const std::string& text)
{
    return [text] (const std::string& value) { return value == text; };
}

auto near (double expected, double tolerance)
{
    return [=] (const std::string& value) { return std::abs (std::stod (value) - expected) < tolerance; };
}
} // namespace

class RoadTest : public RunningSystem
{
};

TEST_F (RoadTest, GesturesReachTheCard)
{
    MixerClient client (engine.getPort());

    // Each gesture starts from what those before it left. With -6 dB in the middle both sides have
    // 0.501 * 0.707 = 0.354. The pan to the right makes that 0 and 0.501, and these come back when
    // mute and solo are taken off.
    const struct
    {
        std::string path, value;
        double left, right; // of the first input
    } gestures[] = {
        { input + "/FaderLevel", "-6.0", gain (-6) * half, gain (-6) * half },
        { input + "/Pan", "1.0", 0, gain (-6) },
        { input + "/Mute", "true", 0, 0 },
        { input + "/Mute", "false", 0, gain (-6) },
        { secondInput + "/Solo", "true", 0, -gain (-6) }, // silenced by a solo: negative
        { secondInput + "/Solo", "false", 0, gain (-6) },
        { input + "/FaderLevel", "500.0", 0, gain (12) }, // as far as the fader goes
    };

    for (const auto& gesture : gestures)
    {
        client.set (gesture.path, gesture.value);
        EXPECT_TRUE (cardMixes (0, gesture.left, gesture.right)) << gesture.path << " " << gesture.value;
    }

    EXPECT_EQ ("true", client.set (input + "/preamps/0/48V", "true"));
    EXPECT_TRUE (cardShows (kZTK2ReadSwitches, 8, 8));
    EXPECT_EQ ("-20.0", client.set (monitor + "/CRMonitorLevel", "-20.0"));
    // 0x98 is 152, and 152 / 2 - 96 = -20.
    EXPECT_TRUE (cardShows (kZTK2ReadMonitor, 0xff, 0x98)); // half decibels above -96
    EXPECT_EQ ("true", client.set (monitor + "/Mute", "true"));
    EXPECT_TRUE (cardShows (kZTK2ReadMonitor, 0x10000, 0x10000));

    for (const std::string rate : { "96000", "48000" })
    {
        takeMessages();
        EXPECT_EQ (rate, client.set ("/SampleRate", rate));
        // The last word is the rate in hexadecimal: 0x17700 is 96000, and 0xbb80 is 48000.
        EXPECT_TRUE (cardTakes (rate == "96000" ? "3 001a0002 00017700" : "3 001a0002 0000bb80"));
    }
}

TEST_F (RoadTest, LevelsAndFrontPanelReachASubscriber)
{
    MixerClient client (engine.getPort());
    // A hand on the panel counts from the moment when the unit has all settings; then the engine takes this over, too.
    ASSERT_TRUE (eventually ([&] { return client.get (input + "/SelectedOnFront") == "true"; }));
    client.send ("subscribe {\"paths\": [\"" + input + "/meters/0/MeterLevel\", \"" + input
                 + "/preamps/0/48V\", \"" + input + "/preamps/0/Gain\", \"" + monitor
                 + "/CRMonitorLevel\"]}");

    for (const auto* level : { "-20", "-6.5" })
    {
        driver.control ("level " + card + " 0 " + level);
        EXPECT_TRUE (client.hears (input + "/meters/0/MeterLevel", near (std::stod (level), 0.1))) << level;
    }

    driver.control ("panel " + card + " 0 8 8");
    EXPECT_TRUE (client.hears (input + "/preamps/0/48V", equals ("true")));
    driver.control ("panel " + card + " 3 3f 14");
    EXPECT_TRUE (client.hears (input + "/preamps/0/Gain", equals ("29.0")));
    // The same scale as on the way out: 0x74 is 116, and 116 / 2 - 96 = -38.
    driver.control ("panel " + card + " 2 ff 74");
    EXPECT_TRUE (client.hears (monitor + "/CRMonitorLevel", equals ("-38.0")));
}

TEST_F (RoadTest, UnitThatComesBackGetsWhatItMissed)
{
    MixerClient client (engine.getPort());
    client.send ("subscribe /devices/0/DeviceOnline");
    ASSERT_TRUE (client.hears ("/devices/0/DeviceOnline", equals ("true")));

    pull();
    EXPECT_TRUE (client.hears ("/devices/0/DeviceOnline", equals ("false")));

    MixerClient other (engine.getPort());
    // Set while the unit is away. The engine takes it all the same, and the card has to get it
    // when the unit is back: 0.251 * 0.707 = 0.178 on each side.
    EXPECT_EQ ("-12.0", other.set (input + "/FaderLevel", "-12.0"));

    plug();
    EXPECT_TRUE (client.hears ("/devices/0/DeviceOnline", equals ("true")));
    EXPECT_TRUE (cardMixes (0, gain (-12) * half, gain (-12) * half));
}

class PlugInsOnTheRoad : public RunningSystem
{
protected:
    void SetUp() override
    {
        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        RunningSystem::SetUp();
    }
};

TEST_F (PlugInsOnTheRoad, AChannelHasItsGainBackWhenItsPreampIsTakenOut)
{
    MixerClient client (engine.getPort());
    const auto gain = input + "/preamps/0/Gain", name = input + "/preamps/0/effects/0/EffectName";
    client.set (gain, "29.0");
    EXPECT_EQ ("\"ZTK Sample Preamp\"", client.set (name, "\"ZTK Sample Preamp\""));

    // The state of undo before the channel is switched off and on. Neither the switching nor what
    // the plug-in reports then may change it.
    const auto steps = client.get ("/UndoRedo");
    for (const auto* on : { "false", "true" })
        client.set (input + "/EnabledByUser", on);
    EXPECT_EQ (steps, client.get ("/UndoRedo")) << "what it reports as it starts is no step";

    client.set (name, "\"\"");
    EXPECT_TRUE (eventually ([&] { return client.get (gain) == "29.0"; })) << client.get (gain);
}

TEST_F (PlugInsOnTheRoad, APastedPreampLeavesTheSwitchOfALineInputAlone)
{
    MixerClient client (engine.getPort());
    const std::string line = "/devices/0/inputs/4";
    client.set (line + "/Pad", "true");
    client.set (input + "/preamps/0/effects/0/EffectName", "\"ZTK Sample Preamp\"");
    client.set (input + "/FaderLevel", "-7.0");

    client.ask ("post /CopyChannel {\"channelPath\": \"" + input + "\"}");
    client.ask ("post /PasteChannel {\"channelPaths\": [\"" + line + "\"]}");
    // The fader shows that the paste has happened. Without that, a pad that is still on would
    // prove nothing.
    EXPECT_EQ ("-7.0", client.get (line + "/FaderLevel"));
    EXPECT_EQ ("true", client.get (line + "/Pad"));
}
