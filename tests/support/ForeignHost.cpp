// A host that knows nothing of the toolkit, to look at the plug-in bar in: a plain window with an effect in it.
//
//     test-foreign-host [WIDTH HEIGHT [VENDOR PRODUCT [BARHEIGHT]]]      ends with its window, or with a signal

#include "sdk-bar/BarEffect.h"

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <unistd.h>
#include <X11/Xlib.h>

namespace
{
// Globals, because the callback below gets no pointer to data of ours. main() sets them before it
// makes the effect that may ask.
const char *vendor = "Tests", *product = "Foreign host";

// Writes the two names into the caller's buffer; any other question gets 0 and nothing else
// happens.
ZTVst2::VstIntPtr answer (ZTVst2::AEffect*, int opcode, int, ZTVst2::VstIntPtr, void* const pointer, float)
{
    if (opcode == ZTVst2::audioMasterGetVendorString)
        std::strcpy (static_cast<char*> (pointer), vendor);
    if (opcode == ZTVst2::audioMasterGetProductString)
        std::strcpy (static_cast<char*> (pointer), product);
    return 0;
}
} // namespace

int main (int count, char** arguments)
{
    // The count includes the program's own name, so a width without a height is ignored and both
    // defaults stay.
    const int width = count > 2 ? std::atoi (arguments[1]) : 560;
    const int height = count > 2 ? std::atoi (arguments[2]) : 240;
    if (count > 4)
    {
        vendor = arguments[3];
        product = arguments[4];
    }
    const int barHeight = count > 5 ? std::atoi (arguments[5]) : 24;
    auto* const display = XOpenDisplay (nullptr);
    if (display == nullptr)
    {
        std::fprintf (stderr, "There is no display.\n");
        return 1;
    }

    const Window window = XCreateSimpleWindow (display, DefaultRootWindow (display), 100, 100,
                                               unsigned (width), unsigned (height), 0, 0, 0x303236);
    XSelectInput (display, window, StructureNotifyMask | KeyPressMask | ButtonPressMask);
    XStoreName (display, window, "Foreign host");
    Atom closing = XInternAtom (display, "WM_DELETE_WINDOW", False);
    // With this protocol the window manager sends a message instead of cutting the connection, so
    // the loop can end and the cleanup below still runs.
    XSetWMProtocols (display, window, &closing, 1);
    XMapWindow (display, window);
    // The server has made the window when this returns, so its number is valid for the effect and
    // the bar even over another connection.
    XSync (display, False);

    BarEffect effect (false, answer);
    effect.call (ZTVst2::effEditOpen, 0, 0, reinterpret_cast<void*> (window));
    constexpr int everything = 0x1f;
    std::unique_ptr<IZTKPluginBar> bar (ZTK_CreatePluginBar (reinterpret_cast<void*> (window), effect.plug,
                                                             &effect, everything, kZTKPluginBarInterface));
    // Along the lower edge: with the defaults it starts at 240 - 24 = 216.
    if (bar != nullptr)
        bar->SetBounds (0, height - barHeight, width, barHeight);
    std::printf ("bar window %p\n", bar != nullptr ? bar->GetWindowHandle() : nullptr);

    for (bool isOpen = true; isOpen; ::usleep (30000))
    {
        effect.call (ZTVst2::effEditIdle);
        if (! effect.log.empty())
            std::printf ("%s values %g %g\n", effect.log.c_str(), effect.values[0], effect.values[1]);
        effect.log.clear();
        // Reads only what is pending, since XNextEvent would otherwise block and the effect would
        // get no idle calls.
        while (XPending (display) > 0)
        {
            XEvent event;
            XNextEvent (display, &event);
            if (event.type == ClientMessage || event.type == DestroyNotify)
                isOpen = false;
            if (event.type == KeyPress)
                std::printf ("key %u\n", event.xkey.keycode);
            if (event.type == ConfigureNotify && bar != nullptr)
                bar->SetBounds (0, event.xconfigure.height - barHeight, event.xconfigure.width, barHeight);
        }
        // Output into a pipe is buffered, and a signal that ends the program would lose it.
        std::fflush (stdout);
    }
    // The bar goes first, as it was made with the effect and the window; closing the display
    // destroys the window.
    bar.reset();
    effect.call (ZTVst2::effEditClose);
    XCloseDisplay (display);
}
