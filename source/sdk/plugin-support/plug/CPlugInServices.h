/*
 * Declares the object that stands for a plug-in towards the chain manager. Init() binds the
 * plug-in, with() tests for it and calls it under one mutex, unbind() lets go of it, and the last
 * Release() deletes the object.
 */
#pragma once

#include "library/IPlugInServices.h"
#include "library/ZTPrimitives.h"

#include <atomic>
#include <memory>

class CZTKPlug;

/** A plug-in object as the chain manager knows it.

    The manager may hold it longer than the plug-in lives. Once unbound, everything fails with kZTK2ErrNotAllocated.
*/
class CPlugInServices final : public IPlugInServices
{
public:
    /* Takes no mutex, so it has to come before another thread can call. */
    void Init (CZTKPlug& served) { plug = &served; }

    /** When it returns, no call is under way and none will reach the plug-in. */
    void unbind();

    ZTK2Status QueryInterface (ZTK2Interface id, void** object) override;
    /* The count starts at 0, so the first holder has to add a reference before any Release(). */
    uint32_t AddRef() override { return ++references; }
    uint32_t Release() override;

    ZTK2Status Activate (IZTK2PlugIn* instance) override;
    ZTK2Status Deactivate() override;
    ZTK2Status GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) override;
    ZTK2Status GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* disabled, int32_t* track,
                             int32_t* position) override;
    ZTK2Status GetInfo (uint32_t* numInputs, uint32_t* numOutputs, uint32_t* blockSize,
                        float* sampleRate) override;
    uint32_t ZTK2Load (uint32_t forAllocation) override;
    ZTK2Status HandleError (ZTK2Status status, uint32_t fromProcessing, uint32_t reserved) override;
    ZTK2Status GetErrorState (uint32_t* disabledByError) override;
    ZTK2Status GetDirtyState (uint32_t* dirty) override;
    ZTK2Status GetZeroLatency (uint32_t* wanted, uint32_t* isExplicit) override;
    ZTK2Status ReResumeAndTellHostToGetDelayComp() override;
    ZTK2Status ChainSetZeroLatency (uint32_t enabled) override;
    ZTK2Status GetName (const char** name) override;
    ZTK2Status GetInstanceNumber (uint32_t* number) override;
    ZTK2Status GetBirthOrder (uint32_t* order) override;

private:
    /* Private, so that outside code ends the object's life through Release(). */
    ~CPlugInServices() = default;

    template <class Work>
    ZTK2Status with (Work work)
    {
        /* Held from the test until the work is done; otherwise unbind() could return while the
           work still uses the plug-in. */
        const ZT::StLock lock (*mutex);
        if (plug == nullptr)
            return kZTK2ErrNotAllocated;
        if constexpr (std::is_void_v<decltype (work (*plug))>)
        {
            work (*plug);
            return kZTK2OK;
        }
        else
            return work (*plug);
    }

    std::atomic<uint32_t> references{ 0 };
    const std::unique_ptr<ZT::CMutex> mutex{ ZT::CreateZTMutex() };
    /* Not owned; null before Init() and after unbind(). */
    CZTKPlug* plug = nullptr;
};
