#include "driver/kernel/IOAudioFamily.h"

#include <algorithm>

// ---- device ----

bool IOAudioDevice::activateAudioEngine (const std::shared_ptr<IOAudioEngine>& engine)
{
    engine->setAudioDevice (this);
    if (! engine->initHardware (this))
        return false;
    const std::lock_guard<std::mutex> held (engineLock);
    engines.push_back (engine);
    return true;
}

void IOAudioDevice::deactivateAllAudioEngines()
{
    std::vector<std::shared_ptr<IOAudioEngine>> ended;
    {
        const std::lock_guard<std::mutex> held (engineLock);
        ended.swap (engines);
    }
    for (const auto& engine : ended)
        engine->terminate();
}

void IOAudioDevice::stop (IOService* provider)
{
    deactivateAllAudioEngines();
    IOService::stop (provider);
}

// ---- streams and controls ----

void IOAudioStream::setFormats (uint32_t numChannels, const std::vector<uint32_t>& sampleRates,
                                uint32_t currentRate)
{
    const std::lock_guard<std::mutex> held (lock);
    available.clear();
    for (const uint32_t rate : sampleRates)
        available.push_back ({ numChannels, rate });
    current = { numChannels, currentRate };
}

std::vector<IOAudioStream::Format> IOAudioStream::formats() const
{
    const std::lock_guard<std::mutex> held (lock);
    return available;
}

IOAudioStream::Format IOAudioStream::format() const
{
    const std::lock_guard<std::mutex> held (lock);
    return current;
}

void IOAudioSelectorControl::setSelections (std::vector<Selection> newSelections)
{
    const std::lock_guard<std::mutex> held (lock);
    available = std::move (newSelections);
}

std::vector<IOAudioSelectorControl::Selection> IOAudioSelectorControl::selections() const
{
    const std::lock_guard<std::mutex> held (lock);
    return available;
}

bool IOAudioSelectorControl::setValue (uint32_t newValue)
{
    const std::vector<Selection> choices = selections();
    if (std::none_of (choices.begin(), choices.end(),
                      [newValue] (const auto& choice) { return choice.value == newValue; }))
        return false;
    handler (currentValue.exchange (newValue), newValue);
    return true;
}

// ---- engine ----

IOAudioEngine::IOAudioEngine()
{
    ioThread = std::thread ([this] { runIO(); });
}

IOAudioEngine::~IOAudioEngine()
{
    {
        const std::lock_guard<std::mutex> held (lock);
        ending = true;
    }
    changed.notify_all();
    ioThread.join();
}

void IOAudioEngine::stop (IOService* provider)
{
    const std::lock_guard<std::mutex> starting (startLock);
    pauseAudioEngine();
    {
        const std::lock_guard<std::mutex> held (lock);
        clients.clear();
    }
    engineState = kStopped;
    IOService::stop (provider);
}

uint32_t IOAudioEngine::addClient (IOCallback callback)
{
    const std::lock_guard<std::mutex> starting (startLock);
    if (engineState == kStopped)
    {
        loops = 0;
        if (isInactive() || performAudioEngineStart() != kIOReturnSuccess)
            return 0;
        engineState = kRunning;
    }
    const std::lock_guard<std::mutex> held (lock);
    clients.push_back ({ ++lastClientID, std::move (callback) });
    changed.notify_all();
    return lastClientID;
}

void IOAudioEngine::removeClient (uint32_t id)
{
    const std::lock_guard<std::mutex> starting (startLock);
    bool last;
    {
        std::unique_lock<std::mutex> held (lock);
        clients.erase (
            std::remove_if (clients.begin(), clients.end(), [id] (const Client& c) { return c.id == id; }),
            clients.end());
        changed.wait (held, [this] { return ! processing; });
        last = clients.empty();
    }
    if (last && engineState.exchange (kStopped) == kRunning)
        performAudioEngineStop();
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

void IOAudioEngine::setLatencies (uint32_t input, uint32_t output)
{
    inputSampleLatency = input;
    outputSampleLatency = output;
}

void IOAudioEngine::takeTimeStamp (bool incrementLoopCount, uint64_t time)
{
    timeStamp = time;
    if (incrementLoopCount)
        ++loops;
}

/** Afterwards no block is being processed. */
void IOAudioEngine::pauseAudioEngine()
{
    State running = kRunning;
    if (! engineState.compare_exchange_strong (running, kPaused))
        return;
    {
        std::unique_lock<std::mutex> held (lock);
        changed.wait (held, [this] { return ! processing; });
    }
    performAudioEngineStop();
}

void IOAudioEngine::resumeAudioEngine()
{
    if (engineState != kPaused)
        return;
    const bool started = performAudioEngineStart() == kIOReturnSuccess;
    engineState = started ? kRunning : kPaused;
    changed.notify_all();
}

void IOAudioEngine::runIO()
{
    uint32_t nextFrame = 0;
    std::unique_lock<std::mutex> held (lock);
    while (! ending)
    {
        const uint32_t numFrames = framesPerBuffer;
        const uint32_t block = numFrames / kBlocksPerBuffer;
        if (engineState != kRunning || clients.empty() || block == 0)
        {
            changed.wait_for (held, std::chrono::milliseconds (100));
            nextFrame = 0;
            continue;
        }
        processing = true;
        held.unlock();

        // A block is recorded once the hardware has left it, and played two blocks ahead of it.
        const uint32_t position = getCurrentSampleFrame();
        const bool passed = (position + numFrames - nextFrame) % numFrames >= block + safetyOffset;
        if (passed)
        {
            processBlock (nextFrame, (nextFrame + 3 * block) % numFrames);
            eraseOutputSamples ((nextFrame + numFrames - block) % numFrames, block);
            nextFrame = (nextFrame + block) % numFrames;
        }

        held.lock();
        processing = false;
        changed.notify_all();
        if (! passed)
            changed.wait_for (held, std::chrono::microseconds (uint64_t (block) * 250000 / currentRate));
    }
}

void IOAudioEngine::processBlock (uint32_t inputFrame, uint32_t outputFrame)
{
    std::vector<Client> current;
    uint32_t numInputs, numOutputs;
    {
        const std::lock_guard<std::mutex> held (lock);
        current = clients;
        numOutputs = streams[0] != nullptr ? streams[0]->format().numChannels : 0;
        numInputs = streams[1] != nullptr ? streams[1]->format().numChannels : 0;
    }
    const uint32_t numFrames = framesPerBuffer / kBlocksPerBuffer;
    inputSamples.assign (size_t (numFrames) * numInputs, 0.0f);
    mixSamples.assign (size_t (numFrames) * numOutputs, 0.0f);
    if (numInputs > 0)
        convertInputSamples (inputSamples.data(), inputFrame, numFrames);
    for (const Client& client : current)
    {
        clientSamples.assign (mixSamples.size(), 0.0f);
        client.callback (inputSamples.data(), clientSamples.data(), numFrames);
        std::transform (mixSamples.begin(), mixSamples.end(), clientSamples.begin(), mixSamples.begin(),
                        std::plus<float>());
    }
    if (numOutputs > 0)
        clipOutputSamples (mixSamples.data(), outputFrame, numFrames);
}
