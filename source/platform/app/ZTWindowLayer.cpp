#include "platform/app/ZTWindowLayer.h"

#include "platform/app/EventWatch.h"
#include "platform/app/KeyboardGuard.h"
#include "platform/app/ToolkitDisplay.h"
#include "platform/app/WindowProperty.h"
#include "platform/app/WindowTree.h"
#include "platform/app/ZTFdListener.h"
#include "platform/app/ZTTermination.h"
#include "platform/ZTPrograms.h"

#include <unistd.h>
#include <X11/extensions/Xrandr.h>

namespace
{
::Window getNative (juce::Component& window)
{
    auto* peer = window.getPeer();
    return peer != nullptr && ToolkitDisplay() != nullptr ? (::Window) peer->getNativeHandle() : 0;
}

constexpr auto floats = "floats"; ///< property of a window that is to be above all others

using WindowRef = juce::Component::SafePointer<juce::Component>;
WindowRef lastTaker;
juce::uint32 lastTaking = 0;

::Atom getAtom (const char* name) { return ::XInternAtom (ToolkitDisplay(), name, False); }

std::vector<unsigned long> readProperty (::Window window, const char* name, ::Atom type)
{
    return readWindowProperty (ToolkitDisplay(), window, name, type);
}

/** Only the desktop and the window manager's own window do. */
bool namesWindowManager (::Window window)
{
    return ! readProperty (window, "_NET_SUPPORTING_WM_CHECK", XA_WINDOW).empty();
}

bool hasWindowManager() { return namesWindowManager (DefaultRootWindow (ToolkitDisplay())); }

/** IsUnmapped, IsUnviewable or IsViewable. */
int getMapState (::Window window)
{
    ::XWindowAttributes attributes;
    return ::XGetWindowAttributes (ToolkitDisplay(), window, &attributes) != 0 ? attributes.map_state
                                                                               : IsUnmapped;
}

void sendToWindowManager (::Window window, const char* type, std::initializer_list<long> values)
{
    ::XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = getAtom (type);
    event.xclient.format = 32;
    std::copy (values.begin(), values.end(), event.xclient.data.l);
    ::XSendEvent (ToolkitDisplay(), DefaultRootWindow (ToolkitDisplay()), False,
                  SubstructureRedirectMask | SubstructureNotifyMask, &event);
}

/** Does for windows what they can have only when the window manager shows them. */
class WaitingWindows : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    /** Answers whether all is as it should be. A window manager that has yet to deal with an earlier order undoes it
        again, so it is asked until it has said so for a while. */
    using Attempt = std::function<bool (juce::Component&, ::Window)>;

    /** A window that is hidden is given up, unless it is about to be shown. */
    static void add (juce::Component& window, Attempt attempt, bool isToBeShown = false)
    {
        // Else the toolkit might hear only with the next click which window has the keyboard.
        EventWatch::start();
        if (instance == nullptr)
            instance = new WaitingWindows;

        instance->waiting.push_back ({ &window, std::move (attempt), isToBeShown });
        instance->timerCallback();
    }

    ~WaitingWindows() override { instance = nullptr; }

private:
    struct Waiting
    {
        WindowRef window;
        Attempt attempt;
        bool isToBeShown;
        int triesLeft = 150, successes = 0;
    };

    void timerCallback() override
    {
        for (auto& w : std::exchange (waiting, {}))
        {
            if (w.window == nullptr || ! (w.isToBeShown || w.window->isVisible()) || --w.triesLeft < 0)
                continue;

            const auto native = getNative (*w.window);
            const auto succeeds = getMapState (native) == IsViewable && w.attempt (*w.window, native);
            w.successes = succeeds ? w.successes + 1 : 0;
            if (w.successes < 50)
                waiting.push_back (std::move (w));
        }

        ::XFlush (ToolkitDisplay());
        if (waiting.empty())
            stopTimer();
        else
            startTimer (20);
    }

    std::vector<Waiting> waiting;

    static inline WaitingWindows* instance = nullptr;
};

::Window getParent (::Window window) { return findWindowAround (ToolkitDisplay(), window); }

/** The process that owns a window, or the nearest one around it; 0 for what is no program's window. */
unsigned long getProcessOf (::Window window)
{
    constexpr unsigned long unknown = ~0ul; // some programs don't say
    for (; window != 0; window = getParent (window))
    {
        if (const auto process = readProperty (window, "_NET_WM_PID", XA_CARDINAL); ! process.empty())
            return process[0];
        if (! readProperty (window, "WM_STATE", getAtom ("WM_STATE")).empty())
            return unknown;
    }
    return 0;
}

/** With the window manager's frame. */
::Window getOutermost (::Window window)
{
    for (auto parent = window; parent != 0; parent = getParent (parent))
        window = parent;
    return window;
}

/** Whether a window of ours is or lies in it. */
bool holdsOneOfOurs (::Window outermost)
{
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        if (auto* const peer = juce::ComponentPeer::getPeer (i);
            peer->getComponent().isVisible()
            && getOutermost ((::Window) peer->getNativeHandle()) == outermost)
            return true;
    return false;
}

/** A plug-in's part of a host's window is the host's. */
bool isOneOfOurs (::Window window)
{
    if (getParent (window) != 0 && readProperty (window, "WM_STATE", getAtom ("WM_STATE")).empty())
        return false;

    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        if ((::Window) juce::ComponentPeer::getPeer (i)->getNativeHandle() == window)
            return true;
    return false;
}

/** In a host the toolkit has no application. Neither has that of a plug-in in the mixer, whose windows are all ours. */
bool isProgramOurs()
{
    static const bool isMixer = ZTPrograms::isThisOne (ZTPrograms::mixerEngine);
    return isMixer || juce::JUCEApplicationBase::getInstance() != nullptr;
}

/** On the whole screen, in the window system's pixels. */
juce::Rectangle<int> getScreenBounds (::Window window)
{
    ::Window root = 0, child = 0;
    int x = 0, y = 0;
    unsigned width = 0, height = 0, border = 0, depth = 0;
    auto* const display = ToolkitDisplay();
    if (::XGetGeometry (display, window, &root, &x, &y, &width, &height, &border, &depth) == 0
        || ::XTranslateCoordinates (display, window, root, 0, 0, &x, &y, &child) == 0)
        return {};
    return { x, y, (int) width, (int) height };
}

constexpr std::uint32_t everyDesktop = 0xffffffff;
bool isEveryDesktop (unsigned long desktop) { return (std::uint32_t) desktop == everyDesktop; }

bool isOnShownDesktop (::Window window)
{
    const auto own = readProperty (window, "_NET_WM_DESKTOP", XA_CARDINAL);
    const auto shown =
        readProperty (DefaultRootWindow (ToolkitDisplay()), "_NET_CURRENT_DESKTOP", XA_CARDINAL);
    return own.empty() || shown.empty() || isEveryDesktop (own[0]) || own[0] == shown[0];
}

/** Nobody's while the keyboard is on its way to another window: the window manager holds it then, with a window that may say
    whose it is. */
::Window getFocusedWindow()
{
    ::Window focused = 0;
    int revert = 0;
    ::XGetInputFocus (ToolkitDisplay(), &focused, &revert);
    const bool isAPrograms =
        focused != PointerRoot && getProcessOf (focused) != 0 && ! namesWindowManager (focused);
    return isAPrograms ? focused : 0;
}

/** Stands for any window of a program of Wayland, since there is none here. */
constexpr ::Window waylandsWindow = ~0ul;

bool isOnWayland() { return ::getenv ("WAYLAND_DISPLAY") != nullptr; }

/** Whether a program of Wayland has the keyboard: then it is with none of the windows here. While it changes hands between two of
    them it is with one, or with the desktop. */
bool isWithWayland()
{
    ::Window focused = 0;
    int revert = 0;
    ::XGetInputFocus (ToolkitDisplay(), &focused, &revert);
    return focused == None && isOnWayland();
}

/** A desktop of Wayland that didn't know a window yet when that took the keyboard sends it no keys, and has no active window. */
bool comeNoKeys()
{
    if (! isOnWayland())
        return false;
    const auto active = readProperty (DefaultRootWindow (ToolkitDisplay()), "_NET_ACTIVE_WINDOW", XA_WINDOW);
    return active.empty() || active[0] == 0;
}

/** Keys that were struck while the keyboard was with another window. That one may be gone when they are read. */
void readdressWaitingKeys (::Window receiver)
{
    auto* const display = ToolkitDisplay();
    const auto isForOther = [] (::Display*, ::XEvent* event, ::XPointer wanted) -> int
    {
        return (event->type == keyPressEvent || event->type == KeyRelease)
               && event->xkey.window != (::Window) wanted;
    };

    ::XSync (display, False);
    std::vector<::XEvent> keys;
    for (::XEvent key; ::XCheckIfEvent (display, &key, isForOther, (::XPointer) receiver) != 0;)
        keys.push_back (key);
    for (auto key = keys.rbegin(); key != keys.rend(); ++key)
    {
        key->xkey.window = receiver;
        ::XPutBackEvent (display, &*key);
    }
}

/** The toolkit keeps this call to its own windows. */
struct AnyPeer : juce::ComponentPeer
{
    using juce::ComponentPeer::forceDisplayUpdate;
};

void restack (::Window window, ::Window sibling, int mode)
{
    ::XWindowChanges changes{};
    changes.sibling = sibling;
    changes.stack_mode = mode;
    ::XReconfigureWMWindow (ToolkitDisplay(), window, DefaultScreen (ToolkitDisplay()),
                            CWSibling | CWStackMode, &changes);
}

/** Above the one on top: there are window managers that make a window active which only wants to be raised. */
void raise (::Window window)
{
    auto all = readProperty (DefaultRootWindow (ToolkitDisplay()), "_NET_CLIENT_LIST_STACKING", XA_WINDOW);
    all.erase (std::remove (all.begin(), all.end(), window), all.end());
    if (all.empty())
        ::XRaiseWindow (ToolkitDisplay(), window);
    else
        restack (window, all.back(), Above);
}

bool liesUnderOneOfOurs (::Window window)
{
    const auto all =
        readProperty (DefaultRootWindow (ToolkitDisplay()), "_NET_CLIENT_LIST_STACKING", XA_WINDOW);
    const auto own = std::find (all.begin(), all.end(), window);
    return std::any_of (own, all.end(),
                        [&] (::Window other)
                        {
                            return other != window && isOneOfOurs (other) && getMapState (other) == IsViewable
                                   && getScreenBounds (other).intersects (getScreenBounds (window));
                        });
}

bool isFloating (::Window window)
{
    const auto states = readProperty (window, "_NET_WM_STATE", XA_ATOM);
    return std::count (states.begin(), states.end(), getAtom ("_NET_WM_STATE_ABOVE")) != 0;
}

void askToFloat (::Window window, bool shouldFloat)
{
    sendToWindowManager (window, "_NET_WM_STATE",
                         { shouldFloat ? 1 : 0, (long) getAtom ("_NET_WM_STATE_ABOVE"), 0, 1, 0 });
}

bool meetsFloatingOneOfOurs (::Window window)
{
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        if (const auto other = (::Window) juce::ComponentPeer::getPeer (i)->getNativeHandle();
            other != window && getMapState (other) == IsViewable && isFloating (other)
            && getScreenBounds (other).intersects (getScreenBounds (window)))
            return true;
    return false;
}

void appearWhenWithdrawn (const WindowRef& window, int triesLeft = 100)
{
    if (window == nullptr || ! window->isVisible() || window->getPeer() == nullptr)
        return;
    if (window->getPeer()->isMinimised() && triesLeft > 0)
        return juce::Timer::callAfterDelay (10, [window, triesLeft]
                                            { appearWhenWithdrawn (window, triesLeft - 1); });

    ZTWindowLayer::appearQuietly (*window);
    ZTWindowLayer::setFloating (*window, window->getProperties()[floats]);
    window->getPeer()->setVisible (true);
    ZTWindowLayer::keepPlace (*window);
}

void mark (juce::Component& window, const char* property, long value)
{
    if (const auto native = getNative (window); native != 0)
    {
        ::XChangeProperty (ToolkitDisplay(), native, getAtom (property), XA_CARDINAL, 32, PropModeReplace,
                           reinterpret_cast<const unsigned char*> (&value), 1);
        ::XFlush (ToolkitDisplay());
    }
}

/** Opens a minimised window as if it were new. Else the window manager would make it active. */
void appearAnew (juce::Component& window)
{
    ::XWithdrawWindow (ToolkitDisplay(), getNative (window), DefaultScreen (ToolkitDisplay()));
    appearWhenWithdrawn (&window);
}

/** Hears of monitors on a connection of its own, since the toolkit's throws such events away. */
class DisplayWatch
{
public:
    explicit DisplayWatch (std::function<void()> onChange) : changed (std::move (onChange))
    {
        EventWatch::start();
        display = ::XOpenDisplay (nullptr);
        int firstError = 0;
        if (display == nullptr || ! ::XRRQueryExtension (display, &firstEvent, &firstError))
            return;

        ZTTermination::surviveLossOf (display);
        ::XRRSelectInput (display, DefaultRootWindow (display), RRScreenChangeNotifyMask);
        ::XFlush (display);
        listener.start (ConnectionNumber (display), [this] { read(); });
    }

    ~DisplayWatch()
    {
        listener.stop();
        if (display != nullptr)
            ::XCloseDisplay (display);
    }

private:
    void read()
    {
        bool hasChanged = false;
        while (::XPending (display) > 0)
        {
            ::XEvent event;
            ::XNextEvent (display, &event);
            hasChanged = hasChanged || event.type == firstEvent + RRScreenChangeNotify;
        }

        if (! hasChanged)
            return;

        AnyPeer::forceDisplayUpdate();
        changed();
    }

    ::Display* display = nullptr;
    int firstEvent = 0;
    const std::function<void()> changed;
    ZTFdListener listener;

    JUCE_DECLARE_NON_COPYABLE (DisplayWatch)
};

std::unique_ptr<DisplayWatch>& displayWatch()
{
    static std::unique_ptr<DisplayWatch> watch;
    return watch;
}
} // namespace

void ZTWindowLayer::setFloating (juce::Component& window, bool shouldFloat)
{
    const auto native = getNative (window);
    if (native == 0)
        return;

    window.getProperties().set (floats, shouldFloat);

    const auto above = getAtom ("_NET_WM_STATE_ABOVE");
    if (getMapState (native) == IsUnmapped)
    {
        // The window manager reads it when the window appears.
        auto states = readProperty (native, "_NET_WM_STATE", XA_ATOM);
        states.erase (std::remove (states.begin(), states.end(), above), states.end());
        if (shouldFloat)
            states.push_back (above);
        ::XChangeProperty (ToolkitDisplay(), native, getAtom ("_NET_WM_STATE"), XA_ATOM, 32, PropModeReplace,
                           reinterpret_cast<const unsigned char*> (states.data()), (int) states.size());
        ::XFlush (ToolkitDisplay());
        if (! shouldFloat)
            return;
    }

    // A window that has only just been hidden loses its states after that, so they are looked at again.
    WaitingWindows::add (
        window,
        [] (juce::Component& w, ::Window n)
        {
            const bool wanted = w.getProperties()[floats];
            if (! hasWindowManager() || wanted == isFloating (n))
                return true;

            askToFloat (n, wanted);
            return false;
        },
        shouldFloat);
}

void ZTWindowLayer::keepAboveOurs (juce::Component& window)
{
    const auto native = getNative (window);
    if (native == 0 || ! isOnWayland() || ! isProgramOurs() || ! hasWindowManager())
        return;

    // Else one that floats would cover it.
    if (const bool floatsToo = meetsFloatingOneOfOurs (native); floatsToo != isFloating (native))
        askToFloat (native, floatsToo);
    else if (liesUnderOneOfOurs (native))
        raise (native);
    ::XFlush (ToolkitDisplay());
}

void ZTWindowLayer::keepPlace (juce::Component& window)
{
    if (getNative (window) == 0)
        return;

    static const juce::Identifier placeX ("placeX"), placeY ("placeY");
    const bool isWatched = window.getProperties().contains (placeX);
    window.getProperties().set (placeX, window.getX());
    window.getProperties().set (placeY, window.getY());
    if (isWatched)
        return;

    WaitingWindows::add (window,
                         [] (juce::Component& w, ::Window)
                         {
                             const juce::Point<int> place (w.getProperties()[placeX],
                                                           w.getProperties()[placeY]);
                             if (w.getPosition() == place)
                                 return true;

                             w.setTopLeftPosition (place);
                             return false;
                         });
}

void ZTWindowLayer::bringToFront (juce::Component& window, bool shouldTakeKeyboard)
{
    const auto native = getNative (window);
    if (native == 0 || ! window.isVisible())
        return;

    // What the toolkit brings to the front is always made active by the window manager, and so is the modal window that
    // it brings there after any other one.
    const bool takesIt = shouldTakeKeyboard && ! StQuietly::isActive();
    if (! takesIt && window.getPeer()->isMinimised())
        appearAnew (window);
    const auto* const modal = juce::Component::getCurrentlyModalComponent();
    const KeyboardGuard::StLifted isWanted (takesIt);
    if (takesIt)
        window.toFront (true);
    else if (modal == nullptr || modal == &window)
        window.getPeer()->handleBroughtToFront();
    if (! takesIt || ! hasWindowManager())
        raise (native);
    if (takesIt)
        takeKeyboard (window);
    else
        ::XFlush (ToolkitDisplay());
}

void ZTWindowLayer::putBehind (juce::Component& window, juce::Component& other)
{
    const auto native = getNative (window), above = getNative (other);
    if (native == 0 || above == 0 || native == above)
        return;

    restack (native, above, Below);
    ::XFlush (ToolkitDisplay());
}

bool ZTWindowLayer::isProgramInFront()
{
    if (ToolkitDisplay() == nullptr || ! hasWindowManager())
        return true;

    static bool wasInFront = true;
    if (! isKeyboardOnItsWay())
        wasInFront = getProcessOf (getFocusedWindow()) == (unsigned long) ::getpid();

    return wasInFront;
}

bool ZTWindowLayer::isKeyboardOnItsWay()
{
    if (ToolkitDisplay() == nullptr || ! hasWindowManager())
        return false;

    // For longer than it takes to hand it over, it is nobody's only after a click on the bare desktop.
    constexpr juce::uint32 handingOverMs = 500;
    static juce::uint32 nobodysSince = 0, lastLook = 0;
    const auto now = juce::Time::getMillisecondCounter();
    const bool isNobodys = getFocusedWindow() == 0;
    if (! isNobodys || now - std::exchange (lastLook, now) > handingOverMs)
        nobodysSince = now;
    const bool isBeingTaken =
        lastTaker != nullptr && lastTaker->isShowing() && ! lastTaker->hasKeyboardFocus (true);
    return (isNobodys && now - nobodysSince <= handingOverMs)
           || (isBeingTaken && now - lastTaking <= handingOverMs);
}

bool ZTWindowLayer::isUserHere()
{
    if (ToolkitDisplay() == nullptr || ! hasWindowManager() || isProgramOurs())
        return isProgramInFront();

    // A host may not say which process it is, and a plug-in may have one of its own.
    static bool wasHere = true;
    if (! isKeyboardOnItsWay())
        wasHere = holdsOneOfOurs (getOutermost (getFocusedWindow()));
    return wasHere;
}

bool ZTWindowLayer::isUserElsewhere()
{
    if (ToolkitDisplay() == nullptr || ! hasWindowManager())
        return false;
    const auto focused = getFocusedWindow();
    if (focused == 0)
        return isWithWayland();
    return ! (isProgramOurs() && getProcessOf (focused) == (unsigned long) ::getpid())
           && ! holdsOneOfOurs (getOutermost (focused));
}

bool ZTWindowLayer::isUserElsewhereAtStart()
{
    if (! isUserElsewhere())
        return false;
    const auto focused = getFocusedWindow();
    return focused != 0 ? ! ZTPrograms::isStartedBy ((pid_t) getProcessOf (focused))
                        : ! ZTPrograms::isInFrontOfTerminal();
}

bool ZTWindowLayer::canBeSeen (juce::Component& window)
{
    const auto native = getNative (window);
    if (native == 0 || getMapState (native) != IsViewable || ! isOnShownDesktop (native))
        return false;

    // The lowest comes first. Without a window manager there is no such list.
    const auto middle = getScreenBounds (native).getCentre();
    const auto all =
        readProperty (DefaultRootWindow (ToolkitDisplay()), "_NET_CLIENT_LIST_STACKING", XA_WINDOW);
    const auto own = std::find (all.begin(), all.end(), native);
    return std::none_of (own, all.end(),
                         [&] (::Window other)
                         {
                             return other != native && getMapState (other) == IsViewable
                                    && getScreenBounds (other).contains (middle);
                         });
}

bool ZTWindowLayer::isAnswerKeyDown()
{
    auto* const display = ToolkitDisplay();
    if (display == nullptr)
        return false;

    char keys[32] = {};
    ::XQueryKeymap (display, keys);
    const auto isDown = [&] (::KeySym symbol)
    {
        const auto code = ::XKeysymToKeycode (display, symbol);
        return (keys[code / 8] >> (code % 8) & 1) != 0;
    };
    return isDown (XK_Return) || isDown (XK_KP_Enter) || isDown (XK_Escape) || isDown (XK_Control_L)
           || isDown (XK_Control_R);
}

void ZTWindowLayer::takeKeyboard (juce::Component& window)
{
    if (getNative (window) == 0 || KeyboardGuard::forbids())
        return;

    lastTaker = &window;
    lastTaking = juce::Time::getMillisecondCounter();

    WaitingWindows::add (
        window,
        [isFirst = true, wasHere = ! isUserElsewhere(), hasLeft = false] (juce::Component& w,
                                                                          ::Window native) mutable
        {
            hasLeft = hasLeft || (wasHere && isUserElsewhere());
            if (hasLeft)
                return true;

            // While the window manager puts its frame round a window, that may lose the keyboard again.
            const auto focused = getFocusedWindow();
            const bool isNobodys = std::exchange (isFirst, false) || focused == 0;
            // To ask for what it has would undo what the window manager is about to do for another one.
            if (isNobodys && focused != native)
            {
                ::XSetInputFocus (ToolkitDisplay(), native, RevertToParent, CurrentTime);
                return false;
            }

            // To ask for what one has changes nothing.
            if (focused == native && comeNoKeys())
            {
                ::XSetInputFocus (ToolkitDisplay(), None, RevertToNone, CurrentTime);
                ::XSetInputFocus (ToolkitDisplay(), native, RevertToParent, CurrentTime);
                return false;
            }

            // GNOME puts a new question below the one that had the keyboard when that was opened.
            if (focused == native && w.isAlwaysOnTop() && liesUnderOneOfOurs (native))
            {
                raise (native);
                return false;
            }

            if (focused == native)
                EventWatch::letGoOfModifiers();

            // The toolkit doesn't notice that a window which has been away has it again.
            if (focused == native && juce::Component::getCurrentlyFocusedComponent() == nullptr)
                w.grabKeyboardFocus();
            return focused != native || juce::Component::getCurrentlyFocusedComponent() != nullptr;
        });
}

void ZTWindowLayer::returnKeyboard (juce::Component& part)
{
    if (! part.isShowing())
        return;

    auto& window = *part.getTopLevelComponent();
    takeKeyboard (window);
    part.grabKeyboardFocus();
    if (const auto native = getNative (window); native != 0)
        readdressWaitingKeys (native);
    handleWaitingEvents();
}

bool ZTWindowLayer::tookKeyboardLast (const juce::Component& window)
{
    return lastTaker == nullptr || lastTaker == &window || ! lastTaker->isShowing();
}

void ZTWindowLayer::appearQuietly (juce::Component& window)
{
    const long nobodysTime = 0;
    if (const auto native = getNative (window); native != 0)
        ::XChangeProperty (ToolkitDisplay(), native, getAtom ("_NET_WM_USER_TIME"), XA_CARDINAL, 32,
                           PropModeReplace, reinterpret_cast<const unsigned char*> (&nobodysTime), 1);
}

void ZTWindowLayer::setAcceptsKeyboard (juce::Component& window, bool accepts)
{
    const auto native = getNative (window);
    if (native == 0)
        return;

    auto* const display = ToolkitDisplay();
    auto* hints = ::XGetWMHints (display, native);
    if (hints == nullptr)
        hints = ::XAllocWMHints();
    hints->flags |= InputHint;
    hints->input = accepts ? True : False;
    ::XSetWMHints (display, native, hints);
    ::XFree (hints);

    ::Atom protocols[] = { getAtom ("WM_DELETE_WINDOW"), getAtom ("WM_TAKE_FOCUS") };
    ::XSetWMProtocols (display, native, protocols, accepts ? 2 : 1);
}

void ZTWindowLayer::showOnAllDesktops (juce::Component& window)
{
    if (getNative (window) == 0)
        return;

    // When it is there: a window that comes with this wish is put on the last desktop by one window manager.
    WaitingWindows::add (
        window,
        [] (juce::Component&, ::Window native)
        {
            constexpr long fromProgram = 1;
            const auto desktop = readProperty (native, "_NET_WM_DESKTOP", XA_CARDINAL);
            if (desktop.empty() || isEveryDesktop (desktop[0]))
                return true;

            sendToWindowManager (native, "_NET_WM_DESKTOP", { (long) everyDesktop, fromProgram });
            return false;
        },
        true);
}

unsigned long ZTWindowLayer::findOthersKeyboard()
{
    if (ToolkitDisplay() == nullptr || ! hasWindowManager())
        return 0;
    const auto focused = getFocusedWindow();
    if (focused == 0)
        return isWithWayland() ? waylandsWindow : 0;
    return ! isOneOfOurs (focused) ? focused : 0;
}

bool ZTWindowLayer::canGiveKeyboardTo (unsigned long othersWindow)
{
    return othersWindow != 0 && othersWindow != waylandsWindow && getMapState (othersWindow) == IsViewable;
}

void ZTWindowLayer::giveKeyboardTo (unsigned long othersWindow)
{
    ::XSetInputFocus (ToolkitDisplay(), othersWindow, RevertToParent, CurrentTime);
    ::XSync (ToolkitDisplay(), False);
}

void ZTWindowLayer::lendKeyboard (juce::Component& menu)
{
    /** Goes with the menu, which is still on the screen when it hears of its end. */
    struct Loan : juce::ComponentListener
    {
        void componentVisibilityChanged (juce::Component& m) override
        {
            if (! m.isVisible())
                giveBack();
        }

        void componentBeingDeleted (juce::Component&) override
        {
            giveBack();
            delete this;
        }

        void giveBack()
        {
            const auto window = std::exchange (lender, 0);
            if (canGiveKeyboardTo (window) && findOthersKeyboard() == 0)
                giveKeyboardTo (window);
        }

        unsigned long lender = findOthersKeyboard();
    };
    menu.addComponentListener (new Loan);
}

void ZTWindowLayer::setListening (juce::Component& question, bool listens)
{
    mark (question, "ZT_LISTENS", listens ? 1 : 0);
}

void ZTWindowLayer::markAnswered (juce::Component& question) { mark (question, "ZT_ANSWERED", 1); }

bool ZTWindowLayer::areEventsWaiting()
{
    return ToolkitDisplay() != nullptr && ::XEventsQueued (ToolkitDisplay(), QueuedAlready) != 0;
}

void ZTWindowLayer::handleWaitingEvents()
{
    auto* display = ToolkitDisplay();
    if (juce::ComponentPeer::getNumPeers() == 0 || ! areEventsWaiting())
        return;

    ::XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = (::Window) juce::ComponentPeer::getPeer (0)->getNativeHandle();
    event.xclient.message_type = getAtom ("ZT_WAKE_UP");
    event.xclient.format = 32;
    // Without a mask it comes back to who made the window.
    ::XSendEvent (display, event.xclient.window, False, NoEventMask, &event);
    ::XFlush (display);
}

void ZTWindowLayer::setDisplaysChanged (std::function<void()> changed)
{
    displayWatch().reset();
    if (changed != nullptr && ToolkitDisplay() != nullptr)
        displayWatch() = std::make_unique<DisplayWatch> (std::move (changed));
}
