/*
 * Sends groups of audio ticks, parameter commands and readback requests to a DSP and takes back
 * the answers of earlier groups. Process first looks for faults and checks the program's offsets
 * and parameters, then collects pending groups from the ring m_groups, and last builds a command
 * chain and a response chain that submit queues with the resource manager. Each group signals its
 * event through the callback of its last descriptor, and finishOldestGroup waits for that event
 * before it reuses the descriptors. InvalidateStream marks the newest output as failed, and
 * ProcessLoopback answers a call without a DSP.
 */
#include "driver/system/CDSPResourceManager.h"
#include "driver/system/CPluginInstance.h"
#include "driver/system/CSession.h"
#include <algorithm>

#define ZTLOG_FILE 0x28
#define ZTLOG_FACILITY kZTK2FacPlugin

using namespace ZTK2PluginRings;

namespace
{
/** Commands to the DSP: code << 16 | number of words. */
constexpr uint32_t kCmdWriteArray = 0x07;
constexpr uint32_t kCmdFill = 0x08;
constexpr uint32_t kLongestFill = 0x1000000; // more than any block has, and no sum with an offset overflows
constexpr uint32_t kCmdSparseWrite = 0x14;
constexpr uint32_t kCmdReadback = 0x000C0004;
// Works out to 0x00070042: code 7 in the high half and 66 words in the low half. Those 66 words
// are the two header words and the samples, so timed parameters start at word 66 of a block.
constexpr uint32_t kCmdInputTick = kCmdWriteArray << 16 | 66;
constexpr uint32_t CMD_WRITEARRAY32_HEADER_SIZE = 2;
constexpr uint32_t kInputTickWords = kCmdInputTick & 0xFFFF;

/** By "several parts" and "one output". */
constexpr uint32_t kCmdProcess[2][2] = { { 0x000B0004, 0x000A0004 }, { 0x00190004, 0x00180004 } };

enum CommandFlags : uint32_t
{
    kAlways = 0x00400000,
    kReinitialise = 0x20000000,
    kMemoryMoved = 0x40000000
};

constexpr uint32_t kOutputTickWords = kOutputHeaderWords + kTickSize;

constexpr uint32_t kUnpluggedReason = 1;
constexpr uint32_t kCorruptReason = kDSPFaultCorruptStream;
constexpr uint32_t kWaitMs = 150;
// That is 1650 ms in waits of 150 ms. The synchronous limit below comes to 3150 ms.
constexpr uint32_t kTimeoutMs = 11 * kWaitMs;
constexpr uint32_t kSynchronousTimeoutMs = 21 * kWaitMs;
constexpr uint32_t kGroupsBetweenMessages = 17;

/** What a DSP's fault code means. */
ZTK2Status faultStatus (uint32_t fault, bool collecting)
{
    // While older groups are being collected, a corrupt stream is told as a bus error. At the
    // start of a call it goes through the table like the other codes.
    if (collecting && fault == kDSPFaultCorruptStream)
        return kZTK2ErrBusOperation;
    // Codes beyond the end of the table also become a bus error, so a new code cannot read past
    // it.
    return fault < kFaults.size() ? kFaults[fault] : kZTK2ErrBusOperation;
}

/** Each process command has a number of its own. */
std::atomic<uint32_t> sequenceNumber{ 0 };
} // namespace

/** The two chains of a group while they are put together. */
struct CPluginInstance::Transfer
{
    CDMADescriptor* commands = nullptr;
    CDMADescriptor* lastCommand = nullptr;
    CDMADescriptor* responses = nullptr;
    CDMADescriptor* lastResponse = nullptr;

    static void append (CDMADescriptor*& head, CDMADescriptor*& tail, CDMADescriptor* descriptor)
    {
        (tail != nullptr ? tail->SetNext (descriptor) : void (head = descriptor));
        tail = descriptor;
    }
    void command (CDMADescriptor* descriptor) { append (commands, lastCommand, descriptor); }
    void response (CDMADescriptor* descriptor) { append (responses, lastResponse, descriptor); }
};

/** The program hears of a difference, but gets its audio processed. */
ZTK2Status CPluginInstance::compareFormat (const PluginProcessParams& params, const CSession& session) const
{
    // Without ticks no audio is processed, so a difference in format has no effect on the call.
    if (params.numTicks == 0 || (params.flags & kPluginProcessAnyFormat) != 0)
        return kZTK2OK;
    const ZTK2Status note = m_blockSize != session.BlockSize()     ? kZTK2BlockSizeMismatch
                            : m_sampleRate != session.SampleRate() ? kZTK2SampleRateMismatch
                                                                   : kZTK2OK;
    if (note != kZTK2OK)
        ZTLOG (2, note, m_blockSize, m_sampleRate);
    return note;
}

// Holds m_mutex for the whole call, waits included. completedTicks may be above zero even when the
// call fails, because collecting comes before sending.
ZTK2Status CPluginInstance::Process (const PluginProcessParams& params, const CSession& session,
                                     uint32_t& completedTicks)
{
    const CZTLock held (m_mutex);
    completedTicks = 0;
    const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
    // With the manager gone, a recorded error is returned as it stands. Without one, checkFault
    // gets a null DSP below and records that the unit is unplugged.
    if (manager == nullptr && ZTFAILED (m_errorStatus))
        return m_errorStatus;
    const CZTRef<IZTK2DSP> dsp = manager != nullptr ? manager->DSP() : nullptr;
    ZTK2Status status = checkFault (dsp);
    if (ZTSUCCEEDED (status) && dsp->StandsStill())
        status = kZTK2ErrRequestTimedOut;
    if (ZTFAILED (status))
        return status;
    // A synchronous instance gets over a bus reset: checkFault has set m_movedByRebalance along
    // with the error, so once the fault reads zero the error is cleared here and the call reports
    // kZTK2ErrRebalanced instead.
    if (IsSynchronous() && m_errorStatus == kZTK2ErrBusReset)
        ClearErrorStatus();
    if (ZTFAILED (m_errorStatus))
        return m_errorStatus;
    // The exchange takes the mark away, so one move is reported by one call and the next call can
    // go on.
    if (m_movedByRebalance.exchange (false))
    {
        m_reinitialise = true;
        return kZTK2ErrRebalanced;
    }

    status = checkOffsets (params);
    const bool limited = (AllocInfo().flags & ZTK2_AF_LIMIT_PARAM_RATE) != 0;
    const bool sendsParameters = ! limited || (params.flags & kPluginProcessParameters) != 0;
    // Counts left from the last call would otherwise make hasParameters true when this call sends
    // none.
    std::fill (m_parameterWords.begin(), m_parameterWords.end(), 0);
    // This first pass only checks and counts. If it fails, the program's words still hold block
    // names rather than addresses, so they can be sent again.
    if (ZTSUCCEEDED (status) && sendsParameters)
        status = fixParameters (params, false);
    if (ZTFAILED (status))
        return status;

    const ZTK2Status note = compareFormat (params, session);
    // Collecting must come before sending: it frees a slot in the ring, and it takes finished
    // groups out of the overlap test that follows.
    status = collect (dsp, params.numTicksToCollect, sendsParameters, completedTicks);
    if (ZTSUCCEEDED (status) && isUnderTickInFlight (params))
        status = kZTK2ErrInvalidBufferOffset;
    if (ZTFAILED (status))
        return status;

    const bool hasParameters = std::any_of (m_parameterWords.begin(), m_parameterWords.end(),
                                            [] (uint32_t words) { return words > 0; });
    const bool wantsReadback = (params.flags & kPluginProcessReadback) != 0 && m_numReadbackRegions > 0;
    // This test stands after collect, so a program can call with no work of its own just to
    // collect ticks.
    if (params.numTicks == 0 && ! hasParameters && ! wantsReadback)
        return kZTK2NothingToProcess;
    {
        // Other instances may have come and moved this one's memory while it waited.
        const CZTLock inPlace (manager->MemoryLock());
        // Addresses are put in only under the memory lock and right before queueing, since a block
        // that moved in between would leave a stale address in the command. The second pass
        // repeats the checks as well.
        status = hasParameters ? fixParameters (params, true) : kZTK2OK;
        if (ZTSUCCEEDED (status))
            status = submit (params, hasParameters);
    }
    if (++m_groupsSinceMessages >= kGroupsBetweenMessages)
    {
        m_groupsSinceMessages = 0;
        manager->ProcessMessages();
    }

    // Whoever takes a unit away marks the output that he finds, and this one came after it.
    if (ZTFAILED (status) || m_errorStatus == kZTK2ErrUnplugged)
        InvalidateStream (kUnpluggedReason);
    if (status != kZTK2OK)
        return status;
    // A recorded error goes before the format note, which is returned only when nothing worse has
    // happened.
    return m_errorStatus != kZTK2OK ? m_errorStatus.load() : note;
}

// Returns kZTK2OK only when the DSP is there and its fault property reads zero. Otherwise it marks
// the latest output as failed. All faults but a corrupt stream are also recorded in m_errorStatus,
// which makes later calls to Process fail.
ZTK2Status CPluginInstance::checkFault (const CZTRef<IZTK2DSP>& dsp, bool collecting)
{
    if (dsp == nullptr)
    {
        SetErrorStatus (kZTK2ErrUnplugged);
        InvalidateStream (kUnpluggedReason);
        return kZTK2ErrUnplugged;
    }
    const uint32_t fault = dsp->Property (kDSPFault);
    if (fault == 0)
        return kZTK2OK;
    // All ones counts as a unit that is gone, not as a code to look up.
    const ZTK2Status status = fault == 0xFFFFFFFF ? kZTK2ErrUnplugged : faultStatus (fault, collecting);
    if (fault == kDSPFaultCorruptStream)
        restartStream(); // the next call goes through again
    else
        SetErrorStatus (status);
    if (IsSynchronous() && status == kZTK2ErrBusReset)
        m_movedByRebalance = true;
    ZTLOG (1, dsp->Index(), fault, status);
    InvalidateStream (fault == 0xFFFFFFFF ? kUnpluggedReason : fault);
    return status;
}

/** Everything that this instance had under way is lost, and told once. */
void CPluginInstance::restartStream()
{
    if (const CZTRef<CDSPResourceManager> manager = DSPResourceManager())
        manager->RestartStream();
    // The loop empties the ring, so no descriptors or parameter counts from before the restart
    // stay behind. Each pass lowers m_numPending by one, even after a time-out.
    while (m_numPending > 0)
        finishOldestGroup();
}

// The sums are made in 64 bits. In 32 bits an inputOffset of 0xFFFFFFFF plus kBlockWords would
// wrap to a small number and pass. Parameters and readback need room for all parts, and the ticks
// of one call may not fill more than the buffer holds.
ZTK2Status CPluginInstance::checkOffsets (const PluginProcessParams& params) const
{
    const uint64_t parts = m_parts.size();
    const bool fits = uint64_t (params.inputOffset) + kBlockWords <= m_layout.bufferWords
                      && uint64_t (params.outputOffset) + kBlockWords <= m_layout.bufferWords
                      && params.parameterOffset + parts * kParameterWords <= m_layout.parameterWords
                      && params.readbackOffset + parts * kReadbackWords <= m_layout.parameterWords / 2
                      && uint64_t (params.numTicks) * kBlockWords <= m_layout.bufferWords;
    return fits ? kZTK2OK : kZTK2ErrInvalidBufferOffset;
}

/** A tick that starts inside another one, which the DSP has not taken yet, writes over its header: the DSP loses its
    place among the commands, which are those of other programs, too. */
bool CPluginInstance::isUnderTickInFlight (const PluginProcessParams& params) const
{
    for (uint32_t i = 0; i < m_numPending; ++i)
    {
        const TransactionGroup& group = m_groups[(m_firstPending + i) % m_groups.size()];
        // A signalled group may still be waiting to be collected, but its input is no longer in
        // use.
        if (group.finished.IsSignalled())
            continue;
        uint32_t busy = group.inputOffset;
        for (uint32_t j = 0; j < group.numTicks; ++j, busy = m_layout.next (busy))
        {
            uint32_t wanted = params.inputOffset;
            for (uint32_t tick = 0; tick < params.numTicks; ++tick, wanted = m_layout.next (wanted))
                if (wanted != busy && wanted < busy + kBlockWords && busy < wanted + kBlockWords)
                    return true;
        }
    }
    return false;
}

// ---- parameters: the program names its memory blocks, the DSP wants addresses ----

/** Checks them, and puts in the addresses when told to. */
ZTK2Status CPluginInstance::fixParameters (const PluginProcessParams& params, bool translate)
{
    for (uint32_t part = 0; part < m_parts.size(); ++part)
    {
        uint32_t* const begin =
            m_buffer->Words (m_layout.parameters + params.parameterOffset + part * kParameterWords);
        // Each part has its own stretch of kParameterWords and its own first entry in
        // m_privateResources, so the same block number means different memory in different parts.
        const ZTK2Status status = _fixParameterAddresses (
            begin, begin + kParameterWords, &m_parameterWords[part], m_firstResources[part], translate);
        if (ZTFAILED (status))
        {
            ZTLOG (1, AllocInfo().pluginID, part, status);
            return status;
        }
    }
    return kZTK2OK;
}

// Walks the commands from begin until a zero header or the end, and adds their lengths to *words.
// The zero header is not counted. With translate set, the second word of each command changes from
// block name to address, so the same words must not go through that pass twice.
ZTK2Status CPluginInstance::_fixParameterAddresses (uint32_t* begin, uint32_t* end, uint32_t* words,
                                                    uint32_t firstResource, bool translate)
{
    *words = 0;
    volatile uint32_t* command = begin; // the program may write here at any time: each word is read once
    while (command < end)
    {
        const uint32_t header = command[0];
        if (header == 0)
            return kZTK2OK;
        const uint32_t length = header & 0xFFFF;
        // This must be known before more words are read, or a command at the very end would be
        // read beyond the buffer.
        if (length > uint32_t (end - command))
            return kZTK2ErrParamBufferExceeded;
        if (length < 2)
            return kZTK2ErrParamSize;

        // The top byte picks the block and the low 24 bits the word within it. 0x02000010 means
        // word 16 of the block at firstResource + 2, and becomes that block's address plus 16.
        const uint32_t memSpec = command[1];
        const uint32_t offset = memSpec & 0xFFFFFF;
        const CPrivateResource* const resource = m_privateResources[firstResource + (memSpec >> 24)];
        const uint32_t size = resource != nullptr ? resource->FunctionalSize() : 0;
        uint32_t extent = 0;
        switch (header >> 16)
        {
            case kCmdSparseWrite:
                if (length < 3)
                    return kZTK2ErrParamSize;
                extent = offset + length - 3;
                // The mask has 32 bits, so its count adds at most 32. When the block has that much
                // room to spare, the count cannot change the result and is left out.
                if (size < extent + 32)
                    extent += uint32_t (__builtin_popcount (command[2]));
                break;
            case kCmdFill:
                if (length != 4)
                    return kZTK2ErrParamSize;
                // A count of zero is checked as one word. The upper limit keeps the sum at
                // 0x1FFFFFF or less, so a huge count cannot wrap round and pass as a small extent.
                extent = offset + std::clamp (uint32_t (command[3]), 1u, kLongestFill);
                break;
            case kCmdWriteArray:
                // Two words are header and address, the rest is data. A length of 6 at offset 16
                // gives an extent of 20, which fits a block of 20 words but not one of 19.
                extent = offset + length - 2;
                break;
            default:
                return kZTK2ErrInvalidParameter;
        }
        if (resource == nullptr)
            return kZTK2ErrParamMemDesc;
        if (size < extent)
        {
            ZTLOG (1, memSpec, size, extent);
            return kZTK2ErrParamOffset;
        }
        const uint32_t address = resource->Address();
        if (address == CResource::kNotMapped)
            return kZTK2ErrParamNotMapped;
        if (translate)
            command[1] = address + offset;
        command += length;
        *words += length;
    }
    return kZTK2OK;
}

/** Parameter events that take effect within the tick stand behind its samples. Returns their length in
    words. */
uint32_t CPluginInstance::fixTimedParameters (uint32_t* input)
{
    uint32_t timedParameterSize = 0;
    uint32_t* const begin = input + kInputTickWords;
    const ZTK2Status status =
        _fixParameterAddresses (begin, input + kBlockWords, &timedParameterSize, 0, true);
    // A mistake here does not stop the tick: with a length of zero it goes out with its samples
    // alone.
    if (ZTFAILED (status))
    {
        ZTLOG (2, AllocInfo().pluginID, status);
        return 0;
    }
    ZTASSERT (timedParameterSize <= ZTK2_TICK_SIZE - CMD_WRITEARRAY32_HEADER_SIZE);
    return timedParameterSize;
}

// ---- collecting what earlier calls sent ----

ZTK2Status CPluginInstance::collect (const CZTRef<IZTK2DSP>& dsp, uint32_t ticksToCollect,
                                     bool sendsParameters, uint32_t& completedTicks)
{
    // One slot always stays free, so m_firstFree never names a group that is still pending. With 8
    // slots, at most 7 groups are under way.
    const auto maxPending = uint32_t (m_groups.size() - 1);
    // Whole groups are finished, oldest first. If 3 ticks are asked for and the groups have 2
    // each, two groups are collected and completedTicks becomes 4. A full ring or too many groups
    // with parameters also forces a wait, even when no ticks are asked for.
    while (m_numPending > 0
           && (ticksToCollect > completedTicks || m_numPending == maxPending
               || (sendsParameters && m_numPendingParameters >= m_maxPendingParameters)))
    {
        const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
        if (const ZTK2Status status = checkFault (manager->DSP() != nullptr ? dsp : nullptr, true);
            ZTFAILED (status))
            return status;
        // Read before the call below, which moves m_firstPending on. A group that times out is
        // counted too, because it leaves the ring all the same.
        completedTicks += m_groups[m_firstPending].numTicks;
        const ZTK2Status status = finishOldestGroup();
        if (status == kZTK2ErrUnplugged)
            return checkFault (nullptr);
        if (status == kZTK2ErrStreamCorrupt)
        {
            restartStream();
            InvalidateStream (kCorruptReason);
            return status;
        }
        if (status == kZTK2ErrRequestTimedOut)
            return status;
    }
    return kZTK2OK;
}

/** Waits for the group and takes its descriptors back. After a time-out the card may still write: then the
    ring keeps the last references to the descriptors, and they to the buffer.

    Says also when the unit was pulled out or the DSP had to start afresh, which gives the descriptors back undone.
*/
ZTK2Status CPluginInstance::finishOldestGroup()
{
    TransactionGroup& group = m_groups[m_firstPending];
    const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
    // Gives the manager a chance to handle what has already arrived, before a wait that may not be
    // needed.
    if (! group.finished.IsSignalled() && manager != nullptr)
        manager->Service();
    const ZTK2Status status = _waitUntilFinished (group.finished);
    // The event tells only that the group is over. The last descriptor tells how it ended, and may
    // be asked only when the wait succeeded.
    const ZTK2Status fate = ZTSUCCEEDED (status) ? group.last->Status() : status;
    // The callback points at this slot's event. A late one would otherwise signal the next group
    // that uses the slot, whose descriptors would then be reused too early.
    group.last->DetachCallback();
    if (ZTSUCCEEDED (status))
    {
        keepDescriptors (group.commands);
        keepDescriptors (group.responses);
    }
    else
    {
        _dumpSystemInfo (group);
        ZTLOG (1, AllocInfo().pluginID, status);
        CDMADescriptor::ReleaseList (group.commands);
        CDMADescriptor::ReleaseList (group.responses);
        group.finished.Signal();
    }
    group.commands = group.responses = group.last = nullptr;
    m_firstPending = (m_firstPending + 1) % uint32_t (m_groups.size());
    --m_numPending;
    if (std::exchange (group.hasParameters, false))
        --m_numPendingParameters;
    // Only these two fates replace the result of the wait, since collect has to act on them.
    return fate == kZTK2ErrUnplugged || fate == kZTK2ErrStreamCorrupt ? fate : status;
}

// Waits in steps of at most 150 ms and looks again at the manager, the DSP and its fault before
// each one, so a unit that goes away is noticed before the full time is up.
ZTK2Status CPluginInstance::_waitUntilFinished (CMacEvent& event)
{
    const uint32_t timeout = IsSynchronous() ? kSynchronousTimeoutMs : kTimeoutMs;
    for (uint32_t waited = 0;;)
    {
        if (event.IsSignalled())
            return kZTK2OK;
        const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
        const CZTRef<IZTK2DSP> dsp = manager != nullptr ? manager->DSP() : nullptr;
        if (dsp == nullptr)
        {
            ZTLOG (2, AllocInfo().pluginID);
            return kZTK2ErrNotAllocated;
        }
        const uint32_t patience = dsp->PatienceMs (timeout);
        if (waited >= patience)
        {
            if (waited > 0)
                ZTASSERT (0);
            dsp->SetStandsStill();
            if (waited == timeout && ! dsp->StandsStill())
                manager->RestartStream (true); // signals the event
            // Looks at the event once more, as it may have been signalled since the check at the
            // top of the loop.
            return event.IsSignalled() ? kZTK2OK : kZTK2ErrRequestTimedOut;
        }
        dsp->Property (kDSPPing);
        if (dsp->Property (kDSPFault) == kDSPFaultCorruptStream)
            manager->RestartStream(); // signals the event
        ++m_completionWaits;
        // The last step is cut to what is left: a patience of 400 ms gives waits of 150, 150 and
        // 100.
        const uint32_t wait = std::min (patience - waited, kWaitMs);
        if (event.Wait (wait) == 0)
            return kZTK2OK;
        waited += wait;
    }
}

void CPluginInstance::_dumpSystemInfo (const TransactionGroup& group) const
{
    for (const CDMADescriptor* descriptor = group.commands; descriptor != nullptr;
         descriptor = descriptor->Next())
        descriptor->Print ("CMD  ");
    for (const CDMADescriptor* descriptor = group.responses; descriptor != nullptr;
         descriptor = descriptor->Next())
        descriptor->Print ("RESP ");
}

// ---- sending ----

CDMADescriptor* CPluginInstance::takeDescriptor()
{
    // An answer may be seen before its command has passed: then a ring still holds the command.
    const auto idle = std::find_if (m_freeDescriptors.begin(), m_freeDescriptors.end(),
                                    [] (const CDMADescriptor* entry) { return entry->RefCount() == 1; });
    if (idle == m_freeDescriptors.end())
    {
        ZTLOG (5, AllocInfo().pluginID);
        return CDMADescriptor::Alloc (1);
    }
    // The last entry fills the gap, so nothing has to be shifted. If the idle one is itself last,
    // it is written back and then popped.
    CDMADescriptor* const descriptor = std::exchange (*idle, m_freeDescriptors.back());
    m_freeDescriptors.pop_back();
    descriptor->Reset (0);
    // keepDescriptors leaves the old links in place, so this one must be cut or the new chain
    // would run on into an old one.
    descriptor->SetNext (nullptr);
    return descriptor;
}

// The list takes over the references of the chain. A descriptor may go in while a ring still holds
// it, because takeDescriptor checks for that.
void CPluginInstance::keepDescriptors (CDMADescriptor* chain)
{
    while (chain != nullptr)
    {
        CDMADescriptor* const next = chain->Next();
        m_freeDescriptors.push_back (chain);
        chain = next;
    }
}

// Takes the marks for moved memory and a fresh start, so they go out with one group. submit calls
// this only when there are ticks, which leaves the marks standing through a group of parameters
// alone.
uint32_t CPluginInstance::takeCommandFlags (uint32_t clientFlags)
{
    uint32_t flags = clientFlags | kAlways;
    if (m_memoryMoved.exchange (false))
        flags |= kMemoryMoved;
    if (! IsSynchronous() && std::exchange (m_reinitialise, false))
        flags |= kReinitialise;
    return flags;
}

// The order in the chain is parameters, ticks, readback: the ticks follow the new parameters, and
// the readback follows the ticks. The caller holds the memory lock, so the addresses written here
// stay valid until the lists are queued.
ZTK2Status CPluginInstance::submit (const PluginProcessParams& params, bool hasParameters)
{
    Transfer transfer;
    bool complete = addParameters (params, transfer);
    const uint32_t flags = params.numTicks > 0 ? takeCommandFlags (params.commandFlags) : 0;
    for (uint32_t tick = 0; tick < params.numTicks && complete; ++tick)
        complete = addTick (params, tick, flags, transfer);
    if (complete && (params.flags & kPluginProcessReadback) != 0)
        complete = addReadback (params, transfer);
    // Nothing has been queued yet, so the descriptors of a half-built group can go straight back
    // to the list.
    if (! complete || transfer.commands == nullptr)
    {
        keepDescriptors (transfer.commands);
        keepDescriptors (transfer.responses);
        return kZTK2ErrInvalidBufferOffset;
    }

    TransactionGroup& group = m_groups[m_firstFree];
    group.commands = transfer.commands;
    group.responses = transfer.responses;
    // The last answer shows that the group is done. A group with only parameters has no answers,
    // so its last command has to signal instead.
    group.last = transfer.lastResponse != nullptr ? transfer.lastResponse : transfer.lastCommand;
    group.numTicks = params.numTicks;
    group.inputOffset = params.inputOffset;
    group.hasParameters = hasParameters;
    // Reset and callback must come before queueing, or a quick answer could be missed or its
    // signal wiped out.
    group.finished.Reset();
    group.last->SetCallback ([] (void* event, ZTK2Status) { static_cast<CMacEvent*> (event)->Signal(); },
                             &group.finished);
    m_firstFree = (m_firstFree + 1) % uint32_t (m_groups.size());
    ++m_numPending;
    m_numPendingParameters += hasParameters ? 1 : 0;
    {
        // InvalidateStream reads these two under the same lock. They are set before queueing, so
        // if that fails, Process marks the output of this call and not of the one before.
        const CZTLock held (m_stateLock);
        m_lastOutputOffset = params.outputOffset;
        m_lastNumTicks = params.numTicks;
    }

    const CZTRef<CDSPResourceManager> manager = DSPResourceManager();
    const ZTK2Status status = manager->QueueDescriptorLists (group.commands, group.responses);
    // Process returns the error, but the group stays in the ring. With its event signalled, a
    // later collect takes it out without waiting.
    if (ZTFAILED (status))
        group.finished.Signal(); // nothing went out
    return status;
}

bool CPluginInstance::addParameters (const PluginProcessParams& params, Transfer& transfer)
{
    for (uint32_t part = 0; part < m_parts.size(); ++part)
    {
        if (m_parameterWords[part] == 0)
            continue;
        CDMADescriptor* const descriptor = takeDescriptor();
        const uint32_t word = m_layout.parameters + params.parameterOffset + part * kParameterWords;
        // Appended before SetMemory, so that submit finds the descriptor in the chain and keeps it
        // if that call fails. The other chains are built the same way.
        transfer.command (descriptor);
        if (ZTFAILED (descriptor->SetMemory (m_buffer.get(), word * 4, m_parameterWords[part])))
            return false;
    }
    return true;
}

bool CPluginInstance::addTick (const PluginProcessParams& params, uint32_t tick, uint32_t flags,
                               Transfer& transfer)
{
    // Steps from the first offset with m_layout.next, as isUnderTickInFlight and InvalidateStream
    // do, so that all of them find the same places.
    const auto position = [this, tick] (uint32_t offset)
    {
        for (uint32_t i = 0; i < tick; ++i)
            offset = m_layout.next (offset);
        return offset;
    };
    const uint32_t sequence = ++sequenceNumber;
    const uint32_t inputOffset = position (params.inputOffset);
    const uint32_t outputOffset = position (params.outputOffset);
    const uint32_t inputBase = DSPResourceManager()->InputBase();
    const uint32_t numAudioInputs = AllocInfo().numInputs;

    for (uint32_t i = 0; i < m_layout.numInputs; ++i)
    {
        const uint32_t word = m_layout.input (i) + inputOffset;
        uint32_t* const input = m_buffer->Words (word);
        input[0] = kCmdInputTick;
        // Audio inputs lie one tick apart from the input base. The inputs after them are side
        // chains: with two audio inputs, input 2 goes to m_sideChains[0].
        input[1] =
            i < numAudioInputs ? inputBase + ZTK2_TICK_SIZE * i : m_sideChains[i - numAudioInputs]->Address();
        const uint32_t timedWords = fixTimedParameters (input);
        CDMADescriptor* const descriptor = takeDescriptor();
        transfer.command (descriptor);
        if (ZTFAILED (descriptor->SetMemory (m_buffer.get(), word * 4, kInputTickWords + timedWords)))
            return false;
    }
    // The DSP answers at least once: without room for it, the next program's answers would come a tick late.
    for (uint32_t i = 0; i < std::max (m_layout.numOutputs, 1u); ++i)
    {
        const uint32_t word = m_layout.numOutputs > 0 ? m_layout.output (i) + outputOffset : m_layout.unheard;
        uint32_t* const output = m_buffer->Words (word);
        // Marks the header and the last word before the DSP writes, so that an answer left from an
        // earlier round cannot be taken for this one.
        std::fill_n (output, 4, kNotWritten);
        output[kOutputTickWords - 1] = kNotFinished;
        CDMADescriptor* const descriptor = takeDescriptor();
        // The answers and the process command of one tick carry the same number, which ties them
        // together.
        descriptor->SetTag (0, sequence);
        transfer.response (descriptor);
        if (ZTFAILED (descriptor->SetMemory (m_buffer.get(), word * 4, kOutputTickWords)))
            return false;
    }
    CDMADescriptor* const process = takeDescriptor();
    process->SetCommand (kCmdProcess[m_parts.size() > 1][m_layout.numOutputs <= 1], flags, sequence,
                         m_privateResources[0]->Address());
    process->SetTag (0, sequence);
    // Goes in behind the inputs, so their samples and timed parameters are ahead of the command
    // that uses them.
    transfer.command (process);
    return true;
}

bool CPluginInstance::addReadback (const PluginProcessParams& params, Transfer& transfer)
{
    for (uint32_t part = 0; part < m_parts.size(); ++part)
    {
        // Answers lie close together within a part, each with two words in front of its data. A
        // region of 6 words takes 8, so the next one starts 8 words on.
        uint32_t word = m_layout.readback + params.readbackOffset + part * kReadbackWords;
        for (uint32_t r = 0; r < m_parts[part].numReadbackRegions; ++r)
        {
            const ZTK2ReadbackRegion& region = m_parts[part].readbackRegions[r];
            const CPrivateResource* const resource =
                m_privateResources[m_firstResources[part] + (region.id >> 24)];
            if (resource == nullptr)
                return false;
            const uint32_t address = resource->Address() + (region.id & 0xFFFFFF);
            CDMADescriptor* const command = takeDescriptor();
            command->SetCommand (kCmdReadback, address, region.length, region.id);
            transfer.command (command);
            CDMADescriptor* const response = takeDescriptor();
            transfer.response (response);
            if (ZTFAILED (response->SetMemory (m_buffer.get(), word * 4, region.length + 2)))
                return false;
            word += region.length + 2;
        }
    }
    return true;
}

// ---- without a DSP ----

void CPluginInstance::InvalidateStream (uint32_t reason)
{
    const CZTLock held (m_stateLock);
    if (m_buffer == nullptr)
        return;
    uint32_t offset = m_lastOutputOffset;
    for (uint32_t tick = 0; tick < m_lastNumTicks; ++tick)
    {
        for (uint32_t i = 0; i < m_layout.numOutputs; ++i)
        {
            uint32_t* const output = m_buffer->Words (m_layout.output (i) + offset);
            const uint32_t header[] = { kOutputHeader, 0, i, kOutputError | (reason & 0xFFFF) };
            std::copy (std::begin (header), std::end (header), output);
            // Replaces the kNotFinished that addTick put here, so the tick no longer looks as if
            // it were under way.
            output[kOutputTickWords - 1] = 0;
        }
        offset = m_layout.next (offset);
    }
}

ZTK2Status CPluginInstance::ProcessLoopback (const PluginProcessParams& params, uint32_t& ticks)
{
    const CZTLock held (m_mutex);
    if (const ZTK2Status status = checkOffsets (params); ZTFAILED (status))
        return status;
    ticks = params.numTicks;
    uint32_t inputOffset = params.inputOffset;
    uint32_t outputOffset = params.outputOffset;
    for (uint32_t tick = 0; tick < ticks; ++tick)
    {
        // Only pairs of input and output are copied. Further outputs are left as they are.
        for (uint32_t i = 0; i < std::min (m_layout.numInputs, m_layout.numOutputs); ++i)
        {
            const uint32_t* const input = m_buffer->Words (m_layout.input (i) + inputOffset);
            uint32_t* const output = m_buffer->Words (m_layout.output (i) + outputOffset);
            const uint32_t header[] = { kOutputHeader, 0, i, 0 };
            std::copy (std::begin (header), std::end (header), output);
            // Samples start at word 2 of an input block, behind command and address, but at word 4
            // of an output block, behind its longer header.
            std::copy_n (input + CMD_WRITEARRAY32_HEADER_SIZE, ZTK2_TICK_SIZE, output + 4);
        }
        inputOffset = m_layout.next (inputOffset);
        outputOffset = m_layout.next (outputOffset);
    }
    if ((params.flags & kPluginProcessReadback) == 0)
        return kZTK2OK;
    for (uint32_t part = 0; part < m_parts.size(); ++part)
    {
        // Lays out the regions as addReadback does, two words and then the data, but fills the
        // data with zeros since no DSP memory can be read.
        uint32_t* target =
            m_buffer->Words (m_layout.readback + params.readbackOffset + part * kReadbackWords);
        for (uint32_t r = 0; r < m_parts[part].numReadbackRegions; ++r)
        {
            const ZTK2ReadbackRegion& region = m_parts[part].readbackRegions[r];
            *target++ = (region.length + 2) | kReadbackHeader;
            *target++ = region.id;
            target = std::fill_n (target, region.length, 0);
        }
    }
    return kZTK2OK;
}
