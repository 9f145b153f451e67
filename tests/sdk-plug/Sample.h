/*
 * Loads a built plug-in as a shared library, calls its VSTPluginMain and plays the host for it.
 * The test drives the plug-in through call and the functions of effect; in the other direction
 * callback gives the name Tests, notes automation and answers 0 to everything.
 */
#pragma once

#include "interface/ZTKPlugInterfaces.h"
#include "support/BinFolder.h"

#include <cstring>
#include <dlfcn.h>
#include <juce_core/juce_core.h>
#include <vector>

/** A plug-in that makers of others start from, in a plain host, and what that hears. */
class Sample
{
public:
    static juce::File built (const char* name)
    {
        const auto share = juce::File (BinFolder()).getSiblingFile ("share");
        return share.getChildFile ("Zentara Audio/Corvane/Plugins").getChildFile (name);
    }

    explicit Sample (const char* name) : Sample (built (name)) {}
    explicit Sample (const juce::File& file)
    {
        module = ::dlopen (file.getFullPathName().toRawUTF8(), RTLD_NOW | RTLD_LOCAL);
        using Main = ZTVst2::AEffect* (*) (ZTVst2::audioMasterCallback);
        const auto start =
            module != nullptr ? reinterpret_cast<Main> (::dlsym (module, "VSTPluginMain")) : nullptr;
        effect = start != nullptr ? start (callback) : nullptr;
        /* Parameter changes that the plug-in reports while it is being made don't count. The list
           is shared by all Samples, so a new one also clears what others have noted. */
        automated.clear();
    }
    ~Sample()
    {
        /* The effect's code lies in the module, so it has to close before the module is unloaded. */
        call (ZTVst2::effClose);
        ::dlclose (module);
    }

    int64_t call (int opcode, int64_t value = 0, void* pointer = nullptr, float option = 0)
    {
        return effect->dispatcher (effect, opcode, 0, value, pointer, option);
    }

    ZTVst2::AEffect* effect = nullptr;
    static inline std::vector<std::pair<int, float>> automated;

private:
    static ZTVst2::VstIntPtr callback (ZTVst2::AEffect*, int opcode, int index, ZTVst2::VstIntPtr,
                                       void* const pointer, float option)
    {
        if (opcode == ZTVst2::audioMasterGetVendorString || opcode == ZTVst2::audioMasterGetProductString)
            std::strcpy (static_cast<char*> (pointer), "Tests");
        if (opcode == ZTVst2::audioMasterAutomate)
            automated.emplace_back (index, option);
        return 0;
    }

    void* module = nullptr;
};
