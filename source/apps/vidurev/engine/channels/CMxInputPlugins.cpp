// The plug-in in front of an input's inserts, and its disk channels.

#include "engine/channels/CMxInput.h"
#include "engine/channels/PreampModel.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/plugins/CMxEffect.h"
#include "engine/plugins/KeptPlaces.h"
#include "engine/root/DMixer.h"
#include "engine/services/MixerPluginManager.h"
#include "engine/session/EngineQuestions.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int kNoHardwareChannel = 32;

/** The impedance of the unit's own preamps. */
constexpr int kPreampImpedance = 9200;
} // namespace

CMxInput::EHeader CMxInput::ChooseHeader (bool withoutCustomPreamp)
{
    if (! SupportsPreamp())
        return m_ioType == kIOTalkbackMic ? kTalkbackHeader : kLineHeader;
    return ! withoutCustomPreamp && HasCustomPreamp (false) ? kCustomPreamp : kPreampHeader;
}

void CMxInput::AllocateHeaderPlugin (bool withoutCustomPreamp)
{
    if (m_replacingHeader || IsLinkedRightChannel()) // the left channel's plug-ins serve the pair
        return;

    const auto kind = ChooseHeader (withoutCustomPreamp);
    if (kind != kCustomPreamp && m_preampModel->getPhase() == PreampModel::Phase::awaited)
    {
        m_preampModel->hasLeft();
        SetString (kPropPreampGainCustomDisplayText, kOfflineGainText, kSetUnchanged);
        PreampEffectChanged();
    }
    if (kind == m_headerKind)
    {
        PluginSuspendGraph();
        PluginResumeGraph();
        return;
    }

    if (kind != kCustomPreamp || m_preampModel->mayTakePlace())
        ReplaceHeader (kind);
}

void CMxInput::ReplaceHeader (EHeader kind)
{
    const bool customPreampLeaves = m_headerKind == kCustomPreamp;
    const bool hasChannel = m_hardwareChannel != kNoHardwareChannel;
    if (kind != kCustomPreamp && ! hasChannel && ! customPreampLeaves)
        return; // called again when the input has its channel

    if (customPreampLeaves)
        SetInt (kPropPreampSelectedParam, 0);
    SetString (kPropPreampGainCustomDisplayText, kOfflineGainText, kSetUnchanged);

    auto* plugin = kind == kCustomPreamp ? m_preampModel->getPlugIn()
                   : hasChannel          ? MixerPluginManager::getInstance().CreateInputHeaderPlugin (
                                  static_cast<InputHeaderPluginType> (kind))
                                : nullptr;
    InsertHeader (plugin);
    if (kind == kLineHeader && plugin != nullptr && ! plugin->getParameters().isEmpty())
        plugin->getParameters()[0]->setValue (m_ioType == kIOLine ? 1.0f : 0.0f);
    m_headerKind = hasChannel || kind == kCustomPreamp ? kind : kNoHeader;

    if (kind == kCustomPreamp)
        m_preampModel->hasTakenPlace();
    if (customPreampLeaves)
    {
        KeepPreampGainDown();
        m_preampModel->hasLeft();
        if (SupportsPreamp())
            SetInt (kPropImpedance, kPreampImpedance);
        if (SupportsHiZImpedance())
            SetInt (kPropHiZImpedance, GetTopology()->DefaultHiZImpedance());
    }
    if (IsInUse())
        PluginResume (0);
    if (kind == kCustomPreamp && plugin != nullptr)
        KeptPlaces::get().switchedOn (*plugin);
    CheckHeaderPlace();
}

void CMxInput::CheckHeaderPlace()
{
    if (m_headerKind == kCustomPreamp && IsOnline() && PluginIsErrorDisabled (0))
        m_preampModel->foundNoPlace();
}

void CMxInput::InsertHeader (ZTPlugInInstance* plugin)
{
    // The input keeps its custom preamp while that is switched off; every other header belongs to the row.
    auto* previous = PluginInSlot (0);
    const bool keepPrevious = previous != nullptr && previous == m_preampModel->getPlugIn();
    {
        const StSuppressChainChanged quiet (*this);
        PluginInsert (plugin, 0, true, keepPrevious);
    }
    m_header = {};
    if (plugin != nullptr)
        m_header = { plugin, plugin->getName(), 1, 1 };
    PreampEffectChanged();
}

void CMxInput::DeallocateAllPlugins (bool includingHeader)
{
    if (includingHeader && ! IsLinkedRightChannel())
    {
        InsertHeader (nullptr);
        if (std::exchange (m_headerKind, kNoHeader) == kCustomPreamp)
            m_preampModel->hasLeft();
        const juce::ScopedValueSetter<bool> guard (m_replacingHeader, true);
        Set (kPropCustomIntegratedPreamp, PropValue::FromPointer (nullptr));
    }
    for (auto* effect : TypedChildren<CMxEffect> (*this, kEffect))
        if (PluginInSlot (effect->getUserInsertFXIndexBase()) != nullptr)
            effect->Set (kPropEffectInstance, PropValue::FromPointer (nullptr));
}

bool CMxInput::CheckForDelayCompOverload()
{
    if (! PluginDelayCompIsOverloaded())
        return false;
    EngineQuestions::tell (
        "Input Delay Compensation Exceeded",
        "To maintain input phase alignment, either increase the Input Delay Compensation value "
        "in the Hardware panel within the Vidurev Settings window, or remove some ZTK plug-ins "
        "from the \""
            + GetChannelName (IsStereo()) + "\" input.");
    return true;
}

bool CMxInput::HasPlugIns() const { return HasInserts() || m_preampModel->getPlugIn() != nullptr; }

juce::String CMxInput::PluginStatus (int slot)
{
    const bool isOthersSlot = slot == 0 && PluginInSlot (0) != m_preampModel->getPlugIn();
    return isOthersSlot ? m_preampModel->whyGivenUp() : CMxPluginHelper::PluginStatus (slot);
}

int CMxInput::GetLocalLatency()
{
    int samples = 0;
    for (auto* effect : TypedChildren<CMxEffect> (*this, kEffect))
        samples += effect->GetInt (kPropLatency);
    if (m_preampModel->isOn())
        samples += m_preampModel->getPlugIn()->GetInitialDelay();
    return samples;
}

//======================================================================================================================
Status CMxInput::SetDiskEnabled (bool enabled)
{
    if (m_ioType == kIOVirtual || m_ioType == kIOTalkbackMic || (enabled && IsLinkedRightChannel()))
        return kStatusSilentlyRefused;

    if (enabled)
    {
        if (! _allocateLLMDiskChannel())
            return kStatusOutOfRange;
        PluginSetLLMDiskEnabled (true, m_disk[0].dspPort, m_disk[1].dspPort);
        return kStatusOk;
    }
    if (m_diskSwitch != 0)
        SetBool (kPropLLMDiskSwitch, false);
    _releaseLLMDiskChannel();
    PluginSetLLMDiskEnabled (false, -1, -1);
    return kStatusOk;
}

bool CMxInput::_allocateLLMDiskChannel()
{
    auto* mixer = GetMixer();
    if (mixer == nullptr)
        return false;
    _releaseLLMDiskChannel();
    for (int side = 0; side < (IsStereo() ? 2 : 1); ++side)
    {
        auto& disk = m_disk[side];
        disk.allocation = mixer->AllocateLLMDiskChannel (&disk.dspPort, &disk.name);
        if (disk.allocation == -1)
        {
            _releaseLLMDiskChannel();
            return false;
        }
    }
    m_diskEnabled = 1;
    AnnounceDiskChannels();
    return true;
}

void CMxInput::_releaseLLMDiskChannel()
{
    m_diskEnabled = 0;
    for (auto& disk : m_disk)
    {
        const int held = std::exchange (disk, {}).allocation;
        if (auto* mixer = GetMixer(); mixer != nullptr && held != -1)
            mixer->ReleaseLLMDiskChannel (held);
    }
    AnnounceDiskChannels();
}

void CMxInput::AnnounceDiskChannels()
{
    DoPropertyChangeCallbacks (kPropLLMDiskChannel);
    if (IsStereo())
        DoPropertyChangeCallbacks (kPropLLMDiskChannelR);
}
