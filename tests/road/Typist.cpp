#include "road/Typist.h"

#include "platform/app/WindowProperty.h"
#include "support/WindowTitle.h"

#include <X11/keysym.h>

namespace
{
Display* x (void* display) { return static_cast<Display*> (display); }

void wait (int milliseconds) { std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds)); }

unsigned long findProgram (Display* display)
{
    for (const auto window :
         readWindowProperty (display, DefaultRootWindow (display), "_NET_CLIENT_LIST", XA_WINDOW))
        if (titleOf (display, window) == Typist::windowTitle)
            return window;
    return 0;
}
} // namespace

Typist::Typist (std::function<int (int)> r) : roll (std::move (r)), display (::XOpenDisplay (nullptr))
{
    EXPECT_TRUE (eventually ([this] { return (window = findProgram (x (display))) != 0; }));
    stepBack();
}

Typist::~Typist() { ::XCloseDisplay (x (display)); }

unsigned long Typist::findFocused() const
{
    ::Window focused = 0;
    int revert = 0;
    ::XGetInputFocus (x (display), &focused, &revert);
    return focused;
}

bool Typist::leaveConsole()
{
    const int x0 = DisplayWidth (x (display), 0) - 1, y0 = DisplayHeight (x (display), 0) - 1;
    screen.moveTo (x0, y0);
    return eventually (
        [&]
        {
            ::Window root = 0, child = 0;
            int atX = 0, atY = 0, ignored = 0;
            unsigned state = 0;
            ::XQueryPointer (x (display), DefaultRootWindow (x (display)), &root, &child, &atX, &atY,
                             &ignored, &ignored, &state);
            return atX == x0 && atY == y0;
        },
        std::chrono::seconds (10));
}

bool Typist::begin()
{
    program.tell (roll (2) == 0 ? "modest" : "proud");

    // What he has just done at the console may still open something there.
    constexpr int looksInARow = 10;
    const bool hasIt = eventually (
        [this, looks = 0]() mutable
        {
            if (looks == 0)
            {
                ::XEvent event{};
                event.xclient.type = ClientMessage;
                event.xclient.window = window;
                event.xclient.message_type = ::XInternAtom (x (display), "_NET_ACTIVE_WINDOW", False);
                event.xclient.format = 32;
                event.xclient.data.l[0] = 2; // the user himself wants it
                ::XSendEvent (x (display), DefaultRootWindow (x (display)), False,
                              SubstructureRedirectMask | SubstructureNotifyMask, &event);
                ::XSync (x (display), False);
            }
            wait (30);
            looks = findFocused() == window ? looks + 1 : 0;
            return looks == looksInARow;
        },
        std::chrono::seconds (10));
    begun = program.ask ("text").value_or ("").size();
    typed.clear();
    return hasIt;
}

std::string Typist::act()
{
    constexpr int mostKeys = 6, longestPause = 80;
    const bool getsMessage = roll (20) == 0 && program.tell ("message");
    const auto before = typed.size();
    for (int i = 0, count = 1 + roll (mostKeys); i < count; ++i)
    {
        const int letter = roll (30);
        const bool isReturn = letter >= 26;
        typed += isReturn ? '/' : char ('a' + letter);
        const auto key = isReturn ? ScreenHand::Key (XK_Return) : ScreenHand::Key (XK_a + letter);
        screen.hold (key, true);
        wait (isReturn && roll (5) == 0 ? 1000 : 10); // some keep it down, and it repeats
        screen.hold (key, false);
        wait (roll (longestPause));
    }
    return (getsMessage ? "gets a message, types " : "types ") + typed.substr (before);
}

void Typist::stepBack() { ::XLowerWindow (x (display), window), ::XSync (x (display), False); }

std::string Typist::findLoss()
{
    const auto text = program.ask ("text").value_or ("");
    const auto arrived = text.substr (std::min (begun, text.size()));
    if (arrived == typed)
        return "";
    const auto focused = findFocused();
    return "\"" + arrived + "\" instead of \"" + typed + "\"; the keyboard is with \""
           + (focused > PointerRoot ? titleOf (x (display), focused) : "nobody") + "\"";
}
