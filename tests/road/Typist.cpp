/*
 * Plays somebody who types in another program's window, and finds out whether all of it arrived
 * there. act() strikes random letters and returns and notes them in typed, and findLoss() compares
 * that with what the program behind Tracks has got. The constructor picks a terminal where one can
 * be opened, otherwise an X program that stays open. begin() has to come before act(), since it
 * takes the keyboard and remembers where the new text starts.
 */
#include "road/Typist.h"

#include "platform/app/WindowProperty.h"
#include "support/HostProgram.h"
#include "support/Terminal.h"
#include "support/WindowTitle.h"

#include <optional>
#include <X11/keysym.h>

namespace
{
void wait (int milliseconds) { std::this_thread::sleep_for (std::chrono::milliseconds (milliseconds)); }

// X may also answer None or PointerRoot, which equal no real window.
unsigned long findFocused (Display* display)
{
    ::Window focused = 0;
    int revert = 0;
    ::XGetInputFocus (display, &focused, &revert);
    return focused;
}

/** One that has its window beside ours. */
class TracksOfX : public Typist::Tracks
{
public:
    // The program has been started by now, but its window may take a while to be listed. The
    // reference to roll is kept, so its owner must outlive this object.
    explicit TracksOfX (const std::function<int (int)>& r) : roll (r)
    {
        EXPECT_TRUE (eventually ([this] { return (window = findWindow()) != 0; }));
    }
    ~TracksOfX() override { ::XCloseDisplay (display); }

    bool takeKeyboard() override
    {
        program.tell (roll (2) == 0 ? "modest" : "proud");

        // What he has just done at the console may still open something there.
        constexpr int looksInARow = 10;
        // Ten looks 30 ms apart make about 300 ms in which the keyboard must stay here. A look
        // without it sets the count back to 0, and the next one activates the window again.
        return eventually (
            [this, looks = 0]() mutable
            {
                if (looks == 0)
                    activate();
                wait (30);
                looks = hasKeyboard() ? looks + 1 : 0;
                return looks == looksInARow;
            },
            std::chrono::seconds (10));
    }

    bool hasKeyboard() const override { return findFocused (display) == window; }
    // The window goes below the others but stays open, and its text with it. XSync waits until the
    // server has dealt with that.
    void stepBack() override { ::XLowerWindow (display, window), ::XSync (display, False); }
    std::string getText() const override { return program.ask ("text").value_or (""); }
    bool showMessage() override { return program.tell ("message"); }

private:
    ::Window findWindow() const
    {
        // Gives 0 as long as the window manager doesn't list the window, which is what the
        // constructor waits on.
        for (const auto each :
             readWindowProperty (display, DefaultRootWindow (display), "_NET_CLIENT_LIST", XA_WINDOW))
            if (titleOf (display, each) == Typist::windowTitle)
                return each;
        return 0;
    }

    // Asks the window manager by a message to the root window, instead of setting the focus past
    // it.
    void activate()
    {
        ::XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window;
        event.xclient.message_type = ::XInternAtom (display, "_NET_ACTIVE_WINDOW", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = 2; // the user himself wants it
        ::XSendEvent (display, DefaultRootWindow (display), False,
                      SubstructureRedirectMask | SubstructureNotifyMask, &event);
        ::XSync (display, False);
    }

    const std::function<int (int)>& roll;
    // Mutable since getText() is const but has to talk to the program.
    mutable HostProgram program{ "test-typing-host" };
    ::Display* const display = ::XOpenDisplay (nullptr);
    ::Window window = 0;
};

/** One that has none there. He opens it anew each time. */
class TracksOfWayland : public Typist::Tracks
{
public:
    /** What he has just done at the console may still open something there, and a busy desktop shows the terminal late. */
    bool takeKeyboard() override
    {
        constexpr int looksInARow = 10, mostLooks = 10 * looksInARow;
        return eventually (
            [this, all = 0, looks = 0]() mutable
            {
                // The first look opens a terminal, and so does each hundredth after it, some 3
                // seconds later. emplace() closes the old one before it opens the next.
                if (all++ % mostLooks == 0)
                    terminal.emplace();
                wait (30);
                looks = hasKeyboard() ? looks + 1 : 0;
                return looks == looksInARow;
            });
    }
    // Needs an open terminal, so takeKeyboard() has to come first, and again after stepBack(). The
    // same holds for getText().
    bool hasKeyboard() const override { return terminal->hasKeyboard(); }
    void stepBack() override { terminal.reset(); }
    std::string getText() const override { return terminal->getText(); }
    bool doesReturnRepeat() const override { return true; }

private:
    std::optional<Terminal> terminal;
};

// Makes one row of several in succession: "a///b" becomes "a/b". Letters that repeat are left
// alone.
std::string withOneOfEachRow (std::string text)
{
    const auto isRow = [] (char before, char letter) { return before == '/' && letter == '/'; };
    text.erase (std::unique (text.begin(), text.end(), isRow), text.end());
    return text;
}

std::unique_ptr<Typist::Tracks> startProgram (const std::function<int (int)>& roll)
{
    if (Terminal::canOpen())
        return std::make_unique<TracksOfWayland>();
    return std::make_unique<TracksOfX> (roll);
}
} // namespace

// startProgram() gets the member, as r has been moved from and the X program keeps a reference.
Typist::Typist (std::function<int (int)> r) : roll (std::move (r)), program (startProgram (roll))
{
    stepBack();
}

Typist::~Typist() = default;

bool Typist::leaveConsole()
{
    const auto [x, y] = screen.getCorner();
    screen.moveTo (x, y);
    return eventually ([this, x = x, y = y] { return screen.isAt (x, y); }, std::chrono::seconds (10));
}

// Text from earlier turns stays in the X program. If 12 characters are there now, findLoss()
// compares from the 13th on.
bool Typist::begin()
{
    const bool hasIt = program->takeKeyboard();
    begun = program->getText().size();
    typed.clear();
    return hasIt;
}

bool Typist::beginWithAltTab()
{
    // The desktop's own switching brings the window back here, without takeKeyboard().
    screen.strike ({ XK_Alt_L, XK_Tab });
    const bool hasIt = eventually ([this] { return program->hasKeyboard(); });
    begun = program->getText().size();
    return hasIt;
}

std::string Typist::act()
{
    constexpr int mostKeys = 6, longestPause = 80;
    const bool getsMessage = roll (20) == 0 && program->showMessage();
    const auto before = typed.size();
    // One to six keys. Of 30 numbers, 0 to 25 are letters, so 2 is a "c", and 26 to 29 are
    // returns, noted as "/".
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

void Typist::stepBack() { program->stepBack(); }

std::string Typist::findLoss()
{
    std::string arrived;
    // Asked again for up to two seconds, and arrived keeps the last answer for the message. The
    // min() matters when the program gives less text than at the start, as substr() throws beyond
    // the end. Where a return that is held down repeats, one "/" may arrive as several, so both
    // sides are reduced to single ones before they are compared.
    const auto isAll = [&]
    {
        const auto text = program->getText();
        arrived = text.substr (std::min (begun, text.size()));
        return program->doesReturnRepeat() ? withOneOfEachRow (arrived) == withOneOfEachRow (typed)
                                           : arrived == typed;
    };
    // On some desktops keys take their time.
    return eventually (isAll, std::chrono::seconds (2)) ? ""
                                                        : "\"" + arrived + "\" instead of \"" + typed + "\"";
}
