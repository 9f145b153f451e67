#pragma once

#include "library/CZTK2PlugInProxy.h"
#include "library/IPlugInServices.h"
#include "library/ZTK2Ref.h"

/** A plug-in of the host as the chain manager knows it: what it answers, its place in a chain, and the member
    of the chain's instance that it runs on. A plug-in without services answers neutrally.
*/
class CZTK2ChainNode
{
public:
    /** What the host says about the plug-in's surroundings. */
    struct Neighbors
    {
        IZTK2Unknown* previous = nullptr;
        IZTK2Unknown* next = nullptr;
        int32_t disabled = 1;
        int32_t track = kZTK2NoPosition;
        int32_t position = kZTK2NoPosition;
    };
    struct ZeroLatency
    {
        uint32_t wanted = 0;
        uint32_t isExplicit = 0;
    };

    explicit CZTK2ChainNode (IZTK2Unknown& hostObject);

    IZTK2Unknown& HostObject() const { return *m_hostObject.get(); }

    Neighbors GetNeighbors() const;
    bool IsEnabled() const { return GetNeighbors().disabled != 1; }
    bool IsErrorDisabled() const;
    bool IsDirty() const;
    ZeroLatency GetZeroLatency() const;
    const char* GetName() const;
    uint32_t BirthOrder() const;
    uint32_t ZTK2Load (bool forAllocation) const;
    void GetInfo (uint32_t* numInputs, uint32_t* numOutputs, uint32_t* blockSize, float* sampleRate) const;
    ZTK2PluginAllocInfo GetZTK2PluginAllocInfo() const;
    void HandleError (ZTK2Status status, bool fromProcessing = false) const;
    void ChainSetZeroLatency (bool enabled) const;
    ZTK2Status ReResumeAndTellHostToGetDelayComp() const;

    // ---- the instance it runs on ----

    ZTK2Status SetZTK2PlugIn (CZTK2PlugIn& instance, uint32_t subPlug);
    void UnsetZTK2PlugIn();
    bool RunsWith (const CZTK2ChainNode& other) const { return m_instance.get() == other.m_instance.get(); }
    uint32_t SubPlugNumber() const { return m_proxy ? m_proxy->SubPlugNumber() : 0; }
    uint32_t HasASIOSend() const { return m_proxy ? m_proxy->HasASIOSend() : 0; }
    uint32_t AllocatedZeroLatencyState() const { return m_proxy ? m_proxy->ZeroLatencyEnabled() : 0; }

    /** Where it runs; kZTK2ErrInvalidChain when it does not. */
    ZTK2Status GetZTK2PluginInfo (ZTK2PluginInfo& info) const;

    // ---- a span that begins behind its instance ----

    void SetSpan (uint32_t input, uint64_t device)
    {
        m_spanInput = input;
        m_spanDevice = device;
    }
    uint32_t SpanInput() const { return m_spanInput; }
    uint64_t SpanDevice() const { return m_spanDevice; }
    bool IsSpanValid() const { return m_spanDevice != 0 && m_spanInput != kZTK2NoSynchInput; }
    ZTK2Status ConfigureSpan (bool noASIOSend, uint32_t latency) const;
    void DeconfigureAndUnsetSpan();

private:
    ZTK2Ref<IZTK2Unknown> m_hostObject;
    ZTK2Ref<IPlugInServices> m_services;
    ZTK2Ref<CZTK2PlugInProxy> m_proxy;
    ZTK2Ref<CZTK2PlugIn> m_instance;
    uint32_t m_spanInput = kZTK2NoSynchInput;
    uint64_t m_spanDevice = 0;
};
