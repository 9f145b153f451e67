/*
 * Attaches toolkit components to a host's X11 windows and keeps them in place, with positions
 * converted from pixels to the toolkit's scaled units. Attaching stores the starting position as
 * properties, and each update computes from those. The parent window is asked for anew whenever it
 * matters, because the host can close it at any time; the check detaches a component whose parent
 * is gone, and key forwarding then does nothing.
 */
#include "gui/ZTGuiSupport.h"

#include "look/ZTShade.h"
#include "platform/app/ToolkitDisplay.h"
#include "platform/app/ZTGlobalKeys.h"
#include "platform/app/ZTWindowLayer.h"

namespace
{
::Window windowOf (const juce::Component& component)
{
    return reinterpret_cast<::Window> (component.getWindowHandle());
}

/** The host's window round an attached component, 0 when it has been closed. */
::Window parentOf (const juce::Component& component)
{
    ::Window root = 0, parent = 0, *children = nullptr;
    unsigned count = 0;
    auto* const display = ToolkitDisplay();
    // Without a peer there is no window to ask about, so that is tested before the request.
    if (display == nullptr || component.getPeer() == nullptr
        || ::XQueryTree (display, windowOf (component), &root, &parent, &children, &count) == 0)
        return 0;

    // Xlib allocates the list of children even though only the parent is wanted; it has to be
    // freed here.
    if (children != nullptr)
        ::XFree (children);
    return parent;
}

constexpr const char* attachedX = "attachedX";
constexpr const char* attachedY = "attachedY";
} // namespace

void ZTGuiSupport::zt_attachComponentToWindowRef (juce::Component& component, void* window)
{
    auto& properties = component.getProperties();
    // Stored before the component gets its window, and set again only by attaching anew.
    properties.set (attachedX, component.getX());
    properties.set (attachedY, component.getY());
    properties.set (ZTShade::staysBright, true);
    properties.set ("carbonParent", true); // a window that gets no keys while the component has the keyboard
    component.addToDesktop (
        component.getWantsKeyboardFocus() ? 0 : juce::ComponentPeer::windowIgnoresKeyPresses, window);
    component.setVisible (true);
}

juce::Rectangle<int> ZTGuiSupport::zt_getNSViewRect (void* window)
{
    ::Window root = 0;
    int x = 0, y = 0;
    unsigned width = 0, height = 0, border = 0, depth = 0;
    auto* const display = ToolkitDisplay();
    if (display == nullptr
        || ::XGetGeometry (display, reinterpret_cast<::Window> (window), &root, &x, &y, &width, &height,
                           &border, &depth)
               == 0)
        return {};
    // In pixels as the server counts them, not divided by the desktop scale.
    return { x, y, (int) width, (int) height };
}

void ZTGuiSupport::zt_updateComponentPos (juce::Component& component)
{
    const auto& properties = component.getProperties();
    // The stored position and the delta are both taken as pixels and added before the division, so
    // rounding happens once: 1 + 1 at scale 1.5 gives 1, where rounding each part would give 2.
    // The scale is read at each call, so a changed one takes effect with the next update.
    const auto toUnits = [scale = component.getDesktopScaleFactor()] (int pixels)
    { return juce::roundToInt ((float) pixels / scale); };
    component.setTopLeftPosition (toUnits ((int) properties[attachedX] + (int) properties["deltaX"]),
                                  toUnits ((int) properties[attachedY] + (int) properties["deltaY"]));
}

void ZTGuiSupport::zt_checkWindowVisibility (juce::Component& component)
{
    if (component.isOnDesktop() && parentOf (component) == 0)
        component.removeFromDesktop();
    // While Xlib waits for a reply it moves arriving events into its own queue. The socket then
    // looks quiet, and a loop that watches only the socket would leave them there until something
    // else arrives.
    ZTWindowLayer::handleWaitingEvents(); // the question above may have taken some off the line
}

void ZTGuiSupport::zt_forwardCurrentKeyEventToHost (juce::Component& component, const juce::KeyPress& key)
{
    const ::Window parent = parentOf (component);
    if (parent == 0)
        return;

    auto* const display = ToolkitDisplay();
    const auto modifiers = key.getModifiers();
    // Starts as zeros, so pointer position and subwindow stay empty.
    XKeyEvent event{};
    event.display = display;
    event.window = parent;
    event.root = DefaultRootWindow (display);
    event.time = CurrentTime;
    event.same_screen = True;
    event.keycode = (unsigned) ZTKeyForwarding::keyCodeOf (display, key);
    event.state = (modifiers.isShiftDown() ? ShiftMask : 0u) | (modifiers.isCtrlDown() ? ControlMask : 0u)
                  | (modifiers.isAltDown() ? Mod1Mask : 0u);
    for (const int type : { 2 /* pressed */, 3 /* released */ })
    {
        // One record serves for both events, press first. With True as the third argument an event
        // that nobody selected on the parent goes on to its ancestors.
        event.type = type;
        ::XSendEvent (display, parent, True, type == 2 ? KeyPressMask : KeyReleaseMask,
                      reinterpret_cast<XEvent*> (&event));
    }
    ::XFlush (display);
}
