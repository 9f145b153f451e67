#pragma once

#include "interface/ZTK2PluginRecords.h"
#include "interface/ZTK2PluginRings.h"
#include "library/CZTK2Driver.h"
#include "library/PlugInBypass.h"
#include <atomic>
#include <vector>

/** A plug-in instance on the driver's side: the rings that it shares with the DSP, and the requests that move
    them on. Exists from its allocation to its release; used by one thread at a time, except for the readback.

    Audio travels in ticks of 64 frames. What Process() has handed over comes back with a later call, or with
    the same one when the instance works without latency.
*/
class CZTK2DriverPlugin
{
public:
    using Records = std::vector<ZTK2PluginAllocInfo>;

    static constexpr uint32_t kTickSize = ZTK2PluginRings::kTickSize;
    static constexpr uint32_t kTickWords = ZTK2PluginRings::kTickWords;
    static constexpr uint32_t kParameterWords = ZTK2PluginRings::kParameterWords;
    static constexpr uint32_t kReadbackWords = ZTK2PluginRings::kReadbackWords;
    static constexpr uint32_t kTimedWords = 62; // for each tick

    explicit CZTK2DriverPlugin (CZTK2Driver& owner)
        : driver (owner), handle (owner.devHandle()), connection (ZTK2SystemDevice::Hold (handle))
    {
    }
    ~CZTK2DriverPlugin();
    CZTK2DriverPlugin (const CZTK2DriverPlugin&) = delete;
    CZTK2DriverPlugin& operator= (const CZTK2DriverPlugin&) = delete;

    /** Reserves a DSP. The first record speaks for the whole instance; the others are the members of a chain.
    */
    ZTK2Status Allocate (Records records, uint32_t maxFrames);
    ZTK2Status AdjustLoad (uint32_t load) const;
    void ReduceLoad (uint32_t load) const; ///< can't fail
    ZTK2Status EnableSynchProcessing (bool enabled) const;
    ZTK2Status GetInfo (ZTK2PluginInfo* info, uint32_t size) const;

    /** Returns how many were read. */
    uint32_t ReadMessages (ZTK2Message* messages, uint32_t maxCount) const;

    void SetZeroLatency (bool enabled) { zeroLatency = enabled; }
    bool ZeroLatencyEnabled() const { return zeroLatency; }
    void SetBypass (bool enabled) { bypass.set (enabled); }
    bool BypassEnabled() const { return bypass.isOn(); }
    void AllocBypassDelayBuffer (uint32_t delay);

    /** Starts anew: the first `latency` frames of output are silence. */
    void InitializeDataBuffers (uint32_t latency);

    /** No sound that was under way will be heard. */
    void ClearOldSamples();

    // ---- audio, in this order ----

    /** One pointer for each input, side-chain inputs included; null is silence. */
    ZTK2Status WriteInputFrames (const float* const* channels, uint32_t frames);

    /** Frames that wait for a request. */
    uint32_t BufferedFrames() const { return numBuffered; }

    /** Room for messages that take effect with the given tick of the next request. */
    uint32_t* TimedParameters (uint32_t tick) const;

    /** The area of a sub-plug-in that goes out with the next request with parameters. */
    uint32_t* ParamBuffer (uint32_t sub) const;

    /** Without parameters to send the areas must begin with 0. `framesWanted` says what ReadOutputFrames()
        will ask for. kZTK2ErrRebalanced: nothing was taken, and the DSP has lost all parameters.
    */
    ZTK2Status Process (uint32_t ticks, bool withParameters, bool withReadback, uint32_t framesWanted);

    /** Forgets the input of a request that failed for good. */
    void DropInput (uint32_t ticks);
    ZTK2Status ReadOutputFrames (float* const* channels, uint32_t frames, bool sum, int32_t* subPlug);

    /** The newest words that the DSP has reported for a sub-plug-in. May be called while Process() runs. */
    ZTK2Status CopyReadbackData (uint32_t* words, uint32_t sub);

private:
    /** A ring of ticks for each channel. The samples are a part of a tick's words. */
    struct Ring
    {
        std::vector<uint32_t*> channels;
        uint32_t length = 0; // words

        uint32_t after (uint32_t position, uint32_t ticks) const
        {
            return uint32_t ((position + uint64_t (ticks) * kTickWords) % length);
        }
    };

    /** What a sub-plug-in reports. */
    struct Report
    {
        std::vector<ZTK2ReadbackRegion> regions;
        uint32_t marker = 0;    // the word that is written last
        uint64_t lastRound = 0; // copied
        bool isValid = false;   // something was copied
    };

    ZTK2Status checkRecords (const Records& records) const;
    ZTK2Status makeChain (Records& records) const;
    ZTK2Status allocateInstance (const ZTK2PluginAllocInfo& info);
    ZTK2Status request (uint32_t selector, ZTK2PluginRequest& record, uint32_t* numTicks = nullptr) const;
    void giveBack (uint32_t selector, ZTK2PluginRequest& record) const;

    void drain();
    uint32_t ticksToCollect (uint32_t framesWanted) const;
    ZTK2Status makeReadable();
    void passThrough (uint32_t ticks);
    uint32_t* readbackSlot (uint64_t round, uint32_t sub) const;
    void beginReadback();

    bool waitForTick (const uint32_t* tick) const;
    ZTK2Status checkTick (int32_t* subPlug) const;
    ZTK2Status reportInvalidTick (const uint32_t* tick) const;

    CZTK2Driver& driver;
    const ZTK2Handle handle;
    const std::shared_ptr<ZTUserClient> connection; // keeps the rings
    uint32_t pluginID = 0;
    bool isAllocated = false;
    uint32_t resourceID = 0;
    uint32_t numSubs = 0, numRounds = 0;
    uint32_t numAudioInputs = 0;
    std::atomic<bool> zeroLatency{ false };

    Ring inputs, outputs;
    uint32_t* parameters = nullptr;
    uint32_t* readback = nullptr;
    uint32_t parameterRound = 0;

    uint32_t inputRead = 0;  // the first tick that waits for a request
    uint32_t inputWrite = 0; // the tick that is being filled
    uint32_t inputFill = 0;  // its frames
    uint32_t numBuffered = 0;

    uint32_t outputWrite = 0;  // where the next request's output goes
    uint32_t outputRead = 0;   // the tick that is being read
    uint32_t outputUsed = 0;   // its frames
    bool outputFailed = false; // it has no audio
    uint32_t numAvailable = 0, numSilent = 0;

    // Ticks since the allocation: handed to the DSP, reported as done, and given to the reader.
    uint64_t ticksSent = 0, ticksDone = 0, ticksReadable = 0;
    bool isBusy = false;        // the driver may still be working on something
    bool wasRebalanced = false; // noticed while waiting for it

    PlugInBypass bypass;
    std::vector<const uint32_t*> bypassInputs;
    std::vector<uint32_t*> bypassOutputs;

    std::vector<Report> reports;
    std::atomic<uint64_t> readbackRound{ 0 };
};
