// The properties of a mixer: those it holds, and those that are settings of the whole engine.

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/TypedChildren.h"
#include "engine/channels/ValueEntry.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/UnitPanel.h"
#include "engine/model/GivenName.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/EngineLife.h"
#include "engine/root/MixerFactory.h"
#include "engine/root/StHardwareCache.h"
#include "engine/root/StValidateFlexRoutes.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"

using namespace DMixer;

namespace
{
/** Set while a remote monitor passes its selection on: the others, which hear of it, would do the same. */
bool s_forwardingToMaster = false;

constexpr const char* surroundModeNames[kNumSurroundModes] = { "STEREO", "2.1", "LCR", "LCRS",
                                                               "QUAD",   "5.1", "6.1", "7.1" };
constexpr const char* funcSwitchModeNames[] = { "none", "alt 2", "mono", "dim", "talkback" };

// Clock sources of the root that come through the optical port.
constexpr int kClockInternal = 0;
constexpr int kClockAdat = 2;
constexpr int kClockSpdif = 3;

constexpr unsigned kOpticalSpdif = 2;
} // namespace

int* CMxMixer::FindField (Property property)
{
    switch (property)
    {
        case kPropSoloCount:
            return &m_soloCount;
        case kPropDeviceOnline:
            return &m_online;
        case kPropOutputsAttenuate:
            return &m_outputsAttenuate;
        case kPropMixerTypeId:
            return &m_mixerTypeId;
        case kPropLowNoisePreamps:
            return &m_lowNoisePreamps;
        case kPropCueBusCount:
            return &m_cueBusCount;
        case kPropInputJackSensingDisabled:
            return &m_inputJackSensingDisabled;
        case kPropTalkbackOn:
            return &m_talkbackOn;
        case kPropMixerXmlDevVersion:
            return &m_xmlDeviceVersion;
        case kPropTalkbackMaster:
            return &m_talkbackMaster;
        case kPropActiveSpans:
            return &m_activeSpans;
        default:
            break;
    }
    for (size_t send = 0; send < m_sendPostFader.size(); ++send)
        if (kChannelSends[send].mixerPostFader == property)
            return &m_sendPostFader[send];
    return nullptr;
}

Status CMxMixer::GetProperty (Property property, PropValue& value)
{
    auto* settings = GetGlobalSettings();
    const auto integer = [&value] (auto v)
    {
        value.SetInt (static_cast<int> (v));
        return kStatusOk;
    };

    switch (property)
    {
        case kPropDirty:
            value.SetInt (m_changed ? 1 : 0);
            return kStatusOk;
        case kPropDeviceHwID:
            value.SetInt64 (GetDeviceHwID());
            return kStatusOk;
        case kPropDeviceIndex:
            return integer (GetDeviceList()->GetIndex (GetDeviceHwID()));
        case kPropDeviceName:
            value.SetString (CMxMixerManager::get()->getNameForMixer (this));
            return kStatusOk;
        case kPropTemperature:
            value.SetFloat (m_temperature);
            return kStatusOk;
        case kPropMultiUnitOrder:
            return integer (GetMultiUnitOrder());

        case kPropTOSLINKType:
            return integer (GetTOSLINKInputType());
        case kPropTOSLINKOutputType:
            return integer (GetTOSLINKOutputType());
        case kPropRemoteMonitorController:
            return integer (GetRemoteMonitorController());
        case kPropAltMonSelection:
            return integer (settings->GetAltMonitorSelection());
        case kPropFuncSwitchMode:
            return integer (settings->GetFuncSwitchMode());
        case kPropDimAttenuation:
            return integer (settings->GetDimAttenuation());
        case kPropTalkbackInPhysicalCR:
            return integer (settings->GetTalkbackInPhysicalCR());
        case kPropEnable24dBMode:
            return integer (settings->GetEnable24dBMode());
        case kPropSurroundMonitorMode:
            return integer (settings->GetSurroundMonitorMode());

        case kPropAvailableLLMDiskChannels:
            return integer (availableLLMDiskChannels());
        case kPropMaxSpans:
            return integer (m_topology != nullptr && m_topology->SupportsDSPSpanning() != 0 ? m_maxSpans : 0);
        case kPropDSPSpanning:
            return integer (m_topology != nullptr ? m_topology->SupportsDSPSpanning() : m_dspSpanning);
        case kPropDefaultSpans:
            return integer (m_topology != nullptr ? m_topology->DefaultDSPSpans() : 0);
        case kPropDSPCount:
        {
            auto* info = GetZTK2Info();
            return integer (
                IsOnline() && info != nullptr ? info->NumDSPs (GetDeviceList()->GetIndex (m_deviceHwID)) : 0);
        }

        case kPropAux1SendPostFader:
        case kPropAux2SendPostFader:
        case kPropHP1SendPostFader:
        case kPropHP2SendPostFader:
        case kPropHP3SendPostFader:
        case kPropHP4SendPostFader:
            return integer (*GetMaster()->FindField (property));
        default:
            break;
    }

    if (const auto* field = FindField (property))
        return integer (*field);
    return CMxBase::GetProperty (property, value);
}

//======================================================================================================================
Status CMxMixer::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    auto* settings = GetGlobalSettings();

    switch (property)
    {
        case kPropDeviceHwID:
            return SetDeviceHwIDProperty (value.GetInt64());
        case kPropDeviceIndex:
        {
            const auto id = GetDeviceList()->GetDeviceHwId (value.GetInt());
            if (TypeOfDeviceHwID (id) == 0)
                return kStatusRefused;
            TakeUnit (id);
            return kStatusOk;
        }
        case kPropDeviceOnline:
            return SetOnline (value.GetInt());
        case kPropDeviceName:
            if (TypeOfDeviceHwID (m_deviceHwID) != 2)
                return kStatusRefused;
            GetDeviceList()->SetNameForHwId (m_deviceHwID, GivenName (value));
            return GivenName (value).isEmpty() ? kStatusStoredDifferently : kStatusOk;
        case kPropTemperature:
            m_temperature = value.GetFloat();
            return kStatusOk;
        case kPropMultiUnitOrder:
            if (value.GetInt() >= 0)
                SetMultiUnitOrder (static_cast<unsigned> (value.GetInt()));
            else if (auto* root = GetRoot();
                     value.GetInt() == -1 && GetMultiUnitOrder() == -1 && root != nullptr)
                SetMultiUnitOrder (
                    static_cast<unsigned> (std::max (0, root->NumChildrenOfType (kMixer) - 1)));
            return GetMultiUnitOrder() == value.GetInt() ? kStatusOk : kStatusStoredDifferently;
        case kPropMixerTypeId:
            return SetMixerTypeId (value.GetInt());
        case kPropMixerXmlDevVersion:
        {
            m_xmlDeviceVersion = m_topology != nullptr ? m_topology->GetXmlDeviceVersion() : 0;
            const int version = value.GetInt();
            const bool conflicts = m_xmlDeviceVersion != 0 && version != -1 && version != m_xmlDeviceVersion;
            return conflicts ? kStatusStopRestoring : kStatusOk;
        }

        case kPropTOSLINKType:
        {
            const auto status = SetTOSLINKInputType (static_cast<unsigned> (value.GetInt()));
            CheckClockSource();
            return status;
        }
        case kPropTOSLINKOutputType:
        {
            const StValidateFlexRoutes validate;
            return SetTOSLINKOutputType (static_cast<unsigned> (value.GetInt()));
        }
        case kPropRemoteMonitorController:
            SetRemoteMonitorController (value.GetBool());
            return kStatusOk;
        case kPropAltMonSelection:
            return SetAltMonSelectionProperty (value, flags);
        case kPropFuncSwitchMode:
            if (m_topology == nullptr)
                return kStatusOk;
            if (auto* master = GetMaster(); master != this)
            {
                master->Set (property, value, kSetUnchanged);
                return kStatusStoredDifferently; // as the master has it
            }
            settings->SetFuncSwitchMode (m_topology->SupportsFuncSwitchMode (value.GetInt()) ? value.GetInt()
                                                                                             : 0);
            TellOfOtherUnits (property);
            return settings->GetFuncSwitchMode() == value.GetInt() ? kStatusOk : kStatusStoredDifferently;
        case kPropDimAttenuation:
            settings->SetDimAttenuation (value.GetInt());
            SendToOtherUnits (property);
            TellOfOtherUnits (property);
            return kStatusOk;
        case kPropSurroundMonitorMode:
            return SetSurroundMonitorMode (value.GetInt());

        // Kept elsewhere: a set here only sends and announces them as they are.
        case kPropTalkbackInPhysicalCR:
        case kPropEnable24dBMode:
        case kPropDSPCount:
            return kStatusStoredDifferently;

        case kPropCueBusCount:
            if (m_topology == nullptr)
                return kStatusOk;
            m_cueBusCount =
                m_topology->SupportsSettableCueBusCount() ? value.GetInt() : m_topology->DefaultCueBusCount();
            return m_cueBusCount == value.GetInt() ? kStatusOk : kStatusStoredDifferently;
        case kPropTalkbackMaster:
            m_talkbackMaster = value.GetInt();
            _disableInactiveChannels (true);
            UpdateActiveStates();
            return kStatusOk;

        case kPropMaxSpans:
            return SetMaxSpansProperty (value.GetInt());
        case kPropDSPSpanning:
            m_dspSpanning = m_topology != nullptr ? m_topology->SupportsDSPSpanning() : 0;
            return kStatusStoredDifferently;
        case kPropDefaultSpans:
            return kStatusStoredDifferently; // the topology's answer holds

        case kPropSoloCount:
            return kStatusUnknownProperty;
        default:
            break;
    }

    if (auto* field = FindField (property))
    {
        *field = value.GetInt();
        if (! isMixerPostFaderSwitch (property))
            return kStatusOk;
        if (GetMaster() != this)
            return kStatusStoredDifferently; // as the master has it
        if (auto* root = GetRoot())
            for (auto* mixer : root->MixersInStorageOrder()) // one of them may be the next master
                if (mixer != this)
                {
                    *mixer->FindField (property) = value.GetInt();
                    mixer->DoPropertyChangeCallbacks (property);
                }
        if ((flags & kSetOthersToo) != 0)
            Set (property, value);
        return kStatusOk;
    }
    return CMxBase::SetProperty (property, value, flags);
}

/** Another unit has other microphones, and other settings. These are read where they are kept, so nobody else tells of them. */
void CMxMixer::TakeUnit (std::uint64_t id)
{
    SetDeviceHwID (id);
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        input->CheckPhantomPower();
    TellUnitSettings();
    if (TypeOfDeviceHwID (id) == 2)
        PushEntireMixerTreeToHardware();
}

Status CMxMixer::SetDeviceHwIDProperty (std::uint64_t id)
{
    if (ZTK2Models::IsRackSystem (m_mixerTypeId) || id == m_deviceHwID)
        return kStatusOk;
    if (id == 0)
        return kStatusStoredDifferently;
    if (TypeOfDeviceHwID (id) == 0)
        id = GetRoot() != nullptr ? GetRoot()->GetSoftDeviceHwID() : 0;
    if (TypeOfDeviceHwID (id) == 0)
        return kStatusRefused;
    TakeUnit (id);
    return GetDeviceHwID() == id ? kStatusOk : kStatusStoredDifferently; // the unit may be away
}

Status CMxMixer::SetOnline (int online)
{
    if (online != 0 && TypeOfDeviceHwID (m_deviceHwID) != 2)
        return kStatusStoredDifferently;

    const bool comesOnline = m_online == 0 && online == 1;
    m_online = online;
    if (online != 0)
        m_deviceHwID = HardwareIds::withoutOfflineBit (m_deviceHwID);
    else if (TypeOfDeviceHwID (m_deviceHwID) == 2)
    {
        if (auto* mix = MixOnItsWay::get())
            mix->unitHasGone (HardwareIds::withoutOfflineBit (m_deviceHwID));
        m_deviceHwID |= HardwareIds::offlineBit;
    }
    DoPropertyChangeCallbacks (kPropDeviceHwID);

    auto* root = GetRoot();
    if (root != nullptr)
        root->MuteUntilSettleDown (0, false);
    if (comesOnline)
    {
        m_panel->PushBegins();
        if (! StHardwareCache::wasMixerOnline (this))
        {
            ConnectToHardware (GetString (kPropDeviceName), true, [this] { return UnitAnswers(); });
            DoPropertyChangeCallbacks (kPropDeviceName);
        }
    }
    const MixOnItsWay::StTogether fallFirst;
    if (root != nullptr && root->GetSoloCount() > 0)
        UpdateSoloState (nullptr);
    if (comesOnline)
    {
        PushEntireMixerTreeToHardware();
        if (auto* info = GetZTK2Info(); info != nullptr && root != nullptr) // before its plug-ins run
            info->AckMixerSampleRateChange (GetDeviceHwID(),
                                            static_cast<unsigned> (root->GetInt (kPropSampleRate)));
        m_panel->PushHasEnded();
        if (root != nullptr && root->GetBool (kPropHiddenChannelsInSession))
            GetGlobalSettings()->UpdateMixerTreeFromClientHiddenChannelCache();
    }
    DoPropertyChangeCallbacks (kPropDSPCount); // a unit that has gone has none
    if (root != nullptr)
        for (auto* mixer :
             root->MixersInStorageOrder()) // names say whose they are while there are several units
            mixer->TellDriverChannels();
    refreshCustomPreampGainText();
    return m_online == online ? kStatusOk : kStatusStoredDifferently; // the unit may have gone meanwhile
}

Status CMxMixer::SetMixerTypeId (int typeId)
{
    if (typeId != kMixerTypeNone && ! MixerFactory::get().MixerTypeIsSupported (typeId))
        return kStatusStopRestoring;
    m_mixerTypeId = typeId;
    m_topology = typeId != kMixerTypeNone ? MixerFactory::get().GetMixerType (typeId) : nullptr;
    if (m_topology == nullptr)
        return kStatusOk;

    SetDeviceHwID (m_deviceHwID);
    CreateDefaultIORoutesObjects();
    return m_restoringWithoutVersion && m_topology->GetXmlDeviceVersion() > 0 ? kStatusStopRestoring
                                                                              : kStatusOk;
}

Status CMxMixer::SetMaxSpansProperty (int spans)
{
    if (m_topology == nullptr || m_topology->SupportsDSPSpanning() != 0)
    {
        setMaxSpans (static_cast<unsigned> (std::max (0, spans)));
        if (m_topology != nullptr)
        {
            SetBool (kPropDSPSpanning, m_topology->SupportsDSPSpanning());
            SetInt (kPropDefaultSpans, m_topology->DefaultDSPSpans());
        }
        if (auto* root = GetRoot())
            root->UpdateIORoutesActiveStates();
    }
    return GetInt (kPropMaxSpans) == spans ? kStatusOk : kStatusStoredDifferently;
}

void CMxMixer::CheckClockSource()
{
    auto* root = GetRoot();
    if (root == nullptr || root->GetClockMasterHwId() != m_deviceHwID)
        return;
    const int lost = GetTOSLINKInputType() == kOpticalSpdif ? kClockAdat : kClockSpdif;
    if (root->GetInt (kPropClockSource) == lost)
        root->SetInt (kPropClockSource, kClockInternal);
}

//======================================================================================================================
bool CMxMixer::GetRemoteMonitorController()
{
    return m_topology != nullptr && GetMultiUnitOrder() > 0
           && m_topology->SupportsRemoteMonitorController() != 0
           && GetGlobalSettings()->GetRemoteMonitorController();
}

bool CMxMixer::SupportsRemoteMonitorController()
{
    return m_topology != nullptr && m_topology->SupportsRemoteMonitorController() == 1;
}

void CMxMixer::SetRemoteMonitorController (bool on)
{
    GetGlobalSettings()->SetRemoteMonitorController (on);
    auto* root = GetRoot();
    if (root == nullptr)
        return;

    if (auto* master = root->MixerAt (0); on && master != nullptr)
    {
        const auto notify = [root, master] (CMxBase* from, Property property, int altMonitor = 0)
        {
            PropValue value;
            if (from != nullptr && from->Get (property, value) == kStatusOk)
                root->NotifyRemoteMonitorMixers (property, value, 0, altMonitor, master);
        };
        CMxOutput* monitor = nullptr;
        for (auto* output : TypedChildren<CMxOutput> (*master, kOutput))
            if (output->GetIOType() == kIOMonitor)
                monitor = output;
        CMxOutput *altMon1, *altMon2;
        master->getAltMonObjects (altMon1, altMon2);

        for (auto property : { kPropMixInSource, kPropMixToMono, kPropCRMonitorLevel, kPropMute })
            notify (monitor, property);
        notify (altMon1, kPropAltMonEnabled, 1);
        notify (altMon2, kPropAltMonEnabled, 2);
        notify (master, kPropAltMonSelection);
    }

    for (auto* mixer : root->MixersInStorageOrder())
        if (mixer != this && mixer->SupportsRemoteMonitorController())
            mixer->UpdateHardwareState (kPropRemoteMonitorController);
}

Status CMxMixer::SetAltMonSelectionProperty (const PropValue& value, unsigned flags)
{
    auto* root = GetRoot();
    if (GetMultiUnitOrder() != 0)
    {
        if (root != nullptr && GetRemoteMonitorController() && ! s_forwardingToMaster)
        {
            const juce::ScopedValueSetter<bool> guard (s_forwardingToMaster, true);
            root->NotifyMasterMixer (kPropAltMonSelection, value, flags, this);
        }
        return kStatusStoredDifferently; // as the master has it
    }

    if (m_topology != nullptr && m_topology->NeedsDelayForAltMonSelectionReadback())
    {
        if (m_altMonLag.IsOn())
            return kStatusSilentlyRefused;
        m_altMonLag.Begin();
    }
    SetAltMonSelection (static_cast<unsigned> (value.GetInt()));
    return kStatusOk;
}

void CMxMixer::SetAltMonSelection (unsigned selection)
{
    if (GetMultiUnitOrder() != 0)
        return;
    GetGlobalSettings()->SetAltMonitorSelection (static_cast<int> (selection));
    SendToOtherUnits (kPropAltMonSelection);
    if (auto* root = GetRoot(); root != nullptr && ! s_altMonSelectionChangeCameFromRemote)
        root->NotifyRemoteMonitorMixers (kPropAltMonSelection,
                                         PropValue::FromInt (static_cast<int> (selection)), 0, 0, this);
}

void CMxMixer::SetAltMonSelectionFromHardware (unsigned selection, bool cameFromRemote)
{
    if (m_altMonLag.IsOn())
        return;
    const juce::ScopedValueSetter<bool> remote (s_altMonSelectionChangeCameFromRemote,
                                                cameFromRemote || s_altMonSelectionChangeCameFromRemote);
    SetInt (kPropAltMonSelection, static_cast<int> (selection));
    m_altMonLag.End();
}

Status CMxMixer::SetSurroundMonitorMode (int mode)
{
    if (GetMultiUnitOrder() != 0)
        return kStatusStoredDifferently; // as the master has it

    const StValidateFlexRoutes validate;
    auto* root = GetRoot();
    auto* settings = GetGlobalSettings();
    const int asked = mode;
    if (m_topology != nullptr && ! m_topology->SupportsSurroundMonitorMode (mode))
        mode = kSurroundStereo;

    if (mode != settings->GetSurroundMonitorMode())
    {
        if (root != nullptr)
            root->MuteUntilSettleDown (settings->GetSecsToMuteOnSurroundModeChange(), true);
        for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
            if (output->SupportsSurroundOutput (true))
                for (auto property : { kPropSurroundSolo, kPropSurroundMute })
                    output->SetBool (property, false);
    }
    if (root != nullptr && mode != kSurroundStereo)
        root->DisableAltMons();
    settings->SetSurroundMonitorMode (static_cast<ESurroundModes> (mode));
    UpdateHardwareState (kPropSurroundMonitorMode);
    SendToOtherUnits (kPropSurroundMonitorMode);
    TellOfOtherUnits (kPropSurroundMonitorMode);
    if (m_topology != nullptr)
        m_topology->SurroundModeChanged (this, mode, true);
    if (root != nullptr && mode == kSurroundStereo)
        root->RestoreDisabledAltMons();
    ReapplyDefaultIOMap();
    return mode == asked ? kStatusOk : kStatusStoredDifferently;
}

//======================================================================================================================
Status CMxMixer::GetPropertyInfo (Property property, PropValue& value)
{
    juce::Array<juce::var> values;
    switch (property)
    {
        case kPropDeviceHwID:
            return writeVarToValue (makeRecord ({ { "type", "int64" }, { "readonly", true } }), value);
        case kPropObjectID:
            return writeVarToValue (makeRecord ({ { "type", "int" }, { "readonly", true } }), value);
        case kPropMixerTypeId:
            for (int type = kMixerTypeCorvane; type < kMixerTypeCount; ++type)
                values.add (makeValueEntry (MixerFactory::get().GetMixerNameFromTypeId (type), type));
            return writeVarToValue (
                makeRecord ({ { "type", "int" }, { "readonly", true }, { "values", values } }), value);
        case kPropTOSLINKType:
        case kPropTOSLINKOutputType:
            return writeVarToValue (makeChoices ("int", juce::Array<juce::var>{ makeValueEntry ("S/PDIF", 2),
                                                                                makeValueEntry ("ADAT", 3) }),
                                    value);
        case kPropCueBusCount:
            return writeVarToValue (
                makeRecord ({ { "type", "int" }, { "readonly", true }, { "min", 0 }, { "max", 4 } }), value);
        case kPropFuncSwitchMode:
            for (int mode = 0; mode < static_cast<int> (std::size (funcSwitchModeNames)); ++mode)
                if (m_topology != nullptr && m_topology->SupportsFuncSwitchMode (mode))
                    values.add (makeValueEntry (funcSwitchModeNames[mode], mode));
            return writeVarToValue (makeChoices ("int", values), value);
        case kPropSurroundMonitorMode:
            for (int mode = 0; mode < kNumSurroundModes; ++mode)
                if (m_topology != nullptr && m_topology->SupportsSurroundMonitorMode (mode))
                    values.add (makeValueEntry (surroundModeNames[mode], mode));
            return writeVarToValue (makeChoices ("int", values), value);
        default:
            return CMxBase::GetPropertyInfo (property, value);
    }
}

bool CMxMixer::ExportedAsString (Property property)
{
    switch (property)
    {
        case kPropFuncSwitchMode:
        case kPropTOSLINKOutputType:
        case kPropSurroundMonitorMode:
        case kPropMixerTypeId:
        case kPropTOSLINKType:
            return true;
        default:
            return CMxBase::ExportedAsString (property);
    }
}

void CMxMixer::GetExportedProperties (std::set<Property>& properties)
{
    CMxBase::GetExportedProperties (properties);
    properties.insert (kPropDirty);
    properties.insert (kPropObjectID); // clients know a mixer by it whose unit and place have changed
    if (m_topology == nullptr)
        return;

    const bool isMaster = GetMultiUnitOrder() == 0;
    auto* firstInput = static_cast<CMxInput*> (FindChild (kInput, 0));
    const auto insertIf = [&properties] (bool condition, Property property)
    {
        if (condition)
            properties.insert (property);
    };
    insertIf (m_topology->SupportsSettableTOSLinkInputType(), kPropTOSLINKType);
    insertIf (m_topology->SupportsSettableTOSLinkOutputType(), kPropTOSLINKOutputType);
    insertIf (m_topology->SupportsMADIChannelBlockIndex(), kPropFirstMADIChannelBlockIndex);
    insertIf (m_topology->SupportsAltMon (nullptr) != 0 && isMaster, kPropAltMonSelection);
    insertIf (m_topology->SupportsRemoteMonitorController() != 0, kPropRemoteMonitorController);
    insertIf (m_topology->SupportsSoftFuncSwitch(), kPropFuncSwitchMode);
    insertIf (m_topology->Supports24dBMode(), kPropEnable24dBMode);
    insertIf (m_topology->SupportsSurroundMonitorMode (0), kPropSurroundMonitorMode);
    insertIf (m_topology->SupportsTalkback(), kPropTalkbackMaster);
    insertIf (m_topology->SupportsDSPSpanning() != 0, kPropDSPSpanning);
    insertIf (m_topology->SupportsDSPSpanning() != 0, kPropDefaultSpans);
    insertIf (m_topology->SupportsOutputObjects() && isMaster, kPropDimAttenuation);
    insertIf (m_topology->DefaultCueBusCount() != 0, kPropCueBusCount);
    insertIf (firstInput != nullptr && m_topology->InputSupportsHiZ (firstInput),
              kPropInputJackSensingDisabled);
}
