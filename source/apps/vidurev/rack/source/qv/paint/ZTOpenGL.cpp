// Built without the toolkit's header, which has OpenGL names of its own.

#include "paint/ZTOpenGL.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <GL/glx.h>

namespace
{
bool isWanted()
{
    const char* value = std::getenv ("ZT_NO_OPENGL");
    return value != nullptr && std::strcmp (value, "0") == 0;
}

/** The driver's answer to a context that it can't make is an X error, which would end the program. */
struct ErrorsIgnored
{
    // Xlib has one error handler for the whole process, so the old one must come back as soon as
    // the test is over.
    ErrorsIgnored() : previous (XSetErrorHandler ([] (Display*, XErrorEvent*) { return 0; })) {}
    ~ErrorsIgnored() { XSetErrorHandler (previous); }
    const XErrorHandler previous;
};

/** Whether there is one that the toolkit could use. */
struct Card
{
    // The constructor does the whole test and leaves the answer in `draws`, which stays false at
    // each early end.
    explicit Card (Display* d) : display (d)
    {
        if (glXQueryExtension (display, nullptr, nullptr) == False)
            return;

        // What the toolkit will ask for.
        const int wanted[] = { GLX_RENDER_TYPE,
                               GLX_RGBA_BIT,
                               GLX_DOUBLEBUFFER,
                               True,
                               GLX_RED_SIZE,
                               8,
                               GLX_GREEN_SIZE,
                               8,
                               GLX_BLUE_SIZE,
                               8,
                               GLX_ALPHA_SIZE,
                               8,
                               GLX_DEPTH_SIZE,
                               16,
                               GLX_DRAWABLE_TYPE,
                               GLX_WINDOW_BIT | GLX_PBUFFER_BIT,
                               None };
        int count = 0;
        GLXFBConfig* configs = glXChooseFBConfig (display, DefaultScreen (display), wanted, &count);
        // Only the first match is tried. The array belongs to the caller and is freed even if its
        // count is 0.
        if (configs != nullptr && count > 0)
            ask (configs[0]);
        if (configs != nullptr)
            XFree (configs);
    }

    void ask (GLXFBConfig config)
    {
        // A buffer of one pixel lets the context become current without a window.
        const int size[] = { GLX_PBUFFER_WIDTH, 1, GLX_PBUFFER_HEIGHT, 1, None };
        const GLXContext context = glXCreateNewContext (display, config, GLX_RGBA_TYPE, nullptr, True);
        const GLXPbuffer buffer = glXCreatePbuffer (display, config, size);
        if (context != nullptr && glXMakeContextCurrent (display, buffer, buffer, context) != False)
        {
            // glGetString() answers only while a context is current, so a name here shows that the
            // driver really works.
            draws = glGetString (GL_RENDERER) != nullptr;
            // Let go first, because a context that is still current isn't destroyed until it is
            // released.
            glXMakeContextCurrent (display, None, None, nullptr);
        }
        if (buffer != None)
            glXDestroyPbuffer (display, buffer);
        if (context != nullptr)
            glXDestroyContext (display, context);
        // X errors arrive late. Waiting for the server brings them in while ErrorsIgnored still
        // holds; afterwards they would reach the previous handler.
        XSync (display, False);
    }

    Display* const display;
    bool draws = false;
};

// Never set back to false, so a refusal lasts until the program ends. Atomic, because threads may
// refuse and ask at the same time.
std::atomic<bool> refused{ false };

bool askDisplay()
{
    // A connection of its own, closed again below. When none is opened, the answer is no without a
    // message.
    Display* display = isWanted() ? XOpenDisplay (nullptr) : nullptr;
    if (display == nullptr)
        return false;

    bool draws = false;
    {
        const ErrorsIgnored ignored;
        draws = Card (display).draws;
    }
    if (! draws)
        ZTOpenGL::Refuse ("the display has none");
    XCloseDisplay (display);
    return draws;
}
} // namespace

bool ZTOpenGL::IsUsable()
{
    // The display is asked once, on the first call, and other threads wait for that answer.
    // `refused` is read each time, so a later Refuse() still counts.
    static const bool usable = askDisplay();
    return usable && ! refused;
}

void ZTOpenGL::Refuse (const char* reason)
{
    // exchange() returns the old value, so just the first refusal prints its reason, even when two
    // threads refuse together.
    if (! refused.exchange (true))
        std::fprintf (stderr, "The console is drawn without OpenGL: %s.\n", reason);
}
