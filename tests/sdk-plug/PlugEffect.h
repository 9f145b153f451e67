/*
 * Puts the plug-in library between a scripted host and an effect that records what gets through to
 * it. A PlugEffect fills in its AEffect and hands it to ZTK_CreateIZTKPlug; from then on calls go
 * in through effect.dispatcher, where the library may answer first, and what it leaves arrives in
 * PlugEffect::Dispatch. Questions in the other direction go to PlugHost::callback, which finds its
 * host through the static PlugHost::current. A PlugHost therefore has to exist before the first
 * effect is made and as long as effects may still ask.
 */
#pragma once

#include "interface/ZTK2SmallestResource.h"
#include "plug/CZTKPlug.h"

#include <chrono>
#include <gtest/gtest.h>
#include <map>
#include <numeric>

class PlugEffect;

/** A host as a test wants it: its names, and the effects on its only track, which it lets chain if it chains. */
struct PlugHost
{
    std::string vendor = "Tests", product = "Tests";
    bool chains = false;
    // In the order of the chain: the entry before an effect is its previous neighbor, the one
    // after it the next. The pointers are not owned, so an effect has to be taken out before it is
    // deleted.
    std::vector<PlugEffect*> track;
    int connectedPins = 2;
    std::vector<int> asked; ///< with an effect

    /** The one that effects are made in. */
    static inline PlugHost* current = nullptr;

    // The host made last is the one that answers, also for effects that were made under an earlier
    // one.
    PlugHost() { current = this; }
    PlugHost (const char* v, const char* p) : vendor (v), product (p) { current = this; }

    // Has to be static, since the library takes a plain function pointer that carries no host
    // along.
    static ZTVst2::VstIntPtr callback (ZTVst2::AEffect*, int opcode, int index, ZTVst2::VstIntPtr,
                                       void* const pointer, float);
    int64_t answer (PlugEffect& asking, int opcode, int index, void* pointer);
};

/** An effect that copies the sound, and notes what reaches it from its host and from the library. */
class PlugEffect : public ZTKEffectObject, public CZTKPlugCallbackHandler
{
public:
    explicit PlugEffect (ZTKInterfaceVersion version = kZTKPlugInterface, int32_t id = 0x5A543031)
        : pluginID (id), isNew (version == kZTKPlugInterfaceWithEvents),
          program (uint32_t (id), kResourceCode)
    {
        effect.magic = ZTVst2::kEffectMagic;
        effect.dispatcher = [] (ZTVst2::AEffect* e, int opcode, int index, ZTVst2::VstIntPtr value,
                                void* const pointer, float option) -> ZTVst2::VstIntPtr {
            return static_cast<ZTKEffectObject*> (e->object)->Dispatch (opcode, index, value, pointer,
                                                                        option);
        };
        effect.numParams = 12;
        effect.numInputs = effect.numOutputs = 2;
        // Stored as the very type that Dispatch and PlugHost::callback cast it back to. With two
        // base classes, a PlugEffect pointer put into this void pointer could come back as a wrong
        // address.
        effect.object = static_cast<ZTKEffectObject*> (this);
        effect.uniqueID = id;
        // Comes last, because the library gets the address of effect and has to find it filled in.
        // The version must agree with isNew, which decides whether Dispatch starts and stops the
        // plug.
        plug = static_cast<CZTKPlug*> (ZTK_CreateIZTKPlug (PlugHost::callback, &effect, this, version));
    }
    ~PlugEffect() override { delete plug; }

    // ---- as the host has it ----

    int64_t call (int opcode, int64_t value = 0, float option = 0)
    {
        // Goes through the function pointer and not straight to Dispatch, so that the library has
        // its turn first.
        return effect.dispatcher (&effect, opcode, 0, value, nullptr, option);
    }
    int64_t request (int index, int64_t value = 0, void* pointer = nullptr)
    {
        return effect.dispatcher (&effect, ZTVst2::effVendorSpecific, index, value, pointer, 0);
    }
    void start (int blockSize = 64, float rate = 48000)
    {
        // The rate and the block size have to be known before the effect is switched on.
        call (ZTVst2::effSetSampleRate, 0, rate);
        call (ZTVst2::effSetBlockSize, blockSize);
        call (ZTVst2::effMainsChanged, 1);
    }
    void stop() { call (ZTVst2::effMainsChanged, 0); }

    /** Plays blocks of 64 frames with one pulse at the start of the first, and returns the frame at which it comes back;
        -1 when it doesn't. */
    int delayOfPulse (int numBlocks)
    {
        int found = -1;
        for (int block = 0; block < numBlocks; ++block)
        {
            float in[2][64] = {}, out[2][64];
            // Neither silence nor a pulse, so a block that the library leaves unwritten can't pass
            // for either.
            std::fill_n (&out[0][0], 128, 0.5f);
            in[0][0] = in[1][0] = block == 0 ? 1 : 0;
            float *inputs[] = { in[0], in[1] }, *outputs[] = { out[0], out[1] };
            plug->ProcessZTK (inputs, outputs, 64, 0);
            // Only an exact 1 on both sides at the same frame counts, and the first one stays. A
            // pulse at frame 3 of the third block gives 2 * 64 + 3 = 131. The remaining blocks are
            // played all the same.
            for (int i = 0; i < 64 && found < 0; ++i)
                if (out[0][i] == 1 && out[1][i] == 1)
                    found = block * 64 + i;
        }
        return found;
    }

    // ---- what it is and what it has seen ----

    ZTVst2::AEffect effect{};
    CZTKPlug* plug = nullptr;
    const int32_t pluginID;
    std::map<int, int> calls; ///< from the host or the library, by opcode
    std::vector<int32_t> events;
    int64_t lastKnobMode = -1;
    int32_t latency = -1;
    bool hasFailed = false;
    bool hasText = true;
    bool tellsDelay = false; ///< its host then makes up for it
    std::function<void()> hostHearsDelay;

    int64_t Dispatch (int32_t opcode, int32_t index, int64_t value, void* pointer, float) override
    {
        ++calls[opcode];
        switch (opcode)
        {
            case ZTVst2::effMainsChanged:
                // With the older interface the library does this by itself, and doing it here too
                // would start or stop the plug twice.
                if (isNew)
                    value != 0 ? plug->PreparePlugin() : plug->StopPlugin();
                return 0;
            case ZTVst2::kEffectSetEditKnobMode:
                lastKnobMode = value;
                return 1;
            case ZTVst2::effCanDo:
                return std::strcmp (static_cast<const char*> (pointer), kZTKPluginCanDo) == 0;
            case ZTVst2::effVendorSpecific:
                if (index == kZTKGetPlug)
                    *static_cast<IZTKPlug**> (pointer) = plug;
                // The offset makes an answer from here distinguishable from the library's own, and
                // tells which request it was.
                return index == kZTKGetPlug ? 1 : 1000 + index;
            default:
                return 0;
        }
    }

    int32_t ZTKLoad (int32_t) override { return 500; }
    const char* GetName() override { return "ZTK Plug"; }
    int32_t GetPluginId() override { return pluginID; }
    void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override
    {
        record->recordSize = sizeof (*record);
        record->numResources = record->numBlocks = 1;
        // The record carries only the address, so program is a member and lives as long as the
        // effect; the destructor deletes plug before the members go.
        record->resources[0] = reinterpret_cast<uint64_t> (&program.header);
        record->blocks[0] = { kResourceDM, 32, kZTK2NoLocation, 0 };
        record->numInputs = record->numOutputs = 2;
        record->pluginID = uint32_t (pluginID);
        record->load = 500;
        record->synchInput2 = kZTK2NoSynchInput;
    }
    int32_t GetPluginLatency() override { return 0; }
    void HandleZTKSleep() override {}
    void HandleSetBufferingLatency (int32_t samples, int32_t failed) override
    {
        // latency starts at -1, so the first report counts as a change even when it is 0. A
        // repeated value is still stored but doesn't call hostHearsDelay.
        const bool isOther = std::exchange (latency, samples) != samples;
        hasFailed = failed != 0;
        // Before the call below, so that a host which reads initialDelay in it finds the new
        // value.
        if (tellsDelay)
            effect.initialDelay = samples;
        if (isOther && hostHearsDelay != nullptr)
            hostHearsDelay();
    }
    int32_t OffersZeroLatency() override { return 1; }
    int32_t AcceptsPresetID (int32_t id) override { return id == pluginID; }
    void AdjustPresetFolderPath (char*, int32_t) override {}
    void PluginBarParameterChanged (int32_t, int32_t) override {}
    void AdjustManualPath (char*, int32_t) override {}
    void AdjustWebURL (char*, int32_t) override {}
    void Unused() override {}
    void HandleAUWrapperNotification (int32_t, int64_t) override {}
    bool GetParamTextForValue (int32_t, float, char* text) override
    {
        // strcpy returns its destination, which is never null, so this is true whenever the text
        // has been copied. Without hasText the buffer stays untouched.
        return hasText && std::strcpy (text, "text");
    }
    bool ZTKVendorSpecific (int32_t event, int64_t, void*, float) override
    {
        events.push_back (event);
        return false;
    }
    void ZTKPrepareDSP (int32_t) override {}
    void ZTKStopDSP() override {}

private:
    const bool isNew;
    const ZTK2SmallestResource program;
};

inline ZTVst2::VstIntPtr PlugHost::callback (ZTVst2::AEffect* effect, int opcode, int index,
                                             ZTVst2::VstIntPtr, void* const pointer, float)
{
    // Before the test for a null effect, because the names are also asked for when there is no
    // effect yet, as VendorInfo does.
    if (opcode == ZTVst2::audioMasterGetVendorString || opcode == ZTVst2::audioMasterGetProductString)
        std::strcpy (
            static_cast<char*> (pointer),
            (opcode == ZTVst2::audioMasterGetVendorString ? current->vendor : current->product).c_str());
    if (effect == nullptr)
        return 1;
    auto* const object = static_cast<ZTKEffectObject*> (effect->object);
    return current->answer (static_cast<PlugEffect&> (*object), opcode, index, pointer);
}

inline int64_t PlugHost::answer (PlugEffect& asking, int opcode, int index, void* pointer)
{
    asked.push_back (opcode);
    switch (opcode)
    {
        case ZTVst2::kHostPinConnected:
            // For pins 0 means connected: with connectedPins at 2, pins 0 and 1 give 0 and pin 2
            // gives 1.
            return index < connectedPins ? 0 : 1;
        case ZTVst2::audioMasterCanDo:
            return chains && std::strcmp (static_cast<char*> (pointer), kZTKChainPluginCanDo) == 0;
        case ZTVst2::kHostIOChanged:
            return 1;
        case ZTVst2::kHostVendorSpecific:
        {
            const auto place = std::find (track.begin(), track.end(), &asking);
            // An effect that the test has not put on the track gets 0, and the record stays as it
            // was.
            if (index != kZTKHostGetNeighbors || place == track.end())
                return 0;
            auto& neighbors = *static_cast<CChainPluginNeighborInfo*> (pointer);
            neighbors.position = 3;
            neighbors.previous = place != track.begin() ? &place[-1]->effect : nullptr;
            neighbors.next = place + 1 != track.end() ? &place[1]->effect : nullptr;
            return 1;
        }
        default:
            return 0;
    }
}
