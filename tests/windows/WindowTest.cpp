/*
 * Checks the life of the console's windows: how they open, close, come back after a restart, stay
 * on the screen and answer keys, the mouse and another client. The fixture holds one Console,
 * which owns the window manager, and start() replaces it to play a restart. What has to outlast
 * that goes through the settings file. Pointers to windows are good only until the next start() or
 * until their window is deleted. Where the display or the loop has to act first, the tests wait
 * with runUntil or runFor.
 */
#include "windows/Console.h"

#include "paint/Rack_FastPaintComponent.h"
#include "platform/app/ZTSettingsFile.h"
#include "support/Hand.h"
#include "support/ScreenHand.h"
#include "window/Rack_Content.h"
#include "window/StGesture.h"

namespace
{
class Windows : public testing::Test
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        start();
    }

    /** A new start of the program. */
    void start()
    {
        // The old program has to end before the new one begins, since it may still write settings
        // that the new one reads. Assigning alone would make the new Console first.
        console.reset();
        console = std::make_unique<Console>();
        console->setInputs (16);
    }

    Rack_WindowManager& manager() { return *console->GetWindowMgr(); }

    // Leaves out hidden windows, because a closed one can stay in the manager's list.
    std::vector<Rack_Window*> getVisible()
    {
        std::vector<Rack_Window*> visible;
        for (auto* window : manager().GetWindows())
            if (window->isVisible())
                visible.push_back (window);
        return visible;
    }

    std::unique_ptr<Console> console;
};
} // namespace

TEST_F (Windows, ComeBackAsTheyWereLeft)
{
    auto* first = manager().OpenVidurevWindow();
    auto* second = manager().OpenDedicatedWindow();
    ASSERT_NE (first, second);
    const juce::Rectangle<int> places[] = { { 40, 30, 960, 800 }, { 300, 120, 768, 760 } };
    first->setBounds (places[0]);
    second->setBounds (places[1]);
    second->ShowVidurevDisplay (kVidurevDisplaySends);

    // first and second are gone from here on; only their places can be compared.
    start();
    manager().ShowInitialWindows();
    // A set, as the order in which the windows return doesn't matter. Comparing it whole also
    // finds one that shouldn't be there.
    std::set<juce::String> found;
    for (auto* window : getVisible())
        found.insert (window->getBounds().toString());
    EXPECT_EQ (found, (std::set<juce::String>{ places[0].toString(), places[1].toString() }));
}

TEST_F (Windows, TheLastConsoleIsOnlyHiddenWhenItIsClosed)
{
    auto* window = manager().OpenVidurevWindow();
    window->closeButtonPressed();
    // Gives a delayed deletion the time to happen, so that the count proves the window was kept.
    runFor (50);
    ASSERT_EQ (manager().GetWindows().size(), 1u);
    EXPECT_FALSE (window->isVisible());
    // The hidden window is shown again; no second one is made.
    EXPECT_EQ (manager().OpenVidurevWindow(), window);

    // a further one goes
    manager().OpenDedicatedWindow()->closeButtonPressed();
    EXPECT_TRUE (runUntil ([&] { return manager().GetWindows().size() == 1; }));
}

TEST_F (Windows, StayHiddenWhenAClickComesLate)
{
    auto* window = manager().OpenVidurevWindow();
    const ScreenHand hand;
    // Asks the display and not the toolkit, since a window that only the toolkit believes to be
    // hidden would still be seen by the user.
    ASSERT_TRUE (runUntil ([&] { return ! hand.findWindows().empty(); }));
    window->closeButtonPressed();
    window->toFront (true); // the toolkit does so with each press of the mouse
    EXPECT_TRUE (runUntil ([&] { return hand.findWindows().empty(); }));
}

TEST_F (Windows, LeaveADoubleClickToTheListThatItHasClosed)
{
    struct Key : juce::Component
    {
        void mouseDown (const juce::MouseEvent&) override { ++presses; }
        int presses = 0;
    };
    struct List : juce::Component
    {
        void mouseUp (const juce::MouseEvent&) override { setVisible (false); }
    };
    auto* window = manager().OpenVidurevWindow();
    Key key;
    window->GetContent()->addAndMakeVisible (key);
    key.setBounds (100, 100, 80, 40);
    List list;
    // The list is a window of its own, so it takes screen coordinates and lies exactly over the
    // key.
    list.setBounds (key.getScreenBounds());
    list.addToDesktop (juce::ComponentPeer::windowIsTemporary);
    list.setVisible (true);
    list.toFront (false);
    runFor (200);

    Hand hand;
    hand.moveTo (key);
    const int usual = juce::MouseEvent::getDoubleClickTimeout();
    for (const bool isDoubleClick : { true, false })
    {
        // The first click closes the list, and the second falls on the key beneath. With 20
        // seconds allowed it is part of a double click, and the key must not see it. With 1 ms
        // both clicks are single ones, and the list is gone already, so both reach the key. The
        // extremes keep the result from depending on the speed of the machine.
        juce::MouseEvent::setDoubleClickTimeout (isDoubleClick ? 20000 : 1);
        for (int i = 0; i < 2; ++i)
        {
            hand.press();
            hand.release();
        }
        EXPECT_FALSE (list.isVisible());
        EXPECT_EQ (key.presses, isDoubleClick ? 0 : 2);
    }
    // The time is set for the whole toolkit and would otherwise stay for later tests.
    juce::MouseEvent::setDoubleClickTimeout (usual);
}

TEST_F (Windows, AreBroughtBackWithinReach)
{
    const auto path = console->GetRackPreferenceFile();
    // The Console has to be gone before the file is written, or its own saving could replace these
    // entries.
    console.reset();
    {
        ZTSettingsFile file (path);
        file.setValue ("Windows", R"([{"bounds": "9000 20 800 800", "data": {}}, 7,
            {"bounds": "-500 -500 99999999 3", "data": {"DevotedWindow": true, "pageSelection": 5}}])");
    }

    start();
    manager().ShowInitialWindows();
    // The bare 7 isn't a window and is passed over without stopping the one after it. The other
    // two come back, moved and resized to fit the screen.
    EXPECT_EQ (getVisible().size(), 2u);
    const juce::Rectangle<int> screen (0, 0, 1920, 1080);
    for (auto* window : getVisible())
        EXPECT_TRUE (screen.contains (window->getBounds())) << window->getBounds().toString();
}

TEST_F (Windows, NeverPassForFullScreenOnes)
{
    const auto monitor = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay()->totalArea;
    auto* window = manager().OpenVidurevWindow();
    window->setBounds (monitor);
    // A window of exactly the monitor's size loses its lowest row: 1920 x 1080 becomes 1920 x
    // 1079.
    EXPECT_EQ (window->getBounds(), monitor.withTrimmedBottom (1));
    // Being 10 pixels lower, it doesn't cover the monitor. Moving it up then does, without any
    // change of size, and must be noticed as well.
    window->setBounds (monitor.translated (0, 10));
    window->setTopLeftPosition (monitor.getPosition());
    EXPECT_EQ (window->getBounds(), monitor.withTrimmedBottom (1));
    window->setBounds (monitor); // as by a window manager that has maximised it, and does so each time
    // The same bounds asked for again right after they were trimmed are granted, so the two sides
    // don't correct each other without end.
    EXPECT_EQ (window->getBounds(), monitor);

    // Other bounds in between make the next request a new one, so it is trimmed again.
    window->setBounds (monitor.reduced (100));
    window->MaximiseWindow();
    EXPECT_EQ (window->getBounds(), monitor.withTrimmedBottom (1));
}

TEST_F (Windows, TheKeysDoTheirWork)
{
    auto* window = manager().OpenVidurevWindow();
    ASSERT_TRUE (runUntil ([&] { return window->isShowing(); }));
    // Returns whether the window took the key, which is apart from whether anything changed.
    const auto press = [&] (int key, int modifiers)
    { return window->keyPressed (juce::KeyPress (key, juce::ModifierKeys (modifiers), 0)); };
    constexpr int ctrl = juce::ModifierKeys::ctrlModifier;

    EXPECT_TRUE (press ('3', ctrl));
    EXPECT_EQ (window->GetSelection()->GetVidurevDisplay(), kVidurevDisplayInserts);
    EXPECT_TRUE (press ('5', ctrl));
    // The key is taken but leads nowhere, so the display stays at the inserts.
    EXPECT_EQ (window->GetSelection()->GetVidurevDisplay(), kVidurevDisplayInserts);
    EXPECT_FALSE (press (' ', ctrl)); // for the recording program, which isn't there
    EXPECT_TRUE (press ('i', ctrl));
    EXPECT_EQ (window->GetSelection()->GetVidurevOperation(), kVidurevOperationShowHideInputs);
    EXPECT_TRUE (press ('7', ctrl));
    EXPECT_NE (manager().FindWindow (kPageSettings, kNoArea, -1, -1), nullptr);
    EXPECT_TRUE (press ('w', ctrl));
    EXPECT_FALSE (window->isVisible());
}

TEST_F (Windows, WhoseMixerHasGoneCanBeLeftAndTurnedToAnotherOne)
{
    auto* window = manager().OpenVidurevWindow();
    ASSERT_TRUE (runUntil ([&] { return window->isShowing(); }));
    // Loading ends without a connection, so the window behaves as one whose mixer is gone. Only
    // the keys for settings and for closing still do something.
    manager().ClientLoaded(); // and no connection

    const auto press = [&] (int key)
    { return window->keyPressed (juce::KeyPress (key, juce::ModifierKeys::ctrlModifier, 0)); };
    EXPECT_TRUE (press ('3'));
    // With a mixer, the same key is passed on and the answer is false.
    EXPECT_TRUE (press (' ')) << "nobody else gets it";
    EXPECT_EQ (window->GetSelection()->GetVidurevDisplay(), kVidurevDisplayOverview);

    // Looks through all the parts for a showing button with this text and asks the window what
    // lies at its centre. A button that is covered by something else doesn't count as reached. It
    // is a std::function because it calls itself.
    const std::function<bool (juce::Component&, const char*)> isReached =
        [&] (juce::Component& part, const char* text)
    {
        if (auto* button = dynamic_cast<juce::Button*> (&part);
            button != nullptr && button->isShowing() && button->getButtonText() == text)
            return window->getComponentAt (
                       window->getLocalPoint (button, button->getLocalBounds().getCentre()))
                   == button;
        return std::any_of (part.getChildren().begin(), part.getChildren().end(),
                            [&] (juce::Component* child) { return isReached (*child, text); });
    };
    EXPECT_TRUE (isReached (*window, "SETTINGS"));
    // This holds whether the button is covered or not showing at all.
    EXPECT_FALSE (isReached (*window, "INSERTS"));

    EXPECT_TRUE (press ('7'));
    EXPECT_NE (manager().FindWindow (kPageSettings, kNoArea, -1, -1), nullptr);
    EXPECT_TRUE (press ('w'));
    EXPECT_FALSE (window->isVisible());
}

TEST_F (Windows, AGestureIsOneUndoStepWhateverHappensToItsControl)
{
    auto* window = manager().OpenVidurevWindow();
    int ends = 0;
    const auto isRecording = [&] { return console->GetMixer()->GetUndoRecording(); };
    auto control = std::make_unique<juce::Component>();
    window->Component::addAndMakeVisible (*control);
    // Within this test the name hides the fixture's start(). Each gesture adds one to ends when it
    // is over, however it ends.
    const auto start = [&] { return std::make_unique<StGesture> (*window, *control, [&] { ++ends; }); };

    auto gesture = start();
    EXPECT_TRUE (isRecording() && StGesture::holds (*control));
    control->setVisible (false);
    EXPECT_TRUE (! isRecording() && ends == 1 && ! StGesture::holds (*control));
    gesture.reset();
    // The gesture was over when its control was hidden, so destroying it must not count a second
    // time.
    EXPECT_EQ (ends, 1);

    control->setVisible (true);
    gesture = start();
    auto second = start();
    // The second gesture on the same control ends the first, which makes 2, but the recording goes
    // on for the second.
    EXPECT_TRUE (isRecording() && ends == 2);
    gesture.reset();
    EXPECT_TRUE (isRecording()) << "the end of the first is not that of the second";
    control->setEnabled (false);
    EXPECT_TRUE (! isRecording() && ends == 3) << "its release won't arrive any more";

    control->setEnabled (true);
    gesture = start();
    // A new connection ends the gesture, although its control is still there, visible and enabled.
    manager().ClientConnected();
    EXPECT_TRUE (! isRecording() && ends == 4) << "what it moves may be another unit's by now";

    gesture = start();
    // The control goes while the gesture still refers to it. The gesture has to notice that and
    // end by itself.
    control.reset();
    EXPECT_TRUE (! isRecording() && ends == 5);
}

TEST_F (Windows, FollowAnotherClientsWishes)
{
    const auto ask = [&] (const char* path, const char* wish)
    { manager().updatePath (path, juce::JSON::parse (juce::String (wish)), {}); };

    // An unknown type, a bare number and a plug-in without a path must open nothing.
    ask ("/OpenWindow", R"({"type": "Teapot"})");
    ask ("/OpenWindow", "7");
    ask ("/OpenWindow", R"({"type": "Plug-In", "path": ""})");
    EXPECT_TRUE (getVisible().empty());
    ask ("/OpenWindow", R"({"type": "Vidurev"})");
    EXPECT_EQ (getVisible().size(), 1u);
    ask ("/CloseWindow", R"({"type": "Vidurev"})");
    EXPECT_TRUE (getVisible().empty());
}

TEST_F (Windows, ShowANewLevelAtOnceHoweverLongTheirMetersStoodStill)
{
    struct : Rack_FastPaintComponent
    {
        bool CacheFastPaintData() override
        {
            // Counts how often the window asks the meter for news. The meter names no channel, so
            // the test shows how the window treats its meters as a whole.
            ++questions;
            return false;
        }
        int questions = 0;
    } meter;
    auto* window = manager().OpenVidurevWindow();
    window->addAndMakeVisible (meter);
    meter.setBounds (50, 50, 10, 100);
    const auto questionsIn = [&] (int pulses)
    {
        const int before = meter.questions;
        for (int i = 0; i < pulses; ++i)
            manager().MeterPulseChanged();
        return meter.questions - before;
    };

    // Lets the window come to rest first; these questions aren't judged.
    questionsIn (100);
    // At rest, fewer than one pulse in four leads to a question, but they don't stop altogether.
    EXPECT_LT (questionsIn (80), 20) << "nothing moves";
    EXPECT_GT (questionsIn (80), 0);

    console->GetMixer()->meterLevel.Set ({ { kAreaInput, 3 }, 0 }, -20.0f, false);
    // After a new level, each of the 20 pulses asks again, with no delay left over from the rest.
    EXPECT_EQ (questionsIn (20), 20) << "it has a way to go";
}

TEST_F (Windows, GrowByWholeStrips)
{
    auto* window = manager().OpenVidurevWindow();
    const juce::Rectangle<int> screen (0, 0, 1920, 1080), before (200, 100, 960, 800);
    const auto drag = [&] (juce::Rectangle<int> to, bool left, bool right)
    {
        // The constrainer changes to in place. The four flags say which edges are dragged: top,
        // left, bottom, right.
        window->GetConstrainer().checkBounds (to, before, screen, false, left, false, right);
        return to;
    };

    // A strip is 96 pixels wide. 1040 would be 80 more than before, which becomes one whole strip:
    // 960 + 96 = 1056.
    EXPECT_EQ (drag (before.withWidth (1040), false, true), before.withWidth (1056));
    // the other edge stays where it is
    EXPECT_EQ (drag (before.withLeft (130), true, false), before.withLeft (before.getRight() - 1056));

    window->GetSelection()->SetShowAuxSection (true);
    // The constraints are worked out again with the new section, which shifts the widths that fit:
    // 1040 now gives 1060. Far too small a width stops at 484, six strips of 96 below that.
    window->AdjustConstraints();
    EXPECT_EQ (drag (before.withWidth (1040), false, true).getWidth(), 1060);
    EXPECT_EQ (drag (before.withWidth (100), false, true).getWidth(), 484);
}
