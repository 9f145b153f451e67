#pragma once

#include "library/IZTK2Unknown.h"

constexpr ZTK2Interface kIZTK2ChainManager = 6;

constexpr uint32_t kZTK2ChainNameLength = 64;
constexpr uint32_t kZTK2ForceReallocation = 0xFFFFFFFF;
constexpr uint32_t kZTK2WholeChain = 0xFFFFFFFF;

/** Lets neighbouring plug-ins of a track run as one instance on the DSPs, so that audio passes from one to
    the next without a way back to the host.

    Plug-ins are named by their host objects, which answer QueryInterface with IPlugInServices. Calls may come
    from any thread; the manager calls the plug-ins back on it, so that the caller must not hold what another
    thread could be waiting for in such a call.
*/
class IZTK2ChainManager : public IZTK2Unknown
{
public:
    /** The plug-in or its neighbours changed. Calls of one transaction build each chain once. */
    virtual ZTK2Status ChainChanged (IZTK2Unknown* plugIn, uint32_t transaction) = 0;
    virtual ZTK2Status PluginWillBeDeleted (IZTK2Unknown* plugIn) = 0;
    virtual ZTK2Status SetZeroLatency (IZTK2Unknown* plugIn, uint32_t enabled) = 0;

    /** Hands an error from processing to the member it belongs to, or to all. */
    virtual ZTK2Status DispatchSubPlugError (IZTK2Unknown* plugIn, ZTK2Status status, uint32_t subPlug) = 0;
    virtual ZTK2Status DumpChains (const char* path) = 0;

    /** Numbers plug-ins as they are created. */
    virtual uint32_t BirthOrder() = 0;
    virtual uint32_t GetChainArrayLength (IZTK2Unknown* plugIn) = 0;

    /** Names all chains on the plug-in's track; returns the entry of the plug-in, or -1. */
    virtual int32_t GetChainNames (IZTK2Unknown* plugIn, char (*names)[kZTK2ChainNameLength],
                                   uint32_t count) = 0;
    virtual uint32_t GetNextTransactionNumber() = 0;

    /** Reserves virtual inputs of a unit, over which a chain goes on on another of its DSPs. */
    virtual ZTK2Status SetDeviceSpan (uint64_t hardwareID, uint32_t firstInput, uint32_t inputCount,
                                      uint32_t extraLatency) = 0;
    virtual uint32_t GetActiveSpansOnDevice (uint64_t hardwareID) = 0;

protected:
    ~IZTK2ChainManager() = default;
};
