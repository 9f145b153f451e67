// A recording program without a window, which does what it is told on the socket that its argument names:
//
//     open SLOT FILE      gives the plug-in in that slot a state; one that isn't there is made
//     save SLOT FILE      asks it for its state
//     close SLOT          removes it
//
// Each line is answered with one.

#include "platform/app/ZTVst2.h"
#include "support/BinFolder.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fstream>
#include <iterator>
#include <map>
#include <string>
#include <unistd.h>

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

    std::map<int, ZTVst2::AEffect*> slots;
    const int socket = std::atoi (arguments[1]);
    auto *const commands = ::fdopen (socket, "r"), *const answers = ::fdopen (::dup (socket), "w");
    char command[16], name[512];
    for (int slot = 0; std::fscanf (commands, "%15s %d", command, &slot) == 2;)
    {
        auto& effect = slots[slot];
        if (effect == nullptr)
        {
            effect = create (answer);
            call (*effect, ZTVst2::effOpen);
        }
        if (std::strcmp (command, "close") == 0)
        {
            call (*effect, ZTVst2::effClose);
            slots.erase (slot);
        }
        else if (std::fscanf (commands, "%511s", name) == 1 && std::strcmp (command, "open") == 0)
        {
            std::ifstream file (name, std::ios::binary);
            std::string state{ std::istreambuf_iterator<char> (file), {} };
            call (*effect, ZTVst2::effSetChunk, ZTVst2::VstIntPtr (state.size()), state.data());
        }
        else
        {
            void* state = nullptr;
            const auto size = call (*effect, ZTVst2::effGetChunk, 0, &state);
            std::ofstream (name, std::ios::binary).write (static_cast<char*> (state), size);
        }
        std::fputs ("done\n", answers);
        std::fflush (answers);
    }
    for (const auto& [slot, effect] : slots)
        call (*effect, ZTVst2::effClose);
}
