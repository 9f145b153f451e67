/*
 * Passes the chain manager's calls on to the plug-in as small pieces of work for with(), which
 * runs them under the mutex while a plug-in is bound. Work that returns a status decides the
 * answer; work that returns nothing counts as kZTK2OK. The object lives by its reference count,
 * apart from the plug-in, and unbind() separates the two.
 */
#include "plug/CPlugInServices.h"

#include "plug/CZTKPlug.h"

namespace
{
// A caller may pass null for a value it doesn't want. The cast turns a bool into 0 or 1.
template <class Value, class Source>
void store (Value* destination, Source value)
{
    if (destination != nullptr)
        *destination = Value (value);
}
} // namespace

void CPlugInServices::unbind()
{
    // with() holds the same mutex for the whole of a call, so this waits for one that is under
    // way.
    const ZT::StLock lock (*mutex);
    plug = nullptr;
}

ZTK2Status CPlugInServices::QueryInterface (ZTK2Interface id, void** object)
{
    const bool isKnown = id == kIPlugInServices;
    *object = isKnown ? static_cast<IPlugInServices*> (this) : nullptr;
    // This reference is the caller's to release; an unknown id gets null and no reference.
    if (isKnown)
        AddRef();
    return isKnown ? kZTK2OK : kZTK2ErrInvalidInterface;
}

uint32_t CPlugInServices::Release()
{
    // Kept in a local variable, since references is gone after the delete. The decrement is
    // atomic, so just one thread sees 0.
    const uint32_t count = --references;
    if (count == 0)
        delete this;
    return count;
}

// ---- the chain manager tells ----

ZTK2Status CPlugInServices::Activate (IZTK2PlugIn* instance)
{
    return with ([=] (CZTKPlug& p) { return p.ActivateInChain (instance); });
}

ZTK2Status CPlugInServices::Deactivate()
{
    return with ([] (CZTKPlug& p) { return p.DeactivateInChain(); });
}

ZTK2Status CPlugInServices::HandleError (ZTK2Status status, uint32_t fromProcessing, uint32_t)
{
    // Any value but 0 means an error from processing. The third argument isn't used.
    return with ([=] (CZTKPlug& p) { p.HandleError (status, fromProcessing != 0); });
}

ZTK2Status CPlugInServices::ReResumeAndTellHostToGetDelayComp()
{
    return with ([] (CZTKPlug& p) { p.RequestResume(); });
}

ZTK2Status CPlugInServices::ChainSetZeroLatency (uint32_t enabled)
{
    return with ([=] (CZTKPlug& p) { p.zeroLatency = int32_t (enabled); });
}

// ---- and asks ----

ZTK2Status CPlugInServices::GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record)
{
    return with ([=] (CZTKPlug& p) { p.completeAllocInfo (*record); });
}

ZTK2Status CPlugInServices::GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* disabled,
                                          int32_t* track, int32_t* position)
{
    return with ([=] (CZTKPlug& p) { return p.GetNeighbors (previous, next, disabled, track, position); });
}

ZTK2Status CPlugInServices::GetInfo (uint32_t* numInputs, uint32_t* numOutputs, uint32_t* blockSize,
                                     float* sampleRate)
{
    return with (
        [=] (CZTKPlug& p)
        {
            store (numInputs, p.topology.numInputs);
            store (numOutputs, p.topology.numOutputs);
            store (blockSize, p.topology.blockSize);
            store (sampleRate, p.topology.sampleRate);
        });
}

uint32_t CPlugInServices::ZTK2Load (uint32_t forAllocation)
{
    // The status of with() is dropped, so an unbound object and a plug-in without a handler both
    // report 0.
    uint32_t load = 0;
    with ([&] (CZTKPlug& p)
          { load = p.handler != nullptr ? uint32_t (p.handler->ZTKLoad (int32_t (forAllocation))) : 0; });
    return load;
}

ZTK2Status CPlugInServices::GetErrorState (uint32_t* disabledByError)
{
    return with ([=] (CZTKPlug& p) { store (disabledByError, p.GetErrorState()); });
}

ZTK2Status CPlugInServices::GetDirtyState (uint32_t* dirty)
{
    return with ([=] (CZTKPlug& p) { store (dirty, p.isDirty); });
}

ZTK2Status CPlugInServices::GetZeroLatency (uint32_t* wanted, uint32_t* isExplicit)
{
    return with (
        [=] (CZTKPlug& p)
        {
            // Any value but 0 is reported as 1.
            store (wanted, p.zeroLatency != 0);
            store (isExplicit, p.isZeroLatencyPending);
        });
}

ZTK2Status CPlugInServices::GetName (const char** name)
{
    return with ([=] (CZTKPlug& p) { store (name, p.GetName()); });
}

ZTK2Status CPlugInServices::GetInstanceNumber (uint32_t* number)
{
    return with ([=] (CZTKPlug& p) { store (number, p.GetPluginId()); });
}

ZTK2Status CPlugInServices::GetBirthOrder (uint32_t* order)
{
    return with ([=] (CZTKPlug& p) { store (order, p.birthOrder); });
}
