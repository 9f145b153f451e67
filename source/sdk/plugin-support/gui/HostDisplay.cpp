/*
 * Lets toolkit components live in windows of a host over a separate X11 connection. open() puts
 * shared error handlers in front of the host's, which swallow errors on the toolkit's connection
 * and pass on those of others. The window functions rely on that: a host may close its window at
 * any moment, and a failed request then simply reads as no window. Attaching stores the position
 * as properties, from which later moves are computed.
 */
#include "gui/HostDisplay.h"

#include "gui/ZTGuiSupport.h"
#include "platform/app/ToolkitDisplay.h"
#include "platform/app/ZTGlobalKeys.h"

#include <atomic>

namespace
{
// Atomic, since Xlib calls the handlers on whatever thread uses a connection, while open() and
// close() run on the message thread.
std::atomic<::Display*> ownDisplay{ nullptr };

/** There is one handler of each kind for all connections of a program. Ours leaves those of the host to its own. */
template <typename Handler, Handler (*install) (Handler), typename... Event>
struct SharedHandler
{
    static void share()
    {
        // Opening a second time may get our own handler back; storing that as the host's would
        // make it call itself.
        if (const auto before = install (handle); before != handle)
            hosts = before;
    }

private:
    static int handle (::Display* display, Event... event)
    {
        // The host's handler may be a later one, which asks this one in turn.
        static thread_local bool isAsking = false;
        // Say the host installed its handler after ours and keeps ours as the previous one: a
        // second open() stores the host's, which asks ours, which would ask the host's again. The
        // flag, one per thread, ends that circle at the second entry.
        if (display == ownDisplay || hosts == nullptr || isAsking)
            return 0;

        const juce::ScopedValueSetter<bool> asking (isAsking, true);
        return hosts (display, event...);
    }

    static inline Handler hosts = nullptr;
};

::Window windowOf (const juce::Component& component)
{
    return reinterpret_cast<::Window> (component.getWindowHandle());
}

/** The host's window round an attached component, 0 when it has been closed. */
::Window parentOf (const juce::Component& component)
{
    ::Window root = 0, parent = 0, *children = nullptr;
    // The server destroys child windows with their parent, so after the host closed its window the
    // query fails and gives 0. Nothing is cached: a new parent is seen at the next call.
    unsigned count = 0;
    auto* const display = ToolkitDisplay();
    if (display == nullptr || component.getPeer() == nullptr
        || ::XQueryTree (display, windowOf (component), &root, &parent, &children, &count) == 0)
        return 0;

    if (children != nullptr)
        ::XFree (children);
    return parent;
}

constexpr const char* attachedX = "attachedX";
constexpr const char* attachedY = "attachedY";
} // namespace

void HostDisplay::open()
{
    auto* const display = ToolkitDisplay();
    // Set before the handlers are installed, so that they know this connection from the first
    // error on.
    ownDisplay = display;
    if (display == nullptr)
        return;

    SharedHandler<XErrorHandler, ::XSetErrorHandler, XErrorEvent*>::share();
    // Returning from this handler isn't enough: Xlib then calls the connection's exit handler,
    // which by default ends the process. The one set below stops the message loop instead.
    SharedHandler<XIOErrorHandler, ::XSetIOErrorHandler>::share();
    ::XSetIOErrorExitHandler (
        display, [] (::Display*, void*) { juce::MessageManager::getInstance()->stopDispatchLoop(); },
        nullptr);
}

// The handlers stay installed, as a later one of the host may still call them; with no own display
// they pass everything on.
void HostDisplay::close() { ownDisplay = nullptr; }

//======================================================================================================================
void ZTGuiSupport::zt_attachComponentToWindowRef (juce::Component& component, void* window)
{
    auto& properties = component.getProperties();
    properties.set (attachedX, component.getX());
    properties.set (attachedY, component.getY());
    properties.set ("carbonParent", true); // a window that gets no keys while the component has the keyboard
    component.addToDesktop (
        component.getWantsKeyboardFocus() ? 0 : juce::ComponentPeer::windowIgnoresKeyPresses, window);
    // Adding to the desktop makes the window but doesn't show a component that is still invisible.
    component.setVisible (true);
}

juce::Rectangle<int> ZTGuiSupport::zt_getNSViewRect (void* window)
{
    ::Window root = 0;
    int x = 0, y = 0;
    unsigned width = 0, height = 0, border = 0, depth = 0;
    auto* const display = ToolkitDisplay();
    // Xlib fills in all the values, needed or not. The position is relative to the window's
    // parent.
    if (display == nullptr
        || ::XGetGeometry (display, reinterpret_cast<::Window> (window), &root, &x, &y, &width, &height,
                           &border, &depth)
               == 0)
        return {};
    return { x, y, (int) width, (int) height };
}

void ZTGuiSupport::zt_updateComponentPos (juce::Component& component)
{
    const auto& properties = component.getProperties();
    // Counted from the stored position, not the present one, so repeated calls don't add up:
    // attached at 10 with deltaX 5 it is 15 each time. A missing property counts as 0.
    component.setTopLeftPosition ((int) properties[attachedX] + (int) properties["deltaX"],
                                  (int) properties[attachedY] + (int) properties["deltaY"]);
}

void ZTGuiSupport::zt_checkWindowVisibility (juce::Component& component)
{
    if (component.isOnDesktop() && parentOf (component) == 0)
        component.removeFromDesktop();
}

void ZTGuiSupport::zt_forwardCurrentKeyEventToHost (juce::Component& component, const juce::KeyPress& key)
{
    const ::Window parent = parentOf (component);
    if (parent == 0)
        return;

    auto* const display = ToolkitDisplay();
    const auto modifiers = key.getModifiers();
    XKeyEvent event{};
    event.display = display;
    event.window = parent;
    event.root = DefaultRootWindow (display);
    event.time = CurrentTime;
    event.same_screen = True;
    event.keycode = (unsigned) ZTKeyForwarding::keyCodeOf (display, key);
    // Shift with Ctrl gives 1 | 4 = 5, the state the host would see from a real keyboard.
    event.state = (modifiers.isShiftDown() ? ShiftMask : 0u) | (modifiers.isCtrlDown() ? ControlMask : 0u)
                  | (modifiers.isAltDown() ? Mod1Mask : 0u);
    // Written as numbers because X11's names are macros, and KeyPress would also replace the one
    // in juce::KeyPress.
    for (const int type : { 2 /* pressed */, 3 /* released */ })
    {
        event.type = type;
        ::XSendEvent (display, parent, True, type == 2 ? KeyPressMask : KeyReleaseMask,
                      reinterpret_cast<XEvent*> (&event));
    }
    ::XFlush (display);
}
