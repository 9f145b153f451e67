#include "driver/system/CMessenger.h"

#include "driver/system/CZTK2AudioMixer.h"
#include "interface/ZTK2Selectors.h"

#include <array>

#define ZTLOG_FILE 0x2B
#define ZTLOG_FACILITY kZTK2FacMessenger

CMessenger::CMessenger() = default;
CMessenger::~CMessenger() = default;

ZTK2Status CMessenger::Initialize (CDeviceManager* pDevMgr, CAllocator* pAllocator,
                                   CZTK2AudioMixer* audioMixer)
{
    if (! ZTASSERT (pDevMgr && pAllocator))
        return kZTK2ErrNullPointer;
    m_pDeviceManager = CZTRef<CDeviceManager> (pDevMgr);
    m_pAllocator = CZTRef<CAllocator> (pAllocator);
    m_pAudioMixer = CZTRef<CZTK2AudioMixer> (audioMixer);
    return kZTK2OK;
}

CMessenger::Operation CMessenger::FindOperation (uint32_t selector)
{
    struct Row
    {
        ZTK2Selector selector;
        Operation operation;
    };
#define ROW(name)                                                                                            \
    {                                                                                                        \
        kZTK2Sel##name, &CMessenger::Dispatch##name                                                          \
    }
    static constexpr Row rows[] = {
        ROW (UnregisterSharedResource),
        ROW (RegisterSharedResource),
        ROW (SetSessionFormat),
        ROW (LoadFirmware),
        ROW (LoadFPGAImage),
        ROW (GetSystemInfo),
        ROW (GetSessionInfo),
        ROW (GetDeviceInfo),
        ROW (GetDSPInfo),
        ROW (AllocatePlugin),
        ROW (GetPluginInfo),
        ROW (AllocateSharedDMABuffer),
        ROW (FreeSharedDMABuffer),
        ROW (FreePlugin),
        ROW (AdjustPluginLoad),
        ROW (ProcessPlugin),
        ROW (ReadPluginMessage),
        ROW (FlashLED),
        ROW (SendSystemMessage),
        ROW (SetLoadLimit),
        ROW (AdjustAllocation),
        ROW (SetAllocationEnabled),
        ROW (RegisterSharedResourceDMA),
        ROW (AllocateChain),
        ROW (AddSubPluginToChain),
        ROW (SetMixerBusParam),
        ROW (SetMixerParam),
        ROW (PluginEnableSynchProcessing),
        ROW (SetAllocationWeighting),
        ROW (OpenDriverCom),
        ROW (MapSharedResponseEvent),
        ROW (GetMixerReadback),
        ROW (GetBusInfo),
        ROW (SetMaximumUsableBusBandwidth),
        ROW (ReinitializeTransport),
        ROW (SetMaxBusSpeed),
        ROW (SetBandwidthPercentHeadroom),
        ROW (SetSessionName),
        ROW (IsSessionStillLoading),
        ROW (DeviceRequest),
        ROW (LogGetIndex),
        ROW (LogSetFacilityLevels),
        ROW (LogGetFacilityLevels),
        ROW (LogReadEntries),
        ROW (LogReadTail),
        ROW (LogGetSize),
        ROW (LogReset),
        ROW (LogWrite),
        ROW (LogSetFacilityDPFLevels),
        ROW (LogGetFacilityDPFLevels),
        ROW (SetTransportLatency),
        ROW (GetDeviceInfoForHwID),
        ROW (GetAudioDeviceInfo),
        ROW (GetAudioClockSourceInfo),
        ROW (GetAudioChannelInfo),
        ROW (SetAudioSampleRate),
        ROW (SetAudioClockMaster),
        ROW (SetAudioClock),
        ROW (SetAudioAdditionalLatency),
        ROW (SetDriverParameter),
        ROW (GetDriverParameter),
        ROW (DumpStateToLog),
        ROW (DumpWatchdogTimersToLog),
        ROW (GetMixerParam),
        ROW (SetDriverIoRoutings),
        ROW (GetDriverIoRoutings),
        ROW (EnableCLI),
        ROW (SendCLICommand),
        ROW (GetCLIResponse),
        ROW (SetDriverIoRoutingCount),
        ROW (AddAudioMixerClient),
        ROW (RemoveAudioMixerClient),
        ROW (SetAudioMixerBlockSize),
        ROW (GetAudioMixerBlockSize),
        ROW (AllocateAudioMixerClientBuffer),
        ROW (DeallocateAudioMixerClientBuffer),
        ROW (SetAudioMixerBufferOffsets),
        ROW (GetAudioMixerStats),
        ROW (ResetAudioMixerStats),
    };
#undef ROW
    // Each call of a program asks twice, so the rows are laid out by selector.
    static const auto bySelector = []
    {
        std::array<Operation, 256> operations{};
        for (const Row& row : rows)
            operations.at (row.selector) = row.operation;
        return operations;
    }();
    return selector < bySelector.size() ? bySelector[selector] : nullptr;
}

// ---- sessions ----

void CMessenger::startTransport (CSession& session)
{
    const CZTLock held (session.TransportLock());
    ZTK2SessionType type;
    if (! session.IsClosed() && ! session.MarkStarted (type))
        m_pDeviceManager->SessionStarting (type);
}

void CMessenger::endTransport (CSession& session)
{
    const CZTLock held (session.TransportLock());
    ZTK2SessionType type;
    if (session.MarkEnded (type))
        m_pDeviceManager->SessionEnding (type);
}

void CMessenger::EndSession (CSession& session)
{
    session.SetClosed();
    endTransport (session);
    if (m_pAudioMixer != nullptr)
        m_pAudioMixer->RemoveSession (&session);
    m_pAllocator->RemoveSession (&session);
}

ZTK2Status CMessenger::DispatchSetSessionFormat (MessengerCall& call)
{
    ZTK2SetSessionFormat request;
    if (! call.ReadRequest (request))
        return call.ReplyStatus (kZTK2ErrInvalidBuffer);
    call.session.SetName (request.name, sizeof (request.name));
    ZTK2Status status = kZTK2OK;
    if (request.sampleRate != 0 && request.blockSize != 0)
    {
        status = call.session.SetSessionFormat (request.sampleRate, request.blockSize);
        if (ZTSUCCEEDED (status))
            startTransport (call.session);
    }
    ZTLOG (4, request.sampleRate, request.blockSize, status);
    return call.ReplyStatus (status);
}

ZTK2Status CMessenger::DispatchSetSessionName (MessengerCall& call)
{
    char name[kZTK2ClientNameLength];
    if (! call.ReadRequest (name))
        return call.ReplyStatus (kZTK2ErrInvalidBuffer);
    call.session.SetName (name, sizeof (name));
    return call.ReplyStatus (kZTK2OK);
}

ZTK2Status CMessenger::DispatchIsSessionStillLoading (MessengerCall& call)
{
    return call.Reply (uint8_t (m_pAllocator->IsSessionStillLoading()));
}

ZTK2Status CMessenger::DispatchReinitializeTransport (MessengerCall& call)
{
    endTransport (call.session);
    startTransport (call.session);
    return kZTK2OK;
}

ZTK2Status CMessenger::DispatchGetSessionInfo (MessengerCall& call)
{
    uint32_t index;
    ZTK2SessionInfoReply reply{};
    if (! call.Read (index) || call.capacity == 0)
    {
        ZTLOG (1, call.inputSize, call.capacity);
        return call.Refuse();
    }
    reply.status = m_pAllocator->GetSessionInfo (index, &reply.info);
    return call.ReplyInfo (reply);
}

// ---- system ----

ZTK2Status CMessenger::DispatchGetSystemInfo (MessengerCall& call)
{
    constexpr uint32_t shortSize =
        sizeof (ZTK2SystemInfo) - sizeof (uint32_t); // before there was a build number
    ZTK2SystemInfo info{};
    info.recordSize = call.capacity > sizeof (info) ? sizeof (info) : shortSize;
    info.numDevices = m_pDeviceManager->NumDevices();
    info.driverVersion = kZTK2DriverVersion;
    info.numSessions = m_pAllocator->NumSessions();
    info.loadLimit = m_pAllocator->LoadLimit();
    info.loadLimitEnabled = m_pAllocator->LoadLimitEnabled();
    info.numBuses = m_pDeviceManager->NumBuses();
    info.buildNumber = kZTK2BuildNumber;
    return call.ReplyInfo (info);
}

ZTK2Status CMessenger::replyDeviceInfo (MessengerCall& call, const CZTLockedDevice& device)
{
    ZTK2DeviceInfoReply reply{};
    reply.status = device ? device->GetDeviceInfo (&reply.info, sizeof (reply.info)) : kZTK2ErrInvalidDevice;
    return call.ReplyInfo (reply);
}

ZTK2Status CMessenger::DispatchGetDeviceInfo (MessengerCall& call)
{
    uint32_t index;
    return call.Read (index) ? replyDeviceInfo (call, CZTLockedDevice (*m_pDeviceManager, index))
                             : call.Refuse();
}

ZTK2Status CMessenger::DispatchGetDeviceInfoForHwID (MessengerCall& call)
{
    uint64_t hardwareID;
    return call.Read (hardwareID) ? replyDeviceInfo (call, CZTLockedDevice (*m_pDeviceManager, hardwareID))
                                  : call.Refuse();
}

ZTK2Status CMessenger::DispatchGetDSPInfo (MessengerCall& call)
{
    ZTK2GetDSPInfo request;
    if (! call.Read (request))
        return call.Refuse();
    ZTK2DSPInfoReply reply{};
    reply.info.measuredLoad = request.measuredLoad;
    const CZTLockedDevice device (*m_pDeviceManager, request.device);
    const IZTK2DSP* const dsp =
        device && request.dsp < device->NumDSPs() ? device->DSP (request.dsp) : nullptr;
    if (dsp != nullptr)
        reply.status = m_pAllocator->GetDSPInfo (dsp, &reply.info, call.session.SampleRate());
    else
        reply.status = device ? kZTK2ErrInvalidDSP : kZTK2ErrInvalidDevice;
    if (dsp == nullptr)
        ZTLOG (2, request.device, request.dsp);
    return call.ReplyInfo (reply);
}

ZTK2Status CMessenger::DispatchGetBusInfo (MessengerCall& call)
{
    uint32_t index;
    if (! call.Read (index))
        return call.Refuse();
    ZTK2BusInfoReply reply{};
    reply.status = m_pDeviceManager->GetBusInfo (index, &reply.info);
    return call.ReplyInfo (reply);
}

ZTK2Status CMessenger::DispatchDeviceRequest (MessengerCall& call)
{
    ZTK2DeviceRequestHeader request;
    if (! call.ReadRequest (request))
    {
        ZTLOG (1, call.inputSize, sizeof (request), call.capacity);
        return call.Refuse();
    }
    ZTK2Status status = kZTK2ErrInvalidDevice;
    auto length = uint32_t (call.capacity - sizeof (status));
    if (const CZTLockedDevice device{ *m_pDeviceManager, request.device })
        status = device->DeviceRequest (request.request, call.input + sizeof (request),
                                        uint32_t (call.inputSize - sizeof (request)),
                                        call.output + sizeof (status), length);
    else
        length = 0;
    std::memcpy (call.output, &status, sizeof (status));
    call.SetReplyLength (sizeof (status) + length);
    return status;
}

ZTK2Status CMessenger::DispatchFlashLED (MessengerCall& call)
{
    constexpr uint32_t ledOn = 0x160001, ledOff = 0x170001;
    uint32_t request[2];
    if (! call.Read (request))
        return call.Refuse();
    const CZTLockedDevice device (*m_pDeviceManager, request[0]);
    IZTK2DSP* const dsp = device ? device->DSP (0) : nullptr;
    return ZTASSERT_MESSAGE (dsp, "No DSP to flash the LED.")
               ? dsp->SendCommand (request[1] != 0 ? ledOn : ledOff)
               : kZTK2ErrInvalidDevice;
}

// ---- settings ----

ZTK2Status CMessenger::DispatchSetMaximumUsableBusBandwidth (MessengerCall& call)
{
    ZTK2SetBusBandwidth request;
    if (! call.ReadRequest (request))
        return call.Refuse();
    return call.ReplyStatus (m_pDeviceManager->SetMaximumUsableBusBandwidth (
        ZTK2BusType (request.busType), request.busID, request.percent, request.apply != 0));
}

ZTK2Status CMessenger::DispatchSetMaxBusSpeed (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    return call.ReplyStatus (m_pDeviceManager->SetMaxBusSpeed (ZTK2BusType (request[0]), request[1]));
}

ZTK2Status CMessenger::DispatchSetBandwidthPercentHeadroom (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    return call.ReplyStatus (m_pAllocator->SetBandwidthPercentHeadroom (request[0], request[1]));
}

ZTK2Status CMessenger::DispatchSetLoadLimit (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
    {
        ZTLOG (1, call.inputSize, sizeof (request));
        return call.Refuse();
    }
    return call.ReplyStatus (m_pAllocator->SetLoadLimit (request[0], request[1] != 0));
}

ZTK2Status CMessenger::DispatchSetAllocationWeighting (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    return call.ReplyStatus (m_pAllocator->SetAllocationWeighting (request[0], request[1]));
}

ZTK2Status CMessenger::DispatchAdjustAllocation (MessengerCall& call)
{
    enum Action : uint32_t
    {
        kRotate = 0,
        kSetShutDownInProgress = 1,
        kClearShutDownInProgress = 2
    };
    uint32_t action;
    if (! call.ReadRequest (action))
        return call.Refuse();
    ZTLOG (4, action);
    switch (action)
    {
        case kRotate:
            return call.ReplyStatus (m_pAllocator->RotateAllocation());
        case kSetShutDownInProgress:
            m_pDeviceManager->SetShutDownInProgress (&call.session);
            break;
        case kClearShutDownInProgress:
            m_pDeviceManager->ClearShutDownInProgress();
            break;
        default:
            return call.ReplyStatus (kZTK2ErrInvalidArgument);
    }
    return call.ReplyStatus (kZTK2OK);
}

ZTK2Status CMessenger::DispatchSetAllocationEnabled (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.Read (request))
    {
        ZTLOG (1, call.inputSize, sizeof (request));
        return call.Refuse();
    }
    const CZTLockedDevice device (*m_pDeviceManager, request[0]);
    if (device)
        m_pAllocator->SetAllocationEnabled (*device.get(), request[1] != 0);
    return call.ReplyStatus (device ? kZTK2OK : kZTK2ErrInvalidDevice);
}

ZTK2Status CMessenger::DispatchSendSystemMessage (MessengerCall& call)
{
    ZTK2Message message;
    return call.ReadRequest (message) ? call.ReplyStatus (m_pAllocator->SendSystemMessage (message))
                                      : call.Refuse();
}

ZTK2Status CMessenger::DispatchSetTransportLatency (MessengerCall& call)
{
    uint32_t latency;
    if (! call.ReadRequest (latency))
        return call.Refuse();
    ZTLOG (4, latency);
    return call.ReplyStatus (m_pDeviceManager->SetTransportLatency (latency));
}

ZTK2Status CMessenger::DispatchSetDriverParameter (MessengerCall& call)
{
    ZTK2SetDriverParameter request;
    return call.ReadRequest (request)
               ? call.ReplyStatus (m_pDeviceManager->SetDriverParameter (request.parameter, request.value))
               : call.Refuse();
}

ZTK2Status CMessenger::DispatchGetDriverParameter (MessengerCall& call)
{
    uint32_t parameter;
    if (! call.Read (parameter))
        return call.Refuse();
    uint64_t value = 0;
    const bool known = ZTSUCCEEDED (m_pDeviceManager->GetDriverParameter (parameter, &value));
    return call.Reply (ZTK2GetDriverParameterReply{ known ? parameter : 0xFFFFFFFF, 0, value });
}

// ---- diagnostics ----

ZTK2Status CMessenger::DispatchDumpStateToLog (MessengerCall& call)
{
    return call.capacity >= sizeof (uint32_t) ? call.Reply (m_pDeviceManager->DumpStateToLog())
                                              : call.Refuse();
}

ZTK2Status CMessenger::DispatchDumpWatchdogTimersToLog (MessengerCall& call)
{
    return call.capacity >= sizeof (uint32_t) ? call.Reply (m_pDeviceManager->DumpWatchdogTimersToLog())
                                              : call.Refuse();
}

ZTK2Status CMessenger::DispatchOpenDriverCom (MessengerCall& call)
{
    return call.Refuse (kZTK2ErrInvalidParameter);
}
ZTK2Status CMessenger::DispatchMapSharedResponseEvent (MessengerCall& call)
{
    return call.Refuse (kZTK2ErrInvalidParameter);
}

// ---- the mixers inside the interfaces ----

CZTRef<CZTK2DeviceMixer> CMessenger::findMixer (const CZTLockedDevice& device, ZTK2Status& status) const
{
    const CZTRef<CZTK2DeviceMixer> mixer = device ? device->Query<CZTK2DeviceMixer>() : nullptr;
    status = ! device ? kZTK2ErrInvalidDevice : mixer == nullptr ? kZTK2ErrInvalidInterface : kZTK2OK;
    return mixer;
}

ZTK2Status CMessenger::DispatchSetMixerBusParam (MessengerCall& call)
{
    ZTK2SetMixerBusParam request;
    if (call.inputSize != sizeof (request) || ! call.ReadRequest (request))
        return call.Refuse();

    ZTK2Status status;
    const CZTLockedDevice device (*m_pDeviceManager, uint64_t (request.hardwareID));
    if (const auto mixer = findMixer (device, status))
        for (uint32_t i = 0; i < std::min<uint32_t> (request.count, std::size (request.levels)); ++i)
        {
            // One level that is refused keeps none of the others back.
            const ZTK2MixerLevel& level = request.levels[i];
            const ZTK2Status result =
                mixer->SetMixerBusParam (request.input, level.bus, level.side, level.level);
            status = ZTFAILED (status) ? status : result;
        }
    return call.ReplyStatusOverWholeBuffer (status);
}

ZTK2Status CMessenger::DispatchSetMixerParam (MessengerCall& call)
{
    ZTK2SetMixerParam request;
    if (call.inputSize != sizeof (request) || ! call.ReadRequest (request))
        return call.Refuse();

    ZTK2Status status;
    const CZTLockedDevice device (*m_pDeviceManager, uint64_t (request.hardwareID));
    if (const auto mixer = findMixer (device, status))
        switch (request.kind)
        {
            case kZTK2MixerBusEnable:
                status = mixer->SetBusEnable (request.a, request.b);
                break;
            case kZTK2MixerInput:
                status = mixer->SetInputParam (request.a, request.b, uint32_t (request.c));
                break;
            case kZTK2MixerOther:
                status = mixer->SetOtherParam (request.a, request.b);
                break;
            case kZTK2MixerAckSampleRate:
                status = mixer->AckSampleRateChange (request.a);
                break;
            case kZTK2MixerGather:
                mixer->GatherSettings (request.a != 0);
                break;
            default:
                status = kZTK2ErrInvalidArgument;
                break;
        }
    return call.ReplyStatusOverWholeBuffer (status);
}

ZTK2Status CMessenger::DispatchGetMixerParam (MessengerCall& call)
{
    ZTK2GetMixerParam request;
    ZTK2GetMixerParamReply reply{};
    if (call.inputSize != sizeof (request) || ! call.Read (request) || call.capacity != sizeof (reply))
        return call.Refuse();

    const CZTLockedDevice device (*m_pDeviceManager, uint64_t (request.hardwareID));
    ZTK2Status status;
    const auto mixer = findMixer (device, status);
    if (mixer != nullptr && request.kind == kZTK2MixerEnabledBuses)
        reply.value = mixer->GetBusEnabled();
    else if (mixer != nullptr && request.kind == kZTK2MixerHasTakenAll)
        reply.value = mixer->HasTakenAll (request.mark);
    else if (mixer != nullptr)
        status = kZTK2ErrInvalidArgument;
    reply.status = status;
    return call.Reply (reply);
}

ZTK2Status CMessenger::DispatchGetMixerReadback (MessengerCall& call)
{
    ZTK2GetMixerReadback request;
    ZTK2MixerReadbackReply reply{};
    if (! call.Read (request) || call.capacity < sizeof (reply))
        return call.Refuse();
    uint32_t words[kZTK2NumReadbackWords] = {};
    ZTK2Status status;
    const CZTLockedDevice device (*m_pDeviceManager, uint64_t (request.hardwareID));
    if (const auto mixer = findMixer (device, status))
        status = mixer->GetReadback (request.count, request.first, words);
    reply.status = status;
    std::memcpy (reply.words, words, sizeof (words));
    return call.Reply (reply);
}
