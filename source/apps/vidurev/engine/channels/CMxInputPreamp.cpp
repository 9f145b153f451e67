// Preamp gain, phantom power, and the custom preamp: a plug-in that models a preamp and controls the real
// one.

#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/Ganging.h"
#include "engine/channels/St48VPower.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StDisableUndo.h"
#include "engine/plugins/CMxPlugIn.h"
#include "engine/plugins/CMxPreamp.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/plugins/StEffectLoader.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/StHardwareCache.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/services/MixerPluginManager.h"
#include "shared/ZTPlugInFiles.h"
#include "vocabulary/PreampCallbacks.h"

using namespace DMixer;

namespace
{
constexpr float kLowestPreampGain = 10;

// A request to a preamp plug-in.
constexpr int kAllocationState = 506;

void requestLatencyWork()
{
    if (auto* root = GetRoot())
    {
        root->RequestDelayCompCheck();
        root->RequestLatencyUpdate();
    }
}
} // namespace

//======================================================================================================================
Status CMxInput::SetGain (float dB, unsigned flags)
{
    m_gainLag.Begin();
    if (auto* right = GetLinkedRightChannel())
        right->m_gainLag.Begin();
    m_gain = dB;

    if (! SupportsPreamp())
    {
        SetCounterpart (kPropGainTapered, ChannelMath::dBToMainFaderTaper (*this, m_gain));
        return kStatusOk;
    }
    m_savedPreampGain = std::max (m_gain, kLowestPreampGain);
    if (HasCustomPreamp (true))
        return kStatusOk; // the plug-in owns the gain, and this one is heard when it has gone

    m_gain = m_savedPreampGain;
    if (! m_converting)
    {
        const juce::ScopedValueSetter<bool> guard (m_converting, true);
        const float position = dBToInputPGATaper (m_gain);
        SetFloat (kPropGainTapered, position, flags);
        if (m_ioType != kIOMadi)
            SetFloat (kPropPreampGainDisplay, position);
    }
    return m_gain == dB ? kStatusOk : kStatusStoredDifferently;
}

Status CMxInput::SetGainTapered (const PropValue& value, unsigned flags)
{
    const float position = value.GetFloat();
    const float change = Ganging::changeOf (m_gainTapered, position, flags);
    m_gainTapered = position;

    if (! SupportsPreamp())
    {
        SetCounterpart (kPropGain, ChannelMath::mainFaderTaperTodB (*this, position));
    }
    else if (! m_converting && ! HasCustomPreamp (true))
    {
        const juce::ScopedValueSetter<bool> guard (m_converting, true);
        SetFloat (kPropPreampGainDisplay, position);
        SetFloat (kPropGain, inputPGATaperTodB (position));
    }
    Gang (kPropGainTapered, value, flags, change, IsThisInputAPreamp);
    return kStatusOk;
}

Status CMxInput::Set48V (const PropValue& value, unsigned flags)
{
    // A session never switches phantom power on by itself: what hangs on the input may have changed since it
    // was saved.
    auto* right = GetLinkedRightChannel();
    const bool hadPower =
        StHardwareCache::was48vOn (this) && (right == nullptr || StHardwareCache::was48vOn (right));
    if (value.GetBool() && GetHaveLoadedSession() && StHardwareCache::isOpen() && ! hadPower
        && St48VPower::isActive())
    {
        St48VPower::set48VPowerLater (*this);
        m_48V = 0;
        return kStatusSilentlyRefused;
    }
    St48VPower::wasChanged (*this);
    m_48V = value.GetBool();
    Gang (kProp48VEnable, value, flags, 0, IsThisInputAPreamp);
    return kStatusOk;
}

//======================================================================================================================
Status CMxInput::SetCustomPreamp (const void* address)
{
    auto* instance = ZTPlugInInstance::FromPointer (address);
    if (instance == nullptr && address != nullptr)
        return kStatusMissingArgument;

    const MixOnItsWay::StTogether fallFirst;
    m_missingPreamp = nullptr;
    auto* previous = m_customPreamp.instance;
    if (previous != nullptr)
    {
        AllocateHeaderPlugin (true);
        RemovePreampListeners();
        PluginDestroy (previous);
    }

    Status status = kStatusOk;
    m_customPreamp = {};
    m_whyPreampGaveUp.clear();
    if (instance != nullptr)
    {
        m_customPreamp = { instance, instance->getName(), 0, 1 };

        // It tells its own gain at once, before it is switched on; the channel's is still wanted when it goes.
        const float gain = m_savedPreampGain;
        status = instance->ConnectPreamp (PreampCallbacks::For (*this)) ? kStatusOk : kStatusMissingArgument;
        const juce::ScopedValueSetter<bool> knobIsTheModels (m_converting, true);
        if (SupportsPreamp())
            SetFloat (kPropGain, gain, kSetUntracked);
    }
    else
    {
        if (previous == nullptr)
            AllocateHeaderPlugin (false);
        requestLatencyWork();
    }

    for (auto property : { kPropCustomIntegratedPreampName, kPropCustomIntegratedPreampPower,
                           kPropCustomIntegratedPreampExists })
        DoPropertyChangeCallbacks (property);
    PreampEffectChanged();
    return status;
}

Status CMxInput::SetCustomPreampPower (int power)
{
    m_deferredPreampPower.reset(); // what the plug-in said before is older
    m_preampLacksPlace = false;
    if (std::exchange (m_whyPreampGaveUp, {}).isNotEmpty())
        TellPluginStatus();
    if (power == m_customPreamp.power)
        return kStatusOk;
    if (power != 0 && StEffectLoader::isActive())
    {
        StEffectLoader::loadTandorPowerLater (*this, true);
        m_customPreamp.power = 0;
        return kStatusStoredDifferently;
    }
    if (power != 0 || m_customPreamp.instance == nullptr)
        SwitchCustomPreamp (power);
    else
        KeptPlaces::get().switchOff (*this, *m_customPreamp.instance, [this] { SwitchCustomPreamp (0); });
    return kStatusOk;
}

void CMxInput::SwitchCustomPreamp (int power)
{
    const MixOnItsWay::StTogether fallFirst;
    if (power != 0 && GetFixedLineMode())
        SetBool (kPropPGADisabledInLineMode, false);
    m_customPreamp.power = power;
    DoPropertyChangeCallbacks (
        kPropCustomIntegratedPreampPower); // before the gain becomes that of another preamp
    AllocateHeaderPlugin (false);
    requestLatencyWork();
}

Status CMxInput::setPreampEffectName (const juce::String& newName)
{
    if (newName.isEmpty())
        m_missingPreamp = nullptr;
    if (newName == m_customPreamp.name)
        return kStatusOk;
    auto* instance =
        MixerPluginManager::getInstance().CreatePluginFromName (ZTPlugInFiles::TruncatePluginName (newName));
    if (instance == nullptr && newName.isNotEmpty())
        return kStatusRefused;

    const auto status = Set (kPropCustomIntegratedPreamp, PropValue::FromPointer (instance));
    if (instance != nullptr && status == kStatusOk)
        SetBool (kPropCustomIntegratedPreampPower, true);
    return status;
}

Status CMxInput::setPreampPreset (const juce::String& preset)
{
    auto* instance = m_customPreamp.instance;
    std::string data;
    if (instance == nullptr || ! CMxPlugIn::ReadPreset (instance->getName(), preset, data)
        || ! instance->LoadPreset (data.data(), data.size()))
        return kStatusStoredDifferently;
    m_customPreampPreset = preset;
    return kStatusOk;
}

void CMxInput::PreampEffectChanged()
{
    if (auto* effect = GetPreampEffect())
        effect->PreampEffectChanged();
    if (auto* right = GetLinkedRightChannel())
        right->PreampEffectChanged();
}

ZTPlugInInstance* CMxInput::GetPreampPlugIn()
{
    if (IsLinkedRightChannel())
        return GetStereoPartner()->GetPreampPlugIn();
    return m_customPreampComes != nullptr ? m_customPreamp.instance : m_header.instance;
}

//======================================================================================================================
Status CMxInput::AddPreampListener (Property property, PreampCallbacks::Changed changed, void* refcon,
                                    std::uint64_t& id)
{
    if (changed == nullptr)
        return kStatusMissingArgument;
    auto listener = std::make_unique<PreampListener> (PreampListener{ property, changed, refcon, 0 });
    const auto call = [] (Property p, const PropValue& value, void* context, CMxObject*) -> Status
    {
        auto* registered = static_cast<PreampListener*> (context);
        registered->changed (p, value, registered->refcon);
        return kStatusOk;
    };
    const auto status = SetPropertyChangeCallback (property, call, listener.get(), listener->id);
    if (status == kStatusOk)
    {
        id = listener->id;
        m_preampListeners.push_back (std::move (listener));
    }
    return status;
}

Status CMxInput::RemovePreampListener (Property property, std::uint64_t id)
{
    const auto status = RemovePropertyChangeCallback (property, id);
    const auto isRemoved = [id] (const auto& listener) { return listener->id == id; };
    m_preampListeners.erase (std::remove_if (m_preampListeners.begin(), m_preampListeners.end(), isRemoved),
                             m_preampListeners.end());
    return status;
}

void CMxInput::RemovePreampListeners()
{
    while (! m_preampListeners.empty())
        RemovePreampListener (m_preampListeners.back()->property, m_preampListeners.back()->id);
}

//======================================================================================================================
void CMxInput::DeferredPreampPowerChange (bool on)
{
    if (PluginGraphIsRunning())
        m_deferredPreampPower = on;
}

void CMxInput::_checkPreampAllocError()
{
    if (m_headerKind == kCustomPreamp && IsOnline() && PluginIsErrorDisabled (0))
    {
        DeferredPreampPowerChange (false);
        m_preampLacksPlace = true;
    }
}

/** The unit's own preamp takes its place. Nobody has chosen that: it is no step of undo, and the session is as it was. */
void CMxInput::GiveUpCustomPreamp (const juce::String& why)
{
    if (why.isEmpty() || ! GetRoot()->DoesUnitAnswer (GetHwId()))
        return; // it has found one meanwhile, or gets one when the unit is back

    const StSuppressDirtying suppress;
    const StDisableUndo noUndo;
    m_whyPreampGaveUp = why;
    SwitchCustomPreamp (0);
}

juce::String CMxInput::PluginStatus (int slot)
{
    const bool isOthersSlot = slot == 0 && PluginInSlot (0) != m_customPreamp.instance;
    return isOthersSlot ? m_whyPreampGaveUp : CMxPluginHelper::PluginStatus (slot);
}

void CMxInput::_checkPreampPower()
{
    const bool lacksPlace = std::exchange (m_preampLacksPlace, false);
    if (const auto power = std::exchange (m_deferredPreampPower, std::nullopt))
    {
        if (lacksPlace)
            GiveUpCustomPreamp (PluginStatus (0));
        else if (*power || m_customPreamp.power != 0) // it may repeat what it was told
            SetBool (kPropCustomIntegratedPreampPower, *power);
    }

    // A preamp that is not in the chain may ask to be switched on.
    if (m_customPreamp.instance != nullptr && m_headerKind != kCustomPreamp)
    {
        int state = 0;
        if (m_customPreamp.instance->vendorSpecific (kAllocationState, 0, &state) != 0 && state == -1)
            SetBool (kPropCustomIntegratedPreampPower, true);
    }
}

void CMxInput::TimerCallback (MixerTimerPriority priority)
{
    if (priority != MixerTimerPriority::high)
        return;
    TakeCustomPreamp();
    PushWaitingState();
    _checkPreampPower();
    if (! IsAnyMicrophone (&PreampSwitch::isSwitching) && std::exchange (m_restorePreampGain, false))
        SetFloat (kPropGain, m_savedPreampGain, kSetUnchanged | kSetUntracked);
    PluginProcessGraph();
}
