#include "platform/app/KeyboardGuard.h"

#include "platform/app/ToolkitDisplay.h"
#include "platform/app/ZTWindowLayer.h"

#include <X11/cursorfont.h>
#include <X11/extensions/Xinerama.h>
#include <X11/extensions/Xrandr.h>
#include <X11/extensions/XShm.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/XKBlib.h>
#include <X11/Xresource.h>
#undef KeyPress
#include <juce_gui_basics/native/x11/juce_linux_X11_Symbols.h>

namespace
{
using Symbols = juce::X11Symbols;
Symbols::XSendEvent sendEvent = nullptr;
Symbols::XSetInputFocus setInputFocus = nullptr;
Symbols::XMapWindow mapWindow = nullptr;

Status sendUnlessForbidden (::Display* display, ::Window receiver, Bool propagate, long mask, ::XEvent* event)
{
    const bool activates =
        event->type == ClientMessage
        && event->xclient.message_type == ::XInternAtom (display, "_NET_ACTIVE_WINDOW", False);
    return activates && KeyboardGuard::forbids() ? 1 : sendEvent (display, receiver, propagate, mask, event);
}

/** Also when the window manager has offered it: by now he may be elsewhere, and to whom it wants to have it, it gives it itself. */
void focusUnlessForbidden (::Display* display, ::Window window, int revert, ::Time time)
{
    if (! KeyboardGuard::forbids())
        setInputFocus (display, window, revert, time);
}

/** A click that was meant for a window that has closed meanwhile would open it again. */
void mapUnlessClosed (::Display* display, ::Window window)
{
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        if (auto* const peer = juce::ComponentPeer::getPeer (i);
            (::Window) peer->getNativeHandle() == window && ! peer->getComponent().isVisible())
            return;
    mapWindow (display, window);
}
} // namespace

void KeyboardGuard::install()
{
    auto& symbols = *Symbols::getInstance(); // in a host there may be new ones
    if (ToolkitDisplay() == nullptr || symbols.xSendEvent == sendUnlessForbidden)
        return;
    sendEvent = std::exchange (symbols.xSendEvent, sendUnlessForbidden);
    setInputFocus = std::exchange (symbols.xSetInputFocus, focusUnlessForbidden);
    mapWindow = std::exchange (symbols.xMapWindow, mapUnlessClosed);
}

bool KeyboardGuard::forbids() { return ! isLifted && ZTWindowLayer::isUserElsewhere(); }
