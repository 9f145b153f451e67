#include "road/QuestionWatch.h"

#include "ZTToolkit.h"

#include "platform/app/WindowProperty.h"
#include "support/WindowTitle.h"

#include <map>
#include <poll.h>
#include <utility>

namespace
{
/** Windows go while they are looked at. */
int ignore (Display*, XErrorEvent*) { return 0; }

bool isQuestion (Display* display, Window window)
{
    return ! readWindowProperty (display, window, "ZT_LISTENS", XA_CARDINAL).empty();
}
} // namespace

QuestionWatch::~QuestionWatch()
{
    isOver = true;
    thread.join();
}

void QuestionWatch::excuse()
{
    const std::lock_guard guard (lock);
    excused = Clock::now();
}

std::string QuestionWatch::takeHasty()
{
    using namespace std::chrono;
    std::string text;
    const std::lock_guard guard (lock);
    for (const auto& [title, came, went, isAnswered] : std::exchange (hasty, {}))
        if (excused < came)
            text += "\"" + title + "\" was there for "
                    + std::to_string (duration_cast<milliseconds> (went - came).count()) + " ms; ";
    return text;
}

void QuestionWatch::note (Question question)
{
    constexpr std::chrono::milliseconds tooSoon{ 450 }; // and what a busy machine may see late
    question.went = Clock::now();
    tell ("\"" + question.title + (question.isAnswered ? "\" is answered" : "\" is taken back"));
    const std::lock_guard guard (lock);
    if (question.isAnswered && question.went - question.came < tooSoon)
        hasty.push_back (std::move (question));
}

void QuestionWatch::tell (const std::string& event)
{
    constexpr size_t enough = 40;
    const auto now = juce::Time::getCurrentTime();
    const auto time = now.formatted ("%H:%M:%S.") + juce::String (now.getMilliseconds()).paddedLeft ('0', 3);
    const std::lock_guard guard (lock);
    last.push_back (time.toStdString() + " " + event);
    if (last.size() > enough)
        last.pop_front();
}

std::string QuestionWatch::story() const
{
    std::string text = "on the screen:\n";
    const std::lock_guard guard (lock);
    for (const auto& event : last)
        text += "  " + event + "\n";
    return text;
}

void QuestionWatch::watch()
{
    ::XSetErrorHandler (ignore);
    auto* const display = ::XOpenDisplay (nullptr);
    ::XSelectInput (display, DefaultRootWindow (display), SubstructureNotifyMask);

    const auto answered = ::XInternAtom (display, "ZT_ANSWERED", False);
    std::map<Window, Question> open;
    std::map<Window, Clock::time_point>
        firstSeen; // window managers also take a window off the screen and back
    const auto read = [&] (const XEvent& event)
    {
        // A window manager puts frames round them, and so they are followed from their creation on.
        if (event.type == CreateNotify)
            ::XSelectInput (display, event.xcreatewindow.window,
                            StructureNotifyMask | PropertyChangeMask | FocusChangeMask);
        else if (event.type == FocusIn && event.xfocus.detail <= NotifyNonlinear) // else it passes by
            tell ("\"" + titleOf (display, event.xfocus.window) + "\" has the keyboard");
        else if (event.type == MapNotify && event.xmap.event == event.xmap.window
                 && isQuestion (display, event.xmap.window))
            open[event.xmap.window] = { titleOf (display, event.xmap.window),
                                        firstSeen.try_emplace (event.xmap.window, Clock::now()).first->second,
                                        {} };
        else if (event.type == PropertyNotify && event.xproperty.atom == answered)
        {
            if (const auto question = open.find (event.xproperty.window); question != open.end())
                question->second.isAnswered = true;
        }
        else if (event.type == UnmapNotify || event.type == DestroyNotify)
            if (const auto question = open.extract (event.xany.window); ! question.empty())
                note (std::move (question.mapped()));
        if (event.type == DestroyNotify)
            firstSeen.erase (event.xdestroywindow.window);
    };

    constexpr int lookEveryMs = 20;
    while (! isOver)
    {
        while (::XPending (display) > 0)
        {
            XEvent event;
            ::XNextEvent (display, &event);
            read (event);
        }
        pollfd news{ ConnectionNumber (display), POLLIN, 0 };
        ::poll (&news, 1, lookEveryMs);
    }
    ::XCloseDisplay (display);
}
