#pragma once

#include "interface/ZTK2Records.h"
#include "library/IZTK2Driver.h"

/** Names one word of a plug-in's parameter memory: the memory block in the top byte, the word in it below. */
using ZTK2MemSpec = uint32_t;

constexpr uint32_t ZTK2MemSpecBlock (ZTK2MemSpec spec) { return spec >> 24; }
constexpr uint32_t ZTK2MemSpecOffset (ZTK2MemSpec spec) { return spec & 0xFFFFFF; }
constexpr ZTK2MemSpec ZTK2MakeMemSpec (uint32_t block, uint32_t offset) { return block << 24 | offset; }

enum : ZTK2Interface
{
    kIZTK2PlugIn = 2,
    kIZTK2PlugIn2 = 3,
    kIZTK2PlugIn3 = 4,
    kIZTK2PlugIn4 = 7
};

/** One effect on the DSPs, or one member of a chain of them.

    Everything answers a status: 0 for success, positive numbers for a success with a note, negative numbers
    for a failure. Parameters may be written from any thread at any time, also before Allocate(); the DSP gets
    them with the audio. Process() belongs to the audio thread.

    The order of the operations is part of the interface: plug-ins that were built long ago call by
    position.
*/
class IZTK2PlugIn : public IZTK2Unknown
{
public:
    /** Places the instance on a DSP. `loads` holds one load for each record that the instance was made
        from, in hundredths of a percent of a DSP. */
    virtual ZTK2Status Allocate (const uint32_t* loads, const char* clientName, uint32_t sampleRate,
                                 uint32_t maxFrames, uint32_t numInputs, uint32_t numOutputs) = 0;
    virtual ZTK2Status Deallocate() = 0;

    /** Sends what was written since the last Process() without waiting for the next one. */
    virtual ZTK2Status SendAllParameters() = 0;
    virtual ZTK2Status SetReadbackFrequency (float hz) = 0;

    /** Exchanges up to `maxFrames` frames of audio. `sum` adds to what is in `outputs`. `subPlug`, which
        may be null, receives the member of the chain that a DSP error comes from, else -1. */
    virtual ZTK2Status Process (const float* const* inputs, float* const* outputs, uint32_t frames,
                                uint32_t sum, int32_t* subPlug) = 0;
    virtual ZTK2Status AdjustLoad (uint32_t load) = 0;
    virtual ZTK2Status SetZeroLatency (uint32_t enabled) = 0;
    virtual uint32_t ZeroLatencyEnabled() = 0;

    /** Audio passes unchanged, as late as it would through the plug-in. */
    virtual ZTK2Status SetGlobalBypass (uint32_t bypassed) = 0;
    virtual uint32_t GlobalBypassEnabled() = 0;
    virtual uint32_t IsSessionStillLoading() = 0;

    /** Where the instance runs. At most `size` bytes are written. */
    virtual ZTK2Status GetInfo (ZTK2PluginInfo* info, uint32_t size) = 0;

    // Parameters. `force` sends a word also when it has not changed; value i of an array is values[i *
    // stride].
    virtual ZTK2Status SetIntVar (ZTK2MemSpec spec, int32_t value, uint32_t force) = 0;
    virtual ZTK2Status SetFloatVar (ZTK2MemSpec spec, float value, uint32_t force) = 0;
    virtual ZTK2Status SetIntArray (ZTK2MemSpec spec, const int32_t* values, uint32_t count, uint32_t stride,
                                    uint32_t force) = 0;
    virtual ZTK2Status SetFloatArray (ZTK2MemSpec spec, const float* values, uint32_t count, uint32_t stride,
                                      uint32_t force) = 0;

    /** Words that the DSP reports back are its own; all others are what was written last. */
    virtual ZTK2Status GetIntVar (ZTK2MemSpec spec, int32_t* value) = 0;
    virtual ZTK2Status GetFloatVar (ZTK2MemSpec spec, float* value) = 0;
    virtual ZTK2Status GetIntArray (ZTK2MemSpec spec, int32_t* values, uint32_t count, uint32_t stride) = 0;
    virtual ZTK2Status GetFloatArray (ZTK2MemSpec spec, float* values, uint32_t count, uint32_t stride) = 0;

    /** Forgets all audio that is under way. */
    virtual ZTK2Status ResetBuffering() = 0;

    /** The driver that the instance runs on, without a reference; null before Allocate(). */
    virtual IZTK2Driver* Driver() = 0;

    /** The words from `begin` to `end` stay as they are on the DSP until the range is cleared. */
    virtual ZTK2Status SetParameterExclusionRange (ZTK2MemSpec begin, ZTK2MemSpec end) = 0;
    virtual ZTK2Status ClearParameterExclusionRange() = 0;

    /** Bracket a change of several words that the DSP must see at once; `counter` tells the DSP so. */
    virtual ZTK2Status BeginAtomic (ZTK2MemSpec begin, ZTK2MemSpec end, uint32_t* counter) = 0;
    virtual ZTK2Status EndAtomic (ZTK2MemSpec begin, uint32_t value) = 0;

    /** Of the buffering, in samples. */
    virtual ZTK2Status GetLatency (uint32_t* samples) = 0;

    /** Lets the DSP move to `target` within `seconds`. */
    virtual ZTK2Status SetRamp (ZTK2MemSpec spec, uint32_t target, double rate, double seconds) = 0;

    /** Returns how many messages were read. */
    virtual int32_t ReadMessages (ZTK2Message* messages, uint32_t maxCount) = 0;
    virtual ZTK2Status ClearOldSamples() = 0;

    // Parameters of the timed block, at a frame of the next Process().
    virtual ZTK2Status SetTimedIntVar (ZTK2MemSpec spec, int32_t value, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetTimedFloatVar (ZTK2MemSpec spec, float value, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetTimedIntArray (ZTK2MemSpec spec, const int32_t* values, uint32_t count,
                                         uint32_t stride, uint32_t frame, uint32_t force) = 0;
    virtual ZTK2Status SetTimedFloatArray (ZTK2MemSpec spec, const float* values, uint32_t count,
                                           uint32_t stride, uint32_t frame, uint32_t force) = 0;

    virtual ZTK2Status SetBypassInDSP (uint32_t bypassed) = 0;
    virtual const char* StatusString (ZTK2Status status) = 0;

    /** Whether the instance is the one of its chain that brings the audio back. */
    virtual uint32_t IsChainEnd() = 0;
    virtual ZTK2Status EnableSynchProcessing (uint32_t enabled) = 0;
    virtual ZTK2Status SetASIOSend (uint32_t enabled) = 0;
    virtual uint32_t DelayCompIsOverloaded() = 0;

    /** Audio of a side-chain input for the next Process(); copied. */
    virtual ZTK2Status SetSideChainData (uint32_t subPlug, uint32_t channel, uint32_t frames,
                                         const float* samples) = 0;

    /** Of all instances of the process. */
    virtual void EnableCoefCapture (uint32_t enabled) = 0;

    /** The number of words captured, then {address, value} for each; null when there are none. Released
        with free(). */
    virtual uint32_t* GetCapturedCoefs() = 0;

protected:
    ~IZTK2PlugIn() = default;
};
