#pragma once

// Only for source files: the window system's headers take common words for their macros.

#include <X11/Xatom.h>
#include <X11/Xlib.h>

#include <vector>

/** The values of a window's property with 32-bit items; none when it has no such property of this type. */
inline std::vector<unsigned long> readWindowProperty (::Display* display, ::Window window, const char* name,
                                                      ::Atom type)
{
    constexpr long mostItems = 4096;
    ::Atom actualType = 0;
    int format = 0;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    std::vector<unsigned long> values;
    if (::XGetWindowProperty (display, window, ::XInternAtom (display, name, False), 0, mostItems, False,
                              type, &actualType, &format, &count, &left, &data)
            == Success
        && format == 32)
    {
        const auto* items = reinterpret_cast<unsigned long*> (data);
        values.assign (items, items + count);
    }
    if (data != nullptr)
        ::XFree (data);
    return values;
}
