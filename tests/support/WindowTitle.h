#pragma once

// Only for source files: the window system's headers take common words for their macros.

#include <string>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

/** Empty where a window has none. */
inline std::string titleOf (::Display* display, ::Window window)
{
    ::XTextProperty title{};
    ::XGetWMName (display, window, &title);
    const std::string text = title.value != nullptr ? reinterpret_cast<const char*> (title.value) : "";
    ::XFree (title.value);
    return text;
}
