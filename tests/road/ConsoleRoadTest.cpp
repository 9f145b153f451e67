// An evening at the console: a hand on its mouse and keyboard, the real engine and driver behind it, and a second client that
// watches.

#include "road/ConsoleRoad.h"
#include "platform/app/ZTTyping.h"
#include "support/NumberFrom.h"

TEST_F (ConsoleRoad, ChannelsGetNamesAndLevels)
{
    const auto nameInField = []
    {
        const auto* field = dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent());
        return field != nullptr ? field->getText() : juce::String();
    };
    hand->click (*find<Rack_ChannelStripLabel> (*window, 0));
    ASSERT_TRUE (soon ([&] { return nameInField().isNotEmpty(); }));
    hand->type ("Kick");
    hand->type (juce::KeyPress (juce::KeyPress::tabKey));
    ASSERT_TRUE (soon ([&] { return nameInField().isNotEmpty() && nameInField() != "Kick"; }));
    hand->type ("Snare");
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    EXPECT_TRUE (becomes (input + "/Name", "\"Kick\""));
    EXPECT_TRUE (becomes (secondInput + "/Name", "\"Snare\"")) << "Tab goes on to the next one";

    dragFader (0, 60);
    EXPECT_TRUE (cardFollows (0));
    EXPECT_LT (std::stod (get (input + "/FaderLevel")), -3);

    const auto before = console->GetMixer()->GetGain (kAreaInput, 1);
    MixerClient (engine.getPort()).set (secondInput + "/FaderLevel", "-20.0");
    EXPECT_TRUE (soon ([&] { return getFader (1).GetFaderValue (0) < before - 0.2; }));
}

/** Numbers and places change under it, and its strip with them. */
TEST_F (ConsoleRoad, ANameIsTypedToItsEndWhileUnitsComeAndGo)
{
    const auto getField = []
    { return dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent()); };
    const auto nameOfFirst = [&]
    {
        const bool isFirst = get ("/devices/0/DeviceHwID") == std::to_string (0xA1B2C3);
        return get (isFirst ? input + "/Name" : "/devices/1/inputs/0/Name");
    };
    const auto showsUnits = [&] (int online)
    {
        auto& mixer = *console->GetMixer();
        return soon (
                   [&]
                   {
                       int count = 0;
                       for (int i = 0; i < mixer.GetNumDevices(); ++i)
                           count += mixer.IsDeviceOnline (i);
                       return count == online;
                   })
               && showsMixer();
    };

    hand->click (*find<Rack_ChannelStripLabel> (*window, 0));
    ASSERT_TRUE (soon ([&] { return getField() != nullptr; }));
    hand->type ("kick ");
    plug (1);
    hand->type ("with ");
    ASSERT_TRUE (showsUnits (2));
    hand->type ("the ");
    MixerClient (engine.getPort()).set ("/devices/0/MultiUnitOrder", "1"); // they change places
    hand->type ("long ");
    pull (1);
    hand->type ("beater");
    ASSERT_TRUE (showsUnits (1));
    ASSERT_NE (getField(), nullptr);
    EXPECT_EQ (getField()->getText(), "kick with the long beater");

    plug (1);
    runFor (300);
    hand->type (juce::KeyPress (juce::KeyPress::returnKey)); // while the tree is read
    ASSERT_TRUE (showsUnits (2));
    EXPECT_TRUE (soon ([&] { return nameOfFirst() == "\"kick with the long beater\""; })) << nameOfFirst();
}

TEST_F (ConsoleRoad, TheRestOfANameWhoseChannelHasGoneGoesNowhere)
{
    ZTTyping::watch();
    const auto isTyping = []
    { return dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent()) != nullptr; };
    auto& mixer = *console->GetMixer();
    plug (1);
    ASSERT_TRUE (soon ([&] { return mixer.GetNumDevices() == 2; }) && showsMixer());
    const int device = get ("/devices/0/DeviceHwID") == std::to_string (0xA1B2C3) ? 1 : 0;
    const int channel = console->GetMixerPaths()->GetFirstChannelForDevice (kAreaInput, device);
    window->GetSelection()->SetLeftDisplayChannel (channel);
    runFor (200);
    hand->click (*find<Rack_ChannelStripLabel> (*window, channel));
    ASSERT_TRUE (soon (isTyping));
    hand->type ("kick");

    pull (1);
    const auto gone = "/devices/" + std::to_string (device);
    ASSERT_TRUE (soon ([&] { return get (gone + "/DeviceOnline") == "false"; }));
    MixerClient (engine.getPort()).ask ("post /RemoveDevice {\"path\": \"" + gone + "\"}");
    ASSERT_TRUE (soon ([&] { return mixer.GetNumDevices() == 1 && ! isTyping(); }));
    EXPECT_TRUE (window->keyPressed (juce::KeyPress (' '))) << "or it would start the recording program";
    EXPECT_TRUE (window->keyPressed (juce::KeyPress (juce::KeyPress::returnKey)));
    EXPECT_FALSE (window->keyPressed (juce::KeyPress (' ')));
    ASSERT_TRUE (showsMixer());
    EXPECT_EQ (get (input + "/Name").find ("kick"), std::string::npos);
}

/** Whatever the hand is at goes back, nothing older, and the hand goes on from there. */
TEST_F (ConsoleRoad, CtrlZTakesBackWhatTheHandIsAt)
{
    const auto level = input + "/FaderLevel", otherMute = secondInput + "/Mute";
    MixerClient (engine.getPort()).set (otherMute, "true");
    const auto before = get (level);
    const auto goesBack = [&]
    {
        const auto hasMoved = soon ([&] { return get (level) != before; });
        hand->type (juce::KeyPress ('z', juce::ModifierKeys::ctrlModifier, 0));
        return hasMoved && soon ([&] { return get (level) == before; })
               && soon ([&] { return ! console->GetMixer()->IsGoingThroughHistory(); });
    };

    auto& fader = getFader (0);
    const auto top = FaderGeometry().GetFaderTop (fader.GetFaderValue (0), fader.getHeight());
    const juce::Point<int> cap (fader.getWidth() / 2, juce::roundToInt (top) + FaderGeometry::plainCap / 2);
    hand->moveTo (fader, cap);
    hand->press();
    for (int y = 5; y <= 60; y += 5)
        hand->moveTo (fader, cap.translated (0, y));
    EXPECT_TRUE (goesBack()) << "a drag";
    hand->moveTo (fader, cap.translated (0, 62));
    EXPECT_TRUE (soon ([&] { return get (level) != before; }));
    EXPECT_NEAR (std::stod (get (level)), std::stod (before), 1);
    EXPECT_TRUE (goesBack()) << "what the same hand does next";
    hand->release();

    hand->turnWheel (fader, -5);
    EXPECT_TRUE (goesBack()) << "the wheel";

    hand->moveTo (*findSwitch (0, "Input-Pad"));
    hand->press();
    hand->type (juce::KeyPress ('z', juce::ModifierKeys::ctrlModifier, 0));
    hand->release();
    runFor (300);
    EXPECT_EQ (get (input + "/Pad"), "false") << "a switch that waits for the release";
    EXPECT_EQ (get (otherMute), "true");

    hand->click (*findSwitch (0, "Input-Pad"));
    EXPECT_TRUE (soon ([&] { return get (input + "/Pad") == "true"; }));
    hand->type (juce::KeyPress ('z', juce::ModifierKeys::ctrlModifier, 0));
    EXPECT_TRUE (soon ([&] { return get (input + "/Pad") == "false"; })) << "a press that is over";

    hand->click (*find<Rack_ChannelStripLabel> (*window, 0));
    ASSERT_TRUE (soon (
        [] { return dynamic_cast<juce::TextEditor*> (juce::Component::getCurrentlyFocusedComponent()); }));
    hand->type (juce::KeyPress ('z', juce::ModifierKeys::ctrlModifier, 0));
    runFor (300);
    EXPECT_EQ (get (otherMute), "true");
}

TEST_F (ConsoleRoad, APlugInIsDraggedToAnotherChannel)
{
    const std::string plugIn = "\"ZTK Sample Strip\"", slot = "/effects/0/EffectName";
    MixerClient (engine.getPort()).set (input + slot, plugIn);
    ASSERT_TRUE (soon ([&] { return console->GetMixer()->HasEffect (kAreaInput, 0, 0); }) && showsMixer());

    auto& from = *find<Rack_InsertsOverview> (*window, 0);
    const juce::Point<int> first (from.getWidth() / 2, from.GetLabelHeight() + from.GetInsertHeight() / 2);
    hand->drag (from, first,
                { find<Rack_InsertsOverview> (*window, 1)->getScreenX() - from.getScreenX(), 0 });
    EXPECT_TRUE (becomes (secondInput + slot, plugIn));
    EXPECT_TRUE (becomes (input + slot, "\"\""));
}

TEST_F (ConsoleRoad, WorkGoesOnWhileTheUnitIsAway)
{
    const auto& mixer = *console->GetMixer();
    driver.control ("unplug " + card);
    ASSERT_TRUE (soon ([&] { return ! mixer.IsDeviceOnline (0); }) && showsMixer());
    dragFader (0, 60);
    driver.control ("plug corvane " + card);
    ASSERT_TRUE (soon ([&] { return mixer.IsDeviceOnline (0); }) && showsMixer());
    EXPECT_TRUE (cardFollows (0));
}

TEST_F (ConsoleRoad, AMixerThatStartsAnewIsFoundAgain)
{
    auto& mixer = *console->GetMixer();
    dragFader (0, 60);
    ASSERT_TRUE (cardFollows (0));
    const auto position = mixer.GetGain (kAreaInput, 0);

    ASSERT_TRUE (engine.stop());
    ASSERT_TRUE (soon ([&] { return ! mixer.IsConnected(); }));
    ASSERT_TRUE (engine.start());
    ASSERT_TRUE (showsMixer());
    EXPECT_TRUE (cardFollows (0));
    EXPECT_NEAR (mixer.GetGain (kAreaInput, 0), position, 0.001);
}

/** $ZT_PRESSES of them, with other pauses each time. */
TEST_F (ConsoleRoad, APressIsNeverMeantForTheUnitThatComesUnderTheHand)
{
    constexpr std::pair<const char*, const char*> switches[] = { { "Input-48v", "48V" },
                                                                 { "Input-Phase", "preamps/0/Phase" },
                                                                 { "Input-Pad", "Pad" },
                                                                 { "Input-Mic-Small", "IOType" } };
    const auto findSwitchOfOther = [this] (const char* record)
    {
        auto& paths = *console->GetMixerPaths();
        int channel = 0;
        while (channel < 200 && ! paths.GetInputPath (channel).startsWith ("/devices/1/inputs/0/"))
            ++channel;
        window->GetSelection()->SetLeftDisplayChannel (channel);
        runFor (100);
        return findSwitch (channel, record);
    };
    const auto find = [&] (int unit)
    { return get ("/devices/0/DeviceHwID") == std::to_string (0xA1B2C3 + unit) ? 0 : 1; };
    const auto read = [&] (int unit, const std::string& name)
    {
        for (;;)
        {
            const int device = find (unit);
            const auto value = get ("/devices/" + std::to_string (device) + "/inputs/0/" + name);
            if (find (unit) == device) // else they have changed places in between
                return value;
        }
    };

    plug (1);
    ASSERT_TRUE (soon ([&] { return console->GetMixer()->GetNumDevices() == 2; }) && showsMixer());
    for (int i = 0, end = numberFrom ("ZT_PRESSES", 3); i < end; ++i)
    {
        const auto [record, name] = switches[i % (int) std::size (switches)];
        juce::Component* button = nullptr;
        ASSERT_TRUE (soon ([&, r = record] { return (button = findSwitchOfOther (r)) != nullptr; }))
            << record;
        const int pressed = find (0) == 1 ? 0 : 1, other = 1 - pressed; // units
        const auto before = read (other, name);

        hand->moveTo (*button);
        hand->press();
        pull (other);
        runFor (200 + i * 37 % 400);
        plug (other);
        runFor (i * 71 % 700);
        hand->release();
        runFor (1500); // by then the mixer has seen both
        ASSERT_TRUE (soon ([&] { return get ("/devices/1/DeviceOnline") == "true"; }))
            << get ("/devices/0/DeviceHwID") << " " << get ("/devices/0/DeviceOnline") << " "
            << get ("/devices/1/DeviceHwID") << " " << get ("/devices/1/DeviceOnline");
        ASSERT_TRUE (showsMixer());
        EXPECT_EQ (read (other, name), before) << name << ", press " << i;
    }

    juce::Component* button = nullptr;
    ASSERT_TRUE (soon ([&] { return (button = findSwitchOfOther ("Input-48v")) != nullptr; }));
    const auto before = get ("/devices/1/inputs/0/48V");
    hand->click (*button);
    EXPECT_TRUE (becomes ("/devices/1/inputs/0/48V", before == "true" ? "false" : "true"));
}
