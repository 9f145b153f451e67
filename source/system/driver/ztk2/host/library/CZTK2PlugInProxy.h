/*
 * Lets each member of a chain be used like a plug-in of its own while a single instance runs them
 * all. SetProxyInfo() binds a proxy to that instance and to a sub-plug-in number. Operations on
 * the member alone, such as load, ramp, early send and side chain, pass that number along; others,
 * such as processing, allocation and global bypass, act on the entire chain whichever member is
 * asked. Most forwarding runs through call() for a status and ask() for a plain number, which also
 * give the answer while no instance is bound.
 */
#pragma once

#include "library/CZTK2PlugIn.h"

/** One member of a chain as the plug-in sees it that runs there: everything goes to the instance that runs
    the whole chain. Fails with kZTK2ErrNotAllocated until it is bound.
*/
class CZTK2PlugInProxy final : public PlugInMember
{
public:
    CZTK2PlugInProxy() = default;

    /** Keeps a reference to the instance. */
    void SetProxyInfo (CZTK2PlugIn* owner, uint32_t subPlug);
    uint32_t SubPlugNumber() const { return m_sub; }
    uint32_t HasASIOSend() const { return m_owner != nullptr ? m_owner->ChainHasASIOSend (m_sub) : 0; }

    /* Allocates the whole chain, so loads needs an entry for each sub-plug-in of the instance, not
       just for this member. */
    ZTK2Status Allocate (const uint32_t* loads, const char* clientName, uint32_t sampleRate,
                         uint32_t maxFrames, uint32_t numInputs, uint32_t numOutputs) override;
    ZTK2Status Deallocate() override { return call (&CZTK2PlugIn::Deallocate); }
    ZTK2Status SendAllParameters() override { return call (&CZTK2PlugIn::SendAllParameters); }
    ZTK2Status SetReadbackFrequency (float hz) override
    {
        return call (&CZTK2PlugIn::SetReadbackFrequency, hz);
    }
    ZTK2Status Process (const float* const* inputs, float* const* outputs, uint32_t frames, uint32_t sum,
                        int32_t* subPlug) override
    {
        return call (&CZTK2PlugIn::Process, inputs, outputs, frames, sum, subPlug);
    }
    ZTK2Status AdjustLoad (uint32_t load) override
    {
        return call (&CZTK2PlugIn::ChainAdjustLoad, m_sub, load);
    }
    /* Changes the mode for all members, since they share one link. */
    ZTK2Status SetZeroLatency (uint32_t enabled) override
    {
        return call (&CZTK2PlugIn::SetZeroLatency, enabled);
    }
    uint32_t ZeroLatencyEnabled() override { return ask (&CZTK2PlugIn::ZeroLatencyEnabled); }
    ZTK2Status SetGlobalBypass (uint32_t bypassed) override
    {
        return call (&CZTK2PlugIn::SetGlobalBypass, bypassed);
    }
    uint32_t GlobalBypassEnabled() override { return ask (&CZTK2PlugIn::GlobalBypassEnabled); }
    uint32_t IsSessionStillLoading() override { return ask (&CZTK2PlugIn::IsSessionStillLoading); }
    ZTK2Status GetInfo (ZTK2PluginInfo* info, uint32_t size) override
    {
        return call (&CZTK2PlugIn::GetInfo, info, size);
    }
    ZTK2Status ResetBuffering() override { return call (&CZTK2PlugIn::ResetBuffering); }
    IZTK2Driver* Driver() override { return m_owner != nullptr ? m_owner->Driver() : nullptr; }
    ZTK2Status GetLatency (uint32_t* samples) override { return call (&CZTK2PlugIn::GetLatency, samples); }
    ZTK2Status SetRamp (ZTK2MemSpec spec, uint32_t target, double rate, double seconds) override
    {
        return call (&CZTK2PlugIn::ChainSetRamp, m_sub, spec, target, rate, seconds);
    }
    /* The result is a count and not a status, so call() does not fit; an unbound proxy reports no
       messages instead of an error code. */
    int32_t ReadMessages (ZTK2Message* messages, uint32_t maxCount) override
    {
        return m_owner != nullptr ? m_owner->ReadMessages (messages, maxCount) : 0;
    }
    ZTK2Status ClearOldSamples() override { return call (&CZTK2PlugIn::ClearOldSamples); }
    ZTK2Status SetBypassInDSP (uint32_t bypassed) override;
    /* True only for the last member, while the instance itself always answers 1. Unbound, it is 0. */
    uint32_t IsChainEnd() override { return m_owner != nullptr && m_owner->ChainIsEnd (m_sub); }
    ZTK2Status EnableSynchProcessing (uint32_t enabled) override
    {
        return call (&CZTK2PlugIn::EnableSynchProcessing, enabled);
    }
    ZTK2Status SetASIOSend (uint32_t enabled) override
    {
        return call (&CZTK2PlugIn::ChainSetASIOSend, m_sub, enabled);
    }
    uint32_t DelayCompIsOverloaded() override { return ask (&CZTK2PlugIn::DelayCompIsOverloaded); }

    /** The side-chain inputs are always those of this member. */
    ZTK2Status SetSideChainData (uint32_t, uint32_t channel, uint32_t frames, const float* samples) override
    {
        return call (&CZTK2PlugIn::SetSideChainData, m_sub, channel, frames, samples);
    }

private:
    /* Unbinding gives back the reference that SetProxyInfo() took. */
    ~CZTK2PlugInProxy() override { SetProxyInfo (nullptr, 0); }

    /* These are the parameters of the whole chain; subPlugNumber() tells which part of them
       belongs to this member. */
    PlugInParameters* parameters() override { return m_owner != nullptr ? &m_owner->Parameters() : nullptr; }
    uint32_t subPlugNumber() const override { return m_sub; }

    /* The operation's parameter types and the argument types are deduced apart, so arguments may
       convert as in a direct call. They are passed by value: an operation with a reference
       parameter would change only a copy. */
    template <class... Parameters, class... Arguments>
    ZTK2Status call (ZTK2Status (CZTK2PlugIn::*operation) (Parameters...), Arguments... arguments)
    {
        return m_owner != nullptr ? (m_owner->*operation) (arguments...) : kZTK2ErrNotAllocated;
    }
    /* An unbound proxy answers 0, which a caller cannot tell from a plain no. */
    uint32_t ask (uint32_t (CZTK2PlugIn::*question)())
    {
        return m_owner != nullptr ? (m_owner->*question)() : 0;
    }

    /* Holds a counted reference, so change it only through SetProxyInfo(). */
    CZTK2PlugIn* m_owner = nullptr;
    uint32_t m_sub = 0;
};
