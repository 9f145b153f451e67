// What the chain manager tells a plug-in object and asks it, and the zero latency that a whole chain shares.

#include "plug/CPlugInServices.h"
#include "plug/CZTKPlug.h"

namespace
{
constexpr ZTK2Status kZeroLatencyNeedsTicks = -99;
constexpr uint32_t kTick = 64;

/** The services of another effect of the maker, asked as its host would. Null for all others. */
IZTK2Unknown* servicesOf (ZTVst2::AEffect* effect)
{
    // Nothing is called when this is built, so it may stand before the null check below.
    const auto ask = [effect] (int opcode, int index, void* pointer)
    { return effect->dispatcher (effect, opcode, index, 0, pointer, 0); };

    if (effect == nullptr || effect->dispatcher == nullptr)
        return nullptr;
    char vendor[128] = {};
    // Either answer is enough: a yes to the maker's own question, or the right vendor name. The
    // buffer starts zeroed so that an effect that writes nothing still leaves a terminated string
    // to compare.
    if (ask (ZTVst2::effCanDo, 0, const_cast<char*> (kZTKPluginCanDo)) != 1)
    {
        ask (ZTVst2::effGetVendorString, 0, vendor);
        if (std::strcmp (vendor, kZTKVendorName) != 0)
            return nullptr;
    }
    IPlugInServices* services = nullptr;
    ask (ZTVst2::effVendorSpecific, kZTKGetPlugInServices, &services);
    return services;
}
} // namespace

// The caller keeps its own reference, because setInstance takes over the one added here. The
// member has to be in place before the latency is asked and before ChangeState adjusts its load
// and sends it the parameters.
ZTK2Status CZTKPlug::ActivateInChain (IZTK2PlugIn* member)
{
    sendEvent (kZTKPlugVendorSpecific_WillCreateDSP);
    member->AddRef();
    setInstance (member);
    isChainEnd = member->IsChainEnd() != 0;
    tellBufferingLatency();
    member->SetASIOSend (hasASIOSend);
    ChangeState (1);
    hasInstance = true;
    isDirty = false;
    return kZTK2OK;
}

ZTK2Status CZTKPlug::DeactivateInChain()
{
    removeInstance();
    hasChainError = hasPluginError = false;
    isZeroLatencyPending = false;
    return kZTK2OK;
}

// A success clears the plug-in error but leaves a chain error standing until DeactivateInChain.
void CZTKPlug::HandleError (ZTK2Status status, bool fromChain)
{
    if (status == kZTK2OK)
    {
        hasPluginError = false;
        return;
    }
    const bool isOfMember = status == kZTK2SubPlugStopped || status == kZTK2SubPlugFailed;
    if (isOfMember && fromChain)
    {
        // The bypass comes before ChangeState, which then asks the driver for a load of 0. The run
        // state stays as it is, unlike in the branch that disables.
        hasChainError = isBypassed = true;
        ChangeState (0);
    }
    else if (isOfMember || (fromChain && status != kZTK2ErrBrokenChain))
        disable();
    else if (status != kZTK2ErrBrokenChain)
    {
        hasPluginError = true;
        isDirty = false;
    }
    if (! isExpectedSynchronousError (status))
        DisplayMessage (status, 0);
}

bool CZTKPlug::GetErrorState() const
{
    return runState == kDisabled || hasChainError || hasPluginError || ! hasStartedTopology;
}

ZTK2Status CZTKPlug::GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* disabled,
                                   int32_t* track, int32_t* place)
{
    CChainPluginNeighborInfo neighbors;
    // On failure none of the five results is written.
    if (! host.GetNeighbors (neighbors))
        return kZTK2ErrInvalidParameter;
    *disabled = isAsleep ? 1 : int32_t (neighbors.position);
    *track = int32_t (neighbors.track);
    *place = int32_t (neighbors.place);
    *previous = servicesOf (neighbors.previous);
    *next = servicesOf (neighbors.next);
    return kZTK2OK;
}

void CZTKPlug::completeAllocInfo (ZTK2PluginAllocInfo& record)
{
    fillAllocInfo (record);
    // This goes before initialDelay is read, because the handler may change that delay when it
    // hears of a new buffering latency.
    tellBufferingLatency (0, false); // within a chain only the last member has any
    record.latency = getAeffect() != nullptr ? uint32_t (getAeffect()->initialDelay) : 0;
    // The handler may ask for more channels than there are: a record with 2 inputs on a topology
    // with 1 gets 1.
    record.numInputs = std::min (record.numInputs, topology.numInputs);
    record.numOutputs = std::min (record.numOutputs, topology.numOutputs);
}

uint32_t CZTKPlug::GetChainArrayLength()
{
    return chainManager ? chainManager->GetChainArrayLength (services.get()) : 0;
}

int32_t CZTKPlug::GetChainNames (char (*names)[kZTK2ChainNameLength], int32_t count)
{
    return names != nullptr && count > 0 && chainManager
               ? chainManager->GetChainNames (services.get(), names, uint32_t (count))
               : -1;
}

// ---- zero latency ----

int32_t CZTKPlug::SetZeroLatency (int32_t request)
{
    if (request == zeroLatency)
        return 1;
    // A block of 96 leaves 32 over and brings the message, 128 leaves none. The request is taken
    // in both cases.
    if (request != 0 && topology.blockSize % kTick != 0)
        DisplayMessage (kZeroLatencyNeedsTicks, 0);
    zeroLatency = request;
    if (runState != kResumed && runState != kProcessing)
        isZeroLatencyPending = true;
    else if (chainManager)
        chainManager->SetZeroLatency (services.get(), request != 0);
    else
        RequestResume();
    return 1;
}
