#pragma once

#include "interface/ZTK2PluginRecords.h"
#include "library/IZTK2PlugIn.h"

constexpr ZTK2Interface kIPlugInServices = 5;

/** Track and position of a plug-in whose host does not tell them. */
constexpr int32_t kZTK2NoPosition = INT32_MIN;

/** What the chain manager asks a plug-in, and tells it. Implemented by the plug-in's host side.

    The order of the operations is part of the interface.
*/
class IPlugInServices : public IZTK2Unknown
{
public:
    /** The plug-in processes with this member of a chain from now on. */
    virtual ZTK2Status Activate (IZTK2PlugIn* plugIn) = 0;
    virtual ZTK2Status Deactivate() = 0;
    virtual ZTK2Status GetZTK2PluginAllocInfo (ZTK2PluginAllocInfo* record) = 0;

    /** The inserts before and after the plug-in on its track, without references; null where there is none
        that can be chained. `disabled` is 1 while the plug-in cannot be used.
    */
    virtual ZTK2Status GetNeighbors (IZTK2Unknown** previous, IZTK2Unknown** next, int32_t* disabled,
                                     int32_t* track, int32_t* position) = 0;

    /** Any pointer may be null. */
    virtual ZTK2Status GetInfo (uint32_t* numInputs, uint32_t* numOutputs, uint32_t* blockSize,
                                float* sampleRate) = 0;

    /** In hundredths of a percent of a DSP. */
    virtual uint32_t ZTK2Load (uint32_t forAllocation) = 0;

    /** Status 0 clears the plug-in's error. */
    virtual ZTK2Status HandleError (ZTK2Status status, uint32_t fromProcessing, uint32_t reserved) = 0;
    virtual ZTK2Status GetErrorState (uint32_t* disabledByError) = 0;
    virtual ZTK2Status GetDirtyState (uint32_t* dirty) = 0;
    virtual ZTK2Status GetZeroLatency (uint32_t* wanted, uint32_t* isExplicit) = 0;
    virtual ZTK2Status ReResumeAndTellHostToGetDelayComp() = 0;
    virtual ZTK2Status ChainSetZeroLatency (uint32_t enabled) = 0;

    /** The text stays the plug-in's. */
    virtual ZTK2Status GetName (const char** name) = 0;
    virtual ZTK2Status GetInstanceNumber (uint32_t* number) = 0;
    virtual ZTK2Status GetBirthOrder (uint32_t* order) = 0;

protected:
    ~IPlugInServices() = default;
};
