#pragma once

#include "interface/ZTK2SmallestResource.h"
#include "interface/ZTKPlugInterfaces.h"
#include "samples/common/SampleParameter.h"

#include <atomic>
#include <memory>

class SampleEditor;

/** What the sample plug-ins have in common: a VST2 effect whose sound comes from the card.

    Each parameter is a word of the DSP program's memory. The host calls everything but parameters and audio on its
    main thread.
*/
class SampleEffect : public ZTKEffectObject, public CZTKPlugCallbackHandler
{
public:
    struct Facts
    {
        const char* name;
        int32_t id;
        ZTKInterfaceVersion version;
        bool usesChunk;
        int32_t load; // in hundredths of a percent of a DSP
        std::vector<SampleParameter> parameters;
    };

    SampleEffect (ZTVst2::audioMasterCallback, Facts);
    ~SampleEffect() override;

    /** Puts the library in front of the effect, whose record the host gets. */
    ZTVst2::AEffect* start();

    int64_t Dispatch (int32_t opcode, int32_t index, int64_t value, void* pointer, float option) override;

    // ---- for the editor ----

    const Facts& getFacts() const { return facts; }
    float getValue (int parameter) const { return values[size_t (parameter)]; }

    /** How the user turns knobs in all programs of the maker. */
    enum KnobMode
    {
        circular,
        relativeCircular,
        linear
    };
    KnobMode getKnobMode() const { return knobMode; }

    /** The user turns a parameter: between a beginning and an end. */
    void beginEdit (int parameter) { askHost (ZTVst2::audioMasterBeginEdit, parameter); }
    void edit (int parameter, float value);
    void endEdit (int parameter) { askHost (ZTVst2::audioMasterEndEdit, parameter); }

    // ---- for the library ----

    int32_t ZTKLoad (int32_t) override { return isOn() ? facts.load : 0; }
    const char* GetName() override { return facts.name; }
    int32_t GetPluginId() override { return facts.id; }
    void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override;
    int32_t GetPluginLatency() override { return 0; }
    void HandleZTKSleep() override {}
    void HandleSetBufferingLatency (int32_t latency, int32_t failed) override;
    int32_t OffersZeroLatency() override { return 1; }
    int32_t AcceptsPresetID (int32_t uniqueID) override { return uniqueID == facts.id; }
    void AdjustPresetFolderPath (char*, int32_t) override {}
    void PluginBarParameterChanged (int32_t, int32_t) override {}
    void AdjustManualPath (char*, int32_t) override {}
    void AdjustWebURL (char*, int32_t) override {}
    void Unused() override {}
    void HandleAUWrapperNotification (int32_t, int64_t) override {}
    bool GetParamTextForValue (int32_t index, float value, char* text) override;
    bool ZTKVendorSpecific (int32_t, int64_t, void*, float) override { return false; }
    void ZTKPrepareDSP (int32_t) override { sendParameters(); }
    void ZTKStopDSP() override {}

protected:
    virtual void parameterChanged (int) {}

    /** 0 when the request isn't known. */
    virtual int64_t vendorSpecific (int32_t, int64_t, void*, float) { return 0; }

    void setValue (int parameter, float value);
    int64_t askHost (int opcode, int index = 0, float option = 0);
    bool hasPower() const { return facts.parameters.back().kind == SampleParameter::power; }
    bool isOn() const { return ! hasPower() || values.back() >= 0.5f; }
    void sendParameters();

    std::unique_ptr<IZTKPlug> plug;

private:
    static SampleEffect& of (ZTVst2::AEffect* effect) { return *static_cast<SampleEffect*> (effect->object); }

    void sendToDSP (int parameter);
    int64_t describe (int parameter, ZTVst2::ParameterProperties&) const;
    int64_t getChunk (void** data);
    void setChunk (const void* data, size_t size);
    ZTVst2::ERect* getEditorSize();
    void setEditorScale (float);

    const ZTVst2::audioMasterCallback host;
    const Facts facts;
    const ZTK2SmallestResource program;
    ZTVst2::AEffect effect{};
    std::vector<std::atomic<float>> values;
    KnobMode knobMode = linear;
    juce::String programName{ "Default" };
    juce::MemoryBlock chunk;
    ZTVst2::ERect editorSize{};
    std::unique_ptr<SampleEditor> editor;
    float editorScale = 1;
};
