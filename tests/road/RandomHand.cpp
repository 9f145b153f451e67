#include "road/RandomHand.h"

#include "road/Typist.h"

#include <X11/keysym.h>
#include <X11/Xlib.h>

#include <chrono>
#include <thread>

namespace
{
void wait (int milliseconds) { std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds)); }

constexpr ScreenHand::Key modifiers[] = { XK_Control_L, XK_Alt_L, XK_Shift_L };

/** Ctrl Alt Q is left out: it ends the program. */
constexpr ScreenHand::Key commands[] = { XK_1, XK_2,    XK_3,     XK_4,      XK_7,    XK_a, XK_i,
                                         XK_n, XK_o,    XK_s,     XK_z,      XK_p,    XK_w, XK_q,
                                         XK_h, XK_Left, XK_Right, XK_Delete, XK_comma };
constexpr ScreenHand::Key forSessions[] = { XK_n, XK_o, XK_q, XK_s, XK_comma };
constexpr ScreenHand::Key plainKeys[] = { XK_Escape, XK_Escape, XK_Return, XK_Tab,      XK_Left, XK_Right,
                                          XK_Up,     XK_Down,   XK_space,  XK_Delete,   XK_a,    XK_minus,
                                          XK_1,      XK_7,      XK_period, XK_BackSpace };

std::string at (int x, int y) { return " at " + std::to_string (x) + "," + std::to_string (y); }
} // namespace

std::vector<ScreenHand::Place> RandomHand::findWindows() const
{
    auto windows = screen.findWindows();
    windows.erase (std::remove_if (windows.begin(), windows.end(),
                                   [] (const auto& window) { return window.title == Typist::windowTitle; }),
                   windows.end());
    return windows;
}

std::string RandomHand::useKeys()
{
    const bool isCommand = roll (2) == 0, isShifted = roll (6) == 0;
    const auto key = isCommand ? commands[roll ((int) std::size (commands))]
                               : plainKeys[roll ((int) std::size (plainKeys))];
    if (isCommand && leaves == Leaves::session
        && std::count (std::begin (forSessions), std::end (forSessions), key) != 0)
        return "nothing";
    if (isCommand)
        screen.hold (XK_Control_L, true);
    if (isShifted)
        screen.hold (XK_Shift_L, true);
    screen.strike ({ key });
    screen.hold (XK_Shift_L, false);
    screen.hold (XK_Control_L, false);
    return std::string (isCommand ? "Ctrl " : "") + (isShifted ? "Shift " : "") + ::XKeysymToString (key);
}

std::string RandomHand::mayThinkAgain (int oneIn)
{
    if (roll (oneIn) != 0)
        return {};

    for (const auto key : modifiers) // what they meant was settled by the press
        screen.hold (key, false);
    if (roll (4) == 0)
    {
        screen.strike ({ XK_Control_L, XK_Shift_L, XK_z });
        return ", Ctrl Shift Z";
    }
    screen.strike ({ XK_Control_L, XK_z });
    return ", Ctrl Z";
}

std::string RandomHand::useMouse (int x, int y)
{
    const auto kind = roll (17);
    if (kind < 3)
    {
        const int notches = roll (17) - 8;
        screen.turnWheel (notches);
        return "wheel " + std::to_string (notches) + at (x, y) + mayThinkAgain (3);
    }
    if (kind < 9)
    {
        const int toX = x + roll (600) - 300, toY = y + roll (600) - 300, steps = 2 + roll (10);
        std::string keys;
        screen.press();
        for (int i = 1; i <= steps; ++i)
        {
            screen.moveTo (x + (toX - x) * i / steps, y + (toY - y) * i / steps);
            wait (2);
            keys += mayThinkAgain (20);
        }
        screen.release();
        return "drag" + at (x, y) + " to" + at (toX, toY).substr (3) + keys;
    }

    const unsigned button = kind == 9 ? 3 : 1;
    const int times = kind == 10 ? 2 : 1;
    for (int i = 0; i < times; ++i)
    {
        screen.press (button);
        wait (roll (5));
        screen.release (button);
    }
    const auto done = (button == 3 ? "right click" : times == 2 ? "double click" : "click") + at (x, y);
    if (roll (4) != 0)
        return done;

    screen.strike ({ XK_a }); // into a name, if that has opened one
    return done + ", a" + mayThinkAgain (2);
}

std::string RandomHand::act()
{
    const auto windows = findWindows();
    if (windows.empty())
        return "nothing";
    if (leaves == Leaves::session)
        for (const auto& window : windows)
            if (window.title.find ("Settings") != std::string::npos)
            {
                screen.click (window.x + window.width / 2, window.y + 8);
                wait (100);
                screen.strike ({ XK_Control_L, XK_w });
                wait (100);
                return "closes " + window.title;
            }
    if (roll (7) == 0)
        return useKeys();

    // mostly what lies on top
    const auto& window = roll (3) == 0 ? windows[(size_t) roll ((int) windows.size())] : windows.back();
    const int x = window.x + roll (window.width), y = window.y + roll (window.height);
    screen.moveTo (x, y);

    std::string held;
    const int modified = roll (4) == 0 ? roll (8) : 0; // a bit for each
    for (int i = 0; i < 3; ++i)
        if ((modified >> i & 1) != 0)
        {
            screen.hold (modifiers[i], true);
            held += std::string (::XKeysymToString (modifiers[i])) + " ";
        }
    const auto done = useMouse (x, y);
    for (int i = 0; i < 3; ++i)
        if ((modified >> i & 1) != 0)
            screen.hold (modifiers[i], false);
    return held + done;
}

void RandomHand::rest()
{
    constexpr int deepest = 6; // a question above a file dialog above a popover, and more
    for (int i = 0; i < deepest; ++i)
        if (const auto windows = findWindows(); ! windows.empty())
        {
            const auto& top = windows.back();
            screen.click (top.x + top.width / 2, top.y + 8); // gives it the keyboard
            wait (100);
            screen.strike ({ XK_Escape });
            wait (100);
        }
}
