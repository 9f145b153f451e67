#pragma once

// The toolkit's own connection to the window system. Only for source files: the window system's headers take
// common words for their macros.

#include "ZTToolkit.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

/** An event's type, whose name the toolkit has too. */
constexpr int keyPressEvent = KeyPress;
#undef KeyPress
#include <juce_gui_basics/native/x11/juce_linux_XWindowSystem.h>

/** Null without a display. Message thread only. */
inline ::Display* ToolkitDisplay() { return juce::XWindowSystem::getInstance()->getDisplay(); }
