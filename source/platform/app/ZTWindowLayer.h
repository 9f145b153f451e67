#pragma once

#include "ZTToolkit.h"

/** What the toolkit can't do with windows on this system: layers, who is in front, who has the keyboard. Each call does
    nothing for a window that isn't on the desktop. Message thread only. */
namespace ZTWindowLayer
{
/** Keeps a window above all others, or no longer. Unlike the toolkit's own call it leaves the native window alone, and
    with it whatever a plug-in has put into it. */
void setFloating (juce::Component& window, bool shouldFloat);

/** With Wayland, has a question that its user has come to float no longer: GNOME gives the keyboard to no program that opens below
    a floating window there. Above this program's own windows it stays as long as this is called again and again; where one of
    those floats, it does, too. In a host it floats on: the host's windows might cover it. */
void keepAboveOurs (juce::Component& window);

/** A window manager may put a new window into a corner while it frames it. Until it has let it be for a while, the window goes
    back to where it is now. Who moves it meanwhile calls this again. */
void keepPlace (juce::Component& window);

/** Also without a window manager. A window that isn't visible stays so. */
void bringToFront (juce::Component& window, bool takeKeyboard);

/** While one lives, windows that come to the front leave the keyboard where it is. The toolkit itself gives it to each one that
    appears, also to a minimised one that opens, unless that has a `visibilityChanged` of its own. */
class StQuietly
{
public:
    explicit StQuietly (bool isQuiet = true) : before (std::exchange (active, active || isQuiet)) {}
    ~StQuietly() { active = before; }
    static bool isActive() { return active; }

private:
    const bool before;
    static inline bool active = false;

    JUCE_DECLARE_NON_COPYABLE (StQuietly)
};
void putBehind (juce::Component& window, juce::Component& other);

/** Whether the keyboard is with one of this program's windows. Without a window manager it always is. */
bool isProgramInFront();

/** Whether the user works at one of our windows. In a host that is one that holds something of ours: what he does in all others
    is none of our business. */
bool isUserHere();

/** Whether another program has the keyboard at this moment, or a window of the host that holds nothing of ours. */
bool isUserElsewhere();

/** The same for a program that has just been started, as by a script. Where somebody has typed its name, he waits for it. */
bool isUserElsewhereAtStart();

/** Whether the keyboard is between two windows, so that nobody can say yet where the user is. That doesn't last. */
bool isKeyboardOnItsWay();

/** Whether the window, or at least its middle, is on the desktop that is shown, and nothing lies over it. */
bool canBeSeen (juce::Component& window);

/** Whether a key that answers questions is held, in whatever program it went down. */
bool isAnswerKeyDown();

/** Gives a window the keyboard as soon as it can have it. */
void takeKeyboard (juce::Component& window);
/** The same at once for the part of a window that had it before another one opened. */
void returnKeyboard (juce::Component& part);
/** Whether no other window that still shows was given the keyboard since. */
bool tookKeyboardLast (const juce::Component& window);
/** Has a window leave the keyboard where it is when it appears. */
void appearQuietly (juce::Component& window);
/** Whether the window manager may give it the keyboard, as it does when another program's window has closed. */
void setAcceptsKeyboard (juce::Component& window, bool accepts);
/** Call it before the window appears. */
void showOnAllDesktops (juce::Component& window);

/** The window of somebody else that has the keyboard, a host's too; 0 while one of ours or nobody has it. One of Wayland's is
    told from none, but can't be given anything. */
unsigned long findOthersKeyboard();
bool canGiveKeyboardTo (unsigned long othersWindow);
void giveKeyboardTo (unsigned long othersWindow);
/** Call it before a plug-in's menu appears. When that closes, the host's window that has the keyboard now gets it back; the
    window manager might choose another one. */
void lendKeyboard (juce::Component& menu);

/** Marks a question's window for whoever answers it by program, such as a test: what is pressed sooner doesn't count. */
void setListening (juce::Component& question, bool listens);
/** The same for one that is about to close since somebody has answered it. Others were taken back. */
void markAnswered (juce::Component& question);

/** Whether something that had happened before the last question to the window system hasn't been dealt with yet. */
bool areEventsWaiting();

/** Has the toolkit look at events that lie about. Every question to the window system, the toolkit's own too, takes them
    off the line, and then nobody handles them before the next one arrives: what a popover had covered, say, stays as it
    was until the mouse moves. From the first call that a window has to wait for on, this is done all the time. */
void handleWaitingEvents();

/** Calls the function whenever a monitor comes, goes or changes, after the toolkit knows of it; null to stop. */
void setDisplaysChanged (std::function<void()>);
} // namespace ZTWindowLayer
