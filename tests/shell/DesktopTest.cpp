// What the program has on the user's desktop: keys that come from any window or go to one of another program, and
// its menu.

#include "platform/app/ZTGlobalKeys.h"
#include "shell/SystemMenu.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>

#include <X11/extensions/XTest.h>
#include <X11/keysym.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>

namespace
{
// Xlib defines KeyPress as a macro, which would also rewrite the name juce::KeyPress below. Its
// value is saved here before the macro goes, so the order of these two lines matters.
constexpr int pressed = KeyPress;
#undef KeyPress

class OnTheDesktop : public testing::Test
{
protected:
    // A skip or a failed assertion here keeps the test body from running, but TearDown still runs.
    // That is why display starts as null and is checked before it is closed.
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";
        ASSERT_TRUE (eventually ([&] { return (display = ::XOpenDisplay (nullptr)) != nullptr; }));
    }

    void TearDown() override
    {
        if (display != nullptr)
            ::XCloseDisplay (display);
    }

    // Runs the message loop of this thread for that time. The tests fake keys on their own
    // connection, so what the program hears of them is handled only while this runs.
    static void listen (int ms) { juce::MessageManager::getInstance()->runDispatchLoopUntil (ms); }

    KeyCode codeOf (KeySym symbol) const { return ::XKeysymToKeycode (display, symbol); }

    void type (KeySym symbol, bool down)
    {
        ::XTestFakeKeyEvent (display, codeOf (symbol), down, CurrentTime);
        ::XSync (display, False);
    }

    /** As a finger does it: on a keyboard, not on the one that programs type on. */
    void hold (KeySym symbol, bool down)
    {
        // The device isn't opened: a zeroed struct with the id filled in is enough for a fake key
        // event that carries no axes.
        XDevice keyboard{};
        keyboard.device_id = 7;
        ::XTestFakeDeviceKeyEvent (display, &keyboard, codeOf (symbol), down, nullptr, 0, CurrentTime);
        ::XSync (display, False);
    }

    bool isDown (KeySym symbol) const
    {
        // The server fills 256 bits, one for each key code. Key code 38, for example, is bit 6 of
        // byte 4, as 38 / 8 = 4 and 38 % 8 = 6.
        char keys[32];
        ::XQueryKeymap (display, keys);
        return (keys[codeOf (symbol) / 8] & (1 << codeOf (symbol) % 8)) != 0;
    }

    Display* display = nullptr;
};

// The callback gets the place in the list, not the number of the key: F12 is 1 and F10 is 0. F12
// held for 1.5 seconds, long enough for key repeat, counts once, its second press counts again,
// and F10 counts only while Super is down. That makes 1, 1, 0.
TEST_F (OnTheDesktop, KeysActOnceForEachPressHoweverLongItLasts)
{
    std::vector<int> heard;
    const ZTGlobalKeys keys ({ 10, 12 }, [&] (int key) { heard.push_back (key); });
    type (XK_Super_L, true);
    type (XK_F12, true);
    listen (1500);
    type (XK_F12, false);
    type (XK_F12, true);
    type (XK_F12, false);
    type (XK_F10, true);
    type (XK_F10, false);
    type (XK_Super_L, false);
    type (XK_F10, true);
    type (XK_F10, false);
    listen (300);
    EXPECT_EQ (heard, (std::vector<int>{ 1, 1, 0 }));
}

TEST_F (OnTheDesktop, KeysReachAnotherProgramWhileTheyAreHeldHere)
{
    // The other program is this one too, as the window system sees it.
    const long process = ::getpid();
    const auto root = DefaultRootWindow (display);
    const auto window = ::XCreateSimpleWindow (display, root, 0, 0, 50, 50, 0, 0, 0);
    // Xlib reads properties of format 32 as an array of long, whatever the size on the wire. So
    // the process id is kept in a long, and a Window has that size anyway.
    const auto publish = [&] (Window owner, const char* name, Atom type, const void* value)
    {
        ::XChangeProperty (display, owner, ::XInternAtom (display, name, False), type, 32, PropModeReplace,
                           static_cast<const unsigned char*> (value), 1);
    };
    publish (root, "_NET_CLIENT_LIST", XA_WINDOW, &window);
    publish (window, "_NET_WM_PID", XA_CARDINAL, &process);
    ::XSelectInput (display, window, KeyPressMask | StructureNotifyMask);
    ::XMapWindow (display, window);
    // Waits until the window is really mapped, so that no key is sent to it before it can take
    // one.
    for (XEvent event{}; event.type != MapNotify;)
        ::XNextEvent (display, &event);

    const auto ctrl = juce::ModifierKeys::ctrlModifier;
    const struct
    {
        juce::KeyPress key;
        KeySym symbol;
    } cases[] = { { juce::KeyPress ('S', ctrl, 0), XK_s },
                  { juce::KeyPress (juce::KeyPress::spaceKey), XK_space },
                  { juce::KeyPress (juce::KeyPress::returnKey), XK_Return },
                  { juce::KeyPress (juce::KeyPress::F5Key), XK_F5 } };
    // The key, and Ctrl where needed, is already down on the keyboard when send is called, as with
    // a user who still holds the shortcut. The window must get one press with the same Ctrl state,
    // and Ctrl must still be down afterwards.
    for (const auto& c : cases)
    {
        const bool withCtrl = c.key.getModifiers().isCtrlDown();
        if (withCtrl)
            hold (XK_Control_L, true);
        hold (c.symbol, true);
        ASSERT_TRUE (isDown (c.symbol));
        EXPECT_TRUE (ZTKeyForwarding::send (c.key, (int) process));

        // XCheckTypedEvent takes a matching event off the queue and doesn't block, so it can be
        // polled. The same call further down therefore finds only a second press.
        XEvent event{};
        EXPECT_TRUE (eventually ([&] { return ::XCheckTypedEvent (display, pressed, &event) != 0; },
                                 std::chrono::seconds (5)));
        EXPECT_EQ (event.xkey.keycode, codeOf (c.symbol));
        EXPECT_EQ ((event.xkey.state & ControlMask) != 0, withCtrl);
        EXPECT_EQ (isDown (XK_Control_L), withCtrl) << "the next key needs it too";
        EXPECT_EQ (::XCheckTypedEvent (display, pressed, &event), 0) << "typed twice";

        hold (c.symbol, false);
        hold (XK_Control_L, false);
    }
}

TEST_F (OnTheDesktop, TheMenuComesWithThePanelHoweverOftenThatStarts)
{
    const SystemMenu menu (false);
    // Destroying the panel's window also ends its ownership of the selection, so the second turn
    // looks to the menu like a panel that has started again.
    for (int start = 1; start <= 2; ++start)
    {
        const auto panel =
            ::XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 50, 50, 0, 0, 0);
        ::XSetSelectionOwner (display, ::XInternAtom (display, "_NET_SYSTEM_TRAY_S0", False), panel,
                              CurrentTime);
        ::XFlush (display);

        const auto isAsked = [&]
        {
            // The menu can answer only while the message loop runs, so each try listens first. The
            // panel selects no events: a client message sent with an empty mask goes to the client
            // that made the window.
            XEvent event{};
            listen (20);
            return ::XCheckTypedWindowEvent (display, panel, ClientMessage, &event) != 0;
        };
        EXPECT_TRUE (eventually (isAsked, std::chrono::seconds (10))) << "start " << start;
        ::XDestroyWindow (display, panel);
    }
}
} // namespace
