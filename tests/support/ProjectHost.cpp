// A recording program which does what it is told on the socket that its argument names. As real ones do, it has the plug-in on
// a track as often as the channels need it, gives all of them one state, and asks only the first for it:
//
//     new TRACK COUNT         makes the track
//     open TRACK FILE         gives it a state; one that isn't there is made, with one plug-in
//     save TRACK FILE         asks it for its state
//     close TRACK             removes it
//     off TRACK, on TRACK     switches it off, as while it is frozen, and on again
//     click TRACK LOOK        opens its window, and clicks "SYNC" as soon as that is "dark", "half" or "lit"
//
// Each line is answered with "done", or with "failed".

#include "platform/app/ZTVst2.h"
#include "support/BinFolder.h"
#include "support/Eventually.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <unistd.h>
#include <vector>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace
{
ZTVst2::VstIntPtr answer (ZTVst2::AEffect*, int opcode, int, ZTVst2::VstIntPtr, void*, float)
{
    return opcode == ZTVst2::audioMasterVersion ? 2400 : 0;
}

ZTVst2::VstIntPtr call (ZTVst2::AEffect& effect, int opcode, ZTVst2::VstIntPtr value = 0,
                        void* pointer = nullptr)
{
    return effect.dispatcher (&effect, opcode, 0, value, pointer, 0);
}

/** A plug-in's window, and an eye and a hand for its key "SYNC". */
class PlugInWindow
{
public:
    explicit PlugInWindow (ZTVst2::AEffect& e) : effect (e)
    {
        if (display == nullptr)
            return;
        window = ::XCreateSimpleWindow (display, DefaultRootWindow (display), 0, 0, 461, 110, 0, 0, 0);
        ::XMapRaised (display, window);
        ::XSync (display, False);
        call (effect, ZTVst2::effEditOpen, 0, reinterpret_cast<void*> (window));
    }
    ~PlugInWindow()
    {
        if (display == nullptr)
            return;
        call (effect, ZTVst2::effEditClose);
        ::XCloseDisplay (display);
    }

    bool click (const std::string& look)
    {
        const auto looksSo = [&] { return work() && getLook() == look; };
        if (display == nullptr || ! eventually (looksSo, std::chrono::seconds (20)))
            return false;
        send (ButtonPress, ButtonPressMask);
        send (ButtonRelease, ButtonReleaseMask);
        return eventually ([&] { return work() && getLook() != look; }, std::chrono::seconds (20));
    }

private:
    bool work()
    {
        call (effect, ZTVst2::effEditIdle);
        ::usleep (10000);
        return true;
    }

    /** By the colour of the key beside its letters: the more amber, the less blue. */
    std::string getLook() const
    {
        constexpr int keyX = 20, keyY = 86, ground = 50;
        auto* const image = ::XGetImage (display, window, keyX, keyY, 1, 1, AllPlanes, ZPixmap);
        if (image == nullptr)
            return {};
        const auto pixel = XGetPixel (image, 0, 0);
        XDestroyImage (image);
        const int red = int (pixel >> 16 & 255), amber = red - int (pixel & 255);
        return red < ground ? "" : amber < 30 ? "dark" : amber < 110 ? "half" : "lit";
    }

    void send (int type, long mask)
    {
        Window root, parent, *inner = nullptr;
        unsigned count = 0;
        if (::XQueryTree (display, window, &root, &parent, &inner, &count) == 0 || count == 0)
            return;
        XEvent event{};
        event.xbutton.type = type;
        event.xbutton.display = display;
        event.xbutton.window = inner[0];
        event.xbutton.root = root;
        event.xbutton.x = event.xbutton.x_root = 32;
        event.xbutton.y = event.xbutton.y_root = 75;
        event.xbutton.button = Button1;
        event.xbutton.state = type == ButtonRelease ? Button1Mask : 0;
        event.xbutton.same_screen = True;
        ::XSendEvent (display, inner[0], False, mask, &event);
        ::XSync (display, False);
        ::XFree (inner);
        work();
    }

    ZTVst2::AEffect& effect;
    Display* const display = ::XOpenDisplay (nullptr);
    Window window = 0;
};

class Track
{
public:
    Track (ZTVst2::PluginMain create, int count)
    {
        for (; count > 0; --count)
        {
            plugIns.push_back (create (answer));
            call (*plugIns.back(), ZTVst2::effOpen);
        }
        switchOn (true);
    }
    ~Track()
    {
        for (auto* plugIn : plugIns)
            call (*plugIn, ZTVst2::effClose);
    }

    void switchOn (bool on)
    {
        for (auto* plugIn : plugIns)
            call (*plugIn, ZTVst2::effMainsChanged, on);
    }

    void open (const char* name)
    {
        std::ifstream file (name, std::ios::binary);
        std::string state{ std::istreambuf_iterator<char> (file), {} };
        for (auto* plugIn : plugIns)
            call (*plugIn, ZTVst2::effSetChunk, ZTVst2::VstIntPtr (state.size()), state.data());
    }

    void save (const char* name)
    {
        void* state = nullptr;
        const auto size = call (*plugIns[0], ZTVst2::effGetChunk, 0, &state);
        std::ofstream (name, std::ios::binary).write (static_cast<char*> (state), size);
    }

    bool click (const char* look) { return PlugInWindow (*plugIns[0]).click (look); }

private:
    std::vector<ZTVst2::AEffect*> plugIns;
};
} // namespace

int main (int, char** arguments)
{
    auto* const library = ::dlopen ((BinFolder() + "/vst/Vidurev Tessary.so").c_str(), RTLD_NOW);
    if (library == nullptr)
    {
        std::fprintf (stderr, "%s\n", ::dlerror());
        return 1;
    }
    const auto create = reinterpret_cast<ZTVst2::PluginMain> (::dlsym (library, "VSTPluginMain"));

    std::map<int, Track> tracks;
    const int socket = std::atoi (arguments[1]);
    auto *const lines = ::fdopen (socket, "r"), *const answers = ::fdopen (::dup (socket), "w");
    for (char line[600]; std::fgets (line, sizeof (line), lines) != nullptr;)
    {
        char command[16] = {}, word[512] = {};
        int number = 0;
        std::sscanf (line, "%15s %d %511s", command, &number, word);
        const auto is = [&command] (const char* name) { return std::strcmp (command, name) == 0; };
        auto& track = tracks.try_emplace (number, create, is ("new") ? std::atoi (word) : 1).first->second;
        bool isDone = true;
        if (is ("open"))
            track.open (word);
        else if (is ("save"))
            track.save (word);
        else if (is ("on") || is ("off"))
            track.switchOn (is ("on"));
        else if (is ("click"))
            isDone = track.click (word);
        else if (is ("close"))
            tracks.erase (number);
        std::fputs (isDone ? "done\n" : "failed\n", answers);
        std::fflush (answers);
    }
}
