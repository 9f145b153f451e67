#include "engine/plugins/CMxPluginHelper.h"

#include "device-info/CZTK2Info.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/St48VPower.h"
#include "engine/model/StDisableUndo.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/StSuspendResume.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/services/MixerPluginManager.h"
#include "platform/app/ZTSafeParser.h"

namespace
{
/** Requests to a hosted plug-in, in the maker's own numbers. */
enum Request : int
{
    kGetErrorState = 506,
    kSuppressOverloadMessages = 528,
    kDiskAboutToBeEnabled = 530
};

/** What kGetErrorState can be asked. */
enum ErrorQuestion : int
{
    kIsErrorDisabled = 0,
    kDelayCompIsOverloaded = 1
};

/** Parameters of the disk plug-in. */
enum DiskParameter : int
{
    kDiskLeft,
    kDiskRight,
    kInputGain,
    kDiskGain
};

constexpr float diskChannelScale = 128.0f;
constexpr int lastSlotBeforeSendPoint = 4;
constexpr int noHardwareChannel = 32;
constexpr int stateVersion = 1;

constexpr std::size_t neighborsRecordSize = 64;
constexpr std::size_t mixerInfoRecordSize = 56;

/** The number that the plug-ins of one pass over a chain are told; never 0 or -1. */
int nextTransaction()
{
    static int last = 0;
    last = last == std::numeric_limits<int>::max() ? 1 : last + 1;
    return last;
}

enum class Obstacle
{
    unitIsAway,
    unitIsSwitchedOff,
    noRoom
};

/** Why a unit has no place for a plug-in. */
Obstacle findObstacle (juce::uint64 unit)
{
    ZTK2DeviceInfo record{};
    auto* info = DMixer::GetZTK2Info();
    if (unit == 0 || info == nullptr
        || info->GetDeviceInfoForHwID (unit, &record, sizeof (record)) != kZTK2OK)
        return Obstacle::unitIsAway;
    return record.allocationEnabled == 0 ? Obstacle::unitIsSwitchedOff : Obstacle::noRoom;
}

const char* describe (Obstacle obstacle)
{
    switch (obstacle)
    {
        case Obstacle::unitIsAway:
            return "The interface is not connected.";
        case Obstacle::unitIsSwitchedOff:
            return "The interface is switched off for plug-ins.";
        default:
            return "There is no room on the DSPs.";
    }
}
} // namespace

bool CMxPluginHelper::sIgnoreSuspendAndResume = false;

//======================================================================================================================
CMxPluginHelper::CMxPluginHelper (int diskSlot) : m_slots ((size_t) diskSlot + 1), m_diskSlot (diskSlot)
{
    if (auto* root = DMixer::GetRoot())
    {
        m_sampleRate = root->GetInt (kPropSampleRate);
        m_blockSize = root->GetInt (kPropBufferSize);
        m_tempo = root->GetFloat (kPropTempo);
    }
    PluginInsert (MixerPluginManager::getInstance().CreateLLMPlugin(), m_diskSlot, false, false);
}

CMxPluginHelper::~CMxPluginHelper() { PluginReleaseAll(); }

void CMxPluginHelper::PluginReleaseAll()
{
    suspendAndDisconnect();
    PluginEndGraph();
    StSuspendResume::deleteHelper (this);
    ChainWiring::get().remove (*this);
    for (int slot = 0; slot < PluginSlotCount(); ++slot)
        PluginInsert (nullptr, slot, false, false);
}

void CMxPluginHelper::PluginDestroy (ZTPlugInInstance* instance)
{
    MixerPluginManager::getInstance().DestroyPlugin (instance);
}

//======================================================================================================================
ZTPlugInInstance* CMxPluginHelper::PluginInSlot (int slot) const
{
    return juce::isPositiveAndBelow (slot, PluginSlotCount()) ? m_slots[(size_t) slot].plugin : nullptr;
}

bool CMxPluginHelper::HasInserts() const
{
    bool hasInsert = false;
    for (int slot = 1; slot < m_diskSlot; ++slot)
        hasInsert |= PluginInSlot (slot) != nullptr;
    return hasInsert;
}

std::vector<std::vector<double>> CMxPluginHelper::GetPluginSettings() const
{
    std::vector<std::vector<double>> plugIns;
    for (int slot = 0; slot < m_diskSlot; ++slot)
    {
        if (! HasPlugIns() || ! PluginExistsAndResumed (slot))
            continue;
        auto& plugIn = *PluginInSlot (slot);
        if (MixerPluginManager::getInstance().PluginSupportsType (plugIn.getName(), kPluginInputHeader))
            continue; // the channel's own input stage comes and goes with the others, and changes no sound
        auto& settings = plugIns.emplace_back (1, plugIn.getEffect()->uniqueID);
        for (const auto* parameter : plugIn.getParameters())
            settings.push_back (parameter->getValue());
    }
    return plugIns;
}

void CMxPluginHelper::PlugInsMove()
{
    if (auto* mix = MixOnItsWay::get(); mix != nullptr && HasPlugIns())
        for (int side = 0; side < m_channels; ++side)
            mix->getPlugIns().move (GetHwId(), static_cast<unsigned> (m_hardwareChannel + side), ServesAux());
}

void CMxPluginHelper::PluginSilence()
{
    PlugInsMove();
    for (int side = 0; side < m_channels && HasPlugIns(); ++side)
        MixOnItsWay::get()->silence (GetHwId(), static_cast<unsigned> (m_hardwareChannel + side));
}

void CMxPluginHelper::PluginSilenceMeanwhile()
{
    auto* mix = MixOnItsWay::get();
    for (int side = 0; side < m_channels && mix != nullptr && mix->doesMuchChange() && HasPlugIns(); ++side)
        mix->silenceMeanwhile (GetHwId(), static_cast<unsigned> (m_hardwareChannel + side));
}

bool CMxPluginHelper::PluginExistsAndResumed (int slot) const
{
    return PluginInSlot (slot) != nullptr && m_slots[(size_t) slot].active;
}

void CMxPluginHelper::PluginInsert (ZTPlugInInstance* instance, int slot, bool reconnect, bool keepPrevious)
{
    if (slot < 0)
        return;
    if (reconnect)
        suspendAndDisconnect();

    if (slot >= PluginSlotCount())
    {
        slot = PluginSlotCount();
        m_slots.emplace_back();
    }
    auto& node = m_slots[(size_t) slot];

    if (auto* previous = std::exchange (node.plugin, nullptr); previous != nullptr && previous != instance)
    {
        previous->removeListener (this);
        const auto playing = std::find (m_playingOn.begin(), m_playingOn.end(), previous);
        if (playing != m_playingOn.end() && keepPrevious)
            m_playingOn.erase (playing);
        if (playing == m_playingOn.end() || keepPrevious)
            endPlugIn (*previous, keepPrevious);
    }

    node = { instance, false };
    if (instance != nullptr)
    {
        instance->SetHost (this);
        if (slot != m_diskSlot)
            instance->addListener (this);
    }

    if (reconnect)
        resumeAndConnect();
}

void CMxPluginHelper::endPlugIn (ZTPlugInInstance& plugIn, bool keep)
{
    auto& chained = m_chain.plugIns;
    chained.erase (std::remove (chained.begin(), chained.end(), &plugIn), chained.end());
    if (m_chain.sendPoint == &plugIn)
        m_chain.sendPoint = nullptr;
    plugIn.releaseResources();
    plugIn.SetHost (nullptr);
    if (! keep)
        PluginDestroy (&plugIn);
}

void CMxPluginHelper::PluginRemoveGraph()
{
    suspendAndDisconnect();
    for (int slot = 0; slot < PluginSlotCount(); ++slot)
        PluginInsert (nullptr, slot, false, false);
    resumeAndConnect();
}

void CMxPluginHelper::PluginSuspend (int slot)
{
    if (PluginInSlot (slot) == nullptr)
        return;
    suspendAndDisconnect();
    m_slots[(size_t) slot].active = false;
    resumeAndConnect();
}

void CMxPluginHelper::PluginResume (int slot)
{
    if (PluginInSlot (slot) == nullptr)
        return;
    suspendAndDisconnect();
    suppressDSPOverloadErrorMessages (false);
    m_slots[(size_t) slot].active = true;
    resumeAndConnect();
}

//======================================================================================================================
void CMxPluginHelper::PluginSystemEnableGraph (bool reconnect)
{
    m_systemEnabled = true;
    if (reconnect && m_userEnabled)
        resumeAndConnect();
}

void CMxPluginHelper::PluginSystemDisableGraph()
{
    if (isGraphEnabled())
        suspendAndDisconnect();
    m_systemEnabled = false;
}

void CMxPluginHelper::PluginUserEnableGraph (bool reconnect)
{
    m_userEnabled = true;
    if (PluginInSlot (0) != nullptr)
        m_slots[0].active = true; // a header that came while the channel was off is still suspended
    if (reconnect && m_systemEnabled)
        resumeAndConnect();
}

void CMxPluginHelper::PluginUserDisableGraph()
{
    if (isGraphEnabled())
        suspendAndDisconnect();
    m_userEnabled = false;
}

void CMxPluginHelper::suspendAndDisconnect()
{
    PlugInsMove();
    if (sIgnoreSuspendAndResume || StSuspendResume::suspendAndDisconnect (this))
        return;
    if (ChainWiring::get().remove (*this) && m_isApart)
        return;

    if (std::exchange (m_processing, false))
        m_playingOn = findActive();
    m_isApart = true;
    if (auto* mix = MixOnItsWay::get(); mix == nullptr || ! mix->getPlugIns().keepsChains())
        PluginEndGraph();
}

const CMxPluginHelper::PluginNodeInfo* CMxPluginHelper::findNode (const ZTPlugInInstance* plugIn) const
{
    const auto node = std::find_if (m_slots.begin(), m_slots.end(),
                                    [plugIn] (const auto& other) { return other.plugin == plugIn; });
    return node != m_slots.end() ? &*node : nullptr;
}

void CMxPluginHelper::PluginEndGraph()
{
    if (! m_isApart || (m_chain.plugIns.empty() && m_playingOn.empty()))
        return;
    const StSuppressDirtying suppress;
    for (auto* plugIn : std::exchange (m_playingOn, {}))
        if (findNode (plugIn) != nullptr)
            plugIn->releaseResources();
        else
            endPlugIn (*plugIn, false);
    m_chain = {};
    PluginChainChanged();
}

void CMxPluginHelper::PluginMakeRoom()
{
    const auto comesBack = [this] (const auto* plugIn)
    {
        const auto* node = findNode (plugIn);
        return node != nullptr && node->active;
    };
    if (! ChainWiring::get().waits (*this) || m_chain.place != findPlace()
        || ! std::all_of (m_playingOn.begin(), m_playingOn.end(), comesBack))
        PluginEndGraph();
}

void CMxPluginHelper::resumeAndConnect()
{
    PlugInsMove();
    if (sIgnoreSuspendAndResume || StSuspendResume::resumeAndConnect (this) || ChainWiring::get().add (*this))
        return;

    const StSuppressDirtying suppress;
    const StDisableUndo noUndo; // what plug-ins report as they start is nobody's doing
    auto chain = findChain();
    const bool staysAsItIs = isAsBefore (chain);
    if (staysAsItIs)
        m_playingOn.clear();
    else
        PluginEndGraph();
    m_isApart = false;
    m_chain = std::move (chain);
    for (auto* plugin : m_chain.plugIns)
        plugin->SetChannelCount (m_channels);
    m_audio.setSize (m_channels, m_blockSize);
    m_audio.clear();
    PluginSetTempo (m_tempo);
    if (! isGraphEnabled())
        return;

    for (auto* plugin : findActive())
        if (! staysAsItIs)
            plugin->prepareToPlay (m_sampleRate, m_blockSize);
    m_processing = true;
    PluginProcessGraph(); // which takes their settings to the DSP before the sound passes them
    if (! staysAsItIs)
    {
        PluginChainChanged();
        PluginProcessGraph(); // and now the sound, which has been without them since the last chain
    }
    TellPluginStatus();
}

std::vector<ZTPlugInInstance*> CMxPluginHelper::findActive() const
{
    std::vector<ZTPlugInInstance*> active;
    for (const auto& node : m_slots)
        if (node.plugin != nullptr && node.active)
            active.push_back (node.plugin);
    return active;
}

CMxPluginHelper::Place CMxPluginHelper::findPlace()
{
    return { GetHwId(), m_hardwareChannel, m_channels, m_delayCompGroup, m_blockSize, m_sampleRate };
}

/** Whoever was taken apart and is put together in the same way plays on, and no take notices. Plug-ins without a place try again
    to get one. */
bool CMxPluginHelper::isAsBefore (const Chain& chain)
{
    bool isSame =
        isGraphEnabled() && ! m_playingOn.empty() && m_playingOn == findActive() && chain == m_chain;
    for (int slot = 0; slot < PluginSlotCount() && isSame; ++slot)
        isSame = ! PluginExistsAndResumed (slot) || ! PluginIsErrorDisabled (slot);
    return isSame;
}

CMxPluginHelper::Chain CMxPluginHelper::findChain()
{
    Chain chain;
    chain.place = findPlace();
    std::size_t afterSendPoint = 0;
    m_sendsBeforeInserts = m_sendBeforeInserts;
    if (auto* mix = MixOnItsWay::get())
        m_sendsBeforeInserts = mix->getPlugIns().wireTakes (GetHwId(), PluginGetHardwareChannel(), m_channels,
                                                            m_sendBeforeInserts);

    for (int slot = 0; slot < (m_headerOnly ? 1 : PluginSlotCount()); ++slot)
    {
        if (slot == m_diskSlot || ! PluginExistsAndResumed (slot))
            continue;
        chain.plugIns.push_back (PluginInSlot (slot));
        if (slot <= (m_sendsBeforeInserts ? 0 : lastSlotBeforeSendPoint))
        {
            chain.sendPoint = chain.plugIns.back();
            afterSendPoint = chain.plugIns.size();
        }
    }
    if (! m_headerOnly && chain.sendPoint != nullptr && PluginExistsAndResumed (m_diskSlot))
        chain.plugIns.insert (chain.plugIns.begin() + (std::ptrdiff_t) afterSendPoint,
                              PluginInSlot (m_diskSlot));
    return chain;
}

bool CMxPluginHelper::PluginMoveSendPoint()
{
    if (! m_sendsBeforeInserts || m_sendBeforeInserts || ! PluginGraphIsRunning())
        return false;
    resumeAndConnect(); // it plays on until its turn
    return true;
}

void CMxPluginHelper::PluginChainChanged()
{
    if (m_chainChangedSuppressed || ! m_playingOn.empty())
        return;
    const int transaction = nextTransaction();
    for (const auto& node : m_slots)
        if (node.plugin != nullptr && node.active)
            node.plugin->chainChanged (transaction);

    bool foundNoPlace = false;
    for (int slot = 0; slot < PluginSlotCount(); ++slot)
        foundNoPlace =
            foundNoPlace || (m_processing && PluginExistsAndResumed (slot) && PluginIsErrorDisabled (slot));
    if (auto* root = DMixer::GetRoot(); root != nullptr && foundNoPlace)
        root->PluginLacksRoom();
}

//======================================================================================================================
void CMxPluginHelper::PluginSetTempo (float tempo)
{
    m_tempo = tempo;
    for (const auto& node : m_slots)
        if (node.plugin != nullptr)
        {
            auto& time = *node.plugin->getHostTimeInfo();
            time.tempo = tempo;
            time.flags |= ZTVst2::kVstTempoValid | ZTVst2::kVstTransportPlaying;
        }
}

void CMxPluginHelper::PluginSetDelayCompGroup (int group, bool reconnect)
{
    if (group == m_delayCompGroup)
        return;
    suspendAndDisconnect();
    m_delayCompGroup = group;
    if (reconnect)
        resumeAndConnect();
}

bool CMxPluginHelper::AskErrorState (int slot, int question)
{
    int answer = 0;
    auto* plugin = PluginInSlot (slot);
    return plugin != nullptr && plugin->vendorSpecific (kGetErrorState, question, &answer) != 0
           && answer != 0;
}

bool CMxPluginHelper::PluginIsErrorDisabled (int slot) { return AskErrorState (slot, kIsErrorDisabled); }

/** Whether a plug-in has yet to be given its place: what it says of itself is older. */
bool CMxPluginHelper::isOnItsWay (int slot) const
{
    return ! m_processing || (m_headerOnly && slot != 0) || ChainWiring::get().waits (*this);
}

juce::String CMxPluginHelper::PluginStatus (int slot)
{
    if (! PluginExistsAndResumed (slot) || ! isGraphEnabled())
        return {};

    const auto unit = GetHwId();
    const bool runs = unit != 0 && (isOnItsWay (slot) || ! PluginIsErrorDisabled (slot));
    return runs ? juce::String() : describe (findObstacle (unit));
}

bool CMxPluginHelper::PluginLacksPlace (int slot)
{
    return m_processing && PluginExistsAndResumed (slot) && PluginIsErrorDisabled (slot)
           && findObstacle (GetHwId()) != Obstacle::unitIsSwitchedOff;
}

void CMxPluginHelper::TellPluginStatus()
{
    m_wasAnySilent = true; // the next look finds out
    if (auto* channel = dynamic_cast<CMxBase*> (this); channel != nullptr && DMixer::GetRoot() != nullptr)
        DMixer::GetRoot()->UpdateEffectStatusForChannel (*channel, false);
}

void CMxPluginHelper::CheckPluginStatus()
{
    bool isAnySilent = false;
    for (int slot = 0; slot < PluginSlotCount(); ++slot)
        isAnySilent = isAnySilent || (PluginExistsAndResumed (slot) && PluginStatus (slot).isNotEmpty());
    if (m_wasAnySilent || isAnySilent)
        TellPluginStatus();
    m_wasAnySilent = isAnySilent;
}

bool CMxPluginHelper::PluginRetry (int slot)
{
    const StSuppressDirtying suppress;
    const StDisableUndo noUndo;
    auto& plugin = *PluginInSlot (slot);
    plugin.vendorSpecific (kSuppressOverloadMessages, 1, nullptr);
    plugin.releaseResources();
    plugin.prepareToPlay (m_sampleRate, m_blockSize);
    PluginChainChanged();
    return ! PluginIsErrorDisabled (slot);
}

bool CMxPluginHelper::PluginDelayCompIsOverloaded() { return AskErrorState (0, kDelayCompIsOverloaded); }

void CMxPluginHelper::suppressDSPOverloadErrorMessages (bool suppress)
{
    for (int slot = 0; slot < (m_headerOnly ? 1 : PluginSlotCount()); ++slot)
        if (auto* plugin = PluginInSlot (slot))
            plugin->vendorSpecific (kSuppressOverloadMessages, suppress ? 1 : 0, nullptr);
}

//======================================================================================================================
void CMxPluginHelper::SetDiskParameter (int index, float value)
{
    if (auto* disk = PluginInSlot (m_diskSlot))
        if (auto* parameter = disk->getParameters()[index])
            parameter->setValue (value);
}

void CMxPluginHelper::PluginSetLLMDiskEnabled (bool enabled, int left, int right)
{
    auto* disk = PluginInSlot (m_diskSlot);
    if (disk == nullptr)
        return;

    if (enabled)
    {
        const auto channelValue = [] (int channel)
        { return channel == -1 ? 1.0f : (float) channel / diskChannelScale; };
        disk->vendorSpecific (kDiskAboutToBeEnabled, 1, nullptr);
        SetDiskParameter (kDiskLeft, channelValue (left));
        SetDiskParameter (kDiskRight, channelValue (right));
        PluginResume (m_diskSlot);
    }
    else
    {
        suppressDSPOverloadErrorMessages (true);
        PluginSuspend (m_diskSlot);
    }
}

void CMxPluginHelper::PluginSetLLMDiskGain (float gain)
{
    m_diskGain = gain;
    if (m_diskSwitch)
        SetDiskParameter (kDiskGain, gain);
}

void CMxPluginHelper::PluginSetLLMDiskSwitch (bool on, bool mix)
{
    m_diskSwitch = on;
    SetDiskParameter (kInputGain, ! on || mix ? 1.0f : 0.0f);
    SetDiskParameter (kDiskGain, on ? m_diskGain : 0.0f);
}

//======================================================================================================================
int CMxPluginHelper::PluginGetNeighbors (ZTPlugInInstance& asking, void* record)
{
    constexpr juce::uint64 unknown = 0x80000000u;
    auto* words = static_cast<juce::uint64*> (record);
    if (words[0] < neighborsRecordSize)
        return 0;

    const auto& chained = m_chain.plugIns;
    const auto effectAt = [&chained] (std::ptrdiff_t position) -> juce::uint64
    {
        return juce::isPositiveAndBelow (position, (std::ptrdiff_t) chained.size())
                   ? (juce::uint64) reinterpret_cast<std::uintptr_t> (chained[(size_t) position]->getEffect())
                   : 0;
    };
    const auto place = std::find (chained.begin(), chained.end(), &asking) - chained.begin();
    const bool wired = place < (std::ptrdiff_t) chained.size();

    words[0] = neighborsRecordSize;
    words[1] = wired ? 3 : 1;
    words[2] = words[3] = unknown;
    words[4] = wired ? effectAt (place - 1) : 0;
    words[5] = wired ? effectAt (place + 1) : 0;
    words[6] = words[7] = 1;
    return 1;
}

int CMxPluginHelper::PluginGetMixerInfo (ZTPlugInInstance& asking, void* record)
{
    auto* words = static_cast<juce::uint64*> (record);
    if (words[0] < mixerInfoRecordSize)
        return 0;

    words[1] = 1;
    words[2] = GetHwId();
    words[3] = (juce::uint64) m_hardwareChannel;
    words[4] = (juce::uint64) (m_channels == 1 ? noHardwareChannel : m_hardwareChannel + 1);
    *reinterpret_cast<char*> (words + 5) = &asking == m_chain.sendPoint ? 1 : 0;
    words[6] = (juce::uint64) (juce::int64) m_delayCompGroup;
    return 1;
}

void CMxPluginHelper::audioProcessorParameterChanged (juce::AudioProcessor*, int, float)
{
    PlugInsMove();
    if (auto* root = DMixer::GetRoot(); root != nullptr && root->GetInt (kPropMixerState) == 1)
        DMixer::MixerTreeHasBeenModified (true);
}

void CMxPluginHelper::PluginProcessGraph()
{
    const auto* mix = MixOnItsWay::get();
    if (! m_processing || (mix != nullptr && mix->holdsPlugIns()))
        return;
    auto* root = DMixer::GetRoot();
    m_audio.clear(); // what the plug-ins left in it must not come round again
    for (const auto& node : m_slots)
    {
        if (node.plugin == nullptr || ! node.active)
            continue;
        juce::MidiBuffer midi;
        if (root != nullptr && node.plugin->acceptsMidi())
            midi = root->GetMidiBlock();
        node.plugin->processBlock (m_audio, midi);
    }
}

//======================================================================================================================
void CMxPluginHelper::PluginSaveStateToXml (ZTPlugInInstance* instance, juce::XmlElement* element)
{
    if (instance == nullptr || element == nullptr)
        return;

    juce::MemoryBlock state;
    MixerPluginManager::getInstance().SavePluginState (*instance, state);
    const auto addText = [element] (const char* tag, const juce::String& text)
    { element->createNewChildElement (tag)->addTextElement (text); };
    element->setAttribute ("version", stateVersion);
    addText ("plugin_unique_id", juce::String::toHexString (instance->getEffect()->uniqueID));
    addText ("plugin_name", instance->getName());
    addText ("plugin_state", state.toBase64Encoding());
}

ZTPlugInInstance* CMxPluginHelper::PluginRestoreStateFromXml (const juce::XmlElement& element)
{
    if (element.getIntAttribute ("version") != stateVersion)
        return nullptr;

    auto& manager = MixerPluginManager::getInstance();
    ZTPlugInInstance* instance = nullptr;
    for (auto* child : element.getChildIterator())
        if (juce::PluginDescription description; instance == nullptr && description.loadFromXml (*child))
            instance = manager.CreatePluginFromForeignDesc (description);
    if (instance == nullptr)
        if (auto* identifier = element.getChildByName ("plugin_id_string"))
            instance = manager.CreatePluginFromIDString (identifier->getAllSubText());
    if (instance == nullptr)
        if (auto* uniqueID = element.getChildByName ("plugin_unique_id"))
            instance = manager.CreatePluginFromUniqueID (uniqueID->getAllSubText());

    LoadStateInformation (instance, element);
    return instance;
}

namespace
{
/** False when the element has none. */
bool readSettings (const juce::XmlElement& element, juce::MemoryBlock& settings)
{
    const auto* saved = element.getChildByName ("plugin_state");
    return saved != nullptr && ZTSafeParser::parseBytes (saved->getAllSubText().trim(), settings);
}
} // namespace

void CMxPluginHelper::LoadStateInformation (ZTPlugInInstance* instance, const juce::XmlElement& element)
{
    const St48VPower noPress; // a preamp model can switch it
    juce::MemoryBlock settings;
    if (instance != nullptr && readSettings (element, settings))
        MixerPluginManager::getInstance().RestorePluginState (*instance, settings);
}

bool CMxPluginHelper::CanTakeSettings (const ZTPlugInInstance& instance, const juce::XmlElement& element)
{
    juce::MemoryBlock settings;
    return ! readSettings (element, settings)
           || ! MixerPluginManager::getInstance().PassesOver (instance, settings);
}
