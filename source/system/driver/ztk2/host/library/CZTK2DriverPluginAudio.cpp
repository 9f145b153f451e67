// Audio, parameters and readback on their way through the rings.

#include "library/CZTK2DriverPlugin.h"
#include "library/DebugOutput.h"
#include "library/PlugInLog.h"
#include <chrono>
#include <cstring>
#include <thread>
#include <utility>

using namespace ZTK2PluginRings;

namespace
{
// An input tick: two words that the driver fills, the samples, timed parameters.
constexpr uint32_t kInputSamples = 2;
// Two header words and 64 samples put the timed words at index 66 of a tick, directly behind the
// last sample.
constexpr uint32_t kInputTimed = kInputSamples + CZTK2DriverPlugin::kTickSize;

constexpr uint32_t kOutputSamples = kOutputHeaderWords;
constexpr uint32_t kOutputLast = kOutputSamples + CZTK2DriverPlugin::kTickSize - 1;
constexpr uint32_t kNotReported = 0xFFCCCCCC;

// The largest value that the 16-bit numTicksToCollect can carry; ticksToCollect() also caps its
// result here.
constexpr uint32_t kCollectAll = 0xFFFF;
constexpr auto kLongestWait = std::chrono::milliseconds (200);

struct DSPError
{
    uint32_t code;
    ZTK2Status status;
};
constexpr DSPError kDSPErrors[] = {
    { 0xF0010001, kZTK2ErrBlockRefused },
    { 0xF0010003, kZTK2SubPlugFailed },
    { 0xF0010004, kZTK2SubPlugStopped },
    { 0xF001000E, kZTK2ErrInvalidPlugin },
};

/** A word that the DSP may be writing. */
uint32_t load (const uint32_t* word) { return __atomic_load_n (word, __ATOMIC_ACQUIRE); }
} // namespace

// ---- start ----

void CZTK2DriverPlugin::InitializeDataBuffers (uint32_t latency)
{
    // Has to come before the resets: drain() still uses the old parameterRound to tell the driver
    // where the parameter areas are.
    drain();
    inputRead = inputWrite = inputFill = numBuffered = 0;
    outputWrite = outputRead = outputUsed = 0;
    outputFailed = false;
    // The silence is counted as available but takes no place in the ring. With a latency of 128,
    // the first 128 frames read are zeros while outputRead stays at 0, and frame 129 is the first
    // sample of the first tick.
    numAvailable = numSilent = latency;
    // The tick counters run on from the allocation. Setting this one level with ticksSent keeps
    // ticks from before the restart from ever being offered to the reader.
    ticksReadable = ticksSent;
    parameterRound = 0;
    readbackRound = 0;
    if (readback == nullptr)
        return;
    std::fill_n (readback, (numRounds + 1) * numSubs * kReadbackWords, 0);
    // Round numbers start at 0 again, so lastRound has to follow, or new reports would look older
    // than the one copied last. Marking each slot as not reported keeps the zeros from passing for
    // a report.
    for (uint32_t sub = 0; sub < numSubs; ++sub)
    {
        reports[sub].lastRound = 0;
        reports[sub].isValid = false;
        for (uint32_t round = 0; round <= numRounds; ++round)
            if (! reports[sub].regions.empty())
                readbackSlot (round, sub)[reports[sub].marker] = kNotReported;
    }
}

/** Waits for everything that is under way: its places in the rings are used again. */
void CZTK2DriverPlugin::drain()
{
    if (! isBusy)
        return;
    // The request below goes out without the parameter flag, and then each area must begin with 0.
    // Parameters already placed there for the next request are lost.
    for (uint32_t sub = 0; sub < numSubs; ++sub)
        ParamBuffer (sub)[0] = 0;
    // With numTicks left at 0 no new audio is handed over; the request just collects what was sent
    // before.
    ZTK2PluginRequest record{};
    record.process.commandFlags = resourceID;
    record.process.parameterOffset = parameterRound * numSubs * kParameterWords;
    record.process.numTicksToCollect = kCollectAll;
    // There is no caller to tell here, so the loss of the parameters is remembered and the next
    // Process() returns it.
    wasRebalanced = request (kZTK2SelProcessPlugin, record) == kZTK2ErrRebalanced;
    ticksDone = ticksSent;
    isBusy = false;
}

// Zeroes the samples of each tick in both rings but leaves headers, positions and frame counts as
// they are. The reader therefore still finds valid ticks and keeps its timing.
void CZTK2DriverPlugin::ClearOldSamples()
{
    const auto clear = [] (const Ring& ring, uint32_t firstSample)
    {
        for (uint32_t* const channel : ring.channels)
            for (uint32_t tick = 0; tick < ring.length; tick += kTickWords)
                std::fill_n (channel + tick + firstSample, kTickSize, 0);
    };
    clear (inputs, kInputSamples);
    clear (outputs, kOutputSamples);
}

// ---- input ----

ZTK2Status CZTK2DriverPlugin::WriteInputFrames (const float* const* channels, uint32_t frames)
{
    if (! driver.CompatibleSampleFrames (frames))
        return kZTK2ErrCompatibilityMode;
    numBuffered += frames;
    for (uint32_t done = 0; done < frames;)
    {
        // A block is cut at tick borders. With 40 frames already in the tick, 100 new ones are
        // copied as 24, 64 and 12, which leaves inputFill at 12.
        const uint32_t count = std::min (frames - done, kTickSize - inputFill);
        for (size_t i = 0; i < inputs.channels.size(); ++i)
        {
            uint32_t* const samples = inputs.channels[i] + inputWrite + kInputSamples + inputFill;
            if (channels[i] != nullptr)
                std::memcpy (samples, channels[i] + done, count * sizeof (float));
            else
                std::fill_n (samples, count, 0);
            // In a full tick this is the first timed word, so the tick starts out without timed
            // messages. TimedParameters() must therefore be filled after the input was written. In
            // a partly filled tick the next samples overwrite the zero.
            samples[count] = 0;
        }
        done += count;
        inputFill += count;
        if (inputFill == kTickSize)
        {
            inputWrite = inputs.after (inputWrite, 1);
            inputFill = 0;
        }
    }
    return kZTK2OK;
}

// Moves only the read position and the count; the samples stay in the ring. At least `ticks` full
// ticks must be buffered, or numBuffered would wrap around. Process() uses this too once the
// driver has taken the input.
void CZTK2DriverPlugin::DropInput (uint32_t ticks)
{
    inputRead = inputs.after (inputRead, ticks);
    numBuffered -= ticks * kTickSize;
}

// Timed words travel in the first input channel only. Tick 0 is the one at inputRead, so the
// pointer is out of date once Process() or DropInput() has moved on.
uint32_t* CZTK2DriverPlugin::TimedParameters (uint32_t tick) const
{
    return inputs.channels[0] + inputs.after (inputRead, tick) + kInputTimed;
}

// Areas lie round by round. With 3 sub-plug-ins, round 2 and sub 1 give area 2 * 3 + 1 = 7. The
// result changes when a request with parameters has succeeded, so fetch it again for each request.
uint32_t* CZTK2DriverPlugin::ParamBuffer (uint32_t sub) const
{
    return parameters + (parameterRound * numSubs + sub) * kParameterWords;
}

// ---- a request ----

uint32_t CZTK2DriverPlugin::ticksToCollect (uint32_t framesWanted) const
{
    if (zeroLatency || bypass.isOn())
        return kCollectAll;
    // Asks for just enough finished ticks to serve the next read. If 512 frames are wanted and 384
    // are available, 128 are missing, which makes 2 ticks. Ticks that were made readable before
    // they were done, as happens without latency, come on top, because makeReadable() won't count
    // them a second time.
    const uint32_t missing = framesWanted > numAvailable ? framesWanted - numAvailable : 0;
    const uint64_t alreadyReadable = ticksReadable > ticksDone ? ticksReadable - ticksDone : 0;
    return uint32_t (
        std::min<uint64_t> ((missing + kTickSize - 1) / kTickSize + alreadyReadable, kCollectAll));
}

ZTK2Status CZTK2DriverPlugin::Process (uint32_t ticks, bool withParameters, bool withReadback,
                                       uint32_t framesWanted)
{
    if (numBuffered < ticks * kTickSize)
    {
        ZTK2DebugPrint ("CZTK2DriverPlugin::Process called with insufficient audio data\n");
        return kZTK2ErrUnderflow;
    }
    // Reports a loss noticed by drain() before any input is taken. The flag is cleared, so the
    // caller can write all parameters again and repeat the call.
    if (std::exchange (wasRebalanced, false))
        return kZTK2ErrRebalanced;

    const bool aroundDSP = bypass.isOn();
    // Must run before readbackOffset is worked out below, because it moves readbackRound on to the
    // slot that this request will fill.
    if (withReadback)
        beginReadback();
    ZTK2PluginRequest record{};
    record.process.commandFlags = resourceID;
    record.process.inputOffset = inputRead;
    record.process.outputOffset = outputWrite;
    record.process.parameterOffset = parameterRound * numSubs * kParameterWords;
    record.process.readbackOffset = uint32_t (readbackRound % (numRounds + 1)) * numSubs * kReadbackWords;
    // In bypass the DSP gets no ticks. The request is still made, since it collects all earlier
    // ticks, and passThrough() counts on that when it declares everything done.
    record.process.numTicks = uint16_t (aroundDSP ? 0 : ticks);
    record.process.numTicksToCollect =
        uint16_t (bypass.takeLeft() ? kCollectAll : ticksToCollect (framesWanted));
    record.process.flags |= aroundDSP ? +kPluginProcessAnyFormat : 0;
    record.process.flags |= withReadback ? +kPluginProcessReadback : 0;
    record.process.flags |= withParameters ? +kPluginProcessParameters : 0;

    uint32_t completed = 0;
    const ZTK2Status status = request (kZTK2SelProcessPlugin, record, &completed);
    if (status == kZTK2ErrRebalanced)
    {
        ticksDone = ticksSent; // the driver has waited for them before it moved the instance
        // This request was refused, but the ticks sent earlier are finished and can be read.
        makeReadable();
        return status;
    }
    // The input, the positions and the parameter round are unchanged here, so the caller may
    // repeat the request or give it up with DropInput().
    if (ZTFAILED (status))
    {
        ZTK2DebugPrint ("CZTK2DriverPlugin::Process failed, status = %d\n", status);
        return status;
    }

    isBusy = true;
    // A request without parameters leaves the round alone, and its area is filled again for the
    // next one.
    if (withParameters)
        parameterRound = (parameterRound + 1) % (numRounds + 1);
    ticksSent += record.process.numTicks;
    ticksDone = std::min (ticksDone + completed, ticksSent);
    // Has to happen before DropInput() and the step of outputWrite, as it finds its ticks through
    // both positions.
    if (aroundDSP)
        passThrough (ticks);
    DropInput (ticks);
    outputWrite = outputs.after (outputWrite, ticks);
    const ZTK2Status readable = makeReadable();
    return ZTFAILED (readable) ? readable : status == kZTK2NothingToProcess ? kZTK2OK : status;
}

// Turns finished ticks into available frames. Without latency a tick counts as soon as it is sent,
// and checkTick() waits for it later. After a switch back to latency ticksReadable may be ahead:
// with 10 readable and 8 done, nothing is added until tick 11 is done.
ZTK2Status CZTK2DriverPlugin::makeReadable()
{
    const uint64_t ready = zeroLatency ? ticksSent : ticksDone;
    if (ready <= ticksReadable)
        return kZTK2OK;
    numAvailable += uint32_t (ready - ticksReadable) * kTickSize;
    ticksReadable = ready;
    // Frames that wait for the reader, leading silence included, may not exceed what the output
    // ring holds.
    if (numAvailable <= outputs.length / kTickWords * kTickSize)
        return kZTK2OK;
    ZTK2DebugPrint ("CZTK2DriverPlugin::Process called with insufficient space for output audio data\n");
    return kZTK2ErrOverflow;
}

/** Fills the output as the DSP would. */
void CZTK2DriverPlugin::passThrough (uint32_t ticks)
{
    for (uint32_t tick = 0; tick < ticks; ++tick)
    {
        for (uint32_t i = 0; i < numAudioInputs; ++i)
            bypassInputs[i] = inputs.channels[i] + inputs.after (inputRead, tick) + kInputSamples;
        for (uint32_t o = 0; o < outputs.channels.size(); ++o)
        {
            // The header must satisfy checkTick(): the expected first word, the number of the
            // output in the third and no error in the fourth. std::copy returns the place behind
            // it, where the samples begin.
            uint32_t* const output = outputs.channels[o] + outputs.after (outputWrite, tick);
            const uint32_t header[kOutputSamples] = { kOutputHeader, 0, o, 0 };
            bypassOutputs[o] = std::copy (std::begin (header), std::end (header), output);
        }
        bypass.process (bypassInputs, bypassOutputs, kTickSize);
    }
    // Process() has added nothing to ticksSent in bypass, because its record said 0 ticks.
    ticksSent += ticks;
    ticksDone = ticksSent; // everything before them was waited for
}

// ---- output ----

ZTK2Status CZTK2DriverPlugin::ReadOutputFrames (float* const* channels, uint32_t frames, bool sum,
                                                int32_t* subPlug)
{
    if (numAvailable < frames)
    {
        ZTK2DebugPrint (
            "CZTK2DriverPlugin::ReadOutputFrames called with insufficient audio data available\n");
        return kZTK2ErrUnderflow;
    }
    numAvailable -= frames;
    // Leading silence is used up first, and one call may need both kinds. With 64 silent frames
    // left, a read of 128 fills 64 zeros and then takes 64 frames from the ring.
    const uint32_t silent = std::min (frames, numSilent);
    numSilent -= silent;

    // After an error the rest of the call is silent, and the next call goes on in time.
    ZTK2Status status = kZTK2OK;
    for (uint32_t done = 0; done < frames;)
    {
        const bool isSilence = done < silent;
        // A tick is checked once, when its first frame is read. outputFailed outlives the call: if
        // a bad tick was read up to frame 36, the next call keeps its remaining 28 frames silent
        // before it checks another one.
        if (! isSilence && outputUsed == 0 && status == kZTK2OK)
        {
            status = checkTick (subPlug);
            outputFailed = status != kZTK2OK;
        }
        const uint32_t count = isSilence ? silent : std::min (frames - done, kTickSize - outputUsed);
        for (size_t o = 0; o < outputs.channels.size(); ++o)
        {
            float* const target = channels[o] + done;
            const uint32_t* const words = outputs.channels[o] + outputRead + kOutputSamples + outputUsed;
            if (isSilence || outputFailed)
            {
                // When summing, silence adds nothing, so the target keeps what it has.
                if (! sum)
                    std::fill_n (target, count, 0.0f);
                continue;
            }
            for (uint32_t n = 0; n < count; ++n)
            {
                float sample;
                std::memcpy (&sample, words + n, sizeof (sample));
                target[n] = sum ? target[n] + sample : sample;
            }
        }
        done += count;
        // The position advances for failed ticks as well, which keeps later output in time.
        outputUsed += isSilence ? 0 : count;
        if (outputUsed == kTickSize)
        {
            outputRead = outputs.after (outputRead, 1);
            outputUsed = 0;
        }
    }
    return status;
}

/** Without latency a tick is read while the DSP is still at work on it. */
bool CZTK2DriverPlugin::waitForTick (const uint32_t* tick) const
{
    // A tick is finished when neither its first word nor its last sample holds the placeholder any
    // more. Looking at both ends keeps a half-written tick from being read.
    const auto isFinished = [tick]
    { return load (tick) != kNotWritten && load (tick + kOutputLast) != kNotFinished; };
    if (isFinished())
        return true;
    const auto end = std::chrono::steady_clock::now() + kLongestWait;
    while (! isFinished() && std::chrono::steady_clock::now() < end)
        std::this_thread::sleep_for (std::chrono::microseconds (20));
    // Looks once more, as the tick may have arrived during the last sleep.
    return isFinished();
}

ZTK2Status CZTK2DriverPlugin::checkTick (int32_t* subPlug) const
{
    for (uint32_t output = 0; output < outputs.channels.size(); ++output)
    {
        const uint32_t* const tick = outputs.channels[output] + outputRead;
        if (! waitForTick (tick) || tick[0] != kOutputHeader || tick[2] != output)
            return reportInvalidTick (tick);
        const uint32_t code = tick[3];
        if (code == 0)
            continue;
        ZTK2DebugPrint ("DSP Process returned error 0x%x\n", code);
        // The upper half of the second word counts sub-plug-ins from 0, the caller's number from
        // 1: 0x00020000 gives 3. Without an error *subPlug is left alone.
        if (subPlug != nullptr)
            *subPlug = int32_t (tick[1] >> 16) + 1;
        // The subtraction is unsigned, so a code below kOutputError wraps to a huge number and
        // fails the range test. Such codes are looked up in kDSPErrors instead.
        if (const uint32_t fault = code - kOutputError; fault > 0 && fault < kFaults.size())
            return kFaults[fault];
        const auto* const error = std::find_if (std::begin (kDSPErrors), std::end (kDSPErrors),
                                                [code] (const DSPError& e) { return e.code == code; });
        if (error != std::end (kDSPErrors))
            return error->status;
        PlugInLog (driver, kPlugInLogError, kPlugInLogDSPError, code);
        return kZTK2ErrDSPProtocol;
    }
    return kZTK2OK;
}

ZTK2Status CZTK2DriverPlugin::reportInvalidTick (const uint32_t* tick) const
{
    ZTK2DebugPrint ("Invalid response header found = {0x%x, 0x%x, 0x%x, 0x%x}\n", tick[0], tick[1], tick[2],
                    tick[3]);
    PlugInLog (driver, kPlugInLogError, kPlugInLogInvalidTick, tick[0], tick[1], tick[2], tick[3]);
    uint32_t answer = 0;
    ZTK2Ioctl (handle, kZTK2SelDumpStateToLog, nullptr, 0, &answer, sizeof (answer), nullptr);
    for (const uint32_t* words = tick; words < tick + kOutputSamples + kTickSize; words += 4)
        PlugInLog (driver, kPlugInLogError, kPlugInLogTickWords, words[0], words[1], words[2], words[3]);
    // Tells a tick that never arrived from one that arrived with wrong contents.
    const bool isMissing = tick[0] == kNotWritten || tick[kOutputLast] == kNotFinished;
    return isMissing ? kZTK2ErrRequestTimedOut : kZTK2ErrDSPProtocol;
}

// ---- readback ----

uint32_t* CZTK2DriverPlugin::readbackSlot (uint64_t round, uint32_t sub) const
{
    // Round numbers keep growing and are folded onto numRounds + 1 slots. With 2 rounds and 2
    // sub-plug-ins, round 4 and sub 1 give area (4 % 3) * 2 + 1 = 3.
    return readback + (round % (numRounds + 1) * numSubs + sub) * kReadbackWords;
}

void CZTK2DriverPlugin::beginReadback()
{
    // The slot is marked as not reported before the new round is published. The other way round, a
    // concurrent CopyReadbackData() could take the slot's old report for the new one.
    const uint64_t round = readbackRound + 1;
    for (uint32_t sub = 0; sub < numSubs; ++sub)
        if (! reports[sub].regions.empty())
            __atomic_store_n (readbackSlot (round, sub) + reports[sub].marker, kNotReported,
                              __ATOMIC_RELEASE);
    readbackRound = round;
}

// `words` needs room for the lengths of all regions together, without their two header words each.
ZTK2Status CZTK2DriverPlugin::CopyReadbackData (uint32_t* words, uint32_t sub)
{
    if (readback == nullptr || sub >= numSubs)
        return kZTK2ErrReadback;
    Report& report = reports[sub];
    if (report.regions.empty())
        return kZTK2ErrInvalidReadbackCount;

    const ZTK2Status nothingNew = report.isValid ? kZTK2ErrNoNewReadback : kZTK2ErrNoReadback;
    const uint64_t newest = readbackRound;
    // Goes back from the newest round to the first one that has been reported. With newest 7,
    // lastRound 4 and round 7 still open, round 6 is copied if it is there. The search ends at the
    // last copied round, or where slots have been used again.
    uint64_t round = newest;
    while (round > report.lastRound && newest - round <= numRounds
           && load (readbackSlot (round, sub) + report.marker) == kNotReported)
        --round;
    if (round <= report.lastRound || newest - round > numRounds)
        return nothingNew;

    const uint32_t* slot = readbackSlot (round, sub);
    // All regions are checked before one is copied, so a bad response leaves the caller's buffer
    // untouched. The length in a header includes its two words: a region of 10 words announces 12.
    for (const ZTK2ReadbackRegion& region : report.regions)
    {
        if (slot[0] != (kReadbackHeader | (region.length + 2)) || slot[1] != region.id)
        {
            ZTK2DebugPrint ("CZTK2DriverPlugin::_copyReadbackData received invalid readback response.\n");
            return nothingNew;
        }
        slot += region.length + 2;
    }
    slot = readbackSlot (round, sub);
    for (const ZTK2ReadbackRegion& region : report.regions)
    {
        words = std::copy_n (slot + 2, region.length, words);
        slot += region.length + 2;
    }
    // Rounds older than this one are skipped for good, even if they were never copied.
    report.lastRound = round;
    report.isValid = true;
    return kZTK2OK;
}
