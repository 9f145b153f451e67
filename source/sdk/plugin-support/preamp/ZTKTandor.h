#pragma once

#include "interface/ZTKPlugInterfaces.h"
#include "library/IZTK2Unknown.h"
#include "vocabulary/PreampCallbacks.h"

#include <array>
#include <optional>

/** Keeps a preamp plug-in and the mixer channel whose preamp it is in step, and adds the preamp's own DSP code to
    the plug-in's.

    A host hands over the channel's properties (PreampCallbacks) in the vendor-specific call "CHPI". Without them
    setters do nothing and getters answer 0. Everything runs on the caller's thread; the plug-in hears of the
    channel's changes on the thread that made them.
*/
class ZTKTandor : public IZTKTandor, public IZTK2Unknown
{
public:
    ZTKTandor (ZTKTandorCallback, void* userData);
    ~ZTKTandor() override;

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override { return 0; }
    uint32_t Release() override { return 0; }

    int64_t vendorSpecific (int selector, int64_t value, void* data, float option) override;
    void InstallMixerServerCallbacks() override;
    void RemoveMixerServerCallbacks() override;
    bool IsTandorMode() override { return hasHost; }

    void ConfigurePrimaryGainKnob (int low, int high) override;
    void SetNumGainStages (unsigned stages) override;
    void SetGainKnob (ZTKTandorProperty knob, float tapered, float display, const char* text) override;

    void SetPower (bool on) override;
    void SetImpedance (int impedance) override;
    int GetImpedance() override;
    void SetHiZImpedance (int ohms) override;
    int GetHiZImpedance() override;
    void SetCutFilter (bool on) override;
    bool GetCutFilter() override;
    void SetPGAGain (float gain) override;
    float GetPGAGain() override;
    void SetInputMeterHeadroom (float headroom) override;
    float GetInputMeterHeadroom() override;
    void SetPad (bool on) override;
    bool GetPad() override;
    bool GetHiZ() override;
    void SetIOType (unsigned type) override;
    int GetIOType() override;

    void AdjustZTK2PluginAllocInfo (ZTK2PluginAllocInfo* info, float rate, unsigned firstBlockId) override;
    void DSPSetInitialParameters (IZTKPlug* plug) override;

    // Behind plain functions.
    void SetPhase (bool isInverted);
    bool GetLowNoisePreamp();

private:
    static constexpr size_t numEchoFlags = 253; // one for each property that a preamp could write

    void set (DMixer::Property, DMixer::PropValue);
    DMixer::PropValue get (DMixer::Property);
    void hostChanged (DMixer::Property, const DMixer::PropValue&);

    const ZTKTandorCallback changed;
    void* const userData;
    PreampCallbacks host{ sizeof (PreampCallbacks), 0x00010001, nullptr, nullptr, nullptr, nullptr, nullptr };
    std::array<std::uint64_t, kZTKNumTandorProperties> registrations{};
    std::array<bool, numEchoFlags> isSetting{}; ///< what the host tells of these is our own doing
    bool isInstalled = false;
    bool isNotified = false; ///< the host's value is on its way to the plug-in
    bool hasHost = false;

    std::optional<uint32_t> firstBlock; ///< of the preamp's parameters on the DSP
    float sampleRate = 0;

    JUCE_DECLARE_NON_COPYABLE (ZTKTandor)
};
