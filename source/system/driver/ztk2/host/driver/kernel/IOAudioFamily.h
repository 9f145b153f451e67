#pragma once

#include "driver/common/macosx/CMacDMABuffer.h"
#include "driver/kernel/IOService.h"
#include "driver/kernel/IOWorkLoop.h"
#include "platform/ZTUserClient.h"
#include <atomic>
#include <functional>
#include <thread>

class IOAudioEngine;

/** The operating system's view of an audio device: names, and the engines that carry its audio. */
class IOAudioDevice : public IOService
{
public:
    /** Describes the device. Called by start(). */
    virtual bool initHardware (IOService* provider) { return true; }

    bool start (IOService* provider) override
    {
        return IOService::start (provider) && initHardware (provider);
    }
    void stop (IOService* provider) override;

    /** Sets the engine up and keeps it; false when it cannot be set up. */
    bool activateAudioEngine (const std::shared_ptr<IOAudioEngine>& engine);
    void deactivateAllAudioEngines();

protected:
    void setDeviceName (const char* name) { setProperty ("IOAudioDeviceName", name); }
    void setDeviceShortName (const char* name) { setProperty ("IOAudioDeviceShortName", name); }
    void setManufacturerName (const char* name) { setProperty ("IOAudioDeviceManufacturerName", name); }

private:
    std::mutex engineLock;
    std::vector<std::shared_ptr<IOAudioEngine>> engines;
};

/** One direction of an engine: its hardware buffer and the formats that it can have. */
class IOAudioStream
{
public:
    struct Format
    {
        uint32_t numChannels;
        uint32_t sampleRate;
    };

    IOAudioStream (uint32_t streamDirection, CZTRef<CMacDMABuffer> buffer)
        : direction (streamDirection), sampleBuffer (std::move (buffer))
    {
    }

    const uint32_t direction; // ZTK2AudioDirection
    const CZTRef<CMacDMABuffer> sampleBuffer;

    void setFormats (uint32_t numChannels, const std::vector<uint32_t>& sampleRates, uint32_t currentRate);
    std::vector<Format> formats() const;
    Format format() const;

private:
    mutable std::mutex lock;
    std::vector<Format> available;
    Format current{ 0, 0 };
};

/** A menu among the engine's controls. */
class IOAudioSelectorControl
{
public:
    struct Selection
    {
        uint32_t value;
        std::string name;
    };
    using ChangeHandler = std::function<void (uint32_t oldValue, uint32_t newValue)>;

    explicit IOAudioSelectorControl (ChangeHandler changeHandler) : handler (std::move (changeHandler)) {}

    void setSelections (std::vector<Selection> newSelections);
    std::vector<Selection> selections() const;
    uint32_t value() const { return currentValue; }

    /** What the hardware says. */
    void hardwareValueChanged (uint32_t newValue) { currentValue = newValue; }

    /** What a person chooses. False for a value that is not in the menu. */
    bool setValue (uint32_t newValue);

private:
    const ChangeHandler handler;
    mutable std::mutex lock;
    std::vector<Selection> available;
    std::atomic<uint32_t> currentValue{ 0 };
};

/** Carries audio between the programs of the operating system and a device's buffers.

    The engine runs while at least one program plays or records. Its I/O thread follows the hardware through
    the buffer: it hands the programs what was recorded and takes what they play a block ahead of the
    hardware.
*/
class IOAudioEngine : public IOService
{
public:
    /** One program's audio: interleaved samples, one for each channel of the stream. */
    using IOCallback = std::function<void (const float* input, float* output, uint32_t numFrames)>;

    enum State
    {
        kStopped,
        kRunning,
        kPaused
    };

    IOAudioEngine();
    ~IOAudioEngine() override;

    virtual bool initHardware (IOService* provider) { return true; }
    void stop (IOService* provider) override;

    /** Starts the engine if need be. Returns an identifier for the removal, 0 when the hardware does not
        start. */
    uint32_t addClient (IOCallback callback);
    void removeClient (uint32_t id);
    State state() const { return engineState; }

    /** The device whose work loop serialises what happens to the engine. */
    void setAudioDevice (IOAudioDevice* device) { audioDevice = device; }
    std::shared_ptr<IOWorkLoop> audioWorkLoop() const { return audioDevice->getWorkLoop(); }

    uint32_t sampleRate() const { return currentRate; }
    uint32_t numSampleFramesPerBuffer() const { return framesPerBuffer; }
    uint32_t inputLatency() const { return inputSampleLatency; }
    uint32_t outputLatency() const { return outputSampleLatency; }
    uint32_t sampleOffset() const { return safetyOffset; }
    uint32_t loopCount() const { return loops; }
    uint64_t lastTimeStamp() const { return timeStamp; }
    std::shared_ptr<IOAudioStream> stream (uint32_t direction) const;

protected:
    virtual ZTKernelReturn performAudioEngineStart() = 0;
    virtual ZTKernelReturn performAudioEngineStop() = 0;
    virtual uint32_t getCurrentSampleFrame() = 0;
    virtual void clipOutputSamples (const float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) = 0;
    virtual void convertInputSamples (float* destination, uint32_t firstFrame, uint32_t numFrames) = 0;
    virtual void eraseOutputSamples (uint32_t firstFrame, uint32_t numFrames) = 0;

    void setSampleRate (uint32_t rate) { currentRate = rate; }
    void setNumSampleFramesPerBuffer (uint32_t frames) { framesPerBuffer = frames; }
    void setLatencies (uint32_t input, uint32_t output);
    void setSampleOffset (uint32_t frames) { safetyOffset = frames; }
    void setStream (const std::shared_ptr<IOAudioStream>& stream);

    /** Called when the hardware passes the start of the buffer; fit for interrupt context. */
    void takeTimeStamp (bool incrementLoopCount, uint64_t time);

    void pauseAudioEngine();
    void resumeAudioEngine();

private:
    static constexpr uint32_t kBlocksPerBuffer = 16;

    struct Client
    {
        uint32_t id;
        IOCallback callback;
    };

    void runIO();
    void processBlock (uint32_t inputFrame, uint32_t outputFrame);

    IOAudioDevice* audioDevice = nullptr;
    std::atomic<uint32_t> currentRate{ 44100 }, framesPerBuffer{ 0 }, inputSampleLatency{ 0 },
        outputSampleLatency{ 0 }, safetyOffset{ 0 }, loops{ 0 };
    std::atomic<uint64_t> timeStamp{ 0 };
    std::atomic<State> engineState{ kStopped };

    std::mutex startLock;    // one start or stop at a time
    mutable std::mutex lock; // guards the rest
    std::condition_variable changed;
    std::shared_ptr<IOAudioStream> streams[2];
    std::vector<Client> clients;
    uint32_t lastClientID = 0;
    bool processing = false, ending = false;
    std::thread ioThread;
    std::vector<float> inputSamples, mixSamples, clientSamples;
};
