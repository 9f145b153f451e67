// What the root answers and stores for each of its properties.

#include "engine/root/CMxOverridingApp.h"
#include "engine/root/CMxRoot.h"

#include "device-info/CZTK2Info.h"
#include "engine/commands/CMxChangeIOMap.h"
#include "engine/commands/CMxClearClips.h"
#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/commands/CMxUndoManager.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/model/KeptValue.h"
#include "engine/model/StMixerState.h"
#include "engine/root/ComputerRoutes.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/services/IdentifyDevice.h"
#include "engine/session/EngineQuestions.h"
#include "engine/settings/GlobalSettings.h"
#include "interface/ZTK2Models.h"
#include "platform/app/ZTDialogs.h"
#include "shared/AppCommand.h"
#include "shared/EditMode.h"
#include "vocabulary/HardwareIds.h"

using DMixer::Property, DMixer::PropValue, DMixer::Status;

/** A property that the root does nothing but keep: read as it stands and, when `stored`, written without more
    ado. */
struct CMxRoot::Kept
{
    template <auto member>
    static KeptValue Of (CMxRoot& root)
    {
        return root.*member;
    }

    Property property;
    KeptValue (*place) (CMxRoot&);
    bool stored;
};

const CMxRoot::Kept* CMxRoot::FindKept (Property property)
{
    using R = CMxRoot;
    static constexpr Kept table[] = {
        { kPropSampleRate, Kept::Of<&R::sampleRate>, false },
        { kPropBufferSize, Kept::Of<&R::bufferSize>, false },
        { kPropClockSource, Kept::Of<&R::clockSource>, false },
        { kPropClockMasterHwId, Kept::Of<&R::clockMasterHwId>, false },
        { kPropUSBStreamingMode, Kept::Of<&R::usbStreamingMode>, false },
        { kPropMaxDelayComp, Kept::Of<&R::maximumDelayComp>, false },
        { kPropTempo, Kept::Of<&R::tempo>, false },
        { kPropMixerState, Kept::Of<&R::mixerState>, false },
        { kPropControlsMode, Kept::Of<&R::controlsMode>, false },
        { kPropPTMode, Kept::Of<&R::ptMode>, false },
        { kPropDirty, Kept::Of<&R::dirty>, false },
        { kPropTalkbackMaster, Kept::Of<&R::talkbackMaster>, false },
        { kPropChannelNamesInSession, Kept::Of<&R::channelNamesInSession>, false },
        { kPropRemoteSolo, Kept::Of<&R::remoteSolo>, false },
        { kPropUseAlternateResetKey, Kept::Of<&R::useAlternateResetKey>, false },
        { kPropVirtualSoundCheckEnable, Kept::Of<&R::virtualSoundCheckEnable>, false },
        { kPropSessionGetName, Kept::Of<&R::sessionFileName>, false },
        { kPropSnapshot, Kept::Of<&R::snapshotName>, false },
        { kPropModifiedSessions, Kept::Of<&R::modifiedSessionName>, false },
        { kPropMADITxSmux, Kept::Of<&R::madiTxSmux>, true },
        { kPropMADIRxSmux, Kept::Of<&R::madiRxSmux>, true },
        { kPropMADI56, Kept::Of<&R::madi56>, true },
        { kPropConverterMode, Kept::Of<&R::converterMode>, true },
        { kPropTalkbackOn, Kept::Of<&R::talkbackOn>, true },
        { kPropTalkbackMicSelect, Kept::Of<&R::talkbackMicSelect>, true },
        { kPropLatency, Kept::Of<&R::latency>, true },
        { kPropClockLocked, Kept::Of<&R::clockLocked>, true },
        { kPropAudioStreaming, Kept::Of<&R::audioStreaming>, false },
        { kPropVirtualSoundCheck, Kept::Of<&R::virtualSoundCheck>, true },
        { kPropMeterPulse, Kept::Of<&R::meterPulse>, true },
        { kPropTotalDSPLoad, Kept::Of<&R::totalDSPLoad>, true },
        { kPropTotalPGMLoad, Kept::Of<&R::totalPGMLoad>, true },
        { kPropTotalMEMLoad, Kept::Of<&R::totalMEMLoad>, true },
        { kPropPrimedSnapshot, Kept::Of<&R::primedSnapshotName>, true },
    };

    for (const auto& row : table)
        if (row.property == property)
            return &row;

    return nullptr;
}

namespace
{
/** A property that lives in the engine settings, so that it survives a restart. */
struct SettingValue
{
    Property property;
    int (*get) (GlobalSettings&);
    void (*set) (GlobalSettings&, int);
};

#define MX_SETTING(property, Name, type)                                                                     \
    {                                                                                                        \
        property, [] (GlobalSettings& s) { return (int) s.Get##Name(); },                                    \
            [] (GlobalSettings& s, int v) { s.Set##Name ((type) v); }                                        \
    }

const SettingValue kSettingValues[] = {
    MX_SETTING (kPropClipHold, ClipHold, int),
    MX_SETTING (kPropPeakHold, PeakHold, int),
    MX_SETTING (kPropPostFaderMetering, PostFaderMetering, bool),
    MX_SETTING (kPropFirstMADIChannelBlockIndex, FirstMADIChannelBlockIndex, int),
    MX_SETTING (kPropDeviceConnectionMode, DeviceConnectionMode, int),
    MX_SETTING (kPropTalkbackInPhysicalCR, TalkbackInPhysicalCR, bool),
    MX_SETTING (kPropEnable24dBMode, Enable24dBMode, bool),
    MX_SETTING (kPropHiddenChannelsInSession, EnableHiddenChannelsInSession, bool),
};

#undef MX_SETTING

const SettingValue* FindSettingValue (Property property)
{
    for (const auto& row : kSettingValues)
        if (row.property == property)
            return &row;

    return nullptr;
}
} // namespace

//======================================================================================================================
Status CMxRoot::GetProperty (Property property, PropValue& value)
{
    if ((property == kPropClockLocked || property == kPropAudioStreaming) && ! IsOnlineWithDevices())
    {
        value.SetInt (0);
        return DMixer::kStatusOk;
    }

    if (const auto* kept = FindKept (property))
    {
        kept->place (*this).Read (value);
        return DMixer::kStatusOk;
    }

    if (const auto* setting = FindSettingValue (property))
    {
        value.SetInt (setting->get (*DMixer::GetGlobalSettings()));
        return DMixer::kStatusOk;
    }

    switch (property)
    {
        // Triggers and notifications: there is nothing to read.
        case kPropSoloClear:
        case kPropSampleRateListChanged:
        case kPropClockSourceListChanged:
        case kPropBufferSizeListChanged:
        case kPropUSBStreamingModeListChanged:
        case kPropDeviceListChanged:
        case kPropAppCommand:
        case kPropClearClip:
        case kPropClearTCATErrors:
        case kPropCommands:
            break;

        case kPropClockSourceListGetNames:
            value.SetPointer (new juce::StringPairArray (clockSources));
            break;
        case kPropSampleRateListGetNames:
            value.SetPointer (GetOfferedSampleRates().release());
            break;
        case kPropTCATErrorBusErrorMissedCallback:
            value.SetInt (GetErrorCount (1));
            break;
        case kPropCueBusCount:
            value.SetInt (GetCueBusCount());
            break;

        case kPropMixMerge:
        case kPropV2Cue4Mode:
            if (! IsInFirewireMode())
                return DMixer::kStatusUnknownProperty;
            value.SetBool (property == kPropMixMerge ? CanMergeMixers() : v2Cue4Mode != 0);
            break;

        case kPropSessionFile:
            value.SetString (GetCurrentSessionRelativeName());
            break;
        case kPropDriverRunning:
            value.SetInt (DMixer::GetDeviceList()->IsDriverRunning() ? 1 : 0);
            break;
        case kPropQuestion:
            value.SetString (EngineQuestions::getText());
            break;
        case kPropOverridingApp:
            value.SetString (overridingApp->GetName());
            break;
        case kPropMidiInputDevice:
            value.SetString (DMixer::GetGlobalSettings()->GetMidiInputDevice());
            break;
        case kPropIOMapPreset:
            value.SetString (CMxSaveIOMapPreset::s_currentIOPreset);
            break;
        case kPropIOMapPresetDirty:
            value.SetBool (CMxSaveIOMapPreset::s_IOPresetDirty);
            break;

        case kPropVersion:
            if (auto* app = juce::JUCEApplicationBase::getInstance())
                value.SetString (app->getApplicationVersion());
            break;

        case kPropSerialNumber:
            value.SetString (GetSerialNumberOfFirstUnit());
            break;

        case kPropDriverRouteTotInputRoutes:
        case kPropDriverRouteTotOutputRoutes:
            value.SetInt (routes->GetCount (property == kPropDriverRouteTotInputRoutes));
            break;
        case kPropIOMapUsingDefault:
            value.SetInt (routes->AreDefault());
            break;

        case kPropUndoRedo:
        case kPropUndoRecording:
        {
            auto* undo = DMixer::GetUndoManager();
            return undo != nullptr ? undo->GetProperty (property, value) : DMixer::kStatusOk;
        }

        default:
            return CMxBase::GetProperty (property, value);
    }

    return DMixer::kStatusOk;
}

bool CMxRoot::IsOnlineWithDevices()
{
    return IsDeviceOnline() && DMixer::GetDeviceList()->NumDeviceHwIds() != 0;
}

/** Two units of the same model of the first generation mix as one. */
bool CMxRoot::CanMergeMixers()
{
    auto* first = MixerAt (0);
    auto* second = MixerAt (1);
    if (OnlineMixerCount() != 2 || first == nullptr || second == nullptr)
        return false;

    const int type = first->GetInt (kPropMixerTypeId);
    return type == second->GetInt (kPropMixerTypeId) && (type == kMixerTypeCorvane || type == kMixerTypeC16);
}

std::unique_ptr<juce::StringPairArray> CMxRoot::GetOfferedSampleRates()
{
    if (IsSampleRateEnabled())
        return std::make_unique<juce::StringPairArray> (sampleRates);

    auto current = std::make_unique<juce::StringPairArray>();
    const int id = (int) GetClock();
    current->set (GetSampleRateNameFromId (id), juce::String (id));
    return current;
}

juce::String CMxRoot::GetSerialNumberOfFirstUnit()
{
    constexpr int kShownCharacters = 14;
    char serial[64]{};
    auto* info = CZTK2Info::GetInstance (true);
    info->GetSerialNumber (0, serial);
    info->Release();
    return juce::String::fromUTF8 (serial).substring (0, kShownCharacters);
}

//======================================================================================================================
Status CMxRoot::SetProperty (Property property, const PropValue& value, unsigned flags)
{
    if (const auto* kept = FindKept (property); kept != nullptr && kept->stored)
    {
        kept->place (*this).Write (value);
        return DMixer::kStatusOk;
    }

    if (const auto* setting = FindSettingValue (property))
    {
        setting->set (*DMixer::GetGlobalSettings(), value.GetInt());
        return DMixer::kStatusOk;
    }

    if (! routes->IsLeavingDefault() && WhyNotWhileRecording (property).isNotEmpty()
        && property != kPropUndoRedo) // which knows what it would change
        return HoldsWhileRecording (property, value) ? DMixer::kStatusOk : DMixer::kStatusRefused;

    for (const auto set : { &CMxRoot::SetOfStudio, &CMxRoot::SetOfSession, &CMxRoot::CarryOut })
        if (const auto status = (this->*set) (property, value))
            return *status;
    return CMxBase::SetProperty (property, value, flags);
}

std::optional<Status> CMxRoot::SetOfStudio (Property property, const PropValue& value)
{
    auto& settings = *DMixer::GetGlobalSettings();
    switch (property)
    {
        case kPropSampleRate:
            if (! ClockTables::IsValidLumbrelSampleRate (value.GetInt()))
                return DMixer::kStatusRefused;
            previousSampleRate = sampleRate;
            SetSampleRate (value.GetInt());
            break;
        case kPropClockSource:
            previousClockSource = clockSource;
            SetClockSource (value.GetInt());
            break;
        case kPropClockMasterHwId:
            if (DMixer::TypeOfDeviceHwID (value.GetInt64()) != 2)
                return DMixer::kStatusMissingArgument;
            SetClockMasterHwId (value.GetInt64() == kNoClockMaster
                                    ? kNoClockMaster
                                    : HardwareIds::withoutOfflineBit (value.GetInt64()));
            break;
        case kPropBufferSize:
            bufferSize = value.GetInt();
            settings.SetBufferSize (bufferSize);
            break;
        case kPropUSBStreamingMode:
            usbStreamingMode = value.GetInt();
            settings.SetUSBStreamingMode (usbStreamingMode);
            break;
        case kPropPTMode:
            ptMode = value.GetInt() == 1;
            settings.SetPTMode (ptMode != 0);
            break;
        case kPropV2Cue4Mode:
            if (! IsInFirewireMode())
                return DMixer::kStatusUnknownProperty;
            v2Cue4Mode = value.GetInt() == 1;
            settings.SetV2Cue4Mode (v2Cue4Mode != 0);
            break;
        case kPropMaxDelayComp:
            SetMaximumDelayCompFromEnum (value.GetInt());
            break;
        case kPropCueBusCount:
            return SetCueBusCount (value.GetInt());
        case kPropTempo:
            SetTempo (value.GetFloat());
            break;
        case kPropControlsMode:
            SetControlsMode (value.GetInt());
            break;
        case kPropAudioStreaming:
            audioStreaming = value.GetBool();
            if (audioStreaming == 0)
                RecordingHasEnded();
            break;
        case kPropVirtualSoundCheckEnable:
            virtualSoundCheckEnable = value.GetBool();
            break;
        case kPropTalkbackMaster:
            talkbackMaster = value.GetInt();
            routes->UpdateIORoutesActiveStates();
            break;
        case kPropRemoteSolo:
            if (std::exchange (remoteSolo, value.GetInt()) != value.GetInt())
                if (auto* mixer = BaseFindMixer (0))
                    mixer->UpdateSoloState (nullptr);
            break;
        case kPropMidiInputDevice:
            if (value.GetString() != midiInputDevice)
                setupMidiInputDevice (value.GetString());
            break;

        default:
            return std::nullopt;
    }
    return DMixer::kStatusOk;
}

std::optional<Status> CMxRoot::SetOfSession (Property property, const PropValue& value)
{
    auto& settings = *DMixer::GetGlobalSettings();
    switch (property)
    {
        case kPropDirty:
            dirty = value.GetBool();
            break;
        case kPropChannelNamesInSession:
            if (settings.GetEnableSessionChannelNames())
                channelNamesInSession = value.GetInt();
            break;
        case kPropSessionGetName:
            sessionFileName = value.GetString();
            CallPropertyChangeCallbacks (kPropSessionFile,
                                         PropValue::FromString (GetCurrentSessionRelativeName()));
            break;
        case kPropSessionFile:
            return OpenSessionFile (value.GetString());
        case kPropModifiedSessions:
            return LoadModifiedSession (value.GetString());
        case kPropSnapshot:
            return setSnapshot (value.GetString());
        case kPropOverridingApp:
            return SetOverridingApp (value.GetString());
        case kPropDriverRouteTotInputRoutes:
        case kPropDriverRouteTotOutputRoutes:
            return routes->SetCount (property == kPropDriverRouteTotInputRoutes, value.GetInt());
        case kPropIOMapPreset:
            return CMxSaveIOMapPreset::RestoreIOMapPreset (value);
        case kPropIOMapPresetDirty:
            CMxSaveIOMapPreset::s_IOPresetDirty = value.GetBool();
            break;
        case kPropIOMapUsingDefault:
            routes->UseDefaultIORoutes (value.GetBool());
            break;
        case kPropUndoRedo:
        case kPropUndoRecording:
        {
            auto* undo = DMixer::GetUndoManager();
            return undo != nullptr ? undo->SetProperty (property, value, 0) : DMixer::kStatusOk;
        }

        default:
            return std::nullopt;
    }
    return DMixer::kStatusOk;
}

std::optional<Status> CMxRoot::CarryOut (Property property, const PropValue& value)
{
    switch (property)
    {
        // Notifications: what counts is that their callbacks are called.
        case kPropSampleRateListChanged:
        case kPropClockSourceListChanged:
        case kPropBufferSizeListChanged:
        case kPropUSBStreamingModeListChanged:
        case kPropCommands:
            break;
        case kPropSoloClear:
            SoloClear();
            break;
        case kPropClearClip:
            CMxClearClips::ClearClips (this, false);
            break;
        case kPropClearTCATErrors:
            ClearErrorCounts();
            break;
        case kPropMixerState:
            SetMixerState (value.GetInt());
            break;
        case kPropDeviceListChanged:
            HandleDeviceListChanged();
            break;
        case kPropAppCommand:
            if (AppCommand::SenderOf (value.GetInt64()) == AppCommand::kCoreAudioPanel
                && ! ZTDialogs::hasDisplay())
                return DMixer::kStatusRefused; // there is nowhere to show settings
            IdentifyMaster (value.GetInt64());
            break;

        default:
            return std::nullopt;
    }
    return DMixer::kStatusOk;
}

/** The knobs of all programs follow: they read the same store. */
void CMxRoot::SetControlsMode (int mode)
{
    controlsMode = mode;
    EditMode::SetKnobMode (mode);
}

void CMxRoot::SetMixerState (int state)
{
    mixerState = state;
    if (state != kMixerStateReady)
        return;

    ValidateAndFixMultiUnitOrder();
    CheckDeviceListAndMixerList();
    routes->UpdateIORoutesObjects();
    if (auto* undo = DMixer::GetUndoManager())
        undo->Clear();
}

void CMxRoot::HandleDeviceListChanged()
{
    CheckDeviceListAndMixerList();
    deviceListChanged = true;
    RequestDelayCompCheck();
    RequestLatencyUpdate();
    DoPropertyChangeCallbacks (kPropSerialNumber);
    routes->UnitsHaveChanged();
}

/** An application command of the form 0x0601nn has the master show test pattern nn. */
void CMxRoot::IdentifyMaster (std::uint64_t command)
{
    if ((command & 0xFFFF00) != 0x060100)
        return;

    if (auto* master = MixerAt (0))
        DMixer::GetDeviceIdentifier()->Test (master->GetInt64 (kPropDeviceHwID), (int) (command & 0xFF));
}

std::unique_ptr<juce::UndoableAction> CMxRoot::CreateUndoableAction (Property property,
                                                                     const PropValue& newValue)
{
    if (property == kPropIOMapPreset || property == kPropIOMapUsingDefault)
        return std::make_unique<CMxChangeIOMap>();
    return CMxBase::CreateUndoableAction (property, newValue);
}
