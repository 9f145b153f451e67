#pragma once

// Only for source files: the window system's headers take common words for their macros.

#include <X11/Xlib.h>

/** The window around it, 0 for one that lies on the desktop itself. */
inline ::Window findWindowAround (::Display* display, ::Window window)
{
    ::Window root = 0, parent = 0, *children = nullptr;
    unsigned count = 0;
    if (::XQueryTree (display, window, &root, &parent, &children, &count) == 0)
        return 0;
    if (children != nullptr)
        ::XFree (children);
    return parent != root ? parent : 0;
}
