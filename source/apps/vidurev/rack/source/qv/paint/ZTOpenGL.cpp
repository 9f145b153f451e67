// Built without the toolkit's header, which has OpenGL names of its own.

#include "paint/ZTOpenGL.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <GL/glx.h>
#include <initializer_list>

namespace
{
enum class Wish
{
    usual,
    never,
    always
};

Wish wish()
{
    const char* value = std::getenv ("ZT_NO_OPENGL");
    if (value == nullptr || *value == 0)
        return Wish::usual;

    return std::strcmp (value, "0") == 0 ? Wish::always : Wish::never;
}

/** The driver's answer to a context that it can't make is an X error, which would end the program. */
struct ErrorsIgnored
{
    ErrorsIgnored() : previous (XSetErrorHandler ([] (Display*, XErrorEvent*) { return 0; })) {}
    ~ErrorsIgnored() { XSetErrorHandler (previous); }
    const XErrorHandler previous;
};

/** The name of what draws, empty when there is none that fits. */
struct Card
{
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
        if (configs != nullptr && count > 0)
            ask (configs[0]);
        if (configs != nullptr)
            XFree (configs);
    }

    void ask (GLXFBConfig config)
    {
        const int size[] = { GLX_PBUFFER_WIDTH, 1, GLX_PBUFFER_HEIGHT, 1, None };
        const GLXContext context = glXCreateNewContext (display, config, GLX_RGBA_TYPE, nullptr, True);
        const GLXPbuffer buffer = glXCreatePbuffer (display, config, size);
        if (context != nullptr && glXMakeContextCurrent (display, buffer, buffer, context) != False)
        {
            if (const auto* name = reinterpret_cast<const char*> (glGetString (GL_RENDERER)))
                std::snprintf (renderer, sizeof (renderer), "%s", name);
            glXMakeContextCurrent (display, None, None, nullptr);
        }
        if (buffer != None)
            glXDestroyPbuffer (display, buffer);
        if (context != nullptr)
            glXDestroyContext (display, context);
        XSync (display, False);
    }

    bool isPlayedByTheProcessor() const
    {
        for (const char* name : { "llvmpipe", "softpipe", "swrast", "Software Rasterizer", "SWR" })
            if (std::strstr (renderer, name) != nullptr)
                return true;

        return false;
    }

    Display* const display;
    char renderer[128] = {};
};

std::atomic<bool> refused{ false };

bool askDisplay()
{
    const Wish wanted = wish();
    Display* display = wanted != Wish::never ? XOpenDisplay (nullptr) : nullptr;
    if (display == nullptr)
        return false;

    bool usable = false;
    {
        const ErrorsIgnored ignored;
        const Card card (display);
        if (card.renderer[0] == 0)
            ZTOpenGL::Refuse ("the display has none");
        else
            usable = wanted == Wish::always || ! card.isPlayedByTheProcessor();
    }
    XCloseDisplay (display);
    return usable;
}
} // namespace

bool ZTOpenGL::IsUsable()
{
    static const bool usable = askDisplay();
    return usable && ! refused;
}

int ZTOpenGL::GetLongestStart()
{
    // A busy processor takes long to play a card.
    return wish() == Wish::always ? 30000 : 3000;
}

void ZTOpenGL::Refuse (const char* reason)
{
    if (! refused.exchange (true))
        std::fprintf (stderr, "The console is drawn without OpenGL: %s.\n", reason);
}
