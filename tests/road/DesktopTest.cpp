// What one types and what one sees, on each desktop that Debian has.

#include "look/ZTPanel.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "road/ConsoleRoad.h"
#include "road/Typist.h"
#include "support/DriverProcess.h"
#include "support/EngineProcess.h"

#include <future>
#include <random>

#include "support/WindowManager.h"
#undef KeyPress // the toolkit has one too

namespace
{
constexpr const char* desktops[] = { "openbox", "mutter", "wayland" };

std::string whyNot (const std::string& desktop)
{
    const auto missing = WindowManager::findMissing (desktop);
    return missing.empty() ? "no display here" : "the package " + missing + " is not installed";
}

class EachDesktop : public ConsoleRoad, public testing::WithParamInterface<const char*>
{
protected:
    void SetUp() override
    {
        if (! manager.start (GetParam()))
            GTEST_SKIP() << whyNot (GetParam());
        ConsoleRoad::SetUp();

        // A desktop that is about to show a window may undo what is done with it meanwhile.
        const ScreenHand screen;
        ASSERT_TRUE (soon (
            [&, x = 20]() mutable
            {
                window->setBounds (x ^= 1, 20, 900, 850);
                runFor (200);
                const auto all = screen.findWindows();
                return std::any_of (all.begin(), all.end(), [] (const auto& w) { return w.width == 900; });
            }));
    }

    /** With Wayland no key reaches a window of ours while none is active, whoever the window system says has the keyboard. */
    static bool doKeysCome()
    {
        if (GetParam() != std::string ("wayland"))
            return true;
        auto* const display = ::XOpenDisplay (nullptr);
        const auto active =
            readWindowProperty (display, DefaultRootWindow (display), "_NET_ACTIVE_WINDOW", XA_WINDOW);
        ::XCloseDisplay (display);
        return ! active.empty() && active[0] != 0;
    }

    /** He sees where the mouse is, and what it has opened, before he begins to type. */
    void open (juce::Component& part, juce::Point<int> place)
    {
        ASSERT_TRUE (soon (
            [&]
            {
                hand->moveTo (part, {});
                hand->moveTo (part, place);
                return part.isMouseOver (true);
            }));
        hand->click (part, place);
        ASSERT_TRUE (soon ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
        runFor (400);
        ASSERT_TRUE (soon (doKeysCome));
        runFor (100);
    }

    WindowManager manager;
};

class StartOnEachDesktop : public testing::TestWithParam<const char*>
{
};
} // namespace

TEST_P (EachDesktop, WhatIsTypedArrivesAndWhatIsChosenIsSeen)
{
    constexpr int numStrips = 5;
    for (int i = 0; i < numStrips; ++i)
    {
        auto& name = *find<Rack_ChannelStripLabel> (*window, i);
        open (name, name.getLocalBounds().getCentre());
        hand->type ("take" + juce::String (i));
        hand->type (juce::KeyPress (juce::KeyPress::returnKey));
        EXPECT_TRUE (soon ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; })) << i;
    }
    for (int i = 0; i < numStrips; ++i)
        EXPECT_TRUE (becomes ("/devices/0/inputs/" + std::to_string (i) + "/Name",
                              "\"take" + std::to_string (i) + "\""))
            << "strip " << i;

    auto& inserts = *find<Rack_InsertsOverview> (*window, 0);
    open (inserts, { inserts.getWidth() / 2, inserts.GetLabelHeight() + inserts.GetInsertHeight() / 2 });
    for (const int key : { juce::KeyPress::rightKey, juce::KeyPress::downKey, juce::KeyPress::returnKey })
    {
        hand->type (juce::KeyPress (key));
        runFor (100);
    }
    Rack_Window* plugIn = nullptr;
    ASSERT_TRUE (soon (
        [&] {
            return (plugIn = console->GetWindowMgr()->FindWindow (kPagePlugIn, kAreaInput, 0, 0)) != nullptr;
        }));

    // Below the header there is nothing but the plug-in's own window.
    const ScreenHand screen;
    const auto isSeen = [&]
    {
        const auto area =
            plugIn->getScreenBounds().withTrimmedTop (plugIn->getTitleBarHeight() + 40).reduced (2);
        const auto pixels = screen.look ({ area.getX(), area.getY(), area.getWidth(), area.getHeight() });
        const auto isBlack = [] (unsigned pixel) { return (pixel & 0xffffff) == 0; };
        return ! pixels.empty()
               && std::count_if (pixels.begin(), pixels.end(), isBlack) < (long) pixels.size() / 4;
    };
    EXPECT_TRUE (soon (isSeen));
}

/** One that lies below the list takes no answer. */
TEST_P (EachDesktop, AQuestionOverTheListOfFilesCanBeReadAndAnswered)
{
    ZTPanel::install();
    const auto song =
        juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("Song.mix");
    song.create();
    const auto isRead = [&] (const char* title)
    {
        const auto isSeen = [&]
        {
            auto* const panel = juce::Component::getCurrentlyModalComponent();
            return panel != nullptr && panel->getTitle() == title && ZTWindowLayer::canBeSeen (*panel)
                   && doKeysCome();
        };
        const bool isThere = soon (isSeen);
        runFor (1000);
        return isThere && isSeen();
    };

    hand->click (*window, { 300, 10 }); // he works here
    std::optional<juce::File> chosen;
    const auto list =
        ZTDialogs::chooseFileToSaveLater ("Save", song, "*.mix", [&] (const juce::File& f) { chosen = f; });
    ASSERT_TRUE (isRead ("Save"));
    hand->type (juce::KeyPress (juce::KeyPress::returnKey));
    ASSERT_TRUE (isRead ("File already exists"));
    hand->type (juce::KeyPress ('o', juce::ModifierKeys::ctrlModifier, 0));
    EXPECT_TRUE (soon ([&] { return chosen.has_value(); }));
    EXPECT_EQ (chosen.value_or (juce::File()), song);
}

/** Who opens another program meanwhile types there, and names no file. */
TEST_P (EachDesktop, AProgramThatIsOpenedOverTheListOfFilesHasTheKeyboard)
{
    // In a host a question floats.
    const std::unique_ptr<juce::JUCEApplicationBase> program (juce::JUCEApplicationBase::createInstance());
    ZTPanel::install();
    const auto clickConsole = [&] { hand->click (*window, { 300, 10 }); };
    clickConsole(); // he works here
    auto list = ZTDialogs::chooseFileToSaveLater (
        "Save", juce::File::getSpecialLocation (juce::File::userHomeDirectory).getChildFile ("Song.mix"),
        "*.mix", [] (const juce::File&) { FAIL() << "a file was chosen"; });
    const auto isInFront = []
    {
        auto* const panel = juce::Component::getCurrentlyModalComponent();
        return panel != nullptr && panel->hasKeyboardFocus (true) && ZTWindowLayer::canBeSeen (*panel)
               && doKeysCome();
    };
    for (int i = 0; i < 3; ++i)
    {
        ASSERT_TRUE (soon (isInFront)) << i;
        runFor (500);
        ASSERT_TRUE (isInFront()) << i;
        clickConsole(); // which lies below it all the same
    }
    runFor (500);

    const auto typeElsewhere = []() -> std::string
    {
        std::mt19937 random (1);
        Typist typist ([&] (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); });
        if (! typist.begin())
            return "no keyboard";
        for (int i = 0; i < 5; ++i)
            typist.act();
        return typist.findLoss();
    };
    auto loss = std::async (std::launch::async, typeElsewhere);
    ASSERT_TRUE (
        soon ([&] { return loss.wait_for (std::chrono::seconds (0)) == std::future_status::ready; }));
    EXPECT_EQ (loss.get(), "");
    EXPECT_TRUE (list.isOpen());
    list.close();
    runFor (100);
}

/** By a script, say, while somebody works in another program. */
TEST_P (StartOnEachDesktop, LeavesTheKeyboardWhereSomebodyTypes)
{
    ::setpgid (0, 0); // nobody waits at a terminal for what this process starts
    WindowManager manager;
    if (! manager.start (GetParam()))
        GTEST_SKIP() << whyNot (GetParam());
    DriverProcess driver;
    ASSERT_TRUE (driver.start());
    std::mt19937 random (1);
    Typist typist ([&] (int sides) { return std::uniform_int_distribution (0, sides - 1) (random); });
    ASSERT_TRUE (typist.begin());

    const EngineProcess ofItsOwn; // has a port for it
    const ScreenHand screen;
    const std::pair<const char*, std::vector<std::string>> programs[] = {
        { "zt-licence", {} }, { "zt-mixer-engine", { "-console" } }
    };
    for (const auto& [name, arguments] : programs)
    {
        const auto numWindows = screen.findWindows().size();
        ChildProgram program;
        program.start (name, arguments);
        EXPECT_TRUE (eventually (
            [&]
            {
                typist.act();
                return screen.findWindows().size() > numWindows;
            }))
            << name;
        for (int i = 0; i < 10; ++i)
            typist.act();
        EXPECT_EQ (typist.findLoss(), "") << name;
        EXPECT_TRUE (program.stop() || name == std::string ("zt-licence"));
    }
}

INSTANTIATE_TEST_SUITE_P (Programs, EachDesktop, testing::ValuesIn (desktops),
                          [] (const auto& desktop) { return std::string (desktop.param); });
INSTANTIATE_TEST_SUITE_P (Programs, StartOnEachDesktop, testing::ValuesIn (desktops),
                          [] (const auto& desktop) { return std::string (desktop.param); });
