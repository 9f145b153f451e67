#include "engine/root/CMxRoot.h"
#include "engine/root/CMxOverridingApp.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/St48VPower.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/StMixerState.h"
#include "engine/root/ComputerRoutes.h"
#include "engine/root/DMixer.h"
#include "engine/root/MixerServerObjectFactory.h"
#include "engine/root/OverriddenSession.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/root/UnitArrivals.h"
#include "engine/session/SessionFileManager.h"
#include "engine/settings/GlobalSettings.h"
#include "interface/ZTK2Models.h"
#include "shared/ZTMIDIManager.h"
#include "shared/ZTPlugInFiles.h"

CMxRoot::CMxRoot()
    : CMxBase (kRoot, "Root", 1), arrivals (std::make_unique<UnitArrivals> (*this)),
      routes (std::make_unique<ComputerRoutes> (*this)), mixOnItsWay (std::make_unique<MixOnItsWay>()),
      overridingApp (std::make_unique<CMxOverridingApp> (*this)),
      overriddenSession (std::make_unique<OverriddenSession> (*this))
{
    SetObjectID (0);
    InitializeSampleRateListWithDefaults();
    InitializeClockSourceListWithDefaults();
    InitializeDeviceConnectionModesWithDefaults();
    Initialize (GetZTDeviceTypeForCurrentConnectionMode());
    pluginClipboardFile = ZTPlugInFiles::Clipboard();
    InitializeCommands();
    InitializeMidi();
}

CMxRoot::~CMxRoot()
{
    ZTMIDIManager::get().RemoveMIDIInputCallback (&midiCollector);
    St48VPower::forgetAll();
}

void CMxRoot::InitializeSampleRateListWithDefaults()
{
    sampleRates.clear();
    int id = 0;
    for (const char* name : { "44.1 kHz", "48 kHz", "88.2 kHz", "96 kHz" })
        sampleRates.set (name, juce::String (++id));

    if (DMixer::GetGlobalSettings()->GetSupport4XSampleRates())
        for (const char* name : { "176.4 kHz", "192 kHz" })
            sampleRates.set (name, juce::String (++id));
}

void CMxRoot::InitializeClockSourceListWithDefaults()
{
    clockSources.clear();
    clockSources.set ("Internal", "0");
}

void CMxRoot::InitializeDeviceConnectionModesWithDefaults()
{
    connectionModes.clear();
    int mode = 0;
    for (const char* name : { "Unset", "FW", "TB", "USB" })
        connectionModes.set (name, juce::String (mode++));
}

//======================================================================================================================
CMxBase* CMxRoot::FindChild (DMixer::ObjectType type, unsigned index)
{
    return type == kMixer ? MixerAt (index) : CMxBase::FindChild (type, index);
}

CMxMixer* CMxRoot::BaseFindMixer (unsigned index) const
{
    const auto& mixers = ChildrenOfType (kMixer);
    return index < (unsigned) mixers.size() ? static_cast<CMxMixer*> (mixers[(int) index]) : nullptr;
}

CMxMixer* CMxRoot::MixerAt (unsigned position)
{
    for (auto* mixer : MixersInStorageOrder())
    {
        if (ZTK2Models::IsRackSystem (mixer->GetInt (kPropMixerTypeId)))
            return BaseFindMixer (position);

        if (mixer->GetInt (kPropMultiUnitOrder) == (int) position)
            return mixer;
    }

    return nullptr;
}

std::vector<CMxMixer*> CMxRoot::MixersInStorageOrder() const
{
    std::vector<CMxMixer*> mixers;
    for (auto* child : ChildrenOfType (kMixer))
        mixers.push_back (static_cast<CMxMixer*> (child));

    return mixers;
}

std::vector<CMxMixer*> CMxRoot::MixersByPosition()
{
    std::vector<CMxMixer*> mixers;
    for (int i = 0, n = NumChildrenOfType (kMixer); i < n; ++i)
        if (auto* mixer = MixerAt ((unsigned) i))
            mixers.push_back (mixer);

    return mixers;
}

CMxMixer* CMxRoot::GetMixerObjectFromDeviceHwId (std::uint64_t id)
{
    for (auto* mixer : MixersInStorageOrder())
        if (mixer->GetInt64 (kPropDeviceHwID) == id)
            return mixer;

    return nullptr;
}

//======================================================================================================================
void CMxRoot::MixerTreeHasBeenModified (bool modified)
{
    if (mixerState != kMixerStateReady || StSuppressDirtying::isActive())
        return;

    dirty = modified;
    dirtyChanged = true;
    if (auto* sessions = getSessionFileManager(); sessions != nullptr && modified)
        sessions->MixHasChanged();
}

void CMxRoot::ObjectHasChanged (CMxBase& object, bool isTracked)
{
    if (isTracked)
        MixerTreeHasBeenModified (true);
    if (mixerState != kMixerStateReady || StSuppressDirtying::isActive() || deviceListCheckRunning)
        return;

    if (auto* mixer = dynamic_cast<CMxMixer*> (object.ParentOfType (kMixer)))
        mixer->SetChanged (true);
}

std::unique_ptr<CMxBase> CMxRoot::CreateObject (DMixer::ObjectType type)
{
    return MixerServerObjectFactory::CreateObject (type);
}

int CMxRoot::GetSoloCount()
{
    int count = 0;
    for (auto* mixer : MixersInStorageOrder())
        count += mixer->GetInt (kPropSoloCount);

    return count;
}

int CMxRoot::GetClipHold() const { return DMixer::GetGlobalSettings()->GetClipHold(); }
int CMxRoot::GetPeakHold() const { return DMixer::GetGlobalSettings()->GetPeakHold(); }

static int HoldDurationMs (int setting)
{
    constexpr std::array durations{ 0, 1000, 3000, 5000, 10000 };
    return setting >= 0 && setting < (int) durations.size() ? durations[(size_t) setting] : -1;
}

int CMxRoot::ClipHoldDurationMs() const { return HoldDurationMs (GetClipHold()); }
int CMxRoot::PeakHoldDurationMs() const { return HoldDurationMs (GetPeakHold()); }

//======================================================================================================================
bool CMxRoot::ExportedAsString (DMixer::Property property)
{
    switch (property)
    {
        case kPropClockSource:
        case kPropClipHold:
        case kPropPeakHold:
        case kPropMaxDelayComp:
        case kPropControlsMode:
        case kPropUSBStreamingMode:
        case kPropDeviceConnectionMode:
            return true;
        default:
            return CMxBase::ExportedAsString (property);
    }
}

void CMxRoot::GetExportedProperties (std::set<DMixer::Property>& properties)
{
    CMxBase::GetExportedProperties (properties);

    if (auto* master = MixerAt (0);
        master != nullptr && ZTK2Models::IsRackSystem (master->GetInt (kPropMixerTypeId)))
        properties.insert ({ kPropVirtualSoundCheck, kPropVirtualSoundCheckEnable });
}

//======================================================================================================================
DMixer::Status CMxRoot::SaveStateToXml (juce::XmlElement* element)
{
    const auto status = CMxBase::SaveStateToXml (element);
    AddPropertyXmlElement (element, kPropConverterMode, juce::String (converterMode));
    AddPropertyXmlElement (element, kPropTempo, juce::String (tempo));
    AddPropertyXmlElement (element, kPropVirtualSoundCheck, juce::String ((juce::uint64) virtualSoundCheck));
    AddPropertyXmlElement (element, kPropVirtualSoundCheckEnable, juce::String (virtualSoundCheckEnable));

    auto& settings = *DMixer::GetGlobalSettings();
    if (settings.GetEnableSessionChannelNames())
        AddPropertyXmlElement (element, kPropChannelNamesInSession, "1");
    if (settings.GetEnableHiddenChannelsInSession())
        AddPropertyXmlElement (element, kPropHiddenChannelsInSession, "1");

    return status;
}

/** The settings that belong to the system and not to a session. */
bool CMxRoot::ShouldLoadPropertyOnRestoreState (DMixer::Property property, juce::String&)
{
    switch (property)
    {
        case kPropSampleRate:
        case kPropBufferSize:
        case kPropClockSource:
        case kProp16BitMode:
        case kPropMaxDelayComp:
        case kPropMixMerge:
        case kPropPTMode:
        case kPropV2Cue4Mode:
            return false;
        default:
            return true;
    }
}

//======================================================================================================================
void CMxRoot::PopulateSavedIORoutesMap (bool markRestored)
{
    routes->PopulateSavedIORoutesMap (markRestored);
}
void CMxRoot::UpdateIORoutesActiveStates() { routes->UpdateIORoutesActiveStates(); }
void CMxRoot::LeaveDefaultIORoutes() { routes->LeaveDefaultIORoutes(); }
int CMxRoot::GetNumAvailableLLMOutputs() { return routes->GetNumAvailableLLMOutputs(); }
std::uint64_t CMxRoot::GetUnitForSavedIOMap (std::uint64_t id) const
{
    return routes->GetUnitForSavedIOMap (id);
}

juce::String CMxRoot::IORouteNameAddPrefix (const juce::String& routeName, DMixer::CMxObject* object,
                                            bool add)
{
    const int order = add && object != nullptr ? object->GetInt (kPropMultiUnitOrder) : -1;
    return juce::isPositiveAndBelow (order, 26)
               ? juce::String::charToString ((juce::juce_wchar) ('A' + order)) + " " + routeName
               : routeName;
}

DMixer::Status CMxRoot::RemoveAllChildrenExceptIOMapTypes()
{
    for (int i = 0; i < DMixer::kObjectTypeCount; ++i)
    {
        const auto type = (DMixer::ObjectType) i;
        if (type == kInputRoute || type == kOutputRoute)
            continue;

        for (auto* child : ChildrenOfType (type))
            child->RemoveAllChildren();
        RemoveAllChildrenOfType (type);
    }

    CallObjectChangeCallbacks (DMixer::kChildrenChanged);
    return DMixer::kStatusOk;
}
