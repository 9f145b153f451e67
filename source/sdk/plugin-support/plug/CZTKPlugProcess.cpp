// The audio thread. Nothing here allocates unless something went wrong.

#include "plug/CPlugInServices.h"
#include "plug/CZTKPlug.h"

void CZTKPlug::process (float** inputs, float** outputs, int32_t frames, bool sum)
{
    const bool canBeProcessed = canProcess (frames);
    if (canBeProcessed)
    {
        {
            const ZT::StLock lock (*mainMutex);
            if (late != nullptr)
                late->hear (inputs, numHostInputs, 0, frames);
        }
        if (processOnDSP (inputs, outputs, frames, sum))
            return bridgeDelay (outputs, frames, sum);
    }
    passThrough (inputs, outputs, frames, sum, canBeProcessed);
}

bool CZTKPlug::canProcess (int32_t frames) const
{
    const RunState state = runState;
    const int32_t* const loading = isAdaptorHost ? sharedLoadingWord.load() : nullptr;
    return ! isInTransition && hasInstance && isChainEnd && ! hasPluginError
           && (loading == nullptr || *loading == 0) && (state == kResumed || state == kProcessing)
           && frames >= 0 && uint32_t (frames) <= topology.blockSize && numHostInputs > 0
           && numHostOutputs > 0 && ! isRemote;
}

bool CZTKPlug::processOnDSP (float** inputs, float** outputs, int32_t frames, bool sum)
{
    if (checkCountdown > 0)
        checkCountdown -= frames;
    else
    {
        checkCountdown = checkInterval.load();
        CheckRunState();
    }

    // The host or the chain may have stopped the effect meanwhile.
    RunState before = kResumed;
    if (! runState.compare_exchange_strong (before, kProcessing) && before != kProcessing)
        return false;

    ZTK2Status status = kZTK2OK;
    int32_t subPlug = -1;
    {
        const ZT::StLock lock (*mainMutex);
        if (instance == nullptr)
            return false;
        if (isWaitingForSession && instance->IsSessionStillLoading() != 0)
            return false;
        isWaitingForSession = false;
        status = instance->Process (inputs, outputs, uint32_t (frames), sum, &subPlug);
    }
    return status == kZTK2OK || handleProcessError (status, subPlug);
}

/** Whether there is sound in the outputs all the same. */
bool CZTKPlug::handleProcessError (ZTK2Status status, int32_t subPlug)
{
    const bool isOfMember = status == kZTK2SubPlugStopped || status == kZTK2SubPlugFailed;
    if (chainManager && isOfMember)
    {
        chainManager->DispatchSubPlugError (services.get(), status, uint32_t (subPlug));
        return true;
    }
    if (! isExpectedSynchronousError (status) && ! isExpectedAsynchronousError (status))
        DisplayMessage (status, 0);
    if (status == kZTK2BlockSizeMismatch || status == kZTK2SampleRateMismatch)
        return true;
    disable();
    return false;
}

void CZTKPlug::disable()
{
    isBypassed = hasLostPlace = true;
    runState = kDisabled;
    ChangeState (0);
}

void CZTKPlug::passThrough (float** inputs, float** outputs, int32_t frames, bool sum, bool isHeard)
{
    const auto* const effect = host.GetAEffect();
    if (effect == nullptr || frames <= 0)
        return;
    const int numInputs = std::min (std::max (1, numHostInputs), effect->numInputs);
    const int numOutputs = std::min (std::max (1, numHostOutputs), effect->numOutputs);
    const ZT::StLock lock (*mainMutex);
    if (late != nullptr)
        return passLate (inputs, numInputs, outputs, numOutputs, frames, sum, isHeard);
    for (int channel = 0; channel < numOutputs; ++channel)
    {
        float* const output = outputs[channel];
        const float* const input = channel < numInputs ? inputs[channel] : nullptr;
        if (input == nullptr && ! sum)
            std::fill_n (output, frames, 0.0f);
        else if (input != nullptr && sum)
            std::transform (input, input + frames, output, output, std::plus<>());
        else if (input != nullptr && input != output)
            std::copy_n (input, frames, output);
    }
}

/** With the main mutex held. */
void CZTKPlug::passLate (float** inputs, int numInputs, float** outputs, int numOutputs, int32_t frames,
                         bool sum, bool isHeard)
{
    for (int first = 0; first < frames; first += late->longestBlock())
    {
        const int count = std::min (frames - first, late->longestBlock());
        if (! isHeard)
            late->hear (inputs, numInputs, first, count);
        giveLate (outputs, numOutputs, first, count, sum);
    }
}

/** With the main mutex held. A channel without an input is silent. */
void CZTKPlug::giveLate (float** outputs, int numOutputs, int first, int count, bool sum)
{
    for (int channel = 0; channel < numOutputs; ++channel)
        for (int frame = 0; frame < count; ++frame)
        {
            float& output = outputs[channel][first + frame];
            output = late->at (channel, frame) + (sum ? output : 0);
        }
}

/** A new place takes one delay until its first sample is back. So long the sound goes on past it. */
void CZTKPlug::bridgeDelay (float** outputs, int32_t frames, bool sum)
{
    const int32_t count = std::min (frames, framesToBridge.load());
    if (count <= 0)
        return;
    framesToBridge -= count;
    const ZT::StLock lock (*mainMutex);
    if (late != nullptr)
        giveLate (outputs, std::min (numHostOutputs, PassThrough::numChannels), 0, count, sum);
}

/** The DSP may have gone into bypass, or left it. */
void CZTKPlug::CheckRunState()
{
    constexpr int maxMessages = 4;
    bool isBypassedNow = isBypassedByDSP;
    {
        const ZT::StLock lock (*mainMutex);
        if (instance == nullptr)
            return;
        ZTK2Message messages[maxMessages] = {};
        const int count = std::min (instance->ReadMessages (messages, maxMessages), maxMessages);
        for (int i = 0; i < count; ++i)
            if (messages[i].type == kZTK2MessageBypass)
                isBypassedNow = messages[i].values[0] != 0;
        if (isBypassedNow == isBypassedByDSP)
            return;
        isBypassed = isBypassedByDSP = isBypassedNow;
        instance->SetGlobalBypass (isBypassedNow);
    }
    ChangeState (! isBypassedNow);
}
