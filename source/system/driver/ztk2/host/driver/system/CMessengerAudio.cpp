/*
 * Answers requests about audio clocks, channels, routings and the firmware's command line by
 * unpacking a record, passing its values to the device manager and packing the result. Two kinds
 * of failure are kept apart: a request record that is too short is refused before the manager is
 * asked, while an error from the manager is reported as the status of the operation. Settings
 * answer with a bare status and information requests with a status and a record; the routing and
 * command line replies are put together by hand. The handlers keep their data in locals and share
 * nothing but the manager.
 */
#include "driver/system/CMessenger.h"

#define ZTLOG_FILE 0x2C
#define ZTLOG_FACILITY kZTK2FacMessenger

// ---- information ----

ZTK2Status CMessenger::DispatchGetAudioDeviceInfo (MessengerCall& call)
{
    ZTLOG (4, call.capacity);
    ZTK2AudioInfoReply<ZTK2AudioDeviceInfo> reply{};
    ZTK2AudioDeviceInfo info;
    reply.status = m_pDeviceManager->GetAudioDeviceInfo (&info);
    reply.info = info;
    return call.ReplyInfo (reply);
}

ZTK2Status CMessenger::DispatchGetAudioClockSourceInfo (MessengerCall& call)
{
    uint32_t index;
    if (! call.Read (index))
        return call.Refuse();
    ZTLOG (4, index);
    // Cleared first, so that a manager that fails without filling the info does not let leftover
    // stack contents reach the program.
    ZTK2AudioInfoReply<ZTK2ClockSourceInfo> reply{};
    // The index is passed on as it came. The manager decides whether it exists, and its status
    // travels in the reply beside the info.
    reply.status = m_pDeviceManager->GetAudioClockSourceInfo (index, &reply.info);
    return call.ReplyInfo (reply);
}

ZTK2Status CMessenger::DispatchGetAudioChannelInfo (MessengerCall& call)
{
    uint32_t request[2];
    ZTK2AudioInfoReply<ZTK2ChannelInfo> reply{};
    // The room for the reply is checked together with the input, so a call that could not take the
    // answer never reaches the manager.
    if (! call.Read (request) || call.capacity < sizeof (reply))
        return call.Refuse();
    ZTLOG (4, request[0], request[1]);
    reply.status = m_pDeviceManager->GetAudioChannelInfo (request[0], request[1], &reply.info);
    return call.ReplyInfo (reply);
}

// ---- clocks and latencies ----

ZTK2Status CMessenger::DispatchSetAudioClockMaster (MessengerCall& call)
{
    uint64_t hardwareID;
    // Handlers that answer with a bare status read their record with ReadRequest; those that
    // answer with more use Read.
    if (! call.ReadRequest (hardwareID))
        return call.Refuse();
    ZTLOG (4, hardwareID);
    return call.ReplyStatus (m_pDeviceManager->SetAudioClockMaster (hardwareID));
}

ZTK2Status CMessenger::DispatchSetAudioClock (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    ZTLOG (4, request[0], request[1]);
    return call.ReplyStatus (m_pDeviceManager->SetAudioClock (request[0], request[1]));
}

ZTK2Status CMessenger::DispatchSetAudioAdditionalLatency (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    ZTLOG (4, request[0], request[1]);
    return call.ReplyStatus (m_pDeviceManager->SetAudioAdditionalLatency (request[0], request[1]));
}

// ---- routings ----

ZTK2Status CMessenger::DispatchSetDriverIoRoutings (MessengerCall& call)
{
    constexpr size_t minimumSize = 64;
    ZTK2SetIoRoutings request;
    // Even a request with few or no routings has to be 64 bytes long; the length that the count
    // demands is checked separately below.
    if (call.inputSize < minimumSize || ! call.ReadRequest (request))
        return call.Refuse();
    ZTLOG (4, request.direction, request.first, request.count);
    // The limit on the count comes first, which keeps the product in the second test small. The
    // second test makes sure that all the announced routings are really in the input before
    // ReadArray fetches them from behind the header.
    if (request.count > kZTK2MaxRoutings
        || call.inputSize < sizeof (request) + request.count * sizeof (ZTK2DriverIoRouting))
    {
        ZTLOG (2, request.count, call.inputSize);
        // The header was readable here, so the program gets a proper reply with an error status
        // instead of a refusal.
        return call.ReplyStatus (kZTK2ErrInvalidParameter);
    }
    const auto routings = call.ReadArray<ZTK2DriverIoRouting> (sizeof (request), request.count);
    return call.ReplyStatus (m_pDeviceManager->SetDriverIoRoutings (request.direction, request.first,
                                                                    routings.data(), request.count));
}

ZTK2Status CMessenger::DispatchGetDriverIoRoutings (MessengerCall& call)
{
    constexpr size_t minimumSize = 64;
    ZTK2IoRoutingsReply request;
    if (call.inputSize < minimumSize || ! call.Read (request))
        return call.Refuse();
    ZTLOG (4, request.direction, request.first, request.count);
    // A count above the limit is cut down, not rejected as in DispatchSetDriverIoRoutings. The
    // room needed is worked out from the reduced count, but is never less than 64 bytes.
    uint32_t count = std::min (request.count, kZTK2MaxRoutings);
    const size_t length = sizeof (request) + count * sizeof (ZTK2DriverIoRouting);
    if (call.capacity < std::max (minimumSize, length))
        return call.Refuse();

    // The manager gets the size of this array in count and may change count to what it found. The
    // array keeps its size, and entries that are not filled hold their initial values.
    std::vector<ZTK2DriverIoRouting> routings (count);
    const ZTK2Status status =
        m_pDeviceManager->GetDriverIoRoutings (request.direction, request.first, routings.data(), &count);
    // After a failure the header announces no routings, whatever count holds by then.
    const ZTK2IoRoutingsReply header{ status, request.direction, request.first,
                                      ZTSUCCEEDED (status) ? count : 0 };
    std::memcpy (call.output, &header, sizeof (header));
    // Sends the whole array, also when the manager lowered the count. The program has to go by the
    // count in the header.
    call.ReplyArray (sizeof (header), routings.data(), routings.size());
    return status;
}

ZTK2Status CMessenger::DispatchSetDriverIoRoutingCount (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    ZTLOG (4, request[0], request[1]);
    return call.ReplyStatus (m_pDeviceManager->SetDriverIoRoutingCount (request[0], request[1]));
}

// ---- the firmware's command line ----

ZTK2Status CMessenger::DispatchEnableCLI (MessengerCall& call)
{
    uint32_t request[2];
    if (! call.ReadRequest (request))
        return call.Refuse();
    ZTLOG (3, request[0], request[1]);
    // Any nonzero second word switches the command line on.
    return call.ReplyStatus (m_pDeviceManager->EnableCLI (request[0], request[1] != 0));
}

ZTK2Status CMessenger::DispatchSendCLICommand (MessengerCall& call)
{
    uint32_t device;
    // Eight bytes are the least: four for the device and at least four of text. This also keeps
    // the subtraction below from wrapping.
    if (! call.ReadRequest (device) || call.inputSize < 8)
        return call.Refuse();
    ZTK2CLIRecord request{};
    // Copies at most one byte less than the text field holds. As the record was cleared, the text
    // is always terminated: from an input of 12 bytes, 8 are copied and a zero follows. Longer
    // commands are cut off.
    std::memcpy (request.text, call.input + sizeof (device),
                 std::min (call.inputSize - sizeof (device), sizeof (request.text) - 1));
    ZTLOG (3, device, ::strnlen (request.text, sizeof (request.text)));
    return call.ReplyStatus (m_pDeviceManager->SendCLICommand (device, request.text));
}

ZTK2Status CMessenger::DispatchGetCLIResponse (MessengerCall& call)
{
    uint32_t device;
    if (! call.Read (device) || call.capacity < sizeof (ZTK2CLIRecord))
        return call.Refuse();
    ZTLOG (3, device);
    ZTK2CLIRecord reply{};
    reply.device = device;
    const ZTK2Status status = m_pDeviceManager->GetCLIResponse (device, reply.text, sizeof (reply.text));
    // The record is sent even if the manager failed. It has the device and the text filled in but
    // no status, which goes back only as the return value.
    call.Reply (reply);
    return status;
}
