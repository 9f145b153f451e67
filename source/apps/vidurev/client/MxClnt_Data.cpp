#include "client/MxClnt_Data.h"

MxClnt_Data::MxClnt_Data (ZTClnt_Application& app, MxClnt_Application& mixerApp)
    : ZTClnt_ValueOwner (app), MxClnt_SystemData (static_cast<ZTClnt_ValueOwner&> (*this)),
      MxClnt_PlugInData (*this, mixerApp), MxClnt_DeviceData (*this, mixerApp),
      MxClnt_EffectData (*this, mixerApp), MxClnt_PreampData (*this, mixerApp),
      MxClnt_ChannelData (*this, mixerApp)
{
}

// Here, so that not every view compiles what all the values need to go.
MxClnt_Data::~MxClnt_Data() = default;
MxClnt_SystemData::~MxClnt_SystemData() = default;
MxClnt_PlugInData::~MxClnt_PlugInData() = default;
MxClnt_DeviceData::~MxClnt_DeviceData() = default;
MxClnt_EffectData::~MxClnt_EffectData() = default;
MxClnt_PreampData::~MxClnt_PreampData() = default;
MxClnt_ChannelData::~MxClnt_ChannelData() = default;
