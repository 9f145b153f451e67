/*
 * Plays mouse and key events into an X display through the XTest extension and reads back what is
 * there. `display` takes the events and gives the pointer, the size and the pixels, while
 * `programs` is asked for windows, titles and properties; with no hidden display named, both open
 * the default one. Each event ends in sync(), so the server has dealt with it before the next is
 * sent. findWindows() and doQuestionsListen() put ignore() in place while they walk the window
 * tree.
 */
#include "support/ScreenHand.h"

#include "platform/app/WindowProperty.h"
#include "support/HiddenDisplay.h"
#include "support/WindowTitle.h"

#include <X11/extensions/XTest.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <map>
#include <thread>

namespace
{
Display* x (void* display) { return static_cast<Display*> (display); }

template <typename Visit>
void forEachChild (Display* display, Window window, Visit&& visit)
{
    Window root, parent, *children = nullptr;
    unsigned count = 0;
    // A status of 0, as for a window that has gone, leaves nothing to visit. XQueryTree lists
    // children from the lowest to the one on top, and findWindows() passes that order on.
    if (::XQueryTree (display, window, &root, &parent, &children, &count) == 0)
        return;

    for (unsigned i = 0; i < count; ++i)
        visit (children[i]);
    if (children != nullptr)
        ::XFree (children);
}

int countBelow (Display* display, Window window)
{
    int all = 0;
    // Counts without the window itself: a root with two children, one of which holds three more,
    // gives (1 + 3) + (1 + 0) = 5.
    forEachChild (display, window, [&] (Window child) { all += 1 + countBelow (display, child); });
    return all;
}

/** A question's window, which may be in a window manager's frame, says so itself. */
bool isDeaf (Display* display, Window window)
{
    XWindowAttributes a;
    // The search ends at a window that is not viewable, since those inside it cannot be viewable
    // either.
    if (::XGetWindowAttributes (display, window, &a) == 0 || a.map_state != IsViewable)
        return false;

    const auto listens = readWindowProperty (display, window, "ZT_LISTENS", XA_CARDINAL);
    // Only a property that is there and is 0 makes a window deaf; one without the property leaves
    // the result to its children.
    bool isAnyDeaf = ! listens.empty() && listens[0] == 0;
    forEachChild (display, window, [&] (Window child) { isAnyDeaf = isAnyDeaf || isDeaf (display, child); });
    return isAnyDeaf;
}

/** Of the windows in a window manager's frames, by their frames. */
std::map<Window, std::string> findTitlesInFrames (Display* display)
{
    std::map<Window, std::string> titles;
    for (const auto window :
         readWindowProperty (display, DefaultRootWindow (display), "_NET_CLIENT_LIST", XA_WINDOW))
    {
        Window root, parent = 0, *children = nullptr;
        unsigned count = 0;
        // The direct parent is the key. A client without a frame has the root as its parent; that
        // entry does no harm, since findWindows() looks up only children of the root.
        if (::XQueryTree (display, window, &root, &parent, &children, &count) != 0)
            titles[parent] = titleOf (display, window);
        if (children != nullptr)
            ::XFree (children);
    }
    return titles;
}

/** Windows go while they are looked at. */
int ignore (Display*, XErrorEvent*) { return 0; }
} // namespace

ScreenHand::ScreenHand()
    : display (::XOpenDisplay (HiddenDisplay::name.empty() ? nullptr : HiddenDisplay::name.c_str())),
      programs (::XOpenDisplay (nullptr))
{
}

ScreenHand::~ScreenHand()
{
    ::XCloseDisplay (x (programs));
    ::XCloseDisplay (x (display));
}

/** A desktop that shows the programs' display inside it draws in between, and would fall behind a quick hand by many seconds. */
void ScreenHand::sync() const
{
    ::XSync (x (display), False);
    if (std::strcmp (DisplayString (x (display)), DisplayString (x (programs))) != 0)
        std::this_thread::sleep_for (std::chrono::milliseconds (10));
}

void ScreenHand::moveTo (int toX, int toY)
{
    ::XTestFakeMotionEvent (x (display), -1, toX, toY, 0);
    sync();
}

bool ScreenHand::isAt (int atX, int atY) const
{
    Window root = 0, child = 0;
    int nowX = 0, nowY = 0, ignored = 0;
    unsigned state = 0;
    ::XQueryPointer (x (display), DefaultRootWindow (x (display)), &root, &child, &nowX, &nowY, &ignored,
                     &ignored, &state);
    return nowX == atX && nowY == atY;
}

std::pair<int, int> ScreenHand::getCorner() const
{
    return { DisplayWidth (x (display), 0) - 1, DisplayHeight (x (display), 0) - 1 };
}

void ScreenHand::press (unsigned button)
{
    ::XTestFakeButtonEvent (x (display), button, True, 0);
    sync();
}

void ScreenHand::release (unsigned button)
{
    ::XTestFakeButtonEvent (x (display), button, False, 0);
    sync();
}

void ScreenHand::click (int atX, int atY, unsigned button)
{
    moveTo (atX, atY);
    press (button);
    release (button);
}

void ScreenHand::turnWheel (int notches)
{
    // X reports the wheel as buttons, 4 for away and 5 for towards the user: -3 gives three clicks
    // of button 5, and 0 gives none.
    const unsigned button = notches > 0 ? 4 : 5;
    for (int i = 0; i < std::abs (notches); ++i)
    {
        press (button);
        release (button);
    }
}

void ScreenHand::hold (Key key, bool isDown)
{
    ::XTestFakeKeyEvent (x (display), ::XKeysymToKeycode (x (display), key), isDown, 0);
    sync();
}

void ScreenHand::strike (std::initializer_list<Key> keys)
{
    for (auto key = keys.begin(); key != keys.end(); ++key)
        hold (*key, true);
    // Releases in reverse order, so the last key goes up while the others are still down. end()
    // lies past the last key, hence the step back before each read.
    for (auto key = keys.end(); key != keys.begin();)
        hold (*--key, false);
}

int ScreenHand::countWindows() const { return countBelow (x (programs), DefaultRootWindow (x (programs))); }

bool ScreenHand::doQuestionsListen() const
{
    // The handler counts for the whole process, so the earlier one is put back after the walk.
    // Xlib's default handler would end the program at the first window that has gone.
    auto* const before = ::XSetErrorHandler (ignore);
    const bool isAnyDeaf = isDeaf (x (programs), DefaultRootWindow (x (programs)));
    ::XSetErrorHandler (before);
    return ! isAnyDeaf;
}

std::vector<ScreenHand::Place> ScreenHand::findWindows() const
{
    auto* const before = ::XSetErrorHandler (ignore);
    auto titles = findTitlesInFrames (x (programs));
    std::vector<Place> windows;
    forEachChild (x (programs), DefaultRootWindow (x (programs)),
                  [&] (Window window)
                  {
                      XWindowAttributes a;
                      if (::XGetWindowAttributes (x (programs), window, &a) == 0 || a.map_state != IsViewable
                          || a.c_class == InputOnly) // shows nothing
                          return;

                      const int left = std::max (a.x, 0), top = std::max (a.y, 0);
                      // Cuts the window to the screen: one at x = -20 that is 300 wide gets left 0
                      // and width 280. One wholly outside gets 0 or less and fails the test below.
                      const int width = std::min (a.x + a.width, DisplayWidth (x (programs), 0)) - left;
                      const int height = std::min (a.y + a.height, DisplayHeight (x (programs), 0)) - top;
                      if (width > 10 && height > 10)
                          windows.push_back ({ left, top, width, height,
                                               titles.count (window) != 0 ? titles[window]
                                                                          : titleOf (x (programs), window) });
                  });
    ::XSetErrorHandler (before);
    return windows;
}

std::vector<unsigned> ScreenHand::look (Place place) const
{
    std::vector<unsigned> pixels;
    auto* const image = ::XGetImage (x (display), DefaultRootWindow (x (display)), place.x, place.y,
                                     (unsigned) place.width, (unsigned) place.height, AllPlanes, ZPixmap);
    if (image == nullptr)
        return pixels;

    // Goes row by row, so in a place 100 wide the pixel at column 5 of row 2 has index 205.
    for (int row = 0; row < place.height; ++row)
        for (int column = 0; column < place.width; ++column)
            pixels.push_back ((unsigned) XGetPixel (image, column, row));
    XDestroyImage (image);
    return pixels;
}
