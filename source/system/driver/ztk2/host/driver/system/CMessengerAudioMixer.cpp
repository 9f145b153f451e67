/*
 * Serves the programs that stream through the audio mixer, and changes the sample rate, which
 * concerns the device manager as well as the mixer. Apart from the rate change, each handler asks
 * hasAudioMixer first and relies on the short-circuit of its condition to use m_pAudioMixer safely
 * afterwards. A program adds a client, receives its ID and names it in later buffer and removal
 * requests; findAudioMixerClient ties that ID to the calling session. Block size, buffer offsets
 * and statistics belong to the mixer as a whole and need no client.
 */
#include "driver/system/CMessenger.h"
#include "driver/system/CZTK2AudioMixer.h"

#define ZTLOG_FILE 0x2F
#define ZTLOG_FACILITY kZTK2FacMessenger

/** Without a mixer these requests are refused like requests without a session. */
bool CMessenger::hasAudioMixer (MessengerCall& call) const
{
    // Set here so that callers need only return call.Refuse().
    if (m_pAudioMixer == nullptr)
        call.KernelReturn = kIOReturnBadArgument;
    return m_pAudioMixer != nullptr;
}

ZTK2Status CMessenger::DispatchSetAudioSampleRate (MessengerCall& call)
{
    uint32_t code;
    if (! call.ReadRequest (code))
        return call.Refuse();
    ZTLOG (4, code);
    const auto rate = ZTK2SampleRate (code);
    // Asked before the transport is touched, so that a rate that cannot be set does not interrupt
    // running audio.
    if (const ZTK2Status status = m_pDeviceManager->CanSetAudioSampleRate (rate); ZTFAILED (status))
        return call.ReplyStatus (status);
    // Remembers whether the transport ran, because a transport that was already stopped must stay
    // stopped after the change.
    const bool restart = m_pAudioMixer != nullptr && m_pAudioMixer->IsTransportRunning();
    if (restart)
        m_pAudioMixer->StopTransport();
    // The devices come first. The mixer takes the new rate only after they accepted it and so
    // keeps the old one if they fail.
    ZTK2Status status = m_pDeviceManager->SetAudioSampleRate (rate, false);
    if (ZTSUCCEEDED (status) && m_pAudioMixer != nullptr)
        m_pAudioMixer->SetSampleRate (rate);
    // From here the status is that of the restart: a program can get an error although the new
    // rate is already set.
    if (ZTSUCCEEDED (status) && restart)
        status = m_pAudioMixer->StartTransport();
    return call.ReplyStatus (status);
}

// ---- clients ----

ZTK2Status CMessenger::DispatchAddAudioMixerClient (MessengerCall& call)
{
    ZTK2AudioClientRequest request;
    if (! hasAudioMixer (call) || ! call.Read (request) || call.capacity < sizeof (request))
        return call.Refuse();
    ZTK2AudioClientDescription description;
    std::memcpy (description.name, request.name, sizeof (description.name) - 1);
    description.bufferSizeInFrames = request.bufferSizeInFrames;
    description.flags = request.flags;
    CZTRef<CZTK2AudioMixerClient> client;
    const ZTK2Status status = m_pAudioMixer->AddClient (&call.session, &description, &client);
    if (ZTFAILED (status))
        ZTLOG (2, status);
    // The program gets one fixed error for every failure; the actual cause goes only to the log
    // above. The request record doubles as the reply, with 0xFFFFFFFF as the ID when there is no
    // client.
    request.status = ZTSUCCEEDED (status) ? kZTK2OK : kZTK2ErrInvalidBuffer;
    request.clientID = client != nullptr ? client->Id() : 0xFFFFFFFF;
    return call.Reply (request);
}

ZTK2Status CMessenger::DispatchRemoveAudioMixerClient (MessengerCall& call)
{
    uint32_t id;
    if (! hasAudioMixer (call) || ! call.ReadRequest (id))
        return call.Refuse();
    const auto client = findAudioMixerClient (call, id);
    return call.ReplyStatus (client != nullptr ? m_pAudioMixer->RemoveClient (client.get())
                                               : kZTK2ErrNotFound);
}

/** Programs reach their own clients only. */
CZTRef<CZTK2AudioMixerClient> CMessenger::findAudioMixerClient (const MessengerCall& call, uint32_t id) const
{
    const auto client = m_pAudioMixer->FindClient (id);
    // Compares the address of the session, so knowing or guessing another program's client ID is
    // not enough.
    return client != nullptr && client->Session() == &call.session ? client : nullptr;
}

/** {client, direction, channel, number of interleaved channels} */
ZTK2Status CMessenger::DispatchAllocateAudioMixerClientBuffer (MessengerCall& call)
{
    uint32_t request[4];
    // The room for the reply selects the width of the address: 8 bytes for 64 bits, 4 bytes for 32
    // bits. Any other size is refused.
    const bool wide = call.capacity == sizeof (uint64_t);
    if (! hasAudioMixer (call) || ! call.Read (request) || (! wide && call.capacity != sizeof (uint32_t)))
        return call.Refuse();
    const auto client = findAudioMixerClient (call, request[0]);
    const uint64_t address =
        client != nullptr ? client->AllocateAudioBuffer (request[1], request[2], request[3]) : 0;
    // Zero means failure, also for an unknown client. A 32-bit caller gets zero for an address it
    // cannot hold: 0xFFFFFFFF still fits, 0x100000000 becomes 0 and is not cut off to a wrong
    // address.
    return wide ? call.Reply (address) : call.Reply (uint32_t (address <= 0xFFFFFFFF ? address : 0));
}

ZTK2Status CMessenger::DispatchDeallocateAudioMixerClientBuffer (MessengerCall& call)
{
    uint32_t request[3];
    // The input must be exactly 12 bytes; a longer record is refused too.
    if (! hasAudioMixer (call) || call.inputSize != sizeof (request) || ! call.ReadRequest (request))
        return call.Refuse();
    const auto client = findAudioMixerClient (call, request[0]);
    // An unknown client refuses the call here, whereas DispatchRemoveAudioMixerClient puts the
    // same error into a normal reply.
    return client != nullptr ? call.ReplyStatus (client->DeallocateAudioBuffer (request[1], request[2]))
                             : call.Refuse (kZTK2ErrNotFound);
}

// ---- settings and statistics ----

ZTK2Status CMessenger::DispatchSetAudioMixerBlockSize (MessengerCall& call)
{
    uint32_t frames;
    if (! hasAudioMixer (call) || ! call.ReadRequest (frames))
        return call.Refuse();
    return call.ReplyStatus (m_pAudioMixer->SetBlockSize (frames));
}

ZTK2Status CMessenger::DispatchGetAudioMixerBlockSize (MessengerCall& call)
{
    if (! hasAudioMixer (call))
        return call.Refuse();
    // The block size is the second word; the first is always zero.
    const uint32_t reply[] = { 0, m_pAudioMixer->BlockSize() };
    return call.Reply (reply);
}

ZTK2Status CMessenger::DispatchSetAudioMixerBufferOffsets (MessengerCall& call)
{
    uint32_t request[2];
    if (! hasAudioMixer (call) || call.inputSize != sizeof (request) || ! call.ReadRequest (request))
        return call.Refuse();
    return call.ReplyStatus (m_pAudioMixer->SetBufferOffsets (request[0], request[1]));
}

ZTK2Status CMessenger::DispatchGetAudioMixerStats (MessengerCall& call)
{
    if (! hasAudioMixer (call))
        return call.Refuse();
    // Starts out cleared, so IDs without a client keep empty statistics.
    const auto reply = std::make_unique<ZTK2AudioMixerStatsReply>();
    reply->mixer = m_pAudioMixer->GetStats();
    // The ID is also the index in the reply. The mixer is asked directly, without the session
    // test, so a program sees the statistics of other programs' clients as well.
    for (uint32_t id = 0; id < std::size (reply->clients); ++id)
        if (const auto client = m_pAudioMixer->FindClient (id))
            reply->clients[id] = client->GetStats();
    return call.Reply (*reply);
}

ZTK2Status CMessenger::DispatchResetAudioMixerStats (MessengerCall& call)
{
    if (! hasAudioMixer (call))
        return call.Refuse();
    m_pAudioMixer->ResetStats();
    return call.ReplyStatus (kZTK2OK);
}
