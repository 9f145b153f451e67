// What the root sends to the units.

#include "engine/root/CMxRoot.h"

#include "device-info/CZTK2Info.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/root/DMixer.h"
#include "engine/services/DeviceList.h"
#include "engine/settings/GlobalSettings.h"
#include "engine/topology/MixerTypeBase.h"
#include "interface/ZTK2MixerWords.h"
#include "interface/ZTK2Models.h"

using DMixer::Property, DMixer::Status;

namespace
{
void Send (CMxMixer& mixer, ZTK2UnitParam param, int value)
{
    if (auto* info = DMixer::GetZTK2Info())
        info->SetMixerOtherParam (mixer.GetInt64 (kPropDeviceHwID), param, value);
}

using Condition = bool (*) (CMxMixer&);

bool HasMADI (CMxMixer& mixer) { return mixer.GetInt (kPropMixerTypeId) == kMixerTypeC16; }
bool HasTalkback (CMxMixer& mixer)
{
    return mixer.GetTopology() != nullptr && mixer.GetTopology()->SupportsTalkback();
}

void SendToOnlineMixers (const CMxRoot& root, ZTK2UnitParam param, int value, Condition applies = nullptr)
{
    const auto mixers = root.MixersInStorageOrder();
    for (auto mixer = mixers.rbegin(); mixer != mixers.rend(); ++mixer)
        if ((*mixer)->IsOnline() && (applies == nullptr || applies (**mixer)))
            Send (**mixer, param, value);
}

void SetOnAllMixers (CMxRoot& root, Property property, int value, unsigned flags)
{
    for (auto* mixer : root.MixersByPosition())
    {
        if (g_PropertyDescriptions[property].type == kPTBoolean)
            mixer->SetBool (property, value, flags);
        else
            mixer->SetInt (property, value, flags);
    }
}
} // namespace

Status CMxRoot::UpdateHardwareState (Property property)
{
    auto& settings = *DMixer::GetGlobalSettings();

    switch (property)
    {
        case kPropSampleRate:
            SetMaximumDelayCompInDevice (maximumDelayCompSamples); // depends on the rate
            return SetSampleRateInDevice (sampleRate);

        case kPropMaxDelayComp:
            SetMaximumDelayCompInMixerServer (maximumDelayCompSamples);
            SetMaximumDelayCompInDevice (maximumDelayCompSamples);
            break;

        case kPropClockSource:
            SetClockSourceInDevice (clockSource);
            break;
        case kPropClockMasterHwId:
            SetClockMasterInDevice();
            break;

        case kPropClipHold:
            SendToOnlineMixers (*this, kZTK2UnitClipHold, settings.GetClipHold());
            break;
        case kPropPeakHold:
            SendToOnlineMixers (*this, kZTK2UnitPeakHold, settings.GetPeakHold());
            break;
        case kPropPostFaderMetering:
            for (auto* mixer : MixersInStorageOrder())
                mixer->UpdateHardwareState (property);
            break;
        case kPropTalkbackMicSelect:
            SendToOnlineMixers (*this, kZTK2UnitTalkbackMicrophone, talkbackMicSelect, HasTalkback);
            break;

        case kPropMADITxSmux:
            SendToOnlineMixers (*this, kZTK2UnitMADITxSmux, madiTxSmux, HasMADI);
            break;
        case kPropMADIRxSmux:
            SendToOnlineMixers (*this, kZTK2UnitMADIRxSmux, madiRxSmux, HasMADI);
            break;
        case kPropMADI56:
            SendToOnlineMixers (*this, kZTK2UnitMADI56, madi56, HasMADI);
            break;

        case kPropPTMode:
        case kPropV2Cue4Mode:
            if (IsInFirewireMode())
                PushDeviceModeAllDevices();
            break;

        case kPropConverterMode:
        case kPropFirstMADIChannelBlockIndex:
            PushDeviceModeAllDevices();
            break;

        case kPropVirtualSoundCheck:
        case kPropVirtualSoundCheckEnable:
            PushVirtualSoundCheck();
            break;

        case kPropTalkbackOn:
            SetOnAllMixers (*this, property, talkbackOn, 0);
            break;
        case kPropTalkbackMaster:
            SetOnAllMixers (*this, property, talkbackMaster, DMixer::kSetUnchanged);
            break;
        case kPropTalkbackInPhysicalCR:
            SetOnAllMixers (*this, property, settings.GetTalkbackInPhysicalCR(), DMixer::kSetUnchanged);
            break;
        case kPropEnable24dBMode:
            SetOnAllMixers (*this, property, settings.GetEnable24dBMode(), DMixer::kSetUnchanged);
            break;

        default:
            break;
    }

    return DMixer::kStatusOk;
}

void CMxRoot::PushVirtualSoundCheck()
{
    auto* master = MixerAt (0);
    if (master == nullptr || ! ZTK2Models::IsRackSystem (master->GetInt (kPropMixerTypeId))
        || ! master->IsOnline())
        return;

    const auto mask = virtualSoundCheckEnable != 0 ? virtualSoundCheck : 0;
    Send (*master, kZTK2UnitSoundCheckLow, (int) (std::uint32_t) mask);
    Send (*master, kZTK2UnitSoundCheckHigh, (int) (std::uint32_t) (mask >> 32));
}

void CMxRoot::PushDeviceModeAllDevices()
{
    const auto mixers = MixersByPosition();
    for (auto mixer = mixers.rbegin(); mixer != mixers.rend(); ++mixer)
        (*mixer)->PushDeviceMode();
}

void CMxRoot::SetClockMasterInDevice()
{
    const auto master = DMixer::GetDeviceList()->GetGuidFromHwId (clockMasterHwId);
    clockMasterPending = ! IsDeviceOnline() || (IsRecording() && ! IsMasterClockSource (master));
    if (! clockMasterPending)
        SetMasterClockSource (master);
}

//======================================================================================================================
void CMxRoot::PushDeviceStateToHardware (std::uint64_t id)
{
    auto* mixer = GetMixerObjectFromDeviceHwId (id);
    if (mixer == nullptr)
        return;

    mixer->PluginSuspendAll();
    if (auto* info = DMixer::GetZTK2Info())
        info->SetMaximumDelayComp ((unsigned) maximumDelayCompSamples);
    bool settable = false;
    mixer->SetInt (kPropCueBusCount, GetActualCueBusCount (settable), DMixer::kSetUnchanged);
    mixer->UpdateMaxSpans();
    mixer->PluginResumeAll();

    SetSampleRateInDevice (sampleRate);
    SetClockSourceInDevice (clockSource);
    SetMaximumDelayCompInDevice (maximumDelayCompSamples);
    SetClockMasterInDevice();

    for (const auto property :
         { kPropConverterMode, kPropVirtualSoundCheck, kPropMADITxSmux, kPropMADIRxSmux, kPropMADI56,
           kPropClipHold, kPropPeakHold, kPropTalkbackOn, kPropTalkbackInPhysicalCR, kPropEnable24dBMode,
           kPropTalkbackMaster, kPropTalkbackMicSelect })
        UpdateHardwareState (property);
}
