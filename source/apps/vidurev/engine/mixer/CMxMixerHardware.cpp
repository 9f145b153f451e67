// What a unit is sent about itself, its place among the other units, and which of its channels work.

#include "device-info/CZTK2Info.h"
#include "engine/buses/CMxASIORoutes.h"
#include "engine/buses/CMxAuxBus.h"
#include "engine/buses/CMxOutput.h"
#include "engine/channels/CMxInput.h"
#include "engine/channels/MixOnItsWay.h"
#include "engine/channels/TypedChildren.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/StPluginsStay.h"
#include "engine/mixer/UnitPanel.h"
#include "engine/model/StDisableUndo.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxMixerManager.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/root/StSuppressDirtying.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"

#include <map>

using namespace DMixer;

namespace
{
constexpr int kMaxUnits = 4;
constexpr int kMaxFuncSwitchMode = 4;
constexpr unsigned kOpticalAdat = 3;

/** A unit that comes back needs this long before the driver lists it again. */
constexpr int kReturningUnitMs = 400;

/** Bits of the device mode word. */
constexpr int kSingleUnitFlexSort = 4;
constexpr int kOpticalOutputIsAdat = 8;
constexpr int kOpticalInputIsAdat = 16;
constexpr int kConverterModes[] = { 0, 0x20, 0x28, 0x30 };
constexpr int kPositionShift = 6;

/** The buses behind cue 1 to 4. */
constexpr unsigned cueBuses[] = { 1, 2, 5, 6 };

/** Without the taps of the sends: these are in the levels of the channels, which follow. */
constexpr Property pushedProperties[] = {
    kPropPostFaderMetering,       kPropOutputsAttenuate, kPropMultiUnitOrder,      kPropAltMonSelection,
    kPropRemoteMonitorController, kPropFuncSwitchMode,   kPropDimAttenuation,      kPropTalkbackOn,
    kPropTalkbackInPhysicalCR,    kPropEnable24dBMode,   kPropSurroundMonitorMode, kPropTalkbackMaster,
    kPropInputJackSensingDisabled
};

/** Parameters that only the master is sent, and what they are on every other unit: its monitor's gain stage works, and
    no loudspeaker has a trim, a solo or a mute. */
constexpr struct
{
    unsigned first, count;
    int value;
    bool ofSurround;
} mastersParams[] = { { kZTK2UnitMonitorGainStage, 1, 1, false }, { kZTK2UnitSurroundTrims, 26, 0, true } };

/** The unit knows eight dim steps, from 0 to 60 dB. */
int dimStep (int dB) { return dB >= 60 ? 7 : dB <= 0 ? 0 : static_cast<int> (dB / (60.0 / 7) + 0.5); }
} // namespace

Status CMxMixer::UpdateHardwareState (Property property)
{
    if (isMixerPostFaderSwitch (property))
    {
        ResendSendLevels (property);
        return kStatusOk;
    }
    if (! IsOnline())
        return kStatusOk;

    auto* settings = GetGlobalSettings();
    const auto* t = m_topology;
    const auto send = [this] (ZTK2UnitParam param, int value) { SendOtherParam (param, value); };

    switch (property)
    {
        case kPropPostFaderMetering:
            send (kZTK2UnitPostFaderMeters, settings->GetPostFaderMetering());
            break;
        case kPropInputJackSensingDisabled:
            send (kZTK2UnitJackSensingOff, m_inputJackSensingDisabled);
            break;
        case kPropMultiUnitOrder:
        case kPropTOSLINKType:
        case kPropTOSLINKOutputType:
            PushDeviceMode();
            break;
        default:
            break;
    }
    if (t == nullptr)
        return kStatusOk;

    switch (property)
    {
        case kPropOutputsAttenuate:
            if (t->SupportsOutputsAttenuate())
                send (kZTK2UnitOutputsMuted, m_outputsAttenuate);
            break;
        case kPropAltMonSelection:
            if (t->SupportsAltMon (nullptr) != 0 && settings->GetAltMonitorSelection() >= 0)
                send (kZTK2UnitAltMon, settings->GetAltMonitorSelection());
            break;
        case kPropRemoteMonitorController:
            if (SupportsRemoteMonitorController())
                send (kZTK2UnitRemoteMonitor, GetRemoteMonitorController());
            break;
        case kPropFuncSwitchMode:
            if (t->SupportsSoftFuncSwitch())
            {
                const int mode = GetMultiUnitOrder() == 0 ? settings->GetFuncSwitchMode() : 0;
                if (mode <= kMaxFuncSwitchMode)
                    send (kZTK2UnitFuncSwitchMode, mode);
            }
            break;
        case kPropDimAttenuation:
            if (t->SupportsOutputObjects())
                send (kZTK2UnitDimStep, dimStep (settings->GetDimAttenuation()));
            break;
        case kPropTalkbackOn:
            if (t->SupportsTalkback())
            {
                PanelSwitchSent();
                send (kZTK2UnitTalkback, m_talkbackOn);
            }
            break;
        case kPropTalkbackInPhysicalCR:
            if (! t->SupportsTalkback())
                break;
            send (kZTK2UnitTalkbackInMonitor, settings->GetTalkbackInPhysicalCR());
            for (auto* input : TypedChildren<CMxInput> (*this, kInput))
                if (input->GetIOType() == kIOTalkbackMic)
                    input->SetBool (kPropDirectOutputMonitorMixEnable,
                                    input->GetBool (kPropDirectOutputMonitorMixEnable),
                                    kSetUnchanged | kSetUntracked);
            break;
        case kPropTalkbackMaster:
            if (t->SupportsTalkback())
                send (kZTK2UnitTalkbackMaster, GetMultiUnitOrder() == m_talkbackMaster);
            break;
        case kPropEnable24dBMode:
            if (t->Supports24dBMode())
                send (kZTK2Unit24dBMode, settings->GetEnable24dBMode());
            break;
        case kPropSurroundMonitorMode:
            if (t->SupportsSurroundMonitorMode (settings->GetSurroundMonitorMode()))
                send (kZTK2UnitSurroundMode, settings->GetSurroundMonitorMode());
            break;
        case kPropCueBusCount:
            if (auto* info = GetZTK2Info(); info != nullptr && t->DefaultCueBusCount() != 0)
                for (int cue = 0; cue < static_cast<int> (std::size (cueBuses)); ++cue)
                    info->SetMixerBusEnable (GetDeviceHwID(), cueBuses[cue], cue < m_cueBusCount);
            break;
        default:
            break;
    }
    return kStatusOk;
}

void CMxMixer::SendOtherParam (unsigned code, int value)
{
    if (auto* info = GetZTK2Info())
        info->SetMixerOtherParam (GetDeviceHwID(), code, value);
}

void CMxMixer::SendToOtherUnits (Property property)
{
    if (auto* root = GetRoot())
        for (auto* mixer : root->MixersInStorageOrder())
            if (mixer != this)
                mixer->UpdateHardwareState (property);
}

void CMxMixer::TellOfOtherUnits (Property property)
{
    if (auto* root = GetRoot())
        for (auto* mixer : root->MixersInStorageOrder())
            if (mixer != this)
                mixer->DoPropertyChangeCallbacks (property);
}

void CMxMixer::ResendSendLevels (Property mixerSwitch)
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;
    const auto send =
        std::find_if (std::begin (kChannelSends), std::end (kChannelSends),
                      [mixerSwitch] (const auto& s) { return s.mixerPostFader == mixerSwitch; });

    for (auto* mixer : root->MixersInStorageOrder())
        mixer->FeedSendAgain (*send);
}

void CMxMixer::FeedSendAgain (const ChannelSend& send)
{
    const StSuppressDirtying unmodified; // the levels stay what they are
    for (auto* input : TypedChildren<CMxInput> (*this, kInput, TypedChildren<CMxInput>::backwards))
    {
        input->SetCompareBeforeSet (false);
        input->SetFloat (send.level, input->GetFloat (send.level), kSetUnchanged | kSetUntracked);
        input->SetCompareBeforeSet (true);
    }
    for (auto* bus : ChildrenOfType (kAuxBus))
        bus->UpdateHardwareState (send.level);

    if (m_sentRole)
        m_sentRole->postFader[static_cast<size_t> (&send - kChannelSends)] = GetBool (send.mixerPostFader);
}

//======================================================================================================================
void CMxMixer::PushStateToHardware()
{
    if (auto* root = GetRoot())
        root->PushDeviceStateToHardware (GetDeviceHwID());
    for (auto property : pushedProperties)
        UpdateHardwareState (property);
}

bool CMxMixer::ConfirmUnit()
{
    if ((m_deviceHwID & HardwareIds::offlineBit) != 0)
        GetDeviceHwID();
    if ((m_deviceHwID & HardwareIds::offlineBit) != 0)
        SetBool (kPropDeviceOnline, false);
    return IsOnline();
}

void CMxMixer::PushEntireMixerTreeToHardware()
{
    if (! IsOnline() || ! ConfirmUnit())
        return;

    MixOnItsWay::get()->unitIsBack (GetDeviceHwID());
    const MixOnItsWay::StTogether fallFirst;
    if (UnitPanel::Report report; m_panel->Read (report))
    {
        if (UnitPanel::HasJustCome (report))
            MixOnItsWay::get()->forget (GetDeviceHwID());
        if (m_topology != nullptr && m_topology->ReportsLinkBoardMod())
            SetBool (kPropLowNoisePreamps, (report[kZTK2ReadMonitor] >> 30) & 1);
    }

    const StDisableUndo noUndo; // nothing of this is the user's doing
    m_sentRole = {};
    _disableInactiveChannels (false);
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        input->PrepareForUnit(); // preamps take a while to switch, which the next steps fill
    UpdateMultiUnitOrder (false);
    m_directOutputSignals.reset();

    PushStateToHardware();
    m_sentRole = GetRole();
    for (auto type : { kInput, kAuxBus, kOutput })
        for (auto* channel : TypedChildren<CMxBase> (*this, type))
            channel->PushStateToHardware();
}

//======================================================================================================================
int CMxMixer::_getDeviceMultiModeFromPosition (int position)
{
    auto* root = GetRoot();
    const int units = root != nullptr ? std::min (root->OnlineMixerCount(), kMaxUnits) : 0;
    if (units < 2 || position < 0 || position >= units)
        return 0;
    return position == 0 ? units + 2 : units - position;
}

int CMxMixer::GetMADIChannelBlockIndex()
{
    return GetMultiUnitOrder() + GetGlobalSettings()->GetFirstMADIChannelBlockIndex();
}

void CMxMixer::PushDeviceMode()
{
    auto* root = GetRoot();
    if (! IsOnline() || root == nullptr)
        return;

    const int position = GetMultiUnitOrder();
    const int converterMode = juce::jlimit (0, 3, root->GetInt (kPropConverterMode));
    if (root->IsInFirewireMode())
    {
        SendOtherParam (kZTK2UnitMode, FirewireModeWord (*root, position, converterMode));
        return;
    }
    if (! juce::isPositiveAndBelow (position, kMaxUnits))
        return;

    int mode = kConverterModes[converterMode];
    if (converterMode != 0 || root->NumChildrenOfType (kMixer) >= 2)
        mode |= _getDeviceMultiModeFromPosition (position);
    else if (m_topology != nullptr && m_topology->SupportsSingleUnitFlexSort())
        mode |= kSingleUnitFlexSort;
    const bool isDecoupled = m_topology != nullptr && m_topology->AsioOrderAndMultiUnitOrderAreDecoupled();
    mode |= (isDecoupled ? GetMADIChannelBlockIndex() : position) << kPositionShift;
    if (converterMode == 0)
    {
        mode |= GetTOSLINKInputType() == kOpticalAdat ? kOpticalInputIsAdat : 0;
        mode |= GetTOSLINKOutputType() == kOpticalAdat ? kOpticalOutputIsAdat : 0;
    }

    if ((m_deviceHwID & HardwareIds::offlineBit) != 0)
        juce::Thread::sleep (kReturningUnitMs);
    if (! ConfirmUnit())
        return;
    SendOtherParam (kZTK2UnitMode, mode);

    // Where it is on, setting it again gives the unit the master's monitor section.
    if (GetRemoteMonitorController())
        SetBool (kPropRemoteMonitorController, true, kSetUnchanged);
    else
        UpdateHardwareState (kPropRemoteMonitorController);
}

int CMxMixer::FirewireModeWord (CMxRoot& root, int position, int converterMode)
{
    int mode = kConverterModes[converterMode]
               | static_cast<int> (static_cast<unsigned> (position) << kPositionShift);
    if (converterMode != 0 || root.GetBool (kPropMixMerge))
        mode |= _getDeviceMultiModeFromPosition (position);
    if (converterMode != 0)
        return mode;

    const bool isDesktopUnit = m_mixerTypeId == kMixerTypeBrevlin || m_mixerTypeId == kMixerTypeKelmoor;
    const bool hasProToolsMode = ! isDesktopUnit && m_mixerTypeId != kMixerTypeFennick
                                 && m_mixerTypeId != kMixerTypeJorvex
                                 && m_mixerTypeId != kMixerTypeCorvaneDovra;
    if (hasProToolsMode && position == 0 && root.GetBool (kPropPTMode))
        mode |= 8;
    if ((m_mixerTypeId == kMixerTypeC16 && root.GetBool (kPropV2Cue4Mode))
        || (isDesktopUnit && GetTOSLINKInputType() == kOpticalAdat))
        mode |= 16;
    return mode;
}

//======================================================================================================================
void CMxMixer::SetMultiUnitOrder (unsigned order)
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;

    const StPluginsStay allGoOn;
    StMixerState state;
    state.SetMixerState (kMixerStateUnloaded);
    const bool isRackUnit = ZTK2Models::IsRackSystem (m_mixerTypeId);
    if (isRackUnit)
        for (auto* mixer : root->MixersInStorageOrder())
            mixer->PluginSuspendAll();

    HardwareIds::Set ids;
    CMxMixerManager::get()->getHwIDSet (ids);
    GetGlobalSettings()->SetMultiUnitOrder (ids, GetDeviceHwID(), order);
    UpdateMultiUnitOrder (true);

    if (isRackUnit)
        for (auto* mixer : root->MixersInStorageOrder())
            mixer->PluginResumeAll();
}

void CMxMixer::UpdateMultiUnitOrder (bool refresh)
{
    if (refresh)
    {
        CMxMixerManager::get()->invalidateMultiUnitOrders (false);
        CMxMixerManager::get()->updateMultiUnitOrders();
    }

    auto* root = GetRoot();
    if (root != nullptr && (root->NumChildrenOfType (kMixer) > 1 || ZTK2Models::IsRackSystem (m_mixerTypeId)))
    {
        CMxMixer* master = nullptr;
        for (auto* mixer : root->MixersInStorageOrder())
        {
            if (mixer->GetMultiUnitOrder() == 0)
                master = mixer;
            else
                mixer->TakePlace();
        }
        if (master != nullptr)
        {
            master->TakePlace();
            root->SetInt64 (kPropClockMasterHwId, master->GetDeviceHwID());
            root->SetInt (kPropCueBusCount, root->GetInt (kPropCueBusCount), kSetUnchanged);
            master->SetInt (kPropFuncSwitchMode, master->GetInt (kPropFuncSwitchMode), kSetUnchanged);
        }
    }
    if (root != nullptr)
        for (auto* mixer : root->MixersInStorageOrder())
            mixer->FollowRole();
    UpdateActiveStates();
}

void CMxMixer::TakePlace()
{
    CMxOutput* monitor = nullptr;
    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
        if (output->GetIOType() == kIOMonitor)
            monitor = output;
    if (monitor != nullptr)
        monitor->PushStateToHardware();
    PushDeviceMode();
}

CMxMixer::Role CMxMixer::GetRole()
{
    Role role{ GetMultiUnitOrder() == 0, {} };
    for (size_t send = 0; send < role.postFader.size(); ++send)
        role.postFader[send] = GetBool (kChannelSends[send].mixerPostFader);
    return role;
}

void CMxMixer::ResetMastersParams()
{
    const bool hasSurround = m_topology != nullptr && m_topology->SupportsSurroundMonitorMode (0);
    for (const auto& params : mastersParams)
        if (hasSurround || ! params.ofSurround)
            for (unsigned i = 0; i < params.count; ++i)
                SendOtherParam (params.first + i, params.value);
}

void CMxMixer::FollowRole()
{
    if (! IsOnline() || ! m_sentRole)
        return;

    const auto role = GetRole();
    const auto sent = std::exchange (*m_sentRole, role);
    if (role.isMaster != sent.isMaster)
    {
        if (! role.isMaster)
            ResetMastersParams();
        UpdateHardwareState (kPropFuncSwitchMode);
        for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
            output->PushStateToHardware();
    }
    for (size_t send = 0; send < role.postFader.size(); ++send)
        if (role.postFader[send] != sent.postFader[send])
            FeedSendAgain (kChannelSends[send]);
}

void CMxMixer::DidBecomeMixMaster()
{
    int highestAltMon = 0;
    const auto setAgain = [] (CMxOutput& output, Property property, unsigned flags)
    {
        PropValue value;
        if (output.Get (property, value) == kStatusOk)
            output.Set (property, value, flags);
    };
    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
    {
        if (output->GetIOType() == kIOCue)
        {
            setAgain (*output, kPropOutputDestination, kSetUnchanged);
            setAgain (*output, kPropMixInSource, kSetUnchanged | kSetUntracked);
        }
        if (const int altMon = output->SupportsAltMon (true))
        {
            setAgain (*output, kPropAltMonEnabled, kSetUnchanged);
            setAgain (*output, kPropAltMonTrim, kSetUnchanged);
            highestAltMon = std::max (highestAltMon, altMon);
        }
    }

    const int selection = GetGlobalSettings()->GetAltMonitorSelection();
    const bool isGone = selection > highestAltMon && (highestAltMon == 0 || selection == 2);
    SetInt (kPropAltMonSelection, isGone ? 0 : selection, kSetUnchanged);
}

void CMxMixer::SynchDependentPropertiesFromMaster()
{
    auto* root = GetRoot();
    if (root == nullptr)
        return;
    for (int synchOut : { 2, 3, 4, 5, 24, 25, 26, 27 })
        for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
            if (output->GetSynchOut() == synchOut)
            {
                PropValue source;
                if (output->Get (kPropMixInSource, source) == kStatusOk)
                    root->NotifyExpanderMixers (kPropMixInSource, source, kSetUntracked, synchOut);
                break;
            }
}

//======================================================================================================================
namespace
{
constexpr IOType inputTypes[] = { kIOMic, kIOLine, kIODigital, kIOAdat, kIOVirtual, kIOMadi, kIOTalkbackMic };
}

void CMxMixer::_disableInactiveChannels (bool reconnect)
{
    if (m_keepsPlugins)
        return;
    ForEachPluginRow ([] (CMxPluginHelper& row) { row.PluginSystemDisableGraph(); });
    auto* root = GetRoot();
    if (m_topology == nullptr || root == nullptr)
        return;

    std::map<int, int> left; // sessions can hold any I/O type
    for (const auto type : inputTypes)
        left[type] = m_topology->ChannelCount (this, kInput, type);
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        if (left[input->GetIOType()]-- > 0)
            input->PluginSystemEnableGraph (reconnect);

    int available[2] = {};
    m_topology->AuxAvailable (static_cast<unsigned> (root->GetInt (kPropSampleRate)), &available[0],
                              &available[1]);
    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
        if (juce::isPositiveAndBelow (aux->GetRelativeIndex(), 2) && available[aux->GetRelativeIndex()] != 0)
            aux->PluginSystemEnableGraph (reconnect);
}

std::vector<int> CMxMixer::GetPluginConditions()
{
    auto* root = GetRoot();
    if (m_topology == nullptr || root == nullptr)
        return {};
    std::vector<int> conditions{ m_online, root->GetInt (kPropSampleRate), m_cueBusCount, m_maxSpans };
    for (const auto type : inputTypes)
        conditions.push_back (m_topology->ChannelCount (this, kInput, type));
    return conditions;
}

void CMxMixer::UpdateActiveStates()
{
    const StDisableUndo noUndo; // it follows from what the user did
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        input->UpdateActiveState();
    for (auto* output : TypedChildren<CMxOutput> (*this, kOutput))
        output->UpdateActiveState();
    for (auto* aux : TypedChildren<CMxAuxBus> (*this, kAuxBus))
        aux->UpdateActiveState();
    TellDriverChannels();
}

void CMxMixer::TellDriverChannels()
{
    for (auto type : { kIORoutesInputs, kIORoutesOutputs })
        for (auto* channel : TypedChildren<CMxASIORoutes> (*this, type))
            channel->UpdatePropertyStates();
}

void CMxMixer::UpdateTalkbackEnabled()
{
    for (auto* input : TypedChildren<CMxInput> (*this, kInput))
        input->UpdateTalkbackEnabled();
}
