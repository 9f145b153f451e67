#pragma once

#include "ZTToolkit.h"

#include <cstdint>
#include <variant>

/** Tuning values that a user or an installer may put into the settings file. The engine only reads them. */
struct AppSettings
{
    bool dontDeallocatePluginsOnQuit = true;
    bool dontDeallocatePluginsOnSleep = true;
    bool muteControlRoomOnSessionLoad = false;
    int msecToWaitOnHWConnect = 2500;
    double meterDecayCoefficient = 0.993;
    int delayCompShortSamples = 100;
    int delayCompMediumSamples = 200;
    int delayCompMediumLongSamples = 300;
    int delayCompLongSamples = 1000;
    int extraInputLatencySamples = 0;
    int extraOutputLatencySamples = 0;
    bool enableFWMultiunitCorvane = true;
    bool enableSurround = true;
    bool enablePerDeviceSurroundMode = true;
    int maxDevicesSaved = 10;
    int updateRateHighMsec = 30;
    int updateRateLowMsec = 1000;
    int secsToMuteOnSurroundModeChange = 2;
    int secsToMuteOnSampleRateChange = 0;
    int secsToMuteOnClockChange = 0;
    int defaultMixerType = -1;
    bool enableHiddenFlexRouting = false;
    bool enableSessionChannelNames = true;
    bool enableHiddenChannelsInSession = true;
    bool requireOwnHostName = true; ///< of web pages that connect
};

/** The state of the whole engine that outlives a session. */
struct MixerServerSettings
{
    static constexpr const char* connectionModeKey = "DeviceConnectionMode";

    int bufferSize = 512;
    int usbStreamingMode = 0;
    int clipHold = 2;
    std::uint64_t clockMasterHwId = 0;
    int clockSource = 0;
    double controlRoomMonitorLevel = -30;
    bool controlRoomMonitorMute = false;
    bool controlRoomToSPDIF = false;
    int maxDelayComp = 2;
    int peakHold = 2;
    bool ptMode = false;
    bool postFaderMetering = false;
    int sampleRate = 44100;
    bool networkingEnabled = true;
    int firstMADIChannelBlockIndex = 0;
    double altMonitor1Trim = 0;
    double altMonitor2Trim = 0;
    bool altMonitor1Enable = false;
    bool altMonitor2Enable = false;
    int altMonitorSelection = 0;
    bool remoteMonitorController = true;
    int funcSwitchMode = 0;
    int dimAttenuation = 20;
    bool controlRoomDimOn = false;
    bool controlRoomPGABypass = false;
    int cueBusCount = -1; ///< not chosen yet
    bool monMixToMono = false;
    int monMixInSource = 0;
    juce::String midiInputDevice;
    int deviceConnectionMode = 2;
    bool talkbackInPhysicalCR = false;
    int talkbackTrim = 15;
    bool enable24dBMode = false;
    int surroundMonitorMode = 0;
    bool surroundStereoFoldDown = false;
    bool deletedVestigialDefaultSession = false;
};

/** A key of the settings file and the value it stands for, whose initial value is the key's default. */
template <typename Values>
struct SettingRow
{
    const char* key;
    std::variant<bool Values::*, int Values::*, double Values::*, std::uint64_t Values::*,
                 juce::String Values::*>
        value;
};

/** Take over every key that the file has. */
void readSettings (const juce::PropertySet&, AppSettings&);
void readSettings (const juce::PropertySet&, MixerServerSettings&);

/** Stores every key. */
void writeSettings (juce::PropertySet&, const MixerServerSettings&);
