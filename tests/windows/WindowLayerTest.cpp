/*
 * Checks how windows float, take their shape and pass on the keyboard under a real window manager.
 * The fixture starts openbox on the hidden display and waits until it is ready. Since the manager
 * answers in its own time, the tests mostly wait for a state with runUntil and don't expect it
 * right after a call. The results are read from the X server's properties and shapes where the
 * toolkit's own view wouldn't prove them.
 */
#include "look/ZTFrame.h"
#include "platform/app/ZTWindowLayer.h"
#include "support/HiddenDisplay.h"
#include "support/ScreenHand.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

#include "platform/app/ToolkitDisplay.h" // its words are macros
#include "platform/app/WindowProperty.h"

#include <X11/extensions/shape.h>
#include <X11/keysym.h>

namespace
{
std::vector<unsigned long> read (::Window window, const char* name)
{
    // Any type is accepted, and callers take an empty result to mean that the property isn't set.
    return readWindowProperty (ToolkitDisplay(), window, name, AnyPropertyType);
}

struct FloatingWindow : juce::TopLevelWindow
{
    // The second argument puts it on the desktop at once, so it has a native window before it is
    // shown.
    FloatingWindow() : juce::TopLevelWindow ("Layer", true) { setBounds (100, 100, 300, 200); }

    /** In one of the states that the window manager keeps on it. */
    bool isInState (const char* name) const
    {
        // The property is a list of atoms, so the name is turned into an atom before it is looked
        // for.
        const auto states = read ((::Window) getWindowHandle(), "_NET_WM_STATE");
        return std::count (states.begin(), states.end(), ::XInternAtom (ToolkitDisplay(), name, False)) != 0;
    }
};

struct ManagedWindows : testing::Test
{
    void SetUp() override
    {
        const std::string windowManager = "/usr/bin/openbox";
        if (! HiddenDisplay::get().isRunning() || ! std::filesystem::exists (windowManager))
            GTEST_SKIP() << "no display or no window manager here";

        manager.start (windowManager, {});
        // A window manager that follows the usual hints sets this property on the root window once
        // it runs.
        ASSERT_TRUE (runUntil (
            []
            { return ! read (DefaultRootWindow (ToolkitDisplay()), "_NET_SUPPORTING_WM_CHECK").empty(); }));
        runFor (500); // it looks round before it takes requests
    }

    ChildProgram manager;
};
} // namespace

TEST_F (ManagedWindows, FloatWithoutANewNativeWindow)
{
    FloatingWindow window;
    const auto native = window.getWindowHandle();
    constexpr auto above = "_NET_WM_STATE_ABOVE";

    // before it appears, and again after it has been away
    for (int i = 0; i < 2; ++i)
    {
        ZTWindowLayer::setFloating (window, true);
        window.setVisible (true);
        ZTWindowLayer::bringToFront (window, true);
        EXPECT_TRUE (runUntil ([&] { return window.isInState (above); }, 5000)) << i;
        EXPECT_TRUE (runUntil ([&] { return window.hasKeyboardFocus (true); }, 5000)) << i;
        EXPECT_TRUE (ZTWindowLayer::isProgramInFront());

        ZTWindowLayer::setFloating (window, false);
        EXPECT_TRUE (runUntil ([&] { return ! window.isInState (above); }));
        window.setVisible (false);
        // The manager removes the states when it lets go of a hidden window. Without this wait,
        // the second round could start with what is left of the first.
        ASSERT_TRUE (
            runUntil ([&] { return read ((::Window) native, "_NET_WM_STATE").empty(); })); // let go of
    }
    // A new native window would have another handle, even if it looked the same.
    EXPECT_EQ (window.getWindowHandle(), native);
}

TEST_F (ManagedWindows, AreSeenWholeWithCutCorners)
{
    ::kill (manager.id(), SIGSTOP); // no window gets its size meanwhile
    FloatingWindow window;
    window.setVisible (true);
    // The corners are cut while the manager stands still, so before the window has been given its
    // size. The shape has to end up as large as the final window, or part of it would be missing.
    ZTFrame::cutCorners (window);
    ::kill (manager.id(), SIGCONT);
    runFor (500);

    int isShaped = 0, clip = 0, x = 0, y = 0;
    unsigned width = 0, height = 0, clipWidth = 0, clipHeight = 0;
    ::XShapeQueryExtents (ToolkitDisplay(), (::Window) window.getWindowHandle(), &isShaped, &x, &y, &width,
                          &height, &clip, &x, &y, &clipWidth, &clipHeight);
    EXPECT_TRUE (isShaped);
    EXPECT_EQ (width, 300u);
    EXPECT_EQ (height, 200u);
}

TEST_F (ManagedWindows, GiveTheKeyboardBackWithTheKeysThatNobodyHasReadYet)
{
    struct Reader : FloatingWindow
    {
        Reader() { setWantsKeyboardFocus (true), setVisible (true); }
        bool keyPressed (const juce::KeyPress& key) override
        {
            read += key.getTextCharacter();
            return true;
        }

        juce::String read;
    };
    // One after the other, since the window manager has its say too.
    const auto giveKeyboard = [] (Reader& window)
    {
        // The answer is taken before the pause, which lets the manager finish with this window
        // before the next one asks for the keyboard.
        ZTWindowLayer::takeKeyboard (window);
        const bool hasIt = runUntil ([&] { return window.hasKeyboardFocus (false); });
        runFor (500);
        return hasIt;
    };
    Reader below;
    ASSERT_TRUE (giveKeyboard (below));
    auto popover = std::make_unique<Reader>();
    ASSERT_TRUE (giveKeyboard (*popover));

    ScreenHand hand;
    // a and b are struck while the popover has the keyboard, and the test doesn't wait for them to
    // be read. They have to reach the window below, ahead of the c that comes after the popover
    // has gone.
    hand.strike ({ XK_a });
    hand.strike ({ XK_b });
    ZTWindowLayer::returnKeyboard (below);
    popover.reset();
    hand.strike ({ XK_c });
    EXPECT_TRUE (runUntil ([&] { return below.read == "abc"; })) << below.read;
}
