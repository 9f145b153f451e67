// A small plug-in for the tests of plug-in hosting. Copied under several names it is as many plug-ins: its
// unique id follows from the name of its file.

#include "support/TestPlugIn.h"
#include "platform/app/ZTVst2.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <string>
#include <thread>

namespace
{
using namespace ZTVst2;

// This sizes the array as well as the count announced to the host. Requests in this plug-in use
// indices 1 and 3 directly, so it must stay at least 4.
constexpr int numParameters = 4;

// The first letter lands in the highest byte: 'C', 'H', 'G', 'N' gives 0x4348474E. It must stay
// constexpr, because the results serve as case labels below.
constexpr int fourLetters (char a, char b, char c, char d) { return (a << 24) + (b << 16) + (c << 8) + d; }

/** Ends the program where $ZT_TEST_PLUG_INS_FAIL says so. */
void failIfAsked (const std::string& place)
{
    // The variable has to equal the place exactly, so one setting picks one point of failure. An
    // unset variable lets everything pass.
    const char* const asked = std::getenv ("ZT_TEST_PLUG_INS_FAIL");
    if (asked != nullptr && asked == place)
        std::_Exit (7);
}

// Asks the dynamic loader which library contains this very function, so a copy of the library
// finds its own name. Without a slash, rfind gives npos, and npos + 1 wraps to 0, which keeps the
// whole path.
std::string fileName()
{
    Dl_info info{};
    dladdr (reinterpret_cast<void*> (&fileName), &info);
    const std::string path = info.dli_fname != nullptr ? info.dli_fname : "";
    return path.substr (path.rfind ('/') + 1);
}

int idOfFile()
{
    // An FNV-1a hash, whose unsigned arithmetic may wrap freely. The same name gives the same id
    // in every run, and the mask below clears the sign bit so that the id is never negative.
    unsigned hash = 2166136261u;
    for (char c : fileName())
        hash = (hash ^ (unsigned char) c) * 16777619u;
    return (int) (hash & 0x7fffffff);
}

struct PlugIn
{
    // Fills in the table through which the host calls. The functions in it capture nothing, since
    // they have to convert to plain function pointers; they find their instance again through the
    // object pointer set below.
    explicit PlugIn (audioMasterCallback hostCallback) : host (hostCallback)
    {
        effect.magic = kEffectMagic;
        effect.dispatcher = dispatch;
        effect.setParameter = [] (AEffect* e, int index, float value) { of (e).parameters[index] = value; };
        effect.getParameter = [] (AEffect* e, int index) { return of (e).parameters[index]; };
        effect.processReplacing = [] (AEffect* e, float** in, float** out, int frames)
        {
            // Counted before the host is asked for anything, so the host's callback already sees
            // this block in the log. The answers all go to the same variable and are dropped; only
            // the asking matters. The sound then passes through unchanged.
            ++of (e).log.blocks;
            for (int number = 0, value = 0; number < of (e).log.variablesWanted; ++number)
                of (e).host (e, kHostVendorSpecific, 500, number, &value, 0);
            for (int channel = 0; channel < 2; ++channel)
                for (int i = 0; i < frames; ++i)
                    out[channel][i] = in[channel][i];
        };
        effect.numPrograms = 1;
        effect.numParams = numParameters;
        effect.numInputs = effect.numOutputs = 2;
        effect.flags = effFlagsCanReplacing | effFlagsProgramChunks;
        // The file's name decides about the editor too, so a test gets one by copying the library
        // under a name that contains "Editor".
        if (fileName().find ("Editor") != std::string::npos)
            effect.flags |= effFlagsHasEditor;
        // A turn request raises this to 128, so the first one gives the host a real change to
        // notice.
        effect.initialDelay = 64;
        effect.object = this;
        effect.uniqueID = idOfFile();
        effect.version = 100;
    }

    static PlugIn& of (AEffect* e) { return *static_cast<PlugIn*> (e->object); }

    void askHost()
    {
        // The first element carries the size of its array in bytes, 64 here and 56 below, when the
        // host is called. It is set anew each time because an earlier answer may have overwritten
        // it; the other elements keep their old contents if the host writes nothing.
        log.neighbors[0] = sizeof (log.neighbors);
        log.mixerInfo[0] = sizeof (log.mixerInfo);
        host (&effect, kHostVendorSpecific, fourLetters ('C', 'H', 'G', 'N'), 0, log.neighbors, 0);
        host (&effect, kHostVendorSpecific, fourLetters ('C', 'H', 'G', 'M'), 0, log.mixerInfo, 0);
    }

    // Answers 1 for a request it knows and 0 otherwise. The tests' own requests return before
    // lastRequest and lastValue are noted, so reading the log doesn't disturb what it says about
    // the host.
    VstIntPtr vendorSpecific (int index, VstIntPtr value, void* pointer)
    {
        if (index == TestPlugInLog::request)
        {
            *static_cast<TestPlugInLog**> (pointer) = &log;
            return 1;
        }
        if (index == TestPlugInLog::turn || index == TestPlugInLog::turnFromThread)
        {
            // Follows the order of a user's gesture: begin, change, report, end. The parameter is
            // set before the report, so a host that reads it back during the call gets the new
            // value; 25 percent becomes 0.25. The changed delay is announced last.
            const auto turn = [this, percent = value]
            {
                host (&effect, audioMasterBeginEdit, 1, 0, nullptr, 0);
                parameters[1] = float (percent) / 100;
                host (&effect, audioMasterAutomate, 1, 0, nullptr, parameters[1]);
                host (&effect, audioMasterEndEdit, 1, 0, nullptr, 0);
                effect.initialDelay = 128;
                host (&effect, kHostIOChanged, 0, 0, nullptr, 0);
            };
            if (index == TestPlugInLog::turn)
                turn();
            else
                std::thread (turn).join();
            return 1;
        }
        if (index == TestPlugInLog::meter)
        {
            // An eighth is exact in binary, so tests may compare sums without tolerance: two
            // requests from 0 give 0.25.
            parameters[3] += 0.125f;
            return 1;
        }
        log.lastRequest = index;
        log.lastValue = value;
        auto* words = static_cast<int*> (pointer);
        switch (index)
        {
            case fourLetters ('C', 'H', 'C', 'C'):
                ++log.chainChanges;
                log.transaction = value;
                // Noted before the host is asked, so that blocks processed later don't count.
                log.blocksWhenChained = log.blocks;
                askHost();
                return 1;
            case fourLetters ('C', 'H', 'S', 'P'):
                if (fileName().find ("Preamp") == std::string::npos)
                    return 0;
                *static_cast<long long*> (pointer) = 1;
                return 1;
            case fourLetters ('C', 'H', 'P', 'I'):
                // Copies 48 bytes whatever the sender meant, so the pointer must lead to at least
                // that many.
                std::memcpy (log.preampCallbacks, pointer, sizeof (log.preampCallbacks));
                return 1;
            case 506:
                *words = log.errorDisabled ? 1 : 0;
                return 1;
            case 516:
                *words = (int) value * 10;
                return 1;
            case 517:
                *static_cast<float*> (pointer) = (float) value * 0.5f;
                return 1;
            case 518:
            {
                // The first two words are the table's dimensions and must be read before the first
                // is overwritten with the count. With 2, 3 and a value of 5, the words from index
                // 2 on become 5 to 10 and the first becomes 6. The caller needs room for two words
                // more than the entries.
                const int entries = words[0] * words[1];
                for (int i = 0; i < entries; ++i)
                    words[2 + i] = (int) value + i;
                words[0] = value < 0 ? 1000000000 : entries; // a plug-in that reports nonsense
                return 1;
            }
            case 520:
                clipboard = true;
                return 1;
            case 521:
                parameters[1] = 0.5f;
                return 1;
            case 522:
                *words = clipboard ? 1 : 0;
                return 1;
            default:
                return 0;
        }
    }

    static VstIntPtr dispatch (AEffect* e, int opcode, int index, VstIntPtr value, void* const pointer, float)
    {
        auto& self = of (e);
        switch (opcode)
        {
            case effClose:
                // The effect is a member of the instance, so the host's pointer to it is dead
                // after this.
                delete &self;
                return 1;
            case effMainsChanged:
                self.log.running = value != 0;
                // Adds one only when switched on; switching off leaves the count alone.
                self.log.starts += value != 0;
                return 0;
            case effSetSpeakerArrangement:
                self.log.channels = reinterpret_cast<VstSpeakerArrangement*> (value)->numChannels;
                return 1;
            case effCanDo:
                return std::strcmp (static_cast<char*> (pointer), "receiveVstMidiEvent") == 0;
            case effProcessEvents:
                self.log.midiEvents += static_cast<VstEvents*> (pointer)->numEvents;
                return 1;
            case effGetParamName:
                std::sprintf (static_cast<char*> (pointer), "Param %d", index);
                return 0;
            case effGetParamDisplay:
                std::sprintf (static_cast<char*> (pointer), "%.2f", (double) self.parameters[index]);
                return 0;
            case effGetVendorString:
                std::strcpy (static_cast<char*> (pointer), "Tests");
                return 1;
            case effGetChunk:
                *static_cast<void**> (pointer) = self.parameters;
                return sizeof (self.parameters);
            case effSetChunk:
                failIfAsked ("on settings");
                // Settings of another size are ignored and the parameters stay as they were, but
                // the callback below still runs.
                if (value == sizeof (self.parameters))
                    std::memcpy (self.parameters, pointer, sizeof (self.parameters));
                if (self.log.whenGivenSettings != nullptr)
                    self.log.whenGivenSettings (self.log);
                return 0;
            case effEditGetRect:
                *static_cast<ERect**> (pointer) = &self.editorSize;
                return 1;
            case effEditOpen:
                self.log.editorOpen = pointer != nullptr; // the window to draw in
                return 1;
            case effEditClose:
                self.log.editorOpen = false;
                return 1;
            case effVendorSpecific:
                return self.vendorSpecific (index, value, pointer);
            default:
                return 0;
        }
    }

    audioMasterCallback host;
    AEffect effect{};
    float parameters[numParameters] = {};
    ERect editorSize{ 0, 0, 200, 300 };
    TestPlugInLog log;
    // Shared by all instances from one library file, so what one copies another can paste. A copy
    // of the file under another name has its own.
    static inline bool clipboard = false;
};
} // namespace

extern "C" __attribute__ ((visibility ("default"))) ZTVst2::AEffect*
VSTPluginMain (ZTVst2::audioMasterCallback host)
{
    // Ends the host's process during loading, before an instance exists. The name does it for one
    // file, the environment variable below for all of them.
    if (fileName().find ("Crash") != std::string::npos)
        std::_Exit (7);
    failIfAsked ("on loading");
    // The instance belongs to the host from here on and lives until effClose.
    return &(new PlugIn (host))->effect;
}
