#include "platform/app/ZTWindowLayer.h"
#include "support/HiddenDisplay.h"
#include "support/ToolkitLoop.h"

#include <gtest/gtest.h>

#include "platform/app/ToolkitDisplay.h" // its words are macros

namespace
{
struct FloatingWindow : juce::TopLevelWindow
{
    FloatingWindow() : juce::TopLevelWindow ("Layer", true) { setBounds (100, 100, 300, 200); }

    /** In one of the states that the window manager keeps on it. */
    bool isInState (const char* name) const
    {
        ::Atom type = 0;
        int format = 0;
        unsigned long count = 0, left = 0;
        unsigned char* data = nullptr;
        auto* display = ToolkitDisplay();
        ::XGetWindowProperty (display, (::Window) getWindowHandle(), ::XInternAtom (display, "_NET_WM_STATE", False), 0,
                              64, False, AnyPropertyType, &type, &format, &count, &left, &data);
        const auto* states = reinterpret_cast<::Atom*> (data);
        const auto found = std::find (states, states + count, ::XInternAtom (display, name, False)) != states + count;
        if (data != nullptr)
            ::XFree (data);
        return found;
    }
};
} // namespace

TEST (WindowLayer, FloatsWithoutANewNativeWindow)
{
    const std::string windowManager = "/usr/bin/openbox";
    if (! HiddenDisplay::get().isRunning() || ! std::filesystem::exists (windowManager))
        GTEST_SKIP() << "no display or no window manager here";

    ChildProgram manager;
    manager.start (windowManager, {});

    FloatingWindow window;
    const auto native = window.getWindowHandle();
    constexpr auto above = "_NET_WM_STATE_ABOVE";

    // before it appears, and again after it has been away
    for (int i = 0; i < 2; ++i)
    {
        ZTWindowLayer::setFloating (window, true);
        window.setVisible (true);
        ZTWindowLayer::bringToFront (window, true);
        ASSERT_TRUE (runUntil ([&] { return window.hasKeyboardFocus (true) && window.isInState (above); }));
        EXPECT_TRUE (ZTWindowLayer::isProgramInFront());

        ZTWindowLayer::setFloating (window, false);
        EXPECT_TRUE (runUntil ([&] { return ! window.isInState (above); }));
        window.setVisible (false);
        runFor (50);
    }
    EXPECT_EQ (window.getWindowHandle(), native);
}
