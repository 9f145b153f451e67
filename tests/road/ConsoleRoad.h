#pragma once

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "inserts/Rack_InsertsOverview.h"
#include "road/RunningSystem.h"
#include "strips/FaderGeometry.h"
#include "strips/Rack_ChannelStripLabel.h"
#include "strips/Rack_FaderAndMeters.h"
#include "strips/Rack_PreampChannelStrip.h"
#include "support/Hand.h"
#include "support/HiddenDisplay.h"
#include "support/NumberFrom.h"
#include "support/ToolkitLoop.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

#include <optional>

/** A hand at a console, the real engine and driver behind it, and a second client that watches. */
class ConsoleRoad : public RunningSystem
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        ::unsetenv ("ZTK_INSTALL_SUPPORT"); // with the plug-ins that come with the programs
        const std::string display = std::getenv ("DISPLAY");
        ::unsetenv ("DISPLAY"); // the engine starts sooner without
        RunningSystem::SetUp();
        ::setenv ("DISPLAY", display.c_str(), 1);
        ::setenv ("ZT_MIXER_SERVER", ("127.0.0.1:" + std::to_string (engine.getPort())).c_str(), 1);
        for (int tone = 0; tone < 26; ++tone) // moving meters would cost most of the time
            driver.control ("level " + card + " " + std::to_string (tone) + " -144");
        hand.emplace();
        console.emplace();
        console->InitialiseRack (false);
        window = console->ShowRackVidurev();
        window->setBounds (20, 20, 900, 850);
        ASSERT_TRUE (showsMixer());
    }

    void TearDown() override
    {
        if (console.has_value())
            console->ShutdownRack();
    }

    /** Busy machines take their time. */
    template <typename Condition>
    static bool soon (Condition&& condition)
    {
        return runUntil (condition, numberFrom ("ZT_SOON_MS", 60000));
    }

    /** True when the console has loaded the mixer and shows it. */
    bool showsMixer()
    {
        auto& mixer = *console->GetMixer();
        const auto isThere = [&]
        {
            return console->GetWindowMgr()->IsClientLoaded() && mixer.GetNumDevices() > 0
                   && find<Rack_ChannelStripLabel> (*window, 1) != nullptr;
        };
        const auto stays = [&]
        {
            runFor (isThere() ? 500 : 10);
            return isThere();
        };
        return soon (isThere) && soon (stays);
    }

    /** The visible one of that input. */
    template <typename Section>
    static Section* find (juce::Component& parent, int channel)
    {
        for (auto* child : parent.getChildren())
        {
            if (! child->isVisible())
                continue;
            auto* section = dynamic_cast<Section*> (child);
            if (section != nullptr && section->IsOwnChannel (kAreaInput, channel))
                return section;
            if (auto* below = find<Section> (*child, channel))
                return below;
        }
        return nullptr;
    }

    Rack_Fader& getFader (int channel)
    {
        for (auto* part : find<Rack_FaderAndMeters> (*window, channel)->getChildren())
            if (auto* fader = dynamic_cast<Rack_Fader*> (part))
                return *fader;
        std::abort();
    }

    /** At a strip's preamp, by its record in the skin; null when it isn't shown. */
    juce::Component* findSwitch (int channel, const char* record)
    {
        if (auto* strip = find<Rack_PreampChannelStrip> (*window, channel))
            for (auto* child : strip->getChildren())
                if (auto* button = dynamic_cast<Rack_Button*> (child);
                    button != nullptr && button->GetButtonInfoID() == record)
                    return button;
        return nullptr;
    }

    void dragFader (int channel, int by)
    {
        auto& fader = getFader (channel);
        const auto position = console->GetMixer()->GetGain (kAreaInput, channel);
        const auto top = FaderGeometry().GetFaderTop (position, fader.getHeight());
        hand->drag (fader, { fader.getWidth() / 2, juce::roundToInt (top) + FaderGeometry::plainCap / 2 },
                    { 0, by });
    }

    /** What a second client hears, while the console goes on. */
    std::string get (const std::string& path) { return MixerClient (engine.getPort()).get (path); }
    bool becomes (const std::string& path, const std::string& value)
    {
        return soon ([&] { return get (path) == value; });
    }

    /** True when mixer and card have the fader where the console has it. */
    bool cardFollows (int channel)
    {
        const auto path = "/devices/0/inputs/" + std::to_string (channel) + "/FaderLevel";
        const auto getDistance = [&]
        {
            return std::abs (std::stod (get (path + "Tapered"))
                             - console->GetMixer()->GetGain (kAreaInput, channel));
        };
        if (! soon ([&] { return getDistance() < 1e-4; }))
            return false;

        const auto level = std::stod (get (path));
        const auto side = std::pow (10, level / 20) * std::sqrt (0.5);
        return cardMixes ((unsigned) channel, side, side);
    }

    std::optional<Hand> hand;
    std::optional<Rack_Application> console;
    Rack_Window* window = nullptr;
};
