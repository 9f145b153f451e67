#pragma once

#include "client/MxClnt_ChannelData.h"
#include "client/MxClnt_DeviceData.h"
#include "client/MxClnt_EffectData.h"
#include "client/MxClnt_PlugInData.h"
#include "client/MxClnt_PreampData.h"
#include "client/MxClnt_SystemData.h"

/** All copied values of the mixer, with one owner that follows their paths. */
class MxClnt_Data : public ZTClnt_ValueOwner,
                    public MxClnt_SystemData,
                    public MxClnt_PlugInData,
                    public MxClnt_DeviceData,
                    public MxClnt_EffectData,
                    public MxClnt_PreampData,
                    public MxClnt_ChannelData
{
public:
    using String = juce::String;

    MxClnt_Data (ZTClnt_Application&, MxClnt_Application&);
    ~MxClnt_Data() override;
};
