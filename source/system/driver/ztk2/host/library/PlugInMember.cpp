/*
 * Counts references and forwards parameter calls for every kind of plug-in object. The typed calls
 * all end in set(), get() or setTimed(), which ask the derived class for its PlugInParameters and
 * its sub-plug-in number and pass both on. The parameters are asked for anew on each call, since
 * there may be no instance at the time. BeginAtomic() and EndAtomic() enclose a group of writes
 * and use the same route.
 */
#include "library/PlugInMember.h"

#include "library/PlugInParameters.h"
#include "library/ZTK2PluginSupport.h"

bool PlugInMember::HasInterface (ZTK2Interface id)
{
    return id == kIZTK2PlugIn || id == kIZTK2PlugIn2 || id == kIZTK2PlugIn3 || id == kIZTK2PlugIn4;
}

ZTK2Status PlugInMember::QueryInterface (ZTK2Interface id, void** object)
{
    *object = nullptr;
    if (! HasInterface (id))
        return kZTK2ErrInvalidInterface;
    // The reference belongs to the caller, who has to give it back with Release().
    AddRef();
    *object = static_cast<IZTK2PlugIn*> (this);
    return kZTK2OK;
}

uint32_t PlugInMember::Release()
{
    // The count is kept in a local variable because the object may be gone by the time it is
    // returned. Only the call that brings the count to 0 deletes.
    const uint32_t count = --references;
    if (count == 0)
        delete this;
    return count;
}

ZTK2Status PlugInMember::set (ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride,
                              uint32_t force)
{
    // Asked for once and kept, so that the test and the call see the same pointer.
    PlugInParameters* const p = parameters();
    return p != nullptr ? p->set (subPlugNumber(), spec, values, count, stride, force != 0)
                        : kZTK2ErrNotAllocated;
}

ZTK2Status PlugInMember::get (ZTK2MemSpec spec, void* values, uint32_t count, uint32_t stride)
{
    PlugInParameters* const p = parameters();
    return p != nullptr ? p->get (subPlugNumber(), spec, values, count, stride) : kZTK2ErrNotAllocated;
}

ZTK2Status PlugInMember::setTimed (ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride,
                                   uint32_t frame, uint32_t force)
{
    PlugInParameters* const p = parameters();
    return p != nullptr ? p->setTimed (subPlugNumber(), spec, values, count, stride, frame, force != 0)
                        : kZTK2ErrNotAllocated;
}

ZTK2Status PlugInMember::SetIntVar (ZTK2MemSpec spec, int32_t value, uint32_t force)
{
    // A single value is an array of one. Its address goes on without a type, and the bits are
    // copied as a 32-bit word, so integers and floats need no conversion.
    return set (spec, &value, 1, 1, force);
}

ZTK2Status PlugInMember::SetFloatVar (ZTK2MemSpec spec, float value, uint32_t force)
{
    return set (spec, &value, 1, 1, force);
}

ZTK2Status PlugInMember::SetIntArray (ZTK2MemSpec spec, const int32_t* values, uint32_t count,
                                      uint32_t stride, uint32_t force)
{
    return set (spec, values, count, stride, force);
}

ZTK2Status PlugInMember::SetFloatArray (ZTK2MemSpec spec, const float* values, uint32_t count,
                                        uint32_t stride, uint32_t force)
{
    return set (spec, values, count, stride, force);
}

ZTK2Status PlugInMember::GetIntVar (ZTK2MemSpec spec, int32_t* value) { return get (spec, value, 1, 1); }
ZTK2Status PlugInMember::GetFloatVar (ZTK2MemSpec spec, float* value) { return get (spec, value, 1, 1); }

ZTK2Status PlugInMember::GetIntArray (ZTK2MemSpec spec, int32_t* values, uint32_t count, uint32_t stride)
{
    return get (spec, values, count, stride);
}

ZTK2Status PlugInMember::GetFloatArray (ZTK2MemSpec spec, float* values, uint32_t count, uint32_t stride)
{
    return get (spec, values, count, stride);
}

ZTK2Status PlugInMember::SetTimedIntVar (ZTK2MemSpec spec, int32_t value, uint32_t frame, uint32_t force)
{
    // `frame` must lie below the largest number of frames for a call, or PlugInParameters refuses
    // it while there is audio to go with.
    return setTimed (spec, &value, 1, 1, frame, force);
}

ZTK2Status PlugInMember::SetTimedFloatVar (ZTK2MemSpec spec, float value, uint32_t frame, uint32_t force)
{
    return setTimed (spec, &value, 1, 1, frame, force);
}

ZTK2Status PlugInMember::SetTimedIntArray (ZTK2MemSpec spec, const int32_t* values, uint32_t count,
                                           uint32_t stride, uint32_t frame, uint32_t force)
{
    return setTimed (spec, values, count, stride, frame, force);
}

ZTK2Status PlugInMember::SetTimedFloatArray (ZTK2MemSpec spec, const float* values, uint32_t count,
                                             uint32_t stride, uint32_t frame, uint32_t force)
{
    return setTimed (spec, values, count, stride, frame, force);
}

// ---- words that change together ----

ZTK2Status PlugInMember::SetParameterExclusionRange (ZTK2MemSpec begin, ZTK2MemSpec end)
{
    PlugInParameters* const p = parameters();
    return p != nullptr ? p->exclude (subPlugNumber(), begin, end) : kZTK2ErrNotAllocated;
}

ZTK2Status PlugInMember::ClearParameterExclusionRange()
{
    PlugInParameters* const p = parameters();
    if (p == nullptr)
        return kZTK2ErrNotAllocated;
    // Lifts the range of this sub-plug-in only; those of its neighbours stay.
    p->includeAll (subPlugNumber());
    return kZTK2OK;
}

// Opens a group of writes: the range is set first, then the raised counter goes into the word at
// `begin`. Each successful BeginAtomic() needs an EndAtomic() to lift the range again.
ZTK2Status PlugInMember::BeginAtomic (ZTK2MemSpec begin, ZTK2MemSpec end, uint32_t* counter)
{
    ZTK2Status status = SetParameterExclusionRange (begin, end);
    if (ZTFAILED (status))
        return status;
    // Raised only once the range stands, so a refused range leaves the caller's counter alone. If
    // the write below fails, the range is lifted but the counter keeps its new value.
    ++*counter;
    status = set (begin, counter, 1, 1, 0);
    if (ZTFAILED (status))
        ClearParameterExclusionRange();
    return status;
}

ZTK2Status PlugInMember::EndAtomic (ZTK2MemSpec begin, uint32_t value)
{
    // Written while the range still holds; the other way round, parameters could be sent between
    // the two steps with the old word at `begin`.
    const ZTK2Status status = set (begin, &value, 1, 1, 0);
    // Done even when the write failed, or the range would stay excluded. The error of the write
    // goes before that of the clearing.
    const ZTK2Status cleared = ClearParameterExclusionRange();
    return ZTFAILED (status) ? status : cleared;
}

// ---- the same for all ----

const char* PlugInMember::StatusString (ZTK2Status status) { return StaticStatusString (status); }
// The switch is static, so a call on one plug-in turns capturing on or off for all of them.
void PlugInMember::EnableCoefCapture (uint32_t enabled) { PlugInParameters::setCapturing (enabled != 0); }

uint32_t* PlugInMember::GetCapturedCoefs()
{
    PlugInParameters* const p = parameters();
    // Null also when nothing was captured; otherwise the caller has to free the block.
    return p != nullptr ? p->copyCaptured() : nullptr;
}
