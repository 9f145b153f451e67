#include "library/CZTK2ChainNode.h"

#include "library/ZTK2PluginSupport.h"

CZTK2ChainNode::CZTK2ChainNode (IZTK2Unknown& hostObject) : m_hostObject (&hostObject)
{
    void* services = nullptr;
    if (hostObject.QueryInterface (kIPlugInServices, &services) == kZTK2OK)
        m_services = ZTK2Ref<IPlugInServices>::adopt (static_cast<IPlugInServices*> (services));
}

// ---- what the plug-in says ----

CZTK2ChainNode::Neighbors CZTK2ChainNode::GetNeighbors() const
{
    Neighbors n;
    if (m_services
        && ZTFAILED (m_services->GetNeighbors (&n.previous, &n.next, &n.disabled, &n.track, &n.position)))
        n.previous = n.next = nullptr;
    return n;
}

bool CZTK2ChainNode::IsErrorDisabled() const
{
    uint32_t isDisabled = 1;
    if (m_services)
        m_services->GetErrorState (&isDisabled);
    return isDisabled != 0;
}

bool CZTK2ChainNode::IsDirty() const
{
    uint32_t isDirty = 0;
    if (m_services)
        m_services->GetDirtyState (&isDirty);
    return isDirty != 0;
}

CZTK2ChainNode::ZeroLatency CZTK2ChainNode::GetZeroLatency() const
{
    ZeroLatency zeroLatency;
    if (m_services)
        m_services->GetZeroLatency (&zeroLatency.wanted, &zeroLatency.isExplicit);
    return zeroLatency;
}

const char* CZTK2ChainNode::GetName() const
{
    const char* name = nullptr;
    if (m_services)
        m_services->GetName (&name);
    return name != nullptr ? name : "";
}

uint32_t CZTK2ChainNode::BirthOrder() const
{
    uint32_t order = 0;
    if (m_services)
        m_services->GetBirthOrder (&order);
    return order;
}

uint32_t CZTK2ChainNode::ZTK2Load (bool forAllocation) const
{
    return m_services ? m_services->ZTK2Load (forAllocation) : 0;
}

void CZTK2ChainNode::GetInfo (uint32_t* numInputs, uint32_t* numOutputs, uint32_t* blockSize,
                              float* sampleRate) const
{
    if (m_services)
        m_services->GetInfo (numInputs, numOutputs, blockSize, sampleRate);
}

ZTK2PluginAllocInfo CZTK2ChainNode::GetZTK2PluginAllocInfo() const
{
    ZTK2PluginAllocInfo record{};
    if (m_services)
        m_services->GetZTK2PluginAllocInfo (&record);
    return record;
}

void CZTK2ChainNode::HandleError (ZTK2Status status, bool fromProcessing) const
{
    if (m_services)
        m_services->HandleError (status, fromProcessing, 0);
}

void CZTK2ChainNode::ChainSetZeroLatency (bool enabled) const
{
    if (m_services)
        m_services->ChainSetZeroLatency (enabled);
}

ZTK2Status CZTK2ChainNode::ReResumeAndTellHostToGetDelayComp() const
{
    return m_services ? m_services->ReResumeAndTellHostToGetDelayComp() : kZTK2ErrInvalidChain;
}

// ---- the instance ----

ZTK2Status CZTK2ChainNode::SetZTK2PlugIn (CZTK2PlugIn& instance, uint32_t subPlug)
{
    ZTK2Status status = kZTK2OK;
    auto* const proxy = static_cast<CZTK2PlugInProxy*> (CreateZTK2PlugIn2 (kIZTK2PlugIn4, nullptr, &status));
    if (proxy == nullptr)
        return status;
    proxy->SetProxyInfo (&instance, subPlug);
    m_proxy = ZTK2Ref<CZTK2PlugInProxy>::adopt (proxy);
    m_instance = ZTK2Ref<CZTK2PlugIn> (&instance);
    return m_services ? m_services->Activate (proxy) : kZTK2OK;
}

void CZTK2ChainNode::UnsetZTK2PlugIn()
{
    if (! m_proxy)
        return;
    if (m_services)
        m_services->Deactivate();
    m_instance = {};
    m_proxy = {};
}

ZTK2Status CZTK2ChainNode::GetZTK2PluginInfo (ZTK2PluginInfo& info) const
{
    return m_proxy ? m_proxy->GetInfo (&info, sizeof (info)) : kZTK2ErrInvalidChain;
}

// ---- its span ----

ZTK2Status CZTK2ChainNode::ConfigureSpan (bool noASIOSend, uint32_t latency) const
{
    return m_instance ? m_instance->ConfigureSpan (m_spanInput, noASIOSend, latency) : kZTK2ErrNotAllocated;
}

void CZTK2ChainNode::DeconfigureAndUnsetSpan()
{
    m_spanInput = kZTK2NoSynchInput;
    ConfigureSpan (false, 0);
    m_spanDevice = 0;
}
