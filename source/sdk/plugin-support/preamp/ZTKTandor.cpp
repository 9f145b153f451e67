#include "preamp/ZTKTandor.h"

#include "preamp/PreampProgram.h"

using namespace DMixer;

namespace
{
struct Shared
{
    Property property;
    PropertyType type;
};

/** What plug-in and channel tell each other, in the plug-in's numbering. The gain stages stand first. */
constexpr Shared shared[] = {
    { kPropGainTapered, kPTFloat },
    { kPropPreampOutputLevelTapered, kPTFloat },
    { kPropPreampCleanOutputLevelTapered, kPTFloat },
    { kPropIOType, kPTInt },
    { kPropHiZ, kPTBoolean },
    { kPropPad, kPTBoolean },
    { kPropPhaseInvert, kPTBoolean },
    { kPropLowCut, kPTBoolean },
    { kPropPreampSelectedParam, kPTInt },
    { kPropCustomIntegratedPreampPower, kPTBoolean },
};

/** The display that goes with each gain stage. */
constexpr Property gainDisplays[] = { kPropPreampGainDisplay, kPropPreampOutputLevelDisplay,
                                      kPropPreampCleanOutputLevelDisplay };

const Shared* findShared (Property property)
{
    const auto* const found = std::find_if (std::begin (shared), std::end (shared),
                                            [=] (const Shared& row) { return row.property == property; });
    return found != std::end (shared) ? found : nullptr;
}

float toFloat (PropertyType type, const PropValue& value)
{
    if (type == kPTFloat)
        return value.GetFloat();
    return type == kPTBoolean ? (value.GetBool() ? 1.0f : 0.0f) : (float) value.GetInt();
}

int nearestHiZImpedance (int ohms)
{
    constexpr int steps[] = { 22000, 47000, 70000, 100000, 230000, 436000, 1000000, 2200000 };
    const auto* const above = std::lower_bound (std::begin (steps), std::end (steps), ohms);
    if (above == std::begin (steps))
        return steps[0];
    if (above == std::end (steps))
        return above[-1];
    return ohms - above[-1] < *above - ohms ? above[-1] : *above;
}

/** What a host with a preamp channel asks. */
enum Request : int32_t
{
    supportsPreamp = ZTKFourLetters ('C', 'H', 'S', 'P'),
    interfaceVersion = ZTKFourLetters ('C', 'H', 'I', 'V'),
    takeCallbacks = ZTKFourLetters ('C', 'H', 'P', 'I')
};
} // namespace

//======================================================================================================================
IZTKTandor* ZTK_CreateIZTKTandor (ZTKTandorCallback callback, void* userData, uint32_t version)
{
    auto tandor = std::make_unique<ZTKTandor> (callback, userData);
    void* object = nullptr;
    if (ZTFAILED (tandor->QueryInterface (version, &object)))
        return nullptr;
    return tandor.release();
}

ZTKTandor::ZTKTandor (ZTKTandorCallback callback, void* data) : changed (callback), userData (data)
{
    static_assert (std::size (shared) == kZTKNumTandorProperties);
}

ZTKTandor::~ZTKTandor() { RemoveMixerServerCallbacks(); }

ZTK2Status ZTKTandor::QueryInterface (ZTK2Interface id, void** object)
{
    const bool isKnown = id == kZTKTandorInterface;
    *object = isKnown ? static_cast<IZTKTandor*> (this) : nullptr;
    return isKnown ? kZTK2OK : kZTK2ErrInvalidInterface;
}

int64_t ZTKTandor::vendorSpecific (int selector, int64_t, void* data, float)
{
    switch (selector)
    {
        case supportsPreamp:
            if (data != nullptr)
                *static_cast<int64_t*> (data) = 1;
            return 1;
        case interfaceVersion:
            if (data != nullptr)
                *static_cast<int64_t*> (data) = 0x00010001;
            return 1;
        case takeCallbacks:
            hasHost = data != nullptr;
            if (hasHost)
            {
                // Callbacks belong to the host that they were registered with.
                const bool wasInstalled = isInstalled;
                RemoveMixerServerCallbacks();
                std::memcpy (&host, data, sizeof (host));
                if (wasInstalled)
                    InstallMixerServerCallbacks();
            }
            return 1;
        default:
            return 0;
    }
}

//======================================================================================================================
void ZTKTandor::InstallMixerServerCallbacks()
{
    if (isInstalled || host.setPropChangedCallback == nullptr)
        return;

    isInstalled = true;
    const auto tell = [] (Property property, const PropValue& value, void* refcon)
    { static_cast<ZTKTandor*> (refcon)->hostChanged (property, value); };
    for (size_t i = 0; i < kZTKNumTandorProperties; ++i)
        host.setPropChangedCallback (host.context, shared[i].property, tell, this, registrations[i]);

    // The plug-in's switches start as the channel's are; its gain knobs stay where they were saved.
    for (size_t i = std::size (gainDisplays); i < kZTKNumTandorProperties; ++i)
        hostChanged (shared[i].property, get (shared[i].property));
}

void ZTKTandor::RemoveMixerServerCallbacks()
{
    if (! std::exchange (isInstalled, false) || host.removePropChangedCallback == nullptr)
        return;

    for (size_t i = 0; i < kZTKNumTandorProperties; ++i)
        host.removePropChangedCallback (host.context, shared[i].property,
                                        std::exchange (registrations[i], 0));
}

void ZTKTandor::hostChanged (Property property, const PropValue& value)
{
    const auto* const row = findShared (property);
    if (changed == nullptr || row == nullptr || isSetting[(size_t) property])
        return;

    // What the plug-in sets meanwhile may make the host tell of other properties.
    const juce::ScopedValueSetter<bool> notification (isNotified, true);
    changed (userData, (ZTKTandorProperty) (row - shared), toFloat (row->type, value));
}

void ZTKTandor::set (Property property, PropValue value)
{
    if (host.setProp == nullptr)
        return;

    const juce::ScopedValueSetter<bool> setting (isSetting[(size_t) property], true);
    host.setProp (host.context, property, value);
}

PropValue ZTKTandor::get (Property property)
{
    PropValue value;
    if (host.getProp != nullptr)
        host.getProp (host.context, property, value);
    return value;
}

//======================================================================================================================
void ZTKTandor::ConfigurePrimaryGainKnob (int low, int high)
{
    set (kPropPreampInputKnobSteps, PropValue::FromInt (high * 16 + low));
}

void ZTKTandor::SetNumGainStages (unsigned stages)
{
    // No echo flag: the plug-in shall hear of it, as of a knob that the channel has moved.
    auto unused = PropValue::FromFloat (-1.0f);
    if (stages == 2 && host.setProp != nullptr)
        host.setProp (host.context, kPropPreampOutputLevelTapered, unused);
}

void ZTKTandor::SetGainKnob (ZTKTandorProperty knob, float tapered, float display, const char* text)
{
    const auto stage = (size_t) knob;
    if (stage >= std::size (gainDisplays))
        return;

    if (! isNotified)
        set (shared[stage].property, PropValue::FromFloat (tapered));
    set (gainDisplays[stage], PropValue::FromFloat (display));
    if (stage == 0)
    {
        PropValue custom;
        juce::String::fromUTF8 (text != nullptr ? text : "")
            .copyToUTF8 (reinterpret_cast<char*> (custom.bytes), PropValue::kSize);
        set (kPropPreampGainCustomDisplayText, custom);
    }
}

void ZTKTandor::SetPower (bool on) { set (kPropCustomIntegratedPreampPower, PropValue::FromBool (on)); }
void ZTKTandor::SetImpedance (int impedance) { set (kPropImpedance, PropValue::FromInt (impedance)); }
int ZTKTandor::GetImpedance() { return get (kPropImpedance).GetInt(); }
void ZTKTandor::SetHiZImpedance (int ohms)
{
    set (kPropHiZImpedance, PropValue::FromInt (nearestHiZImpedance (ohms)));
}
int ZTKTandor::GetHiZImpedance() { return get (kPropHiZImpedance).GetInt(); }
void ZTKTandor::SetCutFilter (bool on) { set (kPropLowCut, PropValue::FromBool (on)); }
bool ZTKTandor::GetCutFilter() { return get (kPropLowCut).GetInt() == 1; }
void ZTKTandor::SetPGAGain (float gain) { set (kPropPreampInputPGAGain, PropValue::FromFloat (gain)); }
float ZTKTandor::GetPGAGain() { return get (kPropPreampInputPGAGain).GetFloat(); }
void ZTKTandor::SetInputMeterHeadroom (float headroom)
{
    set (kPropPreampInputMeterOffset, PropValue::FromFloat (headroom));
}
float ZTKTandor::GetInputMeterHeadroom() { return get (kPropPreampInputMeterOffset).GetFloat(); }
void ZTKTandor::SetPad (bool on) { set (kPropPad, PropValue::FromBool (on)); }
bool ZTKTandor::GetPad() { return get (kPropPad).GetInt() == 1; }
bool ZTKTandor::GetHiZ() { return get (kPropHiZ).GetInt() == 1; }
void ZTKTandor::SetIOType (unsigned type)
{
    if (type <= 1)
        set (kPropIOType, PropValue::FromInt ((int) type));
}
int ZTKTandor::GetIOType() { return get (kPropIOType).GetInt(); }
void ZTKTandor::SetPhase (bool isInverted) { set (kPropPhaseInvert, PropValue::FromBool (isInverted)); }
bool ZTKTandor::GetLowNoisePreamp() { return get (kPropLowNoisePreamps).GetInt() == 1; }

//======================================================================================================================
void ZTKTandor::AdjustZTK2PluginAllocInfo (ZTK2PluginAllocInfo* info, float rate, unsigned firstBlockId)
{
    firstBlock.reset();
    if (! PreampProgram::hasRoom (*info))
    {
        std::fprintf (stderr,
                      "The plug-in leaves no room for the preamp's DSP code, so it runs without it.\n");
        return;
    }
    sampleRate = rate;
    firstBlock = PreampProgram::append (*info, rate, firstBlockId);
}

void ZTKTandor::DSPSetInitialParameters (IZTKPlug* plug)
{
    if (firstBlock && plug != nullptr)
        PreampProgram::setInitialParameters (*plug, *firstBlock, sampleRate);
}

//======================================================================================================================
void ZTK_SetTandorPhase (IZTKTandor* channel, bool isInverted)
{
    if (channel != nullptr)
        static_cast<ZTKTandor*> (channel)->SetPhase (isInverted);
}

bool ZTK_GetTandorLowNoisePreamp (IZTKTandor* channel)
{
    return channel != nullptr && static_cast<ZTKTandor*> (channel)->GetLowNoisePreamp();
}
