/*
 * Mixes the audio of several programs into the ring buffers of the audio interfaces and hands them
 * what was recorded. The active interface's periodic timer drives it: ProcessAudio turns the
 * transport position into whole blocks, processBlock copies input and adds output for each client,
 * and the buffer switch callbacks follow once the mutex is free. The first client starts the
 * transport and the last one to leave stops it; changes of block size, interface or devices stop a
 * running transport and start it again. Locks nest in the order m_clientMutex, m_transportMutex,
 * m_mutex.
 */
#include "driver/system/CZTK2AudioMixer.h"

#include "interface/ZTK2Models.h"
#include "interface/ZTK2Selectors.h"
#include <algorithm>
#include <cstring>
#include <limits>

namespace
{
// Together with kLeaveCheckMs this bounds the wait in SetBlockSize: 20 checks of 100 ms are about
// two seconds.
constexpr int kMaxLeaveChecks = 20;
constexpr uint32_t kLeaveCheckMs = 100;

int32_t addSaturated (int32_t a, int32_t b)
{
    // The sum is formed in 64 bits and then clamped: 2000000000 + 500000000 gives 2147483647,
    // where 32 bits would wrap to a negative sample and a loud click.
    const int64_t sum = int64_t (a) + b;
    return int32_t (
        std::clamp<int64_t> (sum, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}
} // namespace

// ---- life ----

ZTK2Status CZTK2AudioMixer::Initialize (CDeviceManager* deviceManager, CAllocator* allocator)
{
    if (! ZTASSERT (m_deviceManager == nullptr))
        return kZTK2ErrInvalidArgument;
    m_deviceManager = CZTRef<CDeviceManager> (deviceManager);
    m_allocator = CZTRef<CAllocator> (allocator);
    // The callback holds a bare this, so Shutdown has to remove it before the mixer goes.
    m_notification = deviceManager->AddNotificationCallback ([this] (uint32_t event, uint64_t argument)
                                                             { HandleNotification (event, argument); });
    ResetStats();
    return kZTK2OK;
}

void CZTK2AudioMixer::Shutdown()
{
    if (m_deviceManager == nullptr)
        return;
    // Comes first, because a device event could otherwise start the transport again after the next
    // line has stopped it.
    m_deviceManager->RemoveNotificationCallback (m_notification);
    StopTransport();
    const CZTLock held (m_mutex);
    m_clients.clear();
    m_activeInterface = nullptr;
}

CZTK2AudioMixer::~CZTK2AudioMixer() { Shutdown(); }

// ---- clients ----

bool CZTK2AudioMixer::hasLowLatencyClient() const
{
    // The caller holds m_mutex.
    return std::any_of (m_clients.begin(), m_clients.end(),
                        [] (const auto& client) { return client->IsLowLatency(); });
}

ZTK2Status CZTK2AudioMixer::AddClient (CSession* session, ZTK2AudioClientDescription* description,
                                       CZTRef<CZTK2AudioMixerClient>* client)
{
    // Held to the end, so that the decision about the first or last client and the start or stop
    // that follows from it cannot interleave with another arrival or departure.
    const CZTLock arriving (m_clientMutex);
    bool first, startsStreaming;
    {
        const CZTLock held (m_mutex);
        if (m_activeInterface == nullptr)
            return kZTK2ErrNoAudioDevice;
        uint32_t id = 0;
        // Finds the lowest free number: with 0, 1 and 3 taken the new client gets 2. If all are
        // taken the search ends at kMaxClients or above, which is refused below.
        while (std::any_of (m_clients.begin(), m_clients.end(),
                            [id] (const auto& other) { return other->Id() == id; }))
            ++id;
        if (id >= kMaxClients)
            return kZTK2ErrNotAllocated;
        if (description->bufferSizeInFrames < m_blockSize)
            return kZTK2ErrInvalidArgument; // the mixer would write behind its end
        // Refreshed here so that the channel counts given to the program match the routes that
        // record and play will walk through.
        GetIORoutingTable();
        description->numPlaybackChannels = uint32_t (m_routes[kZTK2Output].size());
        description->numRecordChannels = uint32_t (m_routes[kZTK2Input].size());
        *client =
            CZTRef<CZTK2AudioMixerClient>::adopt (new CZTK2AudioMixerClient (id, session, *description));
        // Asked before the new client joins the list, or it would find itself and never count as
        // the first of its kind.
        startsStreaming = (*client)->IsLowLatency() && ! hasLowLatencyClient();
        first = m_clients.empty();
        m_clients.push_back (*client);
        distributeBlockSizes();
    }
    (*client)->Start();
    // Runs without m_mutex, which StartTransport takes itself. For later clients the transport is
    // left as it is.
    const ZTK2Status status = first ? StartTransport() : kZTK2OK;
    if (ZTFAILED (status))
    {
        // The variant without the lock, since m_clientMutex is already held here.
        removeClient (client->get());
        *client = nullptr;
    }
    else if (startsStreaming)
    {
        m_deviceManager->Recordings().SetLowLatencyClients (true);
    }
    return status;
}

ZTK2Status CZTK2AudioMixer::RemoveClient (CZTK2AudioMixerClient* client)
{
    const CZTLock leaving (m_clientMutex);
    return removeClient (client);
}

ZTK2Status CZTK2AudioMixer::removeClient (CZTK2AudioMixerClient* client)
{
    // A reference of its own keeps the client alive after it leaves the list, until its buffers
    // are gone. The caller holds m_clientMutex.
    const CZTRef<CZTK2AudioMixerClient> removed (client);
    bool last, endsStreaming;
    {
        const CZTLock held (m_mutex);
        const auto found = std::find (m_clients.begin(), m_clients.end(), removed);
        if (found == m_clients.end())
            return kZTK2ErrInvalidArgument;
        m_clients.erase (found);
        last = m_clients.empty();
        endsStreaming = client->IsLowLatency() && ! hasLowLatencyClient();
    }
    // The client is off the list by now, and blocks are processed under m_mutex, so no block can
    // still reach the buffers freed next.
    client->Stop();
    client->DeallocateAllAudioBuffers();
    if (last)
        StopTransport();
    if (endsStreaming)
        m_deviceManager->Recordings().SetLowLatencyClients (false);
    return kZTK2OK;
}

void CZTK2AudioMixer::RemoveSession (const CSession* session)
{
    // Works on a copy, because RemoveClient takes m_mutex and changes the list. A client that
    // somebody else removed in the meantime is merely refused there.
    Clients clients;
    {
        const CZTLock held (m_mutex);
        clients = m_clients;
    }
    for (auto client = clients.rbegin(); client != clients.rend(); ++client)
        if ((*client)->Session() == session)
            RemoveClient (client->get());
}

CZTRef<CZTK2AudioMixerClient> CZTK2AudioMixer::FindClient (uint32_t id) const
{
    const CZTLock held (m_mutex);
    for (const auto& client : m_clients)
        if (client->Id() == id)
            return client;
    return nullptr;
}

ZTK2Status CZTK2AudioMixer::SendClientResetRequests()
{
    {
        const CZTLock held (m_mutex);
        for (const auto& client : m_clients)
            client->SetBufferSwitchFlag (CZTK2AudioMixerClient::kResetRequested);
    }
    // The flags are set before the switch, so that a program woken by it already finds the
    // request. Without a registered callback the result is kZTK2ErrNotAllocated, though the flags
    // are set.
    return callBufferSwitch (m_half);
}

// ---- settings ----

/** The interfaces' timer fires at least this often. */
uint32_t CZTK2AudioMixer::HardwareBlockSize() const
{
    const uint32_t rate = ZTK2SampleRateToHz (m_sampleRate);
    // The limit grows with the rate and so stays near 5.3 ms at 48, 96 and 192 kHz. At 48 kHz a
    // block size of 1024 gives 256 here, while 128 stays 128.
    const uint32_t largest = rate <= 48000 ? 256 : rate <= 96000 ? 512 : 1024;
    return std::min (m_blockSize.load(), largest);
}

void CZTK2AudioMixer::distributeBlockSizes()
{
    // Low-latency clients follow the mixer's block size; the others get the block the running
    // transport was started with, which is also the step of ProcessAudio. The caller holds
    // m_mutex.
    for (const auto& client : m_clients)
        client->SetBlockSize (client->IsLowLatency() ? m_blockSize.load() : m_runningHardwareBlock);
}

ZTK2Status CZTK2AudioMixer::SetBlockSize (uint32_t frames)
{
    if (frames < kMinBlockSize || frames > kMaxBlockSize)
        return kZTK2ErrInvalidArgument;
    if (frames == m_blockSize)
        return kZTK2OK;
    // Argument 0 announces that the format is about to change, 1 that it is valid again. Clients
    // without low latency are expected to leave in between.
    notify (kZTK2EventMixerFormat, 0);
    const auto othersHaveLeft = [this]
    {
        const CZTLock held (m_mutex);
        return std::all_of (m_clients.begin(), m_clients.end(),
                            [] (const auto& client) { return client->IsLowLatency(); });
    };
    // The wait is bounded: if some client has not left after the last check, the change goes ahead
    // all the same. The mutex is free during each sleep, so clients can be removed.
    for (int check = 0; check < kMaxLeaveChecks && ! othersHaveLeft(); ++check)
        CZTOS::Sleep (kLeaveCheckMs);

    // Read only after the wait, since the last client to leave stops the transport itself.
    const bool restart = m_transportRunning;
    if (restart)
        StopTransport();
    m_blockSize = frames;
    if (restart)
        StartTransport();
    if (IsMixerActive())
        notify (kZTK2EventMixerFormat, 1);
    return kZTK2OK;
}

ZTK2Status CZTK2AudioMixer::SetBufferOffsets (uint32_t input, uint32_t output)
{
    const CZTLock held (m_mutex);
    // Kept in frames at 44.1 kHz and converted at each use, so a change of sample rate needs no
    // update here.
    m_inputOffset = std::min (input, kMaxBlockSize);
    m_outputOffset = std::min (output, kMaxBlockSize);
    return kZTK2OK;
}

/** From frames at 44.1 kHz to frames at the current rate. */
uint32_t CZTK2AudioMixer::convertOffset (uint32_t frames) const
{
    // Lower rates count as 44100, so an offset never shrinks. The product is formed in 64 bits and
    // the division rounds down: 100 frames become 217 at 96 kHz.
    const uint32_t rate = std::max (ZTK2SampleRateToHz (m_sampleRate), 44100u);
    return uint32_t (uint64_t (frames) * rate / 44100);
}

ZTK2Status CZTK2AudioMixer::GetLatency (uint32_t* input, uint32_t* output) const
{
    if (input == nullptr || output == nullptr)
        return kZTK2ErrInvalidArgument;
    *input = *output = 0;
    // Without an active interface both values are 0 and the call still succeeds.
    if (! IsMixerActive())
        return kZTK2OK;
    ZTK2AudioDeviceInfo info;
    const ZTK2Status status = m_deviceManager->GetAudioDeviceInfo (&info);
    const CZTLock held (m_mutex);
    *input = info.additionalOutputLatency + info.outputLatency + convertOffset (m_inputOffset);
    *output = info.additionalInputLatency + info.inputLatency + convertOffset (m_outputOffset);
    return status;
}

// ---- interfaces ----

std::vector<CZTRef<IZTK2AudioExtension>> CZTK2AudioMixer::streamingInterfaces() const
{
    auto extensions = m_deviceManager->AudioExtensions();
    extensions.erase (std::remove_if (extensions.begin(), extensions.end(),
                                      [] (const auto& extension)
                                      { return ! ZTK2Models::Streams (extension->Type()); }),
                      extensions.end());
    return extensions;
}

bool CZTK2AudioMixer::IsMixerActive() const
{
    const CZTLock held (m_mutex);
    return m_activeInterface != nullptr;
}

ZTK2Status CZTK2AudioMixer::SetActiveInterface (IZTK2AudioExtension* extension)
{
    const bool restart = m_transportRunning;
    {
        const CZTLock held (m_mutex);
        if (m_activeInterface.get() == extension)
            return kZTK2OK;
    }
    // The old interface must still be the active one here, because StopTransport takes its
    // callback away through m_activeInterface.
    if (restart)
        StopTransport();
    notify (kZTK2EventMixerFormat, 0);
    const bool supported = extension != nullptr && ZTK2Models::Streams (extension->Type());
    {
        const CZTLock held (m_mutex);
        // Null or a model that does not stream leaves the mixer without an interface. The programs
        // have then heard the 0 above, and no 1 follows.
        m_activeInterface = CZTRef<IZTK2AudioExtension> (supported ? extension : nullptr);
    }
    if (! supported)
        return kZTK2ErrNoAudioDevice;
    // Done before the table is built, as findRoute takes buffers and frame sizes from the
    // interface's transport info.
    extension->PrepareTransport();
    {
        const CZTLock held (m_mutex);
        GetIORoutingTable();
    }
    const ZTK2Status status = restart ? StartTransport() : kZTK2OK;
    notify (kZTK2EventMixerFormat, 1);
    return status;
}

/** Channel i of the programs is the i-th driver routing of its direction. */
void CZTK2AudioMixer::GetIORoutingTable()
{
    // The caller holds m_mutex, which guards both the routes and the client list.
    for (uint32_t direction = 0; direction < kZTK2NumDirections; ++direction)
    {
        std::vector<ZTK2DriverIoRouting> routings (kZTK2MaxRoutings);
        // Goes in as the room in the list and comes back as the number of routings.
        uint32_t count = kZTK2MaxRoutings;
        m_deviceManager->GetDriverIoRoutings (direction, 0, routings.data(), &count);
        // A routing that cannot be resolved keeps its place as an empty route, so the channels
        // after it do not move up.
        m_routes[direction].assign (count, Route());
        for (uint32_t i = 0; i < count; ++i)
            m_routes[direction][i] = findRoute (direction, routings[i]);
    }

    // What was recorded last would be heard again and again.
    const auto& inputs = m_routes[kZTK2Input];
    // Runs up to the maximum and not just to the size of the table, as channels may have dropped
    // off its end since the last time.
    for (uint32_t i = 0; i < kZTK2MaxRoutings; ++i)
        if (i >= inputs.size() || inputs[i].memory == nullptr)
            for (const auto& client : m_clients)
                client->ClearRecordAudioBuffer (i);
}

CZTK2AudioMixer::Route CZTK2AudioMixer::findRoute (uint32_t direction,
                                                   const ZTK2DriverIoRouting& routing) const
{
    const auto extension = m_deviceManager->AudioExtensionByHwID (routing.hardwareID);
    ZTK2AudioTransportInfo info;
    if (extension == nullptr || ! extension->IsConnected() || ZTFAILED (extension->GetTransportInfo (&info)))
        return {};
    const uint32_t channel = extension->FindIndexForChannelID (direction, routing.channelID);
    if (channel == IZTK2AudioExtension::kNoChannel)
        return {};
    // Frame sizes turn from bytes into 32-bit words, the unit in which sample counts: 32 bytes per
    // frame are 8 words.
    return direction == kZTK2Input ? Route{ info.inputBuffer, channel, info.inputBytesPerFrame / 4 }
                                   : Route{ info.outputBuffer, channel, info.outputBytesPerFrame / 4 };
}

// ---- transport ----

/** Nothing of what somebody played before is heard. */
void CZTK2AudioMixer::clearBuffers (IZTK2AudioExtension& extension)
{
    ZTK2AudioTransportInfo info;
    extension.GetTransportInfo (&info);
    for (const auto& buffer : { info.outputBuffer, info.inputBuffer })
        if (buffer != nullptr)
            std::memset (buffer->VirtualAddr(), 0, buffer->Size());
}

ZTK2Status CZTK2AudioMixer::StartTransport()
{
    const CZTLock starting (m_transportMutex);
    if (! ZTASSERT (m_transportRunning == false))
        return kZTK2ErrTransportRunning;
    // A reference is taken under the mutex and used without it, so the interface survives a change
    // of m_activeInterface during the start.
    CZTRef<IZTK2AudioExtension> active;
    {
        const CZTLock held (m_mutex);
        active = m_activeInterface;
    }
    const auto interfaces = streamingInterfaces();
    if (active == nullptr || interfaces.empty())
        return kZTK2ErrNoAudioDevice;

    // Timer events that arrive from now on do nothing until m_transportRunning is set below.
    active->SetTransportCallback (_transportCallback, this);
    const uint32_t hardwareBlock = HardwareBlockSize();
    active->SetPeriodicTimerInterval (hardwareBlock - 1, false);
    for (const auto& extension : interfaces)
    {
        if (const ZTK2Status status = extension->PrepareTransport(); ZTFAILED (status))
        {
            active->SetTransportCallback (nullptr, nullptr);
            return status;
        }
        clearBuffers (*extension);
    }
    {
        const CZTLock held (m_mutex);
        ZTK2AudioTransportInfo transportInfo;
        active->GetTransportInfo (&transportInfo);
        // One frame size serves for the rings of all interfaces, since sample wraps each of them
        // with it; the loop below asserts that they agree.
        m_bufferFrameSize = transportInfo.bufferFrameSize;
        m_safetyOffset = transportInfo.safetyOffset;
        for (const auto& extension : interfaces)
        {
            extension->GetTransportInfo (&transportInfo);
            ZTASSERT (m_bufferFrameSize == transportInfo.bufferFrameSize);
        }
        GetIORoutingTable();
        // Kept for the whole run. HardwareBlockSize follows the sample rate, and a change there
        // must not alter the step between two blocks.
        m_runningHardwareBlock = hardwareBlock;
        distributeBlockSizes();
        // StopTransport has stopped the clients, so those that stayed on the list across a restart
        // need this.
        for (const auto& client : m_clients)
            client->Start();
        // The three counters share one origin, which is frame 0 of the ring, in line with
        // m_lastPosition.
        m_hardwareFrames = m_processedFrames = m_processedClientFrames = 0;
        m_lastPosition = 0;
    }
    // Set before the interfaces start, or ProcessAudio would turn away their first timer events.
    m_transportRunning = true;
    for (auto extension = interfaces.rbegin(); extension != interfaces.rend(); ++extension)
        (*extension)->StartTransport (nullptr);
    return kZTK2OK;
}

ZTK2Status CZTK2AudioMixer::StopTransport()
{
    const CZTLock stopping (m_transportMutex);
    CZTRef<IZTK2AudioExtension> active;
    {
        const CZTLock held (m_mutex);
        active = m_activeInterface;
    }
    // Cleared before anything else, even without an interface, so that ProcessAudio takes on no
    // new blocks while the rest is taken down. Only the caller that finds it set does the work.
    const bool wasRunning = m_transportRunning.exchange (false);
    if (active == nullptr)
        return kZTK2ErrNoAudioDevice;
    if (! wasRunning)
        return kZTK2OK;
    active->SetTransportCallback (nullptr, nullptr);
    // Sent while the clients are still running; they are stopped right after. It takes m_mutex
    // itself and so stands outside the block below.
    SendClientResetRequests();
    {
        const CZTLock held (m_mutex);
        for (const auto& client : m_clients)
            client->Stop();
    }
    for (const auto& extension : streamingInterfaces())
    {
        extension->StopTransport (nullptr);
        clearBuffers (*extension);
    }
    return kZTK2OK;
}

uint32_t CZTK2AudioMixer::TransportPosition() const
{
    const CZTLock held (m_mutex);
    return m_activeInterface != nullptr ? m_activeInterface->TransportPosition() : 0;
}

// ---- blocks ----

void CZTK2AudioMixer::_transportCallback (IZTK2AudioExtension* extension, uint32_t event, uint64_t,
                                          void* mixer)
{
    if (event != kZTK2EventPeriodicTimer)
        return;
    auto& self = *static_cast<CZTK2AudioMixer*> (mixer);
    // Replays the switches from oldest to newest, ending with m_half. After three switches with
    // m_half at 1 the programs hear 1, 0, 1.
    for (uint32_t numSwitches = self.ProcessAudio(); numSwitches > 0; --numSwitches)
        self.callBufferSwitch (self.m_half ^ (numSwitches - 1 & 1));
    // Reached even when ProcessAudio had to skip this round.
    extension->ResetPeriodicTimerInterrupt();
}

/** Returns how often the two halves changed places: programs hear of it without the mutex held, and may answer at
    once. */
uint32_t CZTK2AudioMixer::ProcessAudio()
{
    // The timer callback does not wait for the mutex. A skipped call loses nothing as long as the
    // next one comes within one lap of the ring, for the frames are counted from the position.
    const CZTLock held (m_mutex, std::try_to_lock);
    if (! held.owns_lock() || ! m_transportRunning || m_activeInterface == nullptr || m_bufferFrameSize == 0)
        return 0;
    const uint32_t position = m_activeInterface->TransportPosition() % m_bufferFrameSize;
    // Adding the ring size keeps the unsigned difference from going below zero at the wrap: in a
    // ring of 16384 frames, going from 16300 to 100 counts as 184.
    m_hardwareFrames += (position + m_bufferFrameSize - m_lastPosition) % m_bufferFrameSize;
    m_lastPosition = position;

    const uint32_t hardwareBlock = m_runningHardwareBlock;
    {
        const CZTLock counting (m_statsLock);
        const uint64_t elapsed = m_hardwareFrames - m_processedFrames;
        // The deviation from an on-time call, limited so that the index below stays within 0 to
        // 1023. With a block of 256 and 300 frames elapsed it is 44, which falls into bin 556.
        const int64_t offset = std::clamp<int64_t> (int64_t (elapsed) - hardwareBlock, -512, 511);
        ++m_stats.periodicCalls;
        ++m_stats.histogram[offset + 512];
        m_stats.lateCalls += elapsed >= 2 * hardwareBlock ? 1 : 0;
    }

    // Counted in frames: a block size need not fit the buffer a whole number of times.
    const uint32_t clientBlock = m_blockSize;
    uint32_t numSwitches = 0;
    // Catches up on every block that is due, so a late timer call handles several in one go.
    for (; m_hardwareFrames - m_processedFrames >= hardwareBlock; m_processedFrames += hardwareBlock)
    {
        const uint64_t end = m_processedFrames + hardwareBlock;
        clearOutputs (m_processedFrames, hardwareBlock); // heard: room for the next round
        // Low-latency clients advance in their own, possibly larger blocks. With 1024 against a
        // hardware block of 256, this loop runs in every fourth round.
        for (; end - m_processedClientFrames >= clientBlock;
             m_processedClientFrames += clientBlock, ++numSwitches)
            processBlock (true, m_half ^= 1, m_processedClientFrames + clientBlock, clientBlock);
        processBlock (false, m_hardwareHalf ^= 1, end, hardwareBlock);
    }
    return numSwitches;
}

/** The block that ends at this frame was just recorded; what the programs play goes into the ones after. */
void CZTK2AudioMixer::processBlock (bool lowLatency, uint32_t half, uint64_t endFrame, uint32_t numFrames)
{
    const uint64_t lap = m_bufferFrameSize; // keeps the subtraction from wrapping
    // Sample takes this modulo the ring, so the added lap does no harm. With a lap of 16384, a
    // block of 256 ending at frame 256 and an offset of 100, it gives 16284, which is 100 frames
    // before the start of the ring.
    const uint64_t recorded = endFrame + lap - numFrames - convertOffset (m_outputOffset) % lap;
    // Clients without low latency play one block later. With no offset and a safety offset of 32,
    // a block of 256 ending at 1024 goes to 1312, while a low-latency block ending there goes to
    // 1056.
    const uint64_t played =
        endFrame + convertOffset (m_inputOffset) + m_safetyOffset + (lowLatency ? 0 : numFrames);
    for (const auto& client : m_clients)
    {
        if (client->IsLowLatency() != lowLatency)
            continue;
        record (*client, half, recorded, numFrames);
        if (! client->OutputReady)
            play (*client, half, played, numFrames);
        client->BufferSwitch();
    }
}

ZTK2Status CZTK2AudioMixer::callBufferSwitch (uint32_t half)
{
    // Copied under the lock and called without it, so a program may register another callback or
    // call the mixer from inside.
    BufferSwitchCallback callback;
    {
        const CZTLock held (m_callbackLock);
        callback = m_bufferSwitchCallback;
    }
    if (! callback)
        return kZTK2ErrNotAllocated;
    callback (half, CZTOS::Uptime());
    return kZTK2OK;
}

int32_t* CZTK2AudioMixer::sample (const Route& route, uint64_t frame) const
{
    // Each frame wraps on its own, so a block may run across the end of the ring. In a ring of
    // 16384 frames with 8 words each, frame 16400 of channel 3 is word 16 * 8 + 3 = 131. The route
    // must have memory and m_bufferFrameSize must not be 0.
    return reinterpret_cast<int32_t*> (
        route.memory->Words (uint32_t (frame % m_bufferFrameSize) * route.wordsPerFrame + route.channel));
}

void CZTK2AudioMixer::record (const CZTK2AudioMixerClient& client, uint32_t half, uint64_t frame,
                              uint32_t numFrames)
{
    // Never more than the client's own block, whatever size the mixer is working with.
    numFrames = std::min (numFrames, client.BlockSize());
    for (uint32_t channel = 0; channel < m_routes[kZTK2Input].size(); ++channel)
    {
        const Route& route = m_routes[kZTK2Input][channel];
        uint32_t stride = 1;
        // BlockSamples also sets the stride between two samples of the channel. A null result
        // skips the channel, as does a route without memory.
        int32_t* const target = client.BlockSamples (kZTK2Input, channel, half, stride);
        for (uint32_t i = 0; target != nullptr && route.memory != nullptr && i < numFrames; ++i)
            target[i * stride] = *sample (route, frame + i);
    }
}

void CZTK2AudioMixer::play (const CZTK2AudioMixerClient& client, uint32_t half, uint64_t frame,
                            uint32_t numFrames)
{
    numFrames = std::min (numFrames, client.BlockSize());
    for (uint32_t channel = 0; channel < m_routes[kZTK2Output].size(); ++channel)
    {
        const Route& route = m_routes[kZTK2Output][channel];
        uint32_t stride = 1;
        const int32_t* const source = client.BlockSamples (kZTK2Output, channel, half, stride);
        for (uint32_t i = 0; source != nullptr && route.memory != nullptr && i < numFrames; ++i)
        {
            // Added to what is there, so that all clients can share a channel. This relies on
            // clearOutputs having emptied these frames since the last lap.
            int32_t* const target = sample (route, frame + i);
            *target = addSaturated (*target, source[i * stride]);
        }
    }
}

void CZTK2AudioMixer::clearOutputs (uint64_t frame, uint32_t numFrames)
{
    for (const Route& route : m_routes[kZTK2Output])
        for (uint32_t i = 0; route.memory != nullptr && i < numFrames; ++i)
            *sample (route, frame + i) = 0;
}

ZTK2Status CZTK2AudioMixer::OutputReady (const CSession* session)
{
    const CZTLock held (m_mutex);
    ZTK2Status status = kZTK2ErrNotFound;
    for (const auto& client : m_clients)
    {
        if (client->Session() != session)
            continue;
        status = kZTK2OK;
        if (! client->IsLowLatency() || m_bufferFrameSize == 0 || client->OutputReady.exchange (true))
            continue; // the others have their next blocks in a ring
        // The same half and the same place that processBlock will work out at the next switch:
        // after a block of 1024 that ended at 1024, the next one ends at 2048. Mixing it now
        // spares the wait for the timer.
        play (*client, m_half ^ 1,
              m_processedClientFrames + m_blockSize + convertOffset (m_inputOffset) + m_safetyOffset,
              m_blockSize);
    }
    return status;
}

// ---- statistics and events ----

AudioMixerStats CZTK2AudioMixer::GetStats() const
{
    uint32_t numClients;
    {
        // Released before m_statsLock is taken. ProcessAudio takes m_statsLock inside m_mutex, and
        // nesting them the other way round here could deadlock.
        const CZTLock held (m_mutex);
        numClients = uint32_t (m_clients.size());
    }
    const CZTLock held (m_statsLock);
    AudioMixerStats stats = m_stats;
    stats.transportRunning = m_transportRunning;
    stats.sampleRateHz = ZTK2SampleRateToHz (m_sampleRate);
    stats.hardwareBlockSize = HardwareBlockSize();
    stats.numClients = numClients;
    stats.numBins = kAudioMixerStatsBins;
    return stats;
}

void CZTK2AudioMixer::ResetStats()
{
    const CZTLock held (m_statsLock);
    m_stats = {};
}

void CZTK2AudioMixer::SetNotificationCallback (NotificationCallback callback)
{
    const CZTLock held (m_callbackLock);
    m_notificationCallback = std::move (callback);
}

void CZTK2AudioMixer::SetBufferSwitchCallback (BufferSwitchCallback callback)
{
    const CZTLock held (m_callbackLock);
    m_bufferSwitchCallback = std::move (callback);
}

void CZTK2AudioMixer::notify (uint32_t event, uint64_t argument)
{
    // Called without the lock, like the buffer switch callback, as listeners may answer by adding
    // or removing clients.
    NotificationCallback callback;
    {
        const CZTLock held (m_callbackLock);
        callback = m_notificationCallback;
    }
    if (callback)
        callback (event, argument);
}

void CZTK2AudioMixer::restartOnAnotherThread()
{
    if (! m_transportRunning)
        return;
    StopTransport();
    // The request holds a reference, so the mixer lives until it has run. If the mixer has been
    // shut down by then, StartTransport finds no active interface and gives up.
    CZTOS::ScheduleRequest (
        [mixer = CZTRef<CZTK2AudioMixer> (this)]
        {
            // Somebody else, such as a first client, may have started the transport in the
            // meantime.
            if (! mixer->IsTransportRunning())
                mixer->StartTransport();
        });
}

void CZTK2AudioMixer::HandleNotification (uint32_t event, uint64_t argument)
{
    const auto flagClients = [this] (uint32_t flag)
    {
        const CZTLock held (m_mutex);
        for (const auto& client : m_clients)
            client->SetBufferSwitchFlag (flag);
    };
    switch (event)
    {
        case kZTK2EventDeviceAdded:
        case kZTK2EventDeviceRemoved:
            restartOnAnotherThread();
            break;
        case kZTK2EventSampleRate:
            m_deviceManager->AcknowledgeSampleRate (ZTK2SampleRate (argument));
            flagClients (CZTK2AudioMixerClient::kSampleRateChanged);
            // Clients are flagged and the rate is acknowledged on each event, but listeners hear
            // of it only if the rate really differs from the last one.
            if (m_sampleRate.exchange (ZTK2SampleRate (argument)) != ZTK2SampleRate (argument))
                notify (kZTK2EventMixerSampleRate, argument);
            break;
        case kZTK2EventClockSource:
            flagClients (CZTK2AudioMixerClient::kClockSourceChanged);
            break;
        case kZTK2EventLatency:
            flagClients (CZTK2AudioMixerClient::kLatencyChanged);
            break;
        case kZTK2EventChannelConfiguration:
        case kZTK2EventClockMaster:
        {
            {
                // The inner block frees the mutex before the reset requests, which take it again
                // and then call the programs.
                const CZTLock held (m_mutex);
                GetIORoutingTable();
            }
            SendClientResetRequests();
            break;
        }
        default:
            break;
    }
}
