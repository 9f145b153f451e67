// The keyboard stays where the user works when a question comes.

#include "look/ZTPanel.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"
#include "support/ConsoleFixture.h"
#include "support/Questions.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

#include <gtest/gtest.h>

#include "platform/app/ToolkitDisplay.h" // its words are macros
#include "support/WindowManager.h"

#include <X11/keysym.h>

namespace
{
/** Of a program that doesn't say which process it is. */
class OthersWindow
{
public:
    /** With an owner it is a palette, which a window manager doesn't choose by itself. */
    explicit OthersWindow (juce::Rectangle<int> area, bool isFullScreen = false,
                           const OthersWindow* owner = nullptr)
        : window (::XCreateSimpleWindow (display, DefaultRootWindow (display), area.getX(), area.getY(),
                                         (unsigned) area.getWidth(), (unsigned) area.getHeight(), 0, 0, 0))
    {
        ::XSelectInput (display, window, KeyPressMask | StructureNotifyMask);
        ::XStoreName (display, window, "Tracks");
        // Set before the window is mapped, since a window manager reads the initial state from
        // this property at that moment.
        if (isFullScreen)
            set ("_NET_WM_STATE", "_NET_WM_STATE_FULLSCREEN");
        ::XWMHints hints{};
        // Says that the window wants the keyboard, and puts a palette into the group of its owner.
        // A window without an owner leads a group of its own.
        hints.flags = InputHint | WindowGroupHint;
        hints.input = True;
        hints.window_group = owner != nullptr ? owner->window : window;
        ::XSetWMHints (display, window, &hints);
        if (owner != nullptr)
        {
            set ("_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_UTILITY");
            ::XSetTransientForHint (display, window, owner->window);
        }
        ::XMapWindow (display, window);
        ::XFlush (display);
    }
    // Closing the connection is enough: the server then destroys the window that was made through
    // it.
    ~OthersWindow() { ::XCloseDisplay (display); }

    void* getHandle() const { return reinterpret_cast<void*> (window); }

    // Asks the server through this window's own connection, so the answer doesn't depend on what
    // the toolkit believes.
    bool hasKeyboard() const
    {
        ::Window focused = 0;
        int revert = 0;
        ::XGetInputFocus (display, &focused, &revert);
        return focused == window;
    }

    // The round trip to the server brings in all events sent so far. The result is a running
    // total: after one key in each of two rounds it is 1, then 2.
    int countKeys()
    {
        ::XSync (display, False);
        for (::XEvent event; ::XCheckTypedEvent (display, keyPressEvent, &event) != 0;)
            ++keys;
        return keys;
    }

private:
    void set (const char* property, const char* atom)
    {
        // An atom is as wide as a long, which is what Xlib expects for each item of format 32.
        const auto value = ::XInternAtom (display, atom, False);
        ::XChangeProperty (display, window, ::XInternAtom (display, property, False), XA_ATOM, 32,
                           PropModeReplace, reinterpret_cast<const unsigned char*> (&value), 1);
    }

    ::Display* const display = ::XOpenDisplay (nullptr);
    // Made with the display, so it has to be declared after it.
    const ::Window window;
    int keys = 0;
};

// A plain window in the console's place, which takes the keyboard at the start and counts the
// clicks that get through to it.
struct Console : juce::TopLevelWindow
{
    Console() : juce::TopLevelWindow ("Console", true)
    {
        setBounds (100, 100, 1600, 800);
        setWantsKeyboardFocus (true);
        setVisible (true);
        ZTWindowLayer::bringToFront (*this, true);
    }

    // The toolkit's own version brings a window to the front, with the keyboard, whenever it is
    // shown. That would upset each test here that shows one quietly.
    void visibilityChanged() override {} // as in all our windows
    void mouseDown (const juce::MouseEvent&) override { ++clicks; }

    int clicks = 0;
};

struct KeyboardBesideQuestions : testing::Test
{
    void SetUp() override
    {
        if (! manager.start())
            GTEST_SKIP() << "no display or no window manager here";
        hand.emplace();
        ZTPanel::install();
        console = std::make_unique<Console>();
        ASSERT_TRUE (runUntil ([&] { return console->hasKeyboardFocus (true); }));
        runFor (500); // the window manager has its say, too
    }

    void TearDown() override
    {
        dialog.close();
        runFor (50); // its window goes later
        console = nullptr;
    }

    // Forgets the last answer first, so what a test finds in it belongs to this question. The
    // answer is the index of a button: 0 is SAVE, 1 is CANCEL. The old dialog may be passed as the
    // one to replace, as the member is overwritten only after the call.
    void ask (bool isOfSomebodyElse = false, const ZTOpenDialog& inPlaceOf = {})
    {
        ZTQuestion question;
        question.title = "Session";
        question.text = "It has been changed.";
        question.buttons = { "SAVE", "CANCEL" };
        question.isOfSomebodyElse = isOfSomebodyElse;
        answer.reset();
        dialog = ZTDialogs::show (
            question, [this] (int button) { answer = button; }, inPlaceOf);
        runFor (600);
    }

    // Finds the question by the title that ask() gives it. It throws when there is none, which
    // fails the test instead of handing out a null reference.
    static juce::Component& panel()
    {
        auto& desktop = juce::Desktop::getInstance();
        for (int i = 0; i < desktop.getNumComponents(); ++i)
            if (desktop.getComponent (i)->getTitle() == "Session")
                return *desktop.getComponent (i);
        throw std::runtime_error ("no question is there");
    }

    // The key goes to whichever window has the keyboard on the screen, ours or not. The tests rely
    // on this to see where it really is.
    void strike (ScreenHand::Key key)
    {
        hand->strike ({ key });
        runFor (200);
    }

    // Declared first and so destroyed last: the other members go while a window manager is still
    // running.
    WindowManager manager;
    std::unique_ptr<Console> console;
    std::optional<ScreenHand> hand;
    ZTOpenDialog dialog;
    std::optional<int> answer;
};
} // namespace

TEST_F (KeyboardBesideQuestions, StaysWithAnotherProgramUntilTheUserTurnsToTheQuestion)
{
    OthersWindow tracks ({ 200, 850, 400, 150 });
    ASSERT_TRUE (runUntil ([&] { return tracks.hasKeyboard(); }));
    runFor (300);
    EXPECT_FALSE (ZTWindowLayer::isUserHere());

    // Each round strikes Return twice. The first goes to the other program and raises its total to
    // i; the second, after the click, goes to the question and leaves that total alone.
    for (int i = 1; i <= 2; ++i)
    {
        ask();
        ASSERT_TRUE (haveReadQuestions());
        EXPECT_TRUE (tracks.hasKeyboard());
        strike (XK_Return);
        EXPECT_EQ (tracks.countKeys(), i);
        EXPECT_FALSE (answer);

        // A point 20 pixels inside the corner, away from the buttons, so the click itself gives no
        // answer.
        const auto title = panel().getScreenBounds().getTopLeft() + juce::Point<int> (20, 20);
        hand->click (title.x, title.y);
        ASSERT_TRUE (runUntil ([&] { return panel().hasKeyboardFocus (true); })) << "a click anywhere on it";
        runFor (200);
        strike (XK_Return);
        EXPECT_EQ (answer, 0);
        EXPECT_TRUE (runUntil ([&] { return tracks.hasKeyboard(); })) << "with the answer it is back";
    }
}

TEST_F (KeyboardBesideQuestions, StaysWhereItIsWhenTheQuestionIsAskedAnew)
{
    // A question of our own gets the keyboard by itself. One of somebody else's gets it only when
    // the user turns to it, hence three cases and not four.
    for (const auto& [isOfSomebodyElse, hasTurnedToIt] :
         { std::pair (false, true), std::pair (true, false), std::pair (true, true) })
    {
        ask (isOfSomebodyElse);
        if (isOfSomebodyElse && hasTurnedToIt)
            ZTDialogs::turnToOpenOne();
        runFor (300);
        // The new question takes the place of the open one and has to inherit its state: with the
        // keyboard if the old one had it, without it if not.
        ask (isOfSomebodyElse, dialog);
        EXPECT_EQ (panel().hasKeyboardFocus (true), hasTurnedToIt) << isOfSomebodyElse;
        ASSERT_TRUE (haveReadQuestions());
        strike (XK_Return);
        EXPECT_EQ (answer.has_value(), hasTurnedToIt) << isOfSomebodyElse;
        dialog.close();
        runFor (100);
        EXPECT_TRUE (console->hasKeyboardFocus (true)) << isOfSomebodyElse;
    }
}

TEST_F (KeyboardBesideQuestions, LandsOnNoQuestionWhenAnotherProgramCloses)
{
    for (const bool isOfSomebodyElse : { false, true })
    {
        auto tracks = std::make_unique<OthersWindow> (juce::Rectangle<int> (200, 850, 400, 150));
        ASSERT_TRUE (runUntil ([&] { return tracks->hasKeyboard(); }));
        runFor (300);
        ask (isOfSomebodyElse);
        ASSERT_TRUE (haveReadQuestions());
        // The keyboard loses its window here and has to go somewhere. The Return that follows
        // shows that it hasn't landed on a question the user never turned to.
        tracks = nullptr;
        runFor (500);
        strike (XK_Return);
        EXPECT_FALSE (answer) << isOfSomebodyElse;

        // Turning to the question on purpose is what makes the same key count.
        EXPECT_TRUE (ZTDialogs::turnToOpenOne());
        ASSERT_TRUE (runUntil ([&] { return panel().hasKeyboardFocus (true); }));
        runFor (200);
        strike (XK_Return);
        EXPECT_EQ (answer, 0) << isOfSomebodyElse;
        EXPECT_TRUE (runUntil ([&] { return console->hasKeyboardFocus (true); }));
        runFor (500);
    }
}

TEST_F (KeyboardBesideQuestions, StaysWithAnotherProgramWhenAMinimisedConsoleOpens)
{
    const auto place = console->getBounds();
    for (const bool floats : { false, true })
    {
        ZTWindowLayer::setFloating (*console, floats);
        console->getPeer()->setMinimised (true);
        ASSERT_TRUE (runUntil ([&] { return console->getPeer()->isMinimised(); }));
        // Lives for one round only, so the console is minimised anew with no other window about.
        OthersWindow tracks ({ 200, 950, 400, 100 });
        ASSERT_TRUE (runUntil ([&] { return tracks.hasKeyboard(); }));
        runFor (300);

        // The false asks for the front without the keyboard: the console has to become visible
        // while the other program goes on receiving keys.
        ZTWindowLayer::bringToFront (*console, false);
        EXPECT_TRUE (runUntil ([&] { return ZTWindowLayer::canBeSeen (*console); }));
        runFor (500);
        EXPECT_TRUE (tracks.hasKeyboard());
        EXPECT_FALSE (console->getPeer()->isMinimised());
        // Minimising and opening again leaves place and size as they were.
        EXPECT_EQ (console->getBounds(), place);
    }
}

TEST_F (KeyboardBesideQuestions, StaysWhereHeHasGoneWhileOurProgramWasBusy)
{
    // Our program gets to this click only when the user is already in the other window. The click
    // still counts, but mustn't pull the keyboard back.
    hand->click (600, 300);
    OthersWindow tracks ({ 200, 850, 400, 150 });
    ASSERT_TRUE (eventually ([&] { return tracks.hasKeyboard(); }));

    runFor (500);
    EXPECT_EQ (console->clicks, 1) << "what he has clicked is done";
    EXPECT_TRUE (tracks.hasKeyboard());

    ZTWindowLayer::returnKeyboard (*console); // as a popover does, which closes when he has gone
    runFor (500);
    // Checks with a real key that returning the keyboard hasn't taken it from the other program.
    strike (XK_a);
    EXPECT_EQ (tracks.countKeys(), 1);

    ZTWindowLayer::bringToFront (*console, true); // as when he picks it in the desktop's menu
    EXPECT_TRUE (runUntil ([&] { return console->hasKeyboardFocus (true); }));
}

TEST_F (KeyboardBesideQuestions, HasNoCtrlThatWentUpElsewhere)
{
    hand->hold (XK_Control_L, true);
    ASSERT_TRUE (runUntil ([] { return juce::ModifierKeys::currentModifiers.isCtrlDown(); }));
    {
        // The key goes up while this window has the keyboard, so the console never hears of the
        // release. The end of the block closes the window, and the console has to find out by
        // itself that Ctrl is no longer held.
        const OthersWindow tracks ({ 200, 850, 400, 150 });
        ASSERT_TRUE (runUntil ([&] { return tracks.hasKeyboard(); }));
        hand->hold (XK_Control_L, false);
    }
    EXPECT_TRUE (runUntil ([&] { return console->hasKeyboardFocus (true); }));
    EXPECT_TRUE (runUntil ([] { return ! juce::ModifierKeys::currentModifiers.isCtrlDown(); }, 2000));
}

TEST_F (KeyboardBesideQuestions, StaysWhereHeHasGoneAfterAClickOnWhatAQuestionHoldsUp)
{
    ask();
    ASSERT_TRUE (runUntil ([&] { return panel().hasKeyboardFocus (true); }));
    runFor (300);
    // The point lies on the console, which the open question holds up. So the click must neither
    // reach the console nor, being handled late, fetch the keyboard from the other program.
    hand->click (300, 300); // the program is busy
    OthersWindow tracks ({ 200, 850, 400, 150 });
    ASSERT_TRUE (eventually ([&] { return tracks.hasKeyboard(); }));

    runFor (500);
    EXPECT_TRUE (tracks.hasKeyboard());
    EXPECT_EQ (console->clicks, 0);

    hand->click (300, 300);
    EXPECT_TRUE (runUntil ([&] { return panel().hasKeyboardFocus (true); })) << "he is back";
}

TEST_F (KeyboardBesideQuestions, ComesBackFromAWindowManagerThatSaysWhoseItsWindowIs)
{
    auto* const display = ::XOpenDisplay (nullptr);
    // The root window names here the window by which the window manager makes itself known. It
    // belongs to the manager's own process.
    const ::Window managers =
        readWindowProperty (display, DefaultRootWindow (display), "_NET_SUPPORTING_WM_CHECK", XA_WINDOW)
            .at (0);
    // A process that isn't ours, so the window visibly belongs to somebody. It is a long because
    // Xlib takes items of format 32 that way.
    const long process = 1;
    ::XChangeProperty (display, managers, ::XInternAtom (display, "_NET_WM_PID", False), XA_CARDINAL, 32,
                       PropModeReplace, reinterpret_cast<const unsigned char*> (&process), 1);
    ::kill (manager.id(), SIGSTOP); // this one would mostly give it back by itself
    ::XSetInputFocus (display, managers, RevertToParent, CurrentTime);
    ::XSync (display, False);

    ZTWindowLayer::returnKeyboard (*console); // as a popover does that closes
    // Compares the server's focus with the console's native window.
    const auto hasIt = [&]
    {
        ::Window focused = 0;
        int revert = 0;
        ::XGetInputFocus (display, &focused, &revert);
        return focused == (::Window) console->getPeer()->getNativeHandle();
    };
    // Only an expectation, so that a failure still goes on to wake the window manager and to close
    // the connection.
    EXPECT_TRUE (runUntil (hasIt));
    ::kill (manager.id(), SIGCONT);
    ::XCloseDisplay (display);
}

TEST_F (KeyboardBesideQuestions, IsAtTheQuestionOfAPlugInWhoseHostHasIt)
{
    const OthersWindow host ({ 200, 850, 400, 150 });
    ASSERT_TRUE (runUntil ([&] { return host.hasKeyboard(); }));
    juce::Component bar;
    bar.setSize (400, 24);
    // Makes the bar a child of the host's window, as a plug-in's view is. This is what sets the
    // host apart from any other program, from which a question wouldn't take the keyboard.
    bar.addToDesktop (0, host.getHandle());
    bar.setVisible (true);
    runFor (300);

    ask();
    EXPECT_TRUE (runUntil ([&] { return panel().hasKeyboardFocus (true); }));
    dialog.close();
    // It goes back to the host, where it was before the question.
    EXPECT_TRUE (runUntil ([&] { return host.hasKeyboard(); }));
}

TEST_F (KeyboardBesideQuestions, IsAtAQuestionOnABareDesktop)
{
    // With the console hidden and no other program there, the question takes the keyboard from
    // nobody.
    console->setVisible (false);
    runFor (1000);
    ask();
    EXPECT_TRUE (runUntil ([&] { return panel().hasKeyboardFocus (true); }));
    ASSERT_TRUE (haveReadQuestions());
    strike (XK_Return);
    EXPECT_EQ (answer, 0);
}

TEST_F (KeyboardBesideQuestions, IsBackInThePlugInsWindowWhenItsMenuCloses)
{
    const OthersWindow host ({ 200, 850, 400, 150 });
    const OthersWindow aroundPlugIn ({ 700, 850, 400, 150 }, false, &host);
    juce::Component bar;
    bar.setSize (400, 24);
    bar.addToDesktop (0, aroundPlugIn.getHandle());
    bar.setVisible (true);
    runFor (300);
    // Given explicitly, as the window manager doesn't choose a palette by itself.
    ZTWindowLayer::giveKeyboardTo ((unsigned long) aroundPlugIn.getHandle());
    ASSERT_TRUE (runUntil ([&] { return aroundPlugIn.hasKeyboard(); }));

    auto menu = std::make_unique<juce::Component>();
    menu->setBounds (700, 800, 100, 100);
    // Called before the menu gets its window and the keyboard, while the plug-in's window still
    // has it.
    ZTWindowLayer::lendKeyboard (*menu);
    menu->addToDesktop (juce::ComponentPeer::windowIsTemporary);
    menu->setVisible (true);
    menu->toFront (true);
    ASSERT_TRUE (runUntil ([&] { return ! aroundPlugIn.hasKeyboard(); }));
    runFor (300);
    menu = nullptr;
    runFor (300);
    // Not the host, although that one owns the palette.
    EXPECT_TRUE (aroundPlugIn.hasKeyboard());
}

TEST_F (KeyboardBesideQuestions, AQuestionBelowAFullScreenProgramWaitsUnread)
{
    ask();
    ASSERT_TRUE (haveReadQuestions());
    {
        // Covers the question for the length of the block. Once it is gone, the question can be
        // read again, and it is still without an answer.
        const OthersWindow film ({ 0, 0, 1920, 1080 }, true);
        EXPECT_TRUE (runUntil ([&] { return ! hand->doQuestionsListen(); }));
    }
    EXPECT_TRUE (haveReadQuestions());
    EXPECT_FALSE (answer);
}

using PlugInWindows = ConsoleFixture;

TEST_F (PlugInWindows, LeaveTheKeyboardWithWhoeverHasGoneSinceHisClick)
{
    WindowManager manager;
    if (! manager.start())
        GTEST_SKIP() << "no display or no window manager here";
    makeMixer (1);
    const OthersWindow tracks ({ 200, 850, 400, 150 });
    ASSERT_TRUE (runUntil ([&] { return tracks.hasKeyboard(); }));
    runFor (300);

    // These windows open when the user is already in the other program. They have to become
    // visible all the same, but without taking the keyboard along.
    Rack_Window clicked (console);
    clicked.DisplayInsert (kAreaInput, 0, 0);
    clicked.DisplaySettings();
    runFor (700);
    EXPECT_TRUE (tracks.hasKeyboard());
    for (const auto* window : console.GetWindowMgr()->GetWindows())
        EXPECT_TRUE (window->isVisible());
    EXPECT_EQ (console.GetWindowMgr()->GetWindows().size(), 2u);
}
