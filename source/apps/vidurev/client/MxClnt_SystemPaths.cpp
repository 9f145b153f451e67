#include "client/MxClnt_Client.h"
#include "client/MxClnt_DataPaths.h"
#include "client/MxClnt_Paths.h"
#include "client/MxClnt_PropertyName.h"

using namespace DMixer;

namespace
{
template <typename Function>
void forEachRouteValue (MxClnt_SystemData& data, Function&& function)
{
    function (data.routeName, kPropName);
    function (data.routeType, kPropIOType);
    function (data.routeHwID, kPropDeviceHwID);
    function (data.routeIndex, kPropDriverRouteChanIndex);
    function (data.routeActive, kPropActive);
}
} // namespace

void MxClnt_DataPaths::AddSystemPaths()
{
    const auto getPath = [this] (Property property)
    { return GetMixerPaths()->GetRootPropertyValuePath (MxClnt_PropertyName (property)); };
    const auto bind = [&] (auto& value, Property property) { value.SetPath (getPath (property)); };

    bind (dirty, kPropDirty);
    bind (sampleRate, kPropSampleRate);
    bind (sampleRateListChanged, kPropSampleRateListChanged);
    bind (deviceListChanged, kPropDeviceListChanged);
    bind (clockSource, kPropClockSource);
    bind (clockSourceListChanged, kPropClockSourceListChanged);
    bind (audioStreaming, kPropAudioStreaming);
    bind (driverRunning, kPropDriverRunning);
    bind (deviceConnectionMode, kPropDeviceConnectionMode);
    bind (ptMode, kPropPTMode);
    bind (clockLocked, kPropClockLocked);
    bind (cueBusCount, kPropCueBusCount);
    bind (clipHold, kPropClipHold);
    bind (peakHold, kPropPeakHold);
    bind (postFaderMetering, kPropPostFaderMetering);
    bind (tempo, kPropTempo);
    bind (maxDelayComp, kPropMaxDelayComp);
    bind (firstMADIChannelBlockIndex, kPropFirstMADIChannelBlockIndex);
    bind (controlsMode, kPropControlsMode);
    bind (useAlternateResetKey, kPropUseAlternateResetKey);
    bind (soundCheck, kPropVirtualSoundCheck);
    bind (soundCheckEnable, kPropVirtualSoundCheckEnable);
    bind (undoRedo, kPropUndoRedo);
    bind (undoRecording, kPropUndoRecording);
    numRoutes.SetPath (kAreaInput, getPath (kPropDriverRouteTotInputRoutes));
    numRoutes.SetPath (kAreaOutput, getPath (kPropDriverRouteTotOutputRoutes));
    bind (ioMapUsingDefault, kPropIOMapUsingDefault);
    bind (ioMapPreset, kPropIOMapPreset);
    bind (ioMapPresetDirty, kPropIOMapPresetDirty);
    bind (snapshot, kPropSnapshot);
    bind (primedSnapshot, kPropPrimedSnapshot);
    bind (session, kPropSessionFile);
    bind (modifiedSessions, kPropModifiedSessions);
    totalLoad.SetPath (kLoadDSP, getPath (kPropTotalDSPLoad));
    totalLoad.SetPath (kLoadProgram, getPath (kPropTotalPGMLoad));
    totalLoad.SetPath (kLoadMemory, getPath (kPropTotalMEMLoad));
    bind (midiInputDevice, kPropMidiInputDevice);
    bind (meterPulse, kPropMeterPulse);
    bind (talkbackOn, kPropTalkbackOn);
    bind (talkbackInPhysicalCR, kPropTalkbackInPhysicalCR);
    bind (enable24dBMode, kPropEnable24dBMode);
    bind (talkbackMaster, kPropTalkbackMaster);
    bind (overridingApp, kPropOverridingApp);
}

void MxClnt_DataPaths::AddDevicePaths (int device)
{
    const auto getPath = [&] (Property property)
    { return GetMixerPaths()->GetDevicePropertyValuePath (device, MxClnt_PropertyName (property)); };
    const auto bind = [&] (auto& family, Property property) { family.SetPath (device, getPath (property)); };

    bind (deviceOnline, kPropDeviceOnline);
    bind (deviceChanged, kPropDirty);
    bind (deviceName, kPropDeviceName);
    bind (deviceHwID, kPropDeviceHwID);
    bind (dimAttenuation, kPropDimAttenuation);

    if (device == 0)
        altMonSelection.SetPath (getPath (kPropAltMonSelection));

    if (SupportsTOSLink (device))
        bind (tosLink, kPropTOSLINKType);

    if (SupportsTOSLinkOutput (device))
        bind (tosLinkOutput, kPropTOSLINKOutputType);

    if (SupportsRemoteMonController (device))
        bind (remoteMonController, kPropRemoteMonitorController);

    if (SupportsFuncSwitchMode (device))
        bind (funcSwitchMode, kPropFuncSwitchMode);

    if (SupportsSurroundMonitorMode (device))
        bind (surroundMonitorMode, kPropSurroundMonitorMode);

    if (SupportsDSPSpanning (device))
    {
        bind (dspSpanning, kPropDSPSpanning);
        bind (maxSpans, kPropMaxSpans);
        bind (defaultSpans, kPropDefaultSpans);
        bind (dspCount, kPropDSPCount);
        bind (activeSpans, kPropActiveSpans);
    }

    AddDeviceIORoutePaths (device, kAreaInput);
    AddDeviceIORoutePaths (device, kAreaOutput);
}

//======================================================================================================================

void MxClnt_DataPaths::AddDeviceIORoutePaths (int device, EChannelArea area)
{
    for (int route = 0; route < GetMixerPaths()->GetNumDeviceRoutes (device, area); ++route)
        AddDeviceIORoutePathsForChannel (device, area, route);
}

void MxClnt_DataPaths::AddDeviceIORoutePathsForChannel (int device, EChannelArea area, int route)
{
    const MxClnt_DeviceData::Route key{ { device, area }, route };

    const auto rebind = [&] (auto& family, Property property)
    {
        family.RemoveKey (key);
        family.SetPath (key, GetMixerPaths()->GetDeviceRoutePropertyValuePath (
                                 device, area, route, MxClnt_PropertyName (property)));
    };

    rebind (deviceRouteName, kPropName);
    rebind (deviceRouteType, kPropIOType);
    rebind (deviceRouteIndex, kPropDriverRouteChanIndex);
    rebind (deviceRouteActive, kPropActive);
}

/** The number is the mixer's own, but it can't be more than the list has. */
void MxClnt_DataPaths::AddIORoutePaths (EChannelArea area)
{
    const auto count = juce::jmin (GetNumRoutes (area), GetMixerPaths()->GetNumRoutes (area));

    for (int route = 0; route < count; ++route)
        forEachRouteValue (*this,
                           [&] (auto& family, Property property)
                           {
                               const MxClnt_SystemData::Route key{ area, route };
                               const auto path = GetMixerPaths()->GetRoutePropertyValuePath (
                                   area, route, MxClnt_PropertyName (property));

                               if (family.getPath (key) == path)
                                   return;

                               family.RemoveKey (key);
                               family.SetPath (key, path);
                           });
}

void MxClnt_DataPaths::NumRoutesChanged (EChannelArea area)
{
    // those that come back later are others, and have to be followed anew
    for (int route = GetNumRoutes (area); routeName.getPath ({ area, route }).isNotEmpty(); ++route)
        forEachRouteValue (*this, [&] (auto& family, Property) { family.RemoveKey ({ area, route }); });

    // at the end of a load the list is there, too, but has been bound as far as the number was known
    if (GetNumRoutes (area) == GetMixerPaths()->GetNumRoutes (area))
        AddIORoutePaths (area);
    else
        GetMixerClient()->GetIORoutes (area);
}

//======================================================================================================================

void MxClnt_DataPaths::AddPlugInNamePath (int plugIn)
{
    plugInName.SetPath (
        plugIn, GetMixerPaths()->GetPlugInPropertyValuePath (plugIn, MxClnt_PropertyName (kPropName)));
}

void MxClnt_DataPaths::PlugInNameLoaded (int plugIn)
{
    const auto name = GetPlugInName (plugIn);

    if (name.isEmpty())
        return;

    plugInNameIndex[name] = plugIn;
    AddPlugInPaths (plugIn, name);
}

void MxClnt_DataPaths::AddPlugInPaths (int plugIn, const String& name)
{
    const auto bind = [&] (auto& family, Property property)
    {
        family.SetPath (name,
                        GetMixerPaths()->GetPlugInPropertyValuePath (plugIn, MxClnt_PropertyName (property)));
    };

    bind (plugInCategories, kPropCategories);
    bind (plugInTandor, kPropTandor);
    bind (plugInRemoteGUI, kPropRemoteGUI);
    GetMixerClient()->GetShortPlugInNames (plugIn);
}
