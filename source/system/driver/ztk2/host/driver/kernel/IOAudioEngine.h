#pragma once

#include "driver/common/CZTPublished.h"
#include "driver/kernel/IOAudioFamily.h"
#include "driver/kernel/IOAudioProgramStream.h"
#include "platform/ZTUserClient.h"
#include <thread>

/** Carries audio between the programs of the operating system and a device's buffers.

    The engine runs while at least one program has a stream. Its I/O thread follows the hardware through the buffer:
    what was recorded goes to every program at once, and what the programs play is added up in a mix buffer as soon as
    it is written, up to the moment when the hardware needs it. So a program that is in good time isn't disturbed by
    the thread being late, and one that is late disturbs nobody.
*/
class IOAudioEngine : public IOService
{
public:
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
    std::shared_ptr<IOUserClient> newUserClient() override;

    /** Starts the engine if need be; false when the hardware does not start. */
    bool addStream (const std::shared_ptr<IOAudioProgramStream>& stream);

    /** Lets what the program has played be heard to its end first. */
    void removeStream (const std::shared_ptr<IOAudioProgramStream>& stream);
    State state() const { return engineState; }

    /** Whether a program plays or records (ZTK2AudioDirection) right now. Waits for nobody. */
    bool isStreaming (uint32_t direction) const;

    /** What programs are told about that. */
    virtual bool isInUse (uint32_t direction) const { return isStreaming (direction); }

    /** The device whose work loop serialises what happens to the engine. */
    void setAudioDevice (IOAudioDevice* device) { audioDevice = device; }
    std::shared_ptr<IOWorkLoop> audioWorkLoop() const { return audioDevice->getWorkLoop(); }

    uint32_t sampleRate() const { return currentRate; }
    uint32_t numSampleFramesPerBuffer() const { return framesPerBuffer; }
    uint32_t inputLatency() const { return inputSampleLatency; }
    uint32_t outputLatency() const { return outputSampleLatency; }
    uint32_t loopCount() const { return loops; }
    uint64_t lastTimeStamp() const { return timeStamp; }
    std::shared_ptr<IOAudioStream> stream (uint32_t direction) const;

protected:
    virtual ZTKernelReturn performAudioEngineStart() = 0;
    virtual ZTKernelReturn performAudioEngineStop() = 0;

    // Called by the I/O thread, which must not wait. Samples are interleaved; no range passes the buffer's end.
    virtual uint32_t getCurrentSampleFrame() = 0;
    virtual void clipOutputSamples (const float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) = 0;
    virtual void convertInputSamples (float* destination, uint32_t firstFrame, uint32_t numFrames) = 0;
    virtual void eraseOutputSamples (float* mixBuffer, uint32_t firstFrame, uint32_t numFrames) = 0;
    virtual void recordingHasBegun() {}

    void setSampleRate (uint32_t rate) { currentRate = rate; }

    /** Tells the programs, too. */
    void hardwareSampleRateChanged (uint32_t rate);
    void setNumSampleFramesPerBuffer (uint32_t frames) { framesPerBuffer = frames; }
    void setLatencies (uint32_t input, uint32_t output);
    void setSampleOffset (uint32_t frames) { safetyOffset = frames; }

    /** Of the buffers that the I/O thread works with. */
    uint32_t numBufferChannels (uint32_t direction) const { return channelCounts[direction]; }
    void setStream (const std::shared_ptr<IOAudioStream>& stream);

    /** Called when the hardware passes the start of the buffer; fit for interrupt context. */
    void takeTimeStamp (bool incrementLoopCount, uint64_t time);

    /** Lets other hardware take part while the engine runs, and nothing starts or stops meanwhile. False when `join` says that
        nothing runs any more. */
    bool joinHardware (const std::function<bool()>& join);

    // What changes the streams' formats or the buffer's length stands between these two.
    void pauseAudioEngine();
    void resumeAudioEngine();

private:
    using Range = IOAudioProgramStream::Range;
    using Streams = std::vector<std::shared_ptr<IOAudioProgramStream>>;

    ZTKernelReturn startHardware();
    void publishStreams (Streams streams);
    void describe (IOAudioProgramStream& stream) const;
    void setStreamsPaused (bool paused);
    void waitForIO() const;
    void runIO();
    std::chrono::nanoseconds performIO();
    void followHardware();
    void record (const Streams& current, uint64_t end);
    void play (const Streams& current);
    Range takeBack (const Streams& current, uint64_t deadline);
    void performErase();
    template <class Function>
    void forEachPiece (Range range, Function function);
    uint32_t framesAtRate (uint32_t framesAt48kHz) const;

    IOAudioDevice* audioDevice = nullptr;
    std::atomic<uint32_t> currentRate{ 44100 }, framesPerBuffer{ 0 }, inputSampleLatency{ 0 },
        outputSampleLatency{ 0 }, safetyOffset{ 0 }, loops{ 0 };
    std::atomic<uint64_t> timeStamp{ 0 };

    std::mutex startLock; // one start or stop at a time
    std::mutex idleLock;  // with `changed`, for an engine that has nothing to do
    std::condition_variable changed;
    std::atomic<State> engineState{ kStopped };
    std::atomic<bool> processing{ false }, ending{ false };

    mutable std::mutex lock; // guards what is told about the streams
    std::shared_ptr<IOAudioStream> streams[2];

    CZTPublished<Streams> programs;
    std::atomic<uint32_t> blockFrames{ 1 };
    std::atomic<uint64_t> passedFrame{ 0 };

    // The I/O thread's own while it is processing.
    std::vector<float> inputBuffer, mixBuffer;
    std::atomic<uint32_t> channelCounts[2] = {};
    uint32_t lastSampleFrame = 0, numRounds = 0;
    std::chrono::steady_clock::time_point lastMove; // of the hardware, as far as this thread has seen
    bool wasRecording = false;
    uint64_t hardwareFrame = 0, recordedTo = 0, erasedTo = 0;
    std::thread ioThread;
};
