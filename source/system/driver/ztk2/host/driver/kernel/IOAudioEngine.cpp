#include "driver/kernel/IOAudioEngine.h"

#include "driver/kernel/IOAudioEngineUserClient.h"
#include <algorithm>
#include <pthread.h>

namespace
{
// In frames at 48 kHz.
constexpr uint32_t kSmallestBlock = 16;
constexpr uint32_t kLargestBlock = 256;
constexpr uint32_t kMixingTime = 32; // until mixed samples are in the card's buffer
constexpr uint32_t kMixedAtOnce = 128;

constexpr uint32_t kLargestDifference = 64; // frames between two interfaces that run together

/** Where the user may have it. The thread sleeps most of the time, whatever programs do. */
void becomeRealTimeThread()
{
    sched_param parameters{};
    parameters.sched_priority = 20;
    ::pthread_setschedparam (::pthread_self(), SCHED_FIFO, &parameters);
}

uint32_t powerOfTwoBelow (uint32_t value)
{
    uint32_t power = 1;
    while (power * 2 <= value)
        power *= 2;
    return power;
}
} // namespace

IOAudioEngine::IOAudioEngine()
{
    ioThread = std::thread (
        [this]
        {
            becomeRealTimeThread();
            runIO();
        });
}

IOAudioEngine::~IOAudioEngine()
{
    {
        const std::lock_guard<std::mutex> held (idleLock);
        ending = true;
    }
    changed.notify_all();
    ioThread.join();
}

std::shared_ptr<IOUserClient> IOAudioEngine::newUserClient()
{
    return std::make_shared<IOAudioEngineUserClient>();
}

void IOAudioEngine::stop (IOService* provider)
{
    pauseAudioEngine();
    const std::lock_guard<std::mutex> starting (startLock);
    engineState = kStopped;
    publishStreams ({});
    IOService::stop (provider);
}

// ---- what programs play and record ----

bool IOAudioEngine::addStream (const std::shared_ptr<IOAudioProgramStream>& stream)
{
    const std::lock_guard<std::mutex> starting (startLock);
    if (isInactive() || (engineState == kStopped && startHardware() != kIOReturnSuccess))
        return false;
    describe (*stream);
    stream->passed (passedFrame);
    Streams current = *programs.read();
    current.push_back (stream);
    publishStreams (std::move (current));
    return true;
}

void IOAudioEngine::removeStream (const std::shared_ptr<IOAudioProgramStream>& stream)
{
    constexpr int longestWaitMs = 100;
    for (int ms = 0; ms < longestWaitMs && ! isInactive() && engineState == kRunning
                     && passedFrame < stream->endOfSound();
         ++ms)
        std::this_thread::sleep_for (std::chrono::milliseconds (1));

    const std::lock_guard<std::mutex> stopping (startLock);
    Streams current = *programs.read();
    current.erase (std::remove (current.begin(), current.end(), stream), current.end());
    const bool isLast = current.empty();
    publishStreams (std::move (current));
    if (isLast && engineState.exchange (kStopped) == kRunning)
    {
        waitForIO();
        performAudioEngineStop();
    }
}

/** With the start lock held. */
void IOAudioEngine::publishStreams (Streams streams)
{
    uint32_t frames = framesAtRate (kLargestBlock);
    for (const auto& stream : streams)
        frames = std::min (frames, stream->request.periodFrames / 4);
    blockFrames = powerOfTwoBelow (std::max (frames, framesAtRate (kSmallestBlock)));
    programs.publish (std::make_unique<Streams> (std::move (streams)));
}

bool IOAudioEngine::isStreaming (uint32_t direction) const
{
    const auto current = programs.read();
    return std::any_of (current->begin(), current->end(),
                        [direction] (const auto& stream)
                        { return stream->request.direction == direction && stream->isStarted(); });
}

void IOAudioEngine::describe (IOAudioProgramStream& stream) const
{
    stream.setSampleRate (currentRate);
    stream.setLatency (stream.request.direction == 1 ? inputSampleLatency : outputSampleLatency);
}

void IOAudioEngine::hardwareSampleRateChanged (uint32_t rate)
{
    setSampleRate (rate);
    const auto current = programs.read();
    for (const auto& stream : *current)
        describe (*stream);
}

void IOAudioEngine::setLatencies (uint32_t input, uint32_t output)
{
    inputSampleLatency = input;
    outputSampleLatency = output;
    hardwareSampleRateChanged (currentRate);
}

std::shared_ptr<IOAudioStream> IOAudioEngine::stream (uint32_t direction) const
{
    const std::lock_guard<std::mutex> held (lock);
    return direction < 2 ? streams[direction] : nullptr;
}

void IOAudioEngine::setStream (const std::shared_ptr<IOAudioStream>& newStream)
{
    const std::lock_guard<std::mutex> held (lock);
    streams[newStream->direction] = newStream;
}

uint32_t IOAudioEngine::framesAtRate (uint32_t framesAt48kHz) const
{
    return framesAt48kHz * std::max (currentRate / 44100, 1u);
}

// ---- the hardware ----

/** With the start lock held, while no block is being processed. */
ZTKernelReturn IOAudioEngine::startHardware()
{
    const uint32_t numFrames = framesPerBuffer;
    channelCounts[0] = stream (0) != nullptr ? stream (0)->format().numChannels : 0;
    channelCounts[1] = stream (1) != nullptr ? stream (1)->format().numChannels : 0;
    mixBuffer.assign (size_t (numFrames) * channelCounts[0], 0.0f);
    inputBuffer.assign (size_t (numFrames) * channelCounts[1], 0.0f);
    if (numFrames == 0)
        return kIOReturnNoDevice;
    eraseOutputSamples (mixBuffer.data(), 0, numFrames); // of whoever played last

    loops = 0;
    const ZTKernelReturn result = performAudioEngineStart();
    if (result != kIOReturnSuccess)
        return result;
    hardwareFrame = (hardwareFrame / numFrames + 1) * numFrames;
    recordedTo = erasedTo = passedFrame = hardwareFrame;
    lastSampleFrame = numRounds = 0;
    lastMove = std::chrono::steady_clock::now();
    wasRecording = false;
    const auto current = programs.read();
    for (const auto& stream : *current) // before anything moves
        stream->interruptAt (passedFrame);
    const std::lock_guard<std::mutex> held (idleLock);
    engineState = kRunning;
    changed.notify_all();
    return kIOReturnSuccess;
}

void IOAudioEngine::takeTimeStamp (bool incrementLoopCount, uint64_t time)
{
    timeStamp = time;
    if (incrementLoopCount)
        ++loops;
}

bool IOAudioEngine::joinHardware (const std::function<bool()>& join)
{
    const std::lock_guard<std::mutex> starting (startLock);
    if (engineState != kRunning)
        return true;
    return join();
}

void IOAudioEngine::pauseAudioEngine()
{
    const std::lock_guard<std::mutex> stopping (startLock);
    State running = kRunning;
    if (! engineState.compare_exchange_strong (running, kPaused))
        return;
    setStreamsPaused (true);
    waitForIO();
    performAudioEngineStop();
}

void IOAudioEngine::resumeAudioEngine()
{
    const std::lock_guard<std::mutex> starting (startLock);
    if (engineState != kPaused)
        return;
    startHardware();
    setStreamsPaused (false); // when it did not start again, programs notice that nothing moves
}

void IOAudioEngine::setStreamsPaused (bool paused)
{
    const auto current = programs.read();
    for (const auto& stream : *current)
        stream->setPaused (paused);
}

/** Once the state says so, no further block begins. */
void IOAudioEngine::waitForIO() const
{
    while (processing)
        std::this_thread::sleep_for (std::chrono::microseconds (20));
}

// ---- the I/O thread ----

void IOAudioEngine::runIO()
{
    while (! ending)
    {
        processing = true;
        if (engineState == kRunning)
        {
            const std::chrono::nanoseconds pause = performIO();
            processing = false;
            std::this_thread::sleep_for (pause);
            continue;
        }
        processing = false;
        std::unique_lock<std::mutex> held (idleLock);
        changed.wait (held, [this] { return ending || engineState == kRunning; });
    }
}

/** Returns the time until the next block has passed. */
std::chrono::nanoseconds IOAudioEngine::performIO()
{
    followHardware();
    const auto current = programs.read();
    const uint32_t block = blockFrames;
    const uint64_t complete = hardwareFrame - std::min<uint64_t> (hardwareFrame - recordedTo, safetyOffset);
    if (complete - recordedTo >= block)
        record (*current, recordedTo + (complete - recordedTo) / block * block);
    performErase(); // before new sound is added to what lies there from the last round
    play (*current);
    if (! std::exchange (wasRecording, isStreaming (1)) && wasRecording)
        recordingHasBegun();
    passedFrame = recordedTo;
    for (const auto& stream : *current)
        stream->passed (recordedTo);

    const uint64_t next = recordedTo + block + safetyOffset;
    const uint64_t framesLeft = next > hardwareFrame ? next - hardwareFrame : 0;
    return std::chrono::nanoseconds ((framesLeft + 1) * 1000000000 / currentRate);
}

void IOAudioEngine::followHardware()
{
    const uint32_t numFrames = framesPerBuffer;
    const uint32_t loopsBefore = loops; // before the position, which then knows of them
    const uint32_t sampleFrame = getCurrentSampleFrame() % numFrames;
    const uint32_t numPassed = (sampleFrame + numFrames - lastSampleFrame) % numFrames;
    const auto now = std::chrono::steady_clock::now();
    const std::chrono::duration<double> standing = now - lastMove;
    // An interface that takes over may be behind, by much if it tells what it said last. None is ahead of the time.
    if (numPassed < numFrames - kLargestDifference
        && numPassed <= standing.count() * currentRate + numFrames / 2)
    {
        numRounds += sampleFrame < lastSampleFrame ? 1 : 0;
        hardwareFrame += numPassed;
        lastSampleFrame = sampleFrame;
        lastMove = numPassed != 0 ? now : lastMove;
    }

    // The interrupt that counts the rounds may come late, but never early, unless another interface counts from now on.
    if (loopsBefore <= numRounds)
        return;
    numRounds = loopsBefore;
    if (standing.count() * currentRate < numFrames / 2)
        return;
    const auto current =
        programs.read(); // nobody has followed it for longer than the buffer: samples are lost
    for (const auto& stream : *current)
        stream->interrupt();
}

template <class Function>
void IOAudioEngine::forEachPiece (Range range, Function function)
{
    const uint32_t numFrames = framesPerBuffer;
    while (! range.isEmpty())
    {
        const auto first = uint32_t (range.first % numFrames);
        const auto count = uint32_t (std::min<uint64_t> (range.length(), numFrames - first));
        function (first, count);
        range.first += count;
    }
}

void IOAudioEngine::record (const Streams& current, uint64_t end)
{
    const Range frames{ recordedTo, end };
    recordedTo = end;
    const bool isWanted = std::any_of (current.begin(), current.end(),
                                       [] (const auto& stream) { return stream->request.direction == 1; });
    if (! isWanted || channelCounts[1] == 0)
        return;
    forEachPiece (frames, [this] (uint32_t first, uint32_t count)
                  { convertInputSamples (&inputBuffer[size_t (first) * channelCounts[1]], first, count); });
    for (const auto& stream : current)
        if (stream->request.direction == 1)
            stream->record ({ inputBuffer.data(), framesPerBuffer, channelCounts[1] }, frames);
}

void IOAudioEngine::play (const Streams& current)
{
    const uint64_t deadline = hardwareFrame + 2 * safetyOffset + framesAtRate (kMixingTime);
    const uint64_t last = hardwareFrame + framesPerBuffer / 2;
    const Range stale = takeBack (current, deadline);
    const IOAudioProgramStream::Ring mix{ mixBuffer.data(), framesPerBuffer, channelCounts[0] };
    for (uint64_t start = deadline; start < last; start += kMixedAtOnce) // what is needed first comes first
    {
        const uint64_t end = std::min (start + kMixedAtOnce, last);
        Range mixed{ std::max (stale.first, start), std::min (stale.end, end) };
        if (mixed.isEmpty())
            mixed = {};
        for (const auto& stream : current)
            if (stream->request.direction == 0)
                mixed.add (stream->play (mix, deadline, end));
        forEachPiece (mixed, [this] (uint32_t first, uint32_t count)
                      { clipOutputSamples (mixBuffer.data(), first, count); });
    }
}

/** Samples are mixed long before they are heard. When a program stops, its own go again: the others are mixed once more.
    Returns where. */
IOAudioEngine::Range IOAudioEngine::takeBack (const Streams& current, uint64_t deadline)
{
    Range stale{ deadline, deadline };
    bool hasStopped = false;
    for (const auto& stream : current)
        if (stream->request.direction == 0)
        {
            stale.end = std::max (stale.end, stream->endOfSound());
            hasStopped |= stream->follow (deadline);
        }
    if (! hasStopped)
        return {};
    forEachPiece (stale,
                  [this] (uint32_t first, uint32_t count)
                  {
                      const size_t numChannels = channelCounts[0];
                      std::fill_n (&mixBuffer[first * numChannels], count * numChannels, 0.0f);
                  });
    for (const auto& stream : current)
        stream->mixAgainFrom (deadline);
    return stale;
}

void IOAudioEngine::performErase()
{
    const uint64_t passed = hardwareFrame - std::min<uint64_t> (hardwareFrame - erasedTo, safetyOffset);
    forEachPiece ({ erasedTo, passed }, [this] (uint32_t first, uint32_t count)
                  { eraseOutputSamples (mixBuffer.data(), first, count); });
    erasedTo = passed;
}
