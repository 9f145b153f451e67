#include "engine/settings/SettingValues.h"

#include "vocabulary/HardwareIds.h"

namespace
{
using A = AppSettings;
using M = MixerServerSettings;

const SettingRow<AppSettings> appRows[] = {
    { "DontDeallocatePluginsOnQuit", &A::dontDeallocatePluginsOnQuit },
    { "DontDeallocatePluginsOnSleep", &A::dontDeallocatePluginsOnSleep },
    { "MuteControlRoomOnSessionLoad", &A::muteControlRoomOnSessionLoad },
    { "MsecToWaitOnHWConnect", &A::msecToWaitOnHWConnect },
    { "MeterDecayCoefficient", &A::meterDecayCoefficient },
    { "DelayCompShortSamples", &A::delayCompShortSamples },
    { "DelayCompMediumSamples", &A::delayCompMediumSamples },
    { "DelayCompMediumLongSamples", &A::delayCompMediumLongSamples },
    { "DelayCompLongSamples", &A::delayCompLongSamples },
    { "ExtraInputLatencySamples", &A::extraInputLatencySamples },
    { "ExtraOutputLatencySamples", &A::extraOutputLatencySamples },
    { "EnableFWMultiunitCorvane", &A::enableFWMultiunitCorvane },
    { "EnableSurround", &A::enableSurround },
    { "EnablePerDeviceSurroundMode", &A::enablePerDeviceSurroundMode },
    { "MaxDevicesSaved", &A::maxDevicesSaved },
    { "UpdateRateHighMsec", &A::updateRateHighMsec },
    { "UpdateRateLowMsec", &A::updateRateLowMsec },
    { "SecsToMuteOnSurroundModeChange", &A::secsToMuteOnSurroundModeChange },
    { "SecsToMuteOnSampleRateChange", &A::secsToMuteOnSampleRateChange },
    { "SecsToMuteOnClockChange", &A::secsToMuteOnClockChange },
    { "DefaultMixerType", &A::defaultMixerType },
    { "EnableHiddenFlexRouting", &A::enableHiddenFlexRouting },
    { "EnableSessionChannelNames", &A::enableSessionChannelNames },
    { "EnableHiddenChannelsInSession", &A::enableHiddenChannelsInSession },
    { "RequireOwnHostName", &A::requireOwnHostName },
};

const SettingRow<MixerServerSettings> serverRows[] = {
    { "kPropBufferSize", &M::bufferSize },
    { "kPropUSBStreamingMode", &M::usbStreamingMode },
    { "kPropClipHold", &M::clipHold },
    { "kPropClockMasterHwId", &M::clockMasterHwId },
    { "kPropClockSource", &M::clockSource },
    { "kPropCRMonitorLevel", &M::controlRoomMonitorLevel },
    { "kPropCRMonitorMute", &M::controlRoomMonitorMute },
    { "kPropCRToSPDIF", &M::controlRoomToSPDIF },
    { "kPropMaxDelayComp", &M::maxDelayComp },
    { "kPropPeakHold", &M::peakHold },
    { "kPropPTMode", &M::ptMode },
    { "kPropPostFaderMetering", &M::postFaderMetering },
    { "kPropSampleRate", &M::sampleRate },
    { "kPropNetworkingEnabled", &M::networkingEnabled },
    { "FirstMADIChannelBlockIndex", &M::firstMADIChannelBlockIndex },
    { "AltMonitor1Trim", &M::altMonitor1Trim },
    { "AltMonitor2Trim", &M::altMonitor2Trim },
    { "AltMonitor1Enable", &M::altMonitor1Enable },
    { "AltMonitor2Enable", &M::altMonitor2Enable },
    { "AltMonitorSelection", &M::altMonitorSelection },
    { "RemoteMonitorController", &M::remoteMonitorController },
    { "FuncSwitchMode", &M::funcSwitchMode },
    { "DimAttenuation", &M::dimAttenuation },
    { "ControlRoomDimOn", &M::controlRoomDimOn },
    { "ControlRoomPGABypass", &M::controlRoomPGABypass },
    { "CueBusCount", &M::cueBusCount },
    { "MonMixToMono", &M::monMixToMono },
    { "MonMixInSource", &M::monMixInSource },
    { "kPropMidiInputDevice", &M::midiInputDevice },
    { MixerServerSettings::connectionModeKey, &M::deviceConnectionMode },
    { "TalkbackInPhysicalCR", &M::talkbackInPhysicalCR },
    { "TalkbackTrim", &M::talkbackTrim },
    { "Enable24dBMode", &M::enable24dBMode },
    { "SurroundMonitorMode", &M::surroundMonitorMode },
    { "SurroundStereoFoldDown", &M::surroundStereoFoldDown },
    { "DeletedVestigialDefaultSession", &M::deletedVestigialDefaultSession },
};

void parse (const juce::String& text, bool& value) { value = text.getIntValue() != 0; }
void parse (const juce::String& text, int& value) { value = text.getIntValue(); }
void parse (const juce::String& text, double& value) { value = text.getDoubleValue(); }
void parse (const juce::String& text, std::uint64_t& value) { value = HardwareIds::fromDecimal (text); }
void parse (const juce::String& text, juce::String& value) { value = text; }

juce::var toVar (std::uint64_t value) { return HardwareIds::toDecimal (value); }

template <typename Value>
juce::var toVar (const Value& value)
{
    return value;
}

template <typename Rows, typename Values>
void readRows (const Rows& rows, const juce::PropertySet& file, Values& values)
{
    for (const auto& row : rows)
        if (file.containsKey (row.key))
            std::visit ([&] (auto member) { parse (file.getValue (row.key), values.*member); }, row.value);
}
} // namespace

void readSettings (const juce::PropertySet& file, AppSettings& values) { readRows (appRows, file, values); }
void readSettings (const juce::PropertySet& file, MixerServerSettings& values)
{
    readRows (serverRows, file, values);
}

void writeSettings (juce::PropertySet& file, const MixerServerSettings& values)
{
    for (const auto& row : serverRows)
        std::visit ([&] (auto member) { file.setValue (row.key, toVar (values.*member)); }, row.value);
}
