/*
 * Gives programs access to the driver log through the global g_pLogger, without the device
 * manager. The logger may be null: the two size queries then answer 0 and a reset succeeds without
 * effect, while reading or writing entries and all level requests are refused. Entries are copied
 * in whole records, and levels are handed to the logger as raw bytes.
 */
#include "driver/system/CMessenger.h"

#define ZTLOG_FILE 0x2D
#define ZTLOG_FACILITY kZTK2FacMessenger

ZTK2Status CMessenger::DispatchLogGetIndex (MessengerCall& call)
{
    return call.Reply (g_pLogger != nullptr ? g_pLogger->NumEntries() : 0);
}

ZTK2Status CMessenger::DispatchLogGetSize (MessengerCall& call)
{
    return call.Reply (g_pLogger != nullptr ? g_pLogger->Size() : 0);
}

ZTK2Status CMessenger::DispatchLogReset (MessengerCall&)
{
    ZTLOG (4, 0);
    if (g_pLogger != nullptr)
        g_pLogger->ResetCounters();
    return kZTK2OK;
}

// ---- entries ----

ZTK2Status CMessenger::DispatchLogReadEntries (MessengerCall& call)
{
    ZTK2LogReadEntries request;
    if (call.inputSize != sizeof (request) || ! call.Read (request) || g_pLogger == nullptr)
        return call.Refuse();
    // Worked out in 64 bits so that a huge count cannot wrap and pass the test. The test also
    // limits the array below to what fits the program's own buffer.
    const uint64_t length = uint64_t (request.count) * sizeof (ZTLogEntry);
    if (call.capacity < length)
    {
        ZTLOG (1, request.count, call.capacity);
        return call.Refuse();
    }
    // Read into a separate array first: if the logger fails, nothing of a partly read range
    // reaches the program.
    std::vector<ZTLogEntry> entries (request.count);
    const ZTK2Status status = g_pLogger->ReadRange (request.first, request.count, entries.data());
    if (ZTFAILED (status))
        return call.Refuse (status);
    call.ReplyArray (0, entries.data(), entries.size());
    return status;
}

ZTK2Status CMessenger::DispatchLogReadTail (MessengerCall& call)
{
    if (call.inputSize != sizeof (ZTK2LogReadEntries))
        return call.Refuse();
    ZTLOG (1, call.capacity);
    // Reading the tail is not offered; a request of the right size gets this error.
    return call.Refuse (kZTK2ErrNotImplemented);
}

ZTK2Status CMessenger::DispatchLogWrite (MessengerCall& call)
{
    // An input with a partial entry is refused before anything is written. An empty one passes,
    // writes nothing and succeeds.
    if (call.inputSize % sizeof (ZTLogEntry) != 0 || g_pLogger == nullptr)
        return call.Refuse();
    ZTLogEntry entry;
    // The failing Read behind the last entry ends the loop: with three entries, the fourth attempt
    // stops it.
    for (size_t offset = 0; call.Read (entry, offset); offset += sizeof (entry))
        g_pLogger->WriteEntry (entry);
    return kZTK2OK;
}

// ---- levels ----

ZTK2Status CMessenger::DispatchLogSetFacilityLevels (MessengerCall& call)
{
    if (call.capacity < sizeof (uint32_t) || g_pLogger == nullptr)
        return call.Refuse();
    // The logger's own result is the reply, hence the demand for four bytes of room.
    return call.Reply (g_pLogger->SetFacilityLevels (call.input, uint32_t (call.inputSize)));
}

ZTK2Status CMessenger::DispatchLogGetFacilityLevels (MessengerCall& call)
{
    if (g_pLogger == nullptr)
        return call.Refuse();
    // The logger writes straight into the output and returns the length used.
    call.SetReplyLength (g_pLogger->GetFacilityLevels (call.output, uint32_t (call.capacity)));
    return kZTK2OK;
}

ZTK2Status CMessenger::DispatchLogSetFacilityDPFLevels (MessengerCall& call)
{
    if (call.capacity < sizeof (uint32_t) || g_pLogger == nullptr)
        return call.Refuse();
    const ZTK2Status status =
        call.Reply (g_pLogger->SetFacilityDPFLevels (call.input, uint32_t (call.inputSize)));
    // Each byte is the level of the facility with that index. Both limits are needed, as the input
    // may be shorter or longer than the list of facilities.
    for (uint32_t facility = 0; facility < ZTK2FAC_END && facility < call.inputSize; ++facility)
        ZTLOG (5, facility, call.input[facility]);
    return status;
}

ZTK2Status CMessenger::DispatchLogGetFacilityDPFLevels (MessengerCall& call)
{
    if (g_pLogger == nullptr)
        return call.Refuse();
    call.SetReplyLength (g_pLogger->GetFacilityDPFLevels (call.output, uint32_t (call.capacity)));
    return kZTK2OK;
}
