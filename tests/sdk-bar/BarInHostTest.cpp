/*
 * Starts a separate host program that shows a plug-in bar in its own X window, and works that bar
 * from outside with faked mouse input from the XTest extension. Host and test meet at the display:
 * two helpers look through the children of the root window, and a third presses the left button at
 * a point of the screen. The points are fixed screen coordinates, so they depend on where the host
 * puts its window and how high the bar is. Success shows in the clipboard file, in the width of a
 * dialog and in how the host ends.
 */
#include "shared/ZTPlugInFiles.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>
#include <X11/extensions/XTest.h>
#include <X11/Xutil.h>

namespace
{
void click (::Display* display, int x, int y)
{
    ::XTestFakeMotionEvent (display, -1, x, y, CurrentTime);
    ::XTestFakeButtonEvent (display, 1, True, CurrentTime);
    ::XTestFakeButtonEvent (display, 1, False, CurrentTime);
    ::XSync (display, False);
    // XSync only waits until the X server has handled the events. The program that receives them
    // needs time of its own, for instance to open a menu before the next click lands in it.
    juce::Thread::sleep (300);
}

/** The only window of another program on a display without a window manager that has one inside it. */
::Window findHost (::Display* display)
{
    ::Window root = 0, parent = 0, *windows = nullptr, found = 0;
    unsigned count = 0;
    ::XQueryTree (display, DefaultRootWindow (display), &root, &parent, &windows, &count);
    for (unsigned i = 0; i < count; ++i)
    {
        ::Window* inside = nullptr;
        unsigned numInside = 0;
        // A window can vanish between the two queries; XQueryTree then returns 0 and the window is
        // passed over. If several windows match, the last one is kept.
        if (::XQueryTree (display, windows[i], &root, &parent, &inside, &numInside) != 0 && numInside > 0)
            found = windows[i];
        ::XFree (inside);
    }
    ::XFree (windows);
    return found;
}

/** The width of the window with that title, 0 when there is none. */
int getWidthOf (::Display* display, const char* title)
{
    ::Window root = 0, parent = 0, *windows = nullptr;
    unsigned count = 0;
    int width = 0;
    ::XQueryTree (display, DefaultRootWindow (display), &root, &parent, &windows, &count);
    for (unsigned i = 0; i < count; ++i)
    {
        XTextProperty name{};
        XWindowAttributes found;
        // The attributes are asked for last, and the width is read only when that call has filled
        // them in.
        if (::XGetWMName (display, windows[i], &name) != 0
            && juce::String::fromUTF8 (reinterpret_cast<char*> (name.value)) == title
            && ::XGetWindowAttributes (display, windows[i], &found) != 0)
            width = found.width;
        ::XFree (name.value);
    }
    ::XFree (windows);
    return width;
}
} // namespace

TEST (PluginBars, WorkInAHostThatKnowsNothingOfTheToolkit)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "There is no hidden display here.";
    ChildProgram host;
    host.start ("test-foreign-host", {});
    auto* const display = ::XOpenDisplay (nullptr);
    ASSERT_TRUE (eventually ([&] { return findHost (display) != 0; }));

    // The host's window is at 100, 100 and 240 high; the bar is its lowest 24 lines.
    const juce::Point<int> settings (210, 328), copy (210, 378);
    // The bar spans 316 to 340, so 328 is its middle. Every attempt repeats both clicks, because
    // the bar may not react yet when the window first appears.
    EXPECT_TRUE (eventually (
        [&]
        {
            click (display, settings.x, settings.y);
            click (display, copy.x, copy.y);
            return ZTPlugInFiles::Clipboard().existsAsFile();
        }));

    click (display, settings.x, settings.y); // a menu is open when the host's window goes
    ::XDestroyWindow (display, findHost (display));
    ::XSync (display, False);
    EXPECT_TRUE (host.endsWell());
    ::XCloseDisplay (display);
}

TEST (PluginBars, HaveQuestionsAsLargeAsTheHostWantsItsPlugIns)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "There is no hidden display here.";
    ChildProgram host;
    host.start ("test-foreign-host", { "560", "240", "Tests", "Foreign host", "36" }); // a bar at 150 %
    auto* const display = ::XOpenDisplay (nullptr);
    ASSERT_TRUE (eventually ([&] { return findHost (display) != 0; }));

    constexpr int usualWidth = 640;
    // With 36 lines the bar begins at 304, which puts its middle at 340 - 18 = 322.
    const juce::Point<int> settings (265, 322), load (265, 354);
    int width = 0;
    EXPECT_TRUE (eventually (
        [&]
        {
            click (display, settings.x, settings.y);
            click (display, load.x, load.y);
            return (width = getWidthOf (display, "Please select preset to load")) != 0;
        }));
    // 36 lines against the usual 24 make a factor of 3/2, so the dialog has to be 960 wide.
    EXPECT_EQ (width, usualWidth * 3 / 2);
    ::XCloseDisplay (display);
}
