#include "engine/buses/CMxAuxBus.h"

#include "engine/buses/CMxSend.h"
#include "engine/channels/ChannelSends.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/model/CMxMixerTree.h"
#include "engine/root/DMixer.h"
#include "engine/services/MixerPluginManager.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
constexpr int firstInsertSlot = 1;
constexpr int diskSlot = 5;

/** The first of the two meters that belong to a cue send. */
constexpr int firstMeterOf (int send) { return kInputMeterCue1A + 2 * send; }

/** The names of the cue sends that a model has, in order. */
std::vector<const char*> sendsOfModel (const MixerTypeBase* topology)
{
    if (topology == nullptr)
        return {};
    const auto sockets = topology->CueSockets();
    return sockets.empty() ? std::vector<const char*>{ "CUE 1", "CUE 2", "CUE 3", "CUE 4" } : sockets;
}
} // namespace

CMxAuxBus::CMxAuxBus()
    : CMxChannel (kAuxBus, "Aux Bus"), CMxPluginHelper (diskSlot),
      m_faderLevelTapered (ChannelMath::dBToMainFaderTaper (*this, 0)),
      m_diskTrimLevelTapered (m_faderLevelTapered)
{
    CreateMeter (kInputMeterMainA, *this);
    CreateMeter (kInputMeterMainB, *this);
}

CMxAuxBus::~CMxAuxBus()
{
    if (m_diskEnabled)
        _releaseLLMDiskChannel();
    RemoveAllChildrenOfType (kEffect); // they look at the plug-ins
    PluginReleaseAll();
}

void CMxAuxBus::CreateMeter (int index, CMxBase& parent)
{
    const auto& meter = kChannelMeters[index];
    parent.AddChild (std::make_unique<CMxMeter> (
        meter.name, CMxMeter::Forward{ this, meter.level, meter.peak, meter.clip }));
    m_meters[(size_t) index] = static_cast<CMxMeter*> (parent.ChildrenOfType (kMeter).getLast());
}

void CMxAuxBus::AddSend (const char* sendName, int send)
{
    const auto& properties = kChannelSends[kSendCue1 + send];
    AddChild (std::make_unique<CMxSend> (sendName, "cue" + juce::String (send + 1), *this,
                                         CMxSend::Properties{ properties.bypass, properties.level,
                                                              properties.tapered, properties.pan,
                                                              properties.postFaderOverride }));
    auto& node = *ChildrenOfType (kSend).getLast();
    CreateMeter (firstMeterOf (send), node);
    CreateMeter (firstMeterOf (send) + 1, node);
}

void CMxAuxBus::AddedToParent()
{
    MapSendPostFader();
    int send = 0;
    if (auto* mixer = GetMixer())
        for (auto* sendName : sendsOfModel (mixer->GetTopology()))
            AddSend (sendName, send++);
}

void CMxAuxBus::MapSendPostFader()
{
    if (auto* mixer = GetMixer(); mixer != nullptr && GetRelativeIndex() < 2)
        m_owner.AddOwnerMapEntry (mixer, kPropSendPostFader,
                                  GetRelativeIndex() == 0 ? kPropAux1SendPostFader : kPropAux2SendPostFader);
}

Status CMxAuxBus::RemoveAllChildren()
{
    m_meters = {};
    return CMxChannel::RemoveAllChildren();
}

//======================================================================================================================
CMxMixer* CMxAuxBus::GetMixer() { return static_cast<CMxMixer*> (ParentOfType (kMixer)); }

MixerTypeBase* CMxAuxBus::GetTopology()
{
    auto* mixer = GetMixer();
    return mixer != nullptr ? mixer->GetTopology() : nullptr;
}

bool CMxAuxBus::SupportsOutputDestination()
{
    auto* topology = GetTopology();
    return topology != nullptr && topology->SupportsAuxDirectOutput();
}

bool CMxAuxBus::IsInFirewireMode() const { return Mixers::useFirewire(); }

bool CMxAuxBus::IsPostFader (int send)
{
    auto* mixer = GetMixer();
    const bool mixerSwitch =
        mixer != nullptr && mixer->GetBool (kChannelSends[kSendCue1 + send].mixerPostFader);
    return ChannelMath::isPostFader (m_sends[(size_t) send].postFaderOverride, mixerSwitch);
}

juce::uint64 CMxAuxBus::GetHwId()
{
    auto* mixer = GetMixer();
    return mixer != nullptr && mixer->IsOnline() ? mixer->GetStoredDeviceHwID() : 0;
}

void CMxAuxBus::UpdateActiveState()
{
    bool available = true;
    if (auto* topology = GetTopology())
    {
        int buses[2] = {};
        auto* root = CMxMixerTree::get().GetRoot();
        topology->AuxAvailable (root != nullptr ? (unsigned) root->GetInt (kPropSampleRate) : 0, &buses[0],
                                &buses[1]);
        available =
            GetMixer()->GetMultiUnitOrder() == 0 && GetRelativeIndex() < 2 && buses[GetRelativeIndex()] != 0;
    }
    SetBool (kPropActive, m_enabledByUser && available);
}

//======================================================================================================================
void CMxAuxBus::AllocateHeaderPlugin()
{
    if (std::exchange (m_headerAllocated, true))
        return;
    auto* header = MixerPluginManager::getInstance().CreateInputHeaderPlugin (kInputHeaderLine);
    PluginInsert (header, 0, true, false);
    if (m_enabledByUser)
        PluginResume (0);
    m_header = {};
    if (header != nullptr)
        m_header = { header, header->getName(), 1, 1 };
}

void CMxAuxBus::DeallocateAllPlugins (bool includingHeader)
{
    if (includingHeader && PluginInSlot (0) != nullptr)
    {
        PluginRemove (0, true, false);
        m_header = {};
        m_headerAllocated = false;
    }
    for (int i = 0; i < NumChildrenOfType (kEffect); ++i)
        if (PluginInSlot (i + firstInsertSlot) != nullptr)
            FindChild (kEffect, (unsigned) i)->Set (kPropEffectInstance, PropValue::FromPointer (nullptr));
}

void CMxAuxBus::TimerCallback (MixerTimerPriority priority)
{
    if (priority == MixerTimerPriority::high)
        PluginProcessGraph();
}

//======================================================================================================================
void CMxAuxBus::AnnounceDiskChannels()
{
    DoPropertyChangeCallbacks (kPropLLMDiskChannel);
    DoPropertyChangeCallbacks (kPropLLMDiskChannelR);
}

bool CMxAuxBus::_allocateLLMDiskChannel()
{
    _releaseLLMDiskChannel();
    auto* mixer = GetMixer();
    if (mixer == nullptr)
        return false;
    for (auto& channel : m_disk)
    {
        channel.handle = mixer->AllocateLLMDiskChannel (&channel.number, &channel.name);
        if (channel.handle == -1)
        {
            _releaseLLMDiskChannel();
            return false;
        }
    }
    m_diskEnabled = true;
    AnnounceDiskChannels();
    return true;
}

void CMxAuxBus::_releaseLLMDiskChannel()
{
    auto* mixer = GetMixer();
    for (auto& channel : m_disk)
    {
        if (mixer != nullptr && channel.handle != -1)
            mixer->ReleaseLLMDiskChannel (channel.handle);
        channel = {};
    }
    m_diskEnabled = false;
    AnnounceDiskChannels();
}

//======================================================================================================================
void CMxAuxBus::DoMeters (float left, float right, std::uint32_t now, bool clipLeft, bool clipRight,
                          int peakHold, int clipHold, bool postFaderMetering)
{
    const auto update = [&] (int index, float level, bool clipping)
    {
        if (auto* meter = m_meters[(size_t) index])
            meter->Update (level, now, clipping, peakHold, clipHold);
    };

    // No gain makes a signal out of silence.
    const auto amplified = [] (float level, float gain)
    { return level > ZTKMeterValue::floor ? level + gain : ZTKMeterValue::floor; };

    const float shownFader = postFaderMetering ? m_faderLevel : 0.0f;
    update (kInputMeterMainA, amplified (left, shownFader), clipLeft);
    update (kInputMeterMainB, amplified (right, shownFader), clipRight);

    for (int i = 0; i < kNumSends; ++i)
    {
        if (m_meters[(size_t) firstMeterOf (i)] == nullptr)
            continue;
        const auto& send = m_sends[(size_t) i];
        const float sent = ChannelMath::sendLevel (send.level, m_faderLevel, IsPostFader (i));
        for (int side = 0; side < 2; ++side)
        {
            const float level =
                send.bypass ? ZTKMeterValue::floor : amplified (side == 0 ? left : right, sent);
            update (firstMeterOf (i) + side, level, ! send.bypass && ChannelMath::isClipping (level));
        }
    }
}

Status CMxAuxBus::GetMeterProperty (Property property, PropValue& value)
{
    const auto shown = MeterProperty::Find (property);
    const bool isOfAuxSend = shown.meter >= kInputMeterAux1A && shown.meter < kInputMeterCue1A;
    if (shown.meter < 0 || isOfAuxSend)
        return kStatusUnknownProperty;
    if (auto* meter = m_meters[(size_t) shown.meter])
        return meter->Get (shown.own, value);
    if (shown.own == kPropMeterClip)
        value.SetBool (false);
    else
        value.SetFloat (ZTKMeterValue::floor);
    return kStatusOk;
}

//======================================================================================================================
void CMxAuxBus::CallPropertyChangeCallbacks (Property property, const PropValue& value)
{
    CMxChannel::CallPropertyChangeCallbacks (property, value);
    CMxSend::AnnounceChange (*this, property, value);
}

bool CMxAuxBus::AnnounceMixerChange (Property mixerProperty, const PropValue& value)
{
    if (! m_owner.IsTranslatedProperty (mixerProperty))
        return false;
    CallPropertyChangeCallbacks (m_owner.TranslateProperty (mixerProperty), value);
    return true;
}
