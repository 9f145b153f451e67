// A recording program whose user names his tracks: a window with a text. On the socket that its argument names it is told
//
//     text             answers with all that has been typed, with "/" for Return
//     message          a plug-in tells the user something, on a thread of its own
//     modest, proud    from now on its window doesn't say which process it belongs to, as many don't, or does again
//
// Each line is answered with one.

#include "messages/AsyncMessageDisplay.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <poll.h>
#include <string>
#include <thread>
#include <unistd.h>
#include <utility>
#include <X11/Xatom.h>
#include <X11/XKBlib.h>
#include <X11/Xutil.h>

namespace
{
class Program
{
public:
    Program()
    {
        XSelectInput (display, window, KeyPressMask | KeyReleaseMask | KeymapStateMask | ExposureMask);
        XkbSetDetectableAutoRepeat (display, True, nullptr);
        XStoreName (display, window, "Tracks");
        XWMHints hints{};
        hints.flags = InputHint;
        hints.input = True;
        XSetWMHints (display, window, &hints);
        obey ("proud");
        XMapWindow (display, window);
    }

    int getHandle() const { return ConnectionNumber (display); }

    /** All that the window system has sent by now. */
    void read()
    {
        XSync (display, False);
        while (XPending (display) > 0)
        {
            XEvent event;
            XNextEvent (display, &event);
            if (event.type == KeyPress || event.type == KeyRelease)
                readKey (event.xkey);
            else if (event.type == KeymapNotify)
                noteKeysDown (event.xkeymap);
            show();
        }
    }

    std::string obey (const std::string& command)
    {
        const auto process = XInternAtom (display, "_NET_WM_PID", False);
        if (command == "message" && ! isTelling.exchange (true))
            std::thread (
                [this]
                {
                    MessageBox (nullptr,
                                "The new values will take effect only after the plug-in is restarted.",
                                "Sample Strip", kMessageOKCancel);
                    isTelling = false;
                })
                .detach();
        else if (command == "modest")
            XDeleteProperty (display, window, process);
        else if (command == "proud")
        {
            const long id = ::getpid();
            XChangeProperty (display, window, process, XA_CARDINAL, 32, PropModeReplace,
                             reinterpret_cast<const unsigned char*> (&id), 1);
        }
        read();
        return command == "text" ? text : "done";
    }

private:
    /** One that is held counts once. */
    void readKey (XKeyEvent& key)
    {
        const bool wasDown = std::exchange (isDown[key.keycode], key.type == KeyPress);
        if (key.type != KeyPress || wasDown)
            return;

        // A hand that has just left the console may press Ctrl 2, which would end the text.
        char letter = 0;
        if (XLookupString (&key, &letter, 1, nullptr, nullptr) == 1 && (letter == '\r' || letter >= ' '))
            text += letter == '\r' ? '/' : letter;
    }

    /** Comes with the keyboard: another window may have seen a key go up that had gone down here. */
    void noteKeysDown (const XKeymapEvent& keys)
    {
        for (int code = 0; code < 256; ++code)
            isDown[code] = (keys.key_vector[code / 8] >> (code % 8) & 1) != 0;
    }

    void show()
    {
        constexpr size_t longest = 80;
        const auto end = text.substr (text.size() - std::min (text.size(), longest));
        XClearWindow (display, window);
        XDrawString (display, window, DefaultGC (display, 0), 20, 40, end.data(), int (end.size()));
        XFlush (display);
    }

    Display* const display = XOpenDisplay (nullptr);
    const Window window =
        XCreateSimpleWindow (display, DefaultRootWindow (display), 60, 700, 600, 300, 0, 0, 0xd8d4c8);
    bool isDown[256] = {};
    std::string text;
    std::atomic<bool> isTelling{ false };
};
} // namespace

int main (int, char** arguments)
{
    Program program;
    const int socket = std::atoi (arguments[1]);
    auto *const commands = ::fdopen (socket, "r"), *const answers = ::fdopen (::dup (socket), "w");
    for (pollfd sources[] = { { socket, POLLIN, 0 }, { program.getHandle(), POLLIN, 0 } };;)
    {
        program.read();
        ::poll (sources, 2, -1);
        if (sources[0].revents == 0)
            continue;
        char command[16];
        if (std::fscanf (commands, "%15s", command) != 1)
            ::_exit (0); // a message may be open
        std::fprintf (answers, "%s\n", program.obey (command).c_str());
        std::fflush (answers);
    }
}
