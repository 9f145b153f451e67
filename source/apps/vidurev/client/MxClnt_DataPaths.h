#pragma once

#include "client/MxClnt_Data.h"
#include "client/MxClnt_Listener.h"

/** Binds the copied values to the properties that they mirror, object by object. */
class MxClnt_DataPaths : public MxClnt_Data, public MxClnt_Listener, public MxClnt_ApplicationRef
{
public:
    MxClnt_DataPaths (ZTClnt_Application&, MxClnt_Application&);

    void AddInputPaths (int input);
    void AddPanPaths (int input);
    void AddPreampPaths (int input);
    /** True when they are the meters of a pair, and with that of the next input. */
    bool AddMeterPaths (int input);
    void AddSendMeterPaths (int input);
    void AddSendPaths (EChannelArea area, int channel, int send);
    void AddInsertPaths (EChannelArea area, int channel, int insert);
    void AddOutputPaths (int output);
    void AddAuxPaths (int aux);
    void AddMonitorPaths();
    void AddSystemPaths();
    void AddDevicePaths (int device);
    void AddPlugInNamePath (int plugIn);
    /** Binds what is kept by the plug-in's name, which has come now. */
    void PlugInNameLoaded (int plugIn);

    void AddIORoutePaths (EChannelArea area);
    void AddDeviceIORoutePaths (int device, EChannelArea area);
    /** The mixer has another number of routes: their list is asked for again. */
    void NumRoutesChanged (EChannelArea area) override;

    /** Unbinds everything and forgets what the next tree doesn't bring along. Inputs may stay as they are. */
    void ClearPaths (bool inputsToo);
    /** Lets all meters fall. */
    void ClearMeters();

    // for an input whose link has changed
    void ResetMeterPaths (int input);
    void ResetPanPaths (int input);
    void RemoveMeterPaths (int input, int side);
    void RemovePanPaths (int input);
    /** The same for all inputs whose links have moved with their units. */
    void FollowMovedLinks();

private:
    void AddDeviceIORoutePathsForChannel (int device, EChannelArea area, int route);
    void AddPlugInPaths (int plugIn, const String& name);
    template <typename GetPath>
    void bindMeter (const Side& key, GetPath&& getPath);
};
