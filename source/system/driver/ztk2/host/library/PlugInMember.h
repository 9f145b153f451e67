/*
 * Gives plug-in objects a shared reference count and one route for their parameters. A derived
 * class supplies only parameters() and subPlugNumber() for this part; the public calls are built
 * on these two. Objects live on the heap and end with their last Release(), so nobody may delete
 * them directly.
 */
#pragma once

#include "library/IZTK2PlugIn.h"
#include <atomic>

class PlugInParameters;

/** A counted object that is a plug-in to its user, with the operations that concern the parameters of one
    sub-plug-in. Starts with one reference.
*/
class PlugInMember : public IZTK2PlugIn
{
public:
    /** Whether the interface is one that plug-ins have. */
    static bool HasInterface (ZTK2Interface id);

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override;

    /* For all setters `force` other than 0 sends the word even if it equals the one last set. */
    ZTK2Status SetIntVar (ZTK2MemSpec spec, int32_t value, uint32_t force) override;
    ZTK2Status SetFloatVar (ZTK2MemSpec spec, float value, uint32_t force) override;
    /* `stride` applies to the caller's array, in words: with a stride of 2, values 0, 2 and 4 go
       to three neighbouring parameters. */
    ZTK2Status SetIntArray (ZTK2MemSpec spec, const int32_t* values, uint32_t count, uint32_t stride,
                            uint32_t force) override;
    ZTK2Status SetFloatArray (ZTK2MemSpec spec, const float* values, uint32_t count, uint32_t stride,
                              uint32_t force) override;
    ZTK2Status GetIntVar (ZTK2MemSpec spec, int32_t* value) override;
    ZTK2Status GetFloatVar (ZTK2MemSpec spec, float* value) override;
    ZTK2Status GetIntArray (ZTK2MemSpec spec, int32_t* values, uint32_t count, uint32_t stride) override;
    ZTK2Status GetFloatArray (ZTK2MemSpec spec, float* values, uint32_t count, uint32_t stride) override;

    ZTK2Status SetParameterExclusionRange (ZTK2MemSpec begin, ZTK2MemSpec end) override;
    ZTK2Status ClearParameterExclusionRange() override;
    /* `counter` belongs to the caller, is raised by one on each call and must not be null. */
    ZTK2Status BeginAtomic (ZTK2MemSpec begin, ZTK2MemSpec end, uint32_t* counter) override;
    ZTK2Status EndAtomic (ZTK2MemSpec begin, uint32_t value) override;

    /* The timed calls work only on the block that is set up for timed parameters; others give
       kZTK2ErrInvalidParameter. */
    ZTK2Status SetTimedIntVar (ZTK2MemSpec spec, int32_t value, uint32_t frame, uint32_t force) override;
    ZTK2Status SetTimedFloatVar (ZTK2MemSpec spec, float value, uint32_t frame, uint32_t force) override;
    ZTK2Status SetTimedIntArray (ZTK2MemSpec spec, const int32_t* values, uint32_t count, uint32_t stride,
                                 uint32_t frame, uint32_t force) override;
    ZTK2Status SetTimedFloatArray (ZTK2MemSpec spec, const float* values, uint32_t count, uint32_t stride,
                                   uint32_t frame, uint32_t force) override;

    const char* StatusString (ZTK2Status status) override;
    void EnableCoefCapture (uint32_t enabled) override;
    uint32_t* GetCapturedCoefs() override;

protected:
    /* Virtual, since Release() deletes through this class, and protected, so that code outside
       cannot bypass the count. */
    virtual ~PlugInMember() = default;

    /** Null while there is no instance: then everything fails with kZTK2ErrNotAllocated. */
    virtual PlugInParameters* parameters() = 0;
    /* Used as an index into the sub-plug-ins of parameters(), and asked for only when that is not
       null. */
    virtual uint32_t subPlugNumber() const = 0;

private:
    /* These three take integers and floats alike, as untyped 32-bit words. */
    ZTK2Status set (ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride, uint32_t force);
    ZTK2Status get (ZTK2MemSpec spec, void* values, uint32_t count, uint32_t stride);
    ZTK2Status setTimed (ZTK2MemSpec spec, const void* values, uint32_t count, uint32_t stride,
                         uint32_t frame, uint32_t force);

    /* Atomic, so that several threads may take and give back references; the initial 1 belongs to
       whoever creates the object. */
    std::atomic<uint32_t> references{ 1 };
};
