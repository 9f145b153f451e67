// Preamp gain, phantom power, and the doors to the plug-in that models a preamp.

#include "engine/channels/CMxInput.h"
#include "engine/channels/Ganging.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/St48VPower.h"
#include "engine/model/StDisableUndo.h"
#include "engine/plugins/CMxPreamp.h"
#include "engine/root/DMixer.h"
#include "engine/root/StHardwareCache.h"

using namespace DMixer;

namespace
{
constexpr float kLowestPreampGain = 10;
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

/** "Off" is an answer, also where it is off already and the user is being asked. */
Status CMxInput::Set (Property property, const PropValue& value, unsigned flags)
{
    if (property == kProp48VEnable && ! value.GetBool())
        St48VPower::wasChanged (GetSpeaker());
    return CMxChannel::Set (property, value, flags);
}

Status CMxInput::Set48V (const PropValue& value, unsigned flags)
{
    // A session never switches phantom power on by itself: what hangs on the input may have changed since it
    // was saved.
    if (value.GetBool() && GetHaveLoadedSession() && St48VPower::isActive()
        && ! StHardwareCache::was48vOn (this))
    {
        St48VPower::set48VPowerLater (*this);
        m_48V = 0;
        return kStatusSilentlyRefused;
    }
    m_48V = value.GetBool();
    St48VPower::wasSwitched (*this, m_48V != 0);
    Gang (kProp48VEnable, value, flags, 0, IsThisInputAPreamp);
    return kStatusOk;
}

void CMxInput::CheckPhantomPower()
{
    if (m_48V == 0 || IsLinkedRightChannel() || ! SupportsPreamp() || St48VPower::isGiven (*this))
        return;
    const St48VPower askForIt (St48VPower::Reason::otherUnit);
    const StDisableUndo noUndo;
    SetBool (kProp48VEnable, false, kSetUntracked);
    St48VPower::set48VPowerLater (*this);
}

//======================================================================================================================
void CMxInput::SetOwnPreampGain (float dB)
{
    if (SupportsPreamp())
        SetCounterpart (kPropGain, dB, kSetUntracked);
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
    return m_preampModel->getPhase() == PreampModel::Phase::awaited ? m_preampModel->getPlugIn()
                                                                    : m_header.instance;
}

bool CMxInput::HasPreampGivenUp() const { return m_preampModel->whyGivenUp().isNotEmpty(); }
void CMxInput::DeferredPreampPowerChange (bool on) { m_preampModel->askForPower (on); }

Status CMxInput::AddPreampListener (Property property, PreampCallbacks::Changed changed, void* refcon,
                                    std::uint64_t& id)
{
    return m_preampModel->addListener (property, changed, refcon, id);
}

Status CMxInput::RemovePreampListener (Property property, std::uint64_t id)
{
    return m_preampModel->removeListener (property, id);
}

void CMxInput::TimerCallback (MixerTimerPriority priority)
{
    if (priority != MixerTimerPriority::high)
        return;
    PushWaitingState();
    m_preampModel->tick();
    PluginProcessGraph();
}
