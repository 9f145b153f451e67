#include "presets/ZTKCreatorNote.h"
#include "samples/common/SampleEffect.h"

ZTK_IS_MAKERS_PLUG_IN

namespace
{
enum Parameter
{
    kGain,
    kOutputLevel,
    kPad,
    kLowCut,
    kPhase,
    kImpedance,
    kPower,
    kNone = -1
};

constexpr int impedances[] = { 500, 2000, 9200 }; // ohms

SampleEffect::Facts makeFacts()
{
    using P = SampleParameter;
    return { "ZTK Sample Preamp",
             ZTKFourLetters ('Z', 'T', 'S', 'p'),
             kZTKPlugInterfaceWithEvents,
             true,
             700,
             { { "Gain", P::knob, 0, 10, 65, "dB" },
               { "Output", P::knob, 0.5f, -12, 12, "dB" },
               { "Pad", P::switchKey, 0 },
               { "Low Cut", P::switchKey, 0 },
               { "Phase", P::switchKey, 0 },
               { "Impedance", P::steps, 1, 0, 1, "", { "500", "2K", "10K" } },
               { "Power", P::power, 1 } } };
}

/** The parameter behind a property of the channel. */
Parameter parameterOf (ZTKTandorProperty property)
{
    switch (property)
    {
        case kZTKTandorGain:
            return kGain;
        case kZTKTandorOutputLevel:
            return kOutputLevel;
        case kZTKTandorPad:
            return kPad;
        case kZTKTandorLowCut:
            return kLowCut;
        case kZTKTandorPhase:
            return kPhase;
        case kZTKTandorPower:
            return kPower;
        default:
            return kNone;
    }
}
} // namespace

/** A preamp model: in a channel's preamp its knobs are the channel's. */
class SamplePreamp : public SampleEffect
{
public:
    explicit SamplePreamp (ZTVst2::audioMasterCallback host)
        : SampleEffect (host, makeFacts()),
          channel (ZTK_CreateIZTKTandor (channelChanged, this, kZTKTandorInterface))
    {
    }

private:
    static void channelChanged (void* self, ZTKTandorProperty property, float value)
    {
        auto& preamp = *static_cast<SamplePreamp*> (self);
        const auto parameter = parameterOf (property);
        const bool isGain =
            parameter == kGain || parameter == kOutputLevel; // while it is off, the interface's own
        if (parameter != kNone && value >= 0 && (preamp.isOn() || ! isGain))
            preamp.edit (parameter, value);
    }

    int64_t vendorSpecific (int32_t index, int64_t value, void* pointer, float option) override
    {
        const auto answer = channel->vendorSpecific (index, value, pointer, option);
        if (index == ZTKFourLetters ('C', 'H', 'P', 'I') && pointer != nullptr)
        {
            channel->InstallMixerServerCallbacks();
            showKnobs();
        }
        return answer;
    }

    void showKnobs()
    {
        for (const auto knob : { kGain, kOutputLevel, kImpedance })
            parameterChanged (knob);
    }

    void parameterChanged (int index) override
    {
        const auto& parameter = getFacts().parameters[size_t (index)];
        const float value = getValue (index);
        const bool isOn = value >= 0.5f;
        const auto text = parameter.textOf (value) + " " + parameter.unit;
        switch (index)
        {
            case kGain:
                return channel->SetGainKnob (kZTKTandorGain, value, value, text.toRawUTF8());
            case kOutputLevel:
                return channel->SetGainKnob (kZTKTandorOutputLevel, value, value, nullptr);
            case kPad:
                return channel->SetPad (isOn);
            case kLowCut:
                return channel->SetCutFilter (isOn);
            case kPhase:
                return ZTK_SetTandorPhase (channel.get(), isOn);
            case kImpedance:
                return channel->SetImpedance (impedances[parameter.stepOf (value)]);
            case kPower:
                return channel->SetPower (isOn);
            default:
                return;
        }
    }

    void GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override
    {
        SampleEffect::GetZTK2PluginAllocInfo (record);
        if (channel->IsTandorMode())
            channel->AdjustZTK2PluginAllocInfo (record, plug->GetSampleRate(), 0);
        inputLoad = int32_t (record->load) - getFacts().load;
    }

    int32_t ZTKLoad (int32_t forAllocation) override
    {
        return isOn() ? SampleEffect::ZTKLoad (forAllocation) + inputLoad : 0;
    }

    void ZTKPrepareDSP (int32_t state) override
    {
        SampleEffect::ZTKPrepareDSP (state);
        if (! channel->IsTandorMode())
            return;
        channel->DSPSetInitialParameters (plug.get());
        showKnobs();
    }

    const std::unique_ptr<IZTKTandor> channel;
    int32_t inputLoad = 0; ///< of the interface's input stage, which the DSP runs before the model
};

extern "C" ZTK_EXPORT ZTVst2::AEffect* VSTPluginMain (ZTVst2::audioMasterCallback host)
{
    return (new SamplePreamp (host))->start();
}
