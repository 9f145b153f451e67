#pragma once

#include "interface/ZTKPlugInterfaces.h"

#include <cstring>
#include <string>
#include <vector>

/** An effect of the maker without any sound: it has parameters or data, a name, and notes what the library tells it. */
class BarEffect : public ZTKEffectObject, public CZTKPlugCallbackHandler
{
public:
    explicit BarEffect (bool usesChunks, ZTVst2::audioMasterCallback host = answerHost)
    {
        effect.magic = ZTVst2::kEffectMagic;
        effect.dispatcher = [] (ZTVst2::AEffect* e, int opcode, int index, ZTVst2::VstIntPtr value,
                                void* const pointer, float option) -> ZTVst2::VstIntPtr {
            return static_cast<ZTKEffectObject*> (e->object)->Dispatch (opcode, index, value, pointer,
                                                                        option);
        };
        effect.setParameter = [] (ZTVst2::AEffect* e, int index, float value)
        { of (e).values.at (size_t (index)) = value; };
        effect.getParameter = [] (ZTVst2::AEffect* e, int index)
        { return of (e).values.at (size_t (index)); };
        effect.numParams = int (values.size());
        effect.numInputs = effect.numOutputs = 2;
        effect.flags = ZTVst2::effFlagsHasEditor | (usesChunks ? ZTVst2::effFlagsProgramChunks : 0);
        effect.object = static_cast<ZTKEffectObject*> (this);
        effect.uniqueID = 0x5A543032;
        plug = ZTK_CreateIZTKPlug (host, &effect, this, kZTKPlugInterfaceWithEvents);
    }
    ~BarEffect() override { delete plug; }

    /** As the host calls it. */
    int64_t call (int opcode, int index = 0, int64_t value = 0, void* pointer = nullptr)
    {
        return effect.dispatcher (&effect, opcode, index, value, pointer, 0);
    }

    ZTVst2::AEffect effect{};
    IZTKPlug* plug = nullptr;
    std::vector<float> values{ 0.25f, 0.5f };
    std::string chunk{ "\x01\x02\x03", 3 };
    std::string programName = "Warm";

    /** Of what the library tells: "[" and "]" round a preset, "2:1" for the bar's parameters. */
    std::string log;

    int64_t Dispatch (int32_t opcode, int32_t index, int64_t value, void* pointer, float) override
    {
        switch (opcode)
        {
            case ZTVst2::effGetProgramName:
                std::strcpy (static_cast<char*> (pointer), programName.c_str());
                return 1;
            case ZTVst2::effSetProgramName:
                programName = static_cast<const char*> (pointer);
                return 1;
            case ZTVst2::effGetChunk:
                *static_cast<const void**> (pointer) = chunk.data();
                return int64_t (chunk.size());
            case ZTVst2::effSetChunk:
                chunk.assign (static_cast<const char*> (pointer), size_t (value));
                return 1;
            case ZTVst2::effCanDo:
                return std::strcmp (static_cast<const char*> (pointer), kZTKPluginCanDo) == 0;
            case ZTVst2::effVendorSpecific:
                if (index == kZTKGetPlug)
                    *static_cast<IZTKPlug**> (pointer) = plug;
                return index == kZTKGetPlug;
            default:
                return 0;
        }
    }

    int32_t ZTKLoad (int32_t) override { return 100; }
    const char* GetName() override { return "ZTK Bar"; }
    int32_t GetPluginId() override { return 1; }
    void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo*) override {}
    int32_t GetPluginLatency() override { return 0; }
    void HandleZTKSleep() override {}
    void HandleSetBufferingLatency (int32_t, int32_t) override {}
    int32_t OffersZeroLatency() override { return 1; }
    int32_t AcceptsPresetID (int32_t uniqueID) override { return uniqueID == effect.uniqueID; }
    void AdjustPresetFolderPath (char*, int32_t) override {}
    void PluginBarParameterChanged (int32_t parameter, int32_t value) override
    {
        log += std::to_string (parameter) + ":" + std::to_string (value);
    }
    void AdjustManualPath (char* path, int32_t) override { *path = 0; }
    void AdjustWebURL (char* url, int32_t) override { *url = 0; }
    void Unused() override {}
    void HandleAUWrapperNotification (int32_t, int64_t) override {}
    bool GetParamTextForValue (int32_t, float, char*) override { return false; }
    bool ZTKVendorSpecific (int32_t event, int64_t value, void*, float) override
    {
        if (event == kZTKPlugVendorSpecific_LoadingPreset)
            log += value != 0 ? "[" : "]";
        return false;
    }
    void ZTKPrepareDSP (int32_t) override {}
    void ZTKStopDSP() override {}

private:
    static BarEffect& of (ZTVst2::AEffect* e)
    {
        return *static_cast<BarEffect*> (static_cast<ZTKEffectObject*> (e->object));
    }

    static ZTVst2::VstIntPtr answerHost (ZTVst2::AEffect*, int opcode, int, ZTVst2::VstIntPtr,
                                         void* const pointer, float)
    {
        const bool isName =
            opcode == ZTVst2::audioMasterGetVendorString || opcode == ZTVst2::audioMasterGetProductString;
        if (isName)
            std::strcpy (static_cast<char*> (pointer), "Tests");
        return isName;
    }
};
