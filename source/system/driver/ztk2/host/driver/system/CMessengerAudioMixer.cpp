#include "driver/system/CMessenger.h"

#define ZTLOG_FILE 0x2F
#define ZTLOG_FACILITY kZTK2FacMessenger

/** Without a mixer these requests are refused like requests without a session. */
bool CMessenger::hasAudioMixer (MessengerCall& call) const
{
    if (m_pAudioMixer == nullptr)
        call.KernelReturn = kIOReturnBadArgument;
    return m_pAudioMixer != nullptr;
}

ZTK2Status CMessenger::DispatchSetAudioSampleRate (MessengerCall& call)
{
    uint32_t rate;
    if (! call.Read (rate))
        return call.Refuse();
    ZTLOG (4, rate);
    return call.ReplyStatus (m_pDeviceManager->SetAudioSampleRate (ZTK2SampleRate (rate), false));
}

// NOT BUILT YET: the audio mixer that these ask.
ZTK2Status CMessenger::DispatchAddAudioMixerClient (MessengerCall& call)
{
    hasAudioMixer (call);
    return call.Refuse (kZTK2ErrNotImplemented);
}
ZTK2Status CMessenger::DispatchRemoveAudioMixerClient (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchSetAudioMixerBlockSize (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchGetAudioMixerBlockSize (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchAllocateAudioMixerClientBuffer (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchDeallocateAudioMixerClientBuffer (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchSetAudioMixerBufferOffsets (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchGetAudioMixerStats (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
ZTK2Status CMessenger::DispatchResetAudioMixerStats (MessengerCall& call)
{
    return DispatchAddAudioMixerClient (call);
}
