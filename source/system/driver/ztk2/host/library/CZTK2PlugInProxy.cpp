/*
 * Binds a chain member to the instance that runs the chain, and holds the forwarding that is too
 * long for the header.
 */
#include "library/CZTK2PlugInProxy.h"

#include "interface/ZTK2PluginWords.h"

void CZTK2PlugInProxy::SetProxyInfo (CZTK2PlugIn* owner, uint32_t subPlug)
{
    // The new reference is taken before the old one is dropped, so binding to the same instance
    // again cannot destroy it in between.
    if (owner != nullptr)
        owner->AddRef();
    if (m_owner != nullptr)
        m_owner->Release();
    m_owner = owner;
    m_sub = subPlug;
}

ZTK2Status CZTK2PlugInProxy::Allocate (const uint32_t* loads, const char* clientName, uint32_t sampleRate,
                                       uint32_t maxFrames, uint32_t numInputs, uint32_t numOutputs)
{
    return call (&CZTK2PlugIn::Allocate, loads, clientName, sampleRate, maxFrames, numInputs, numOutputs);
}

ZTK2Status CZTK2PlugInProxy::SetBypassInDSP (uint32_t bypassed)
{
    // Reads the flags first so that only the bypass bit changes.
    int32_t flags = 0;
    const ZTK2Status status = GetIntVar (kWordFlags, &flags);
    if (ZTFAILED (status))
        return status;
    return SetIntVar (kWordFlags, bypassed != 0 ? flags | kFlagBypass : flags & ~kFlagBypass, 0);
}
