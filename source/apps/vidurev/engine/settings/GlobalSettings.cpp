#include "engine/settings/GlobalSettings.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/StMixerState.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFolders.h"

namespace
{
constexpr auto interfaceSettingsKey = "kPropInterfaceSettings";
constexpr auto surroundModeTag = "SurroundMonitorMode";

/** XML values stand escaped in files of the first generation. */
constexpr auto firstGenerationMark = "&lt;kPropInterfaceSettings&gt;&lt;MultiUnitOrderMap&gt;";

juce::File settingsFile() { return { juce::String (ZTFolders::preferences()) + "/ZT Mixer Engine.ini" }; }

CMxBase* firstMixer()
{
    auto* root = CMxMixerTree::get().GetRoot();
    return root != nullptr ? root->FindChild (kMixer, 0) : nullptr;
}

/** The identifier of the first unit as its mixer reports it. */
std::uint64_t masterId()
{
    auto* mixer = firstMixer();
    return mixer != nullptr ? mixer->GetInt64 (kPropDeviceHwID) : 0;
}
} // namespace

GlobalSettings::GlobalSettings() = default;
GlobalSettings::~GlobalSettings() = default;

//======================================================================================================================
void GlobalSettings::Init()
{
    openFile();
    readSettings (*file, app);
    readMixerServerSettings();
    WriteAllSettings (true);
}

void GlobalSettings::Cleanup()
{
    if (file != nullptr)
        WriteAllSettings (false);
}

void GlobalSettings::openFile()
{
    // Written once for each cycle, and so never with half of its changes.
    const auto path = settingsFile();
    firstGenerationFile = path.loadFileAsString().contains (firstGenerationMark);
    file = std::make_unique<ZTSettingsFile> (path);
}

void GlobalSettings::readMixerServerSettings()
{
    readSettings (*file, server);
    surround.resetTrims();
    if (! file->containsKey (MixerServerSettings::connectionModeKey))
        server.deviceConnectionMode = defaultConnectionMode();

    readInterfaceSettings();
    ioMapUsingDefault = ! ioMap.read (*file);
    outputMixes.read (*file);
}

/** FireWire (1) for a user who comes from the first generation of units, else Thunderbolt (2). */
int GlobalSettings::defaultConnectionMode() const
{
    const auto* sessions = getSessionFileManager();
    return sessions != nullptr && sessions->IsLastUsedSessionC1FW() ? 1 : 2;
}

void GlobalSettings::WriteAllSettings (bool force)
{
    if (file == nullptr)
        return;

    writeSettings (*file, server);
    writeInterfaceSettings();
    ioMap.write (*file, ioMapUsingDefault);
    outputMixes.write (*file);

    if (force)
        file->save();
    else
        file->saveIfNeeded();
}

//======================================================================================================================
void GlobalSettings::readInterfaceSettings()
{
    if (const auto settings = file->getXmlValue (interfaceSettingsKey))
    {
        devices.read (*settings);
        unitOrders.read (*settings, firstGenerationFile);
        surround.read (*settings, server.surroundMonitorMode, app.enablePerDeviceSurroundMode);
    }
}

void GlobalSettings::writeInterfaceSettings()
{
    if (! devices.hasChanged() && ! unitOrders.hasChanged() && ! surround.hasChanged())
        return;

    juce::XmlElement settings (interfaceSettingsKey);
    devices.writePadsAndLineModes (settings);
    unitOrders.write (settings);
    devices.writeOpticalInputsAndNames (settings);
    devices.writeOpticalOutputs (settings);
    surround.write (settings, masterId(), app.enablePerDeviceSurroundMode);
    file->setValue (interfaceSettingsKey, &settings);

    devices.clearChanged();
    unitOrders.clearChanged();
    surround.clearChanged();
}

void GlobalSettings::LastSessionLoaded()
{
    HardwareIds::Set present;
    if (auto* root = CMxMixerTree::get().GetRoot())
        for (auto* mixer : root->ChildrenOfType (kMixer))
            present.insert (HardwareIds::withoutOfflineBit (mixer->GetInt64 (kPropDeviceHwID)));

    devices.prune (app.maxDevicesSaved, present);
    unitOrders.prune (app.maxDevicesSaved, present);
    surround.prune (app.maxDevicesSaved, present);
}

//======================================================================================================================
double GlobalSettings::GetAltMonitorTrim (unsigned index) const
{
    return index == 0 ? server.altMonitor1Trim : server.altMonitor2Trim;
}

void GlobalSettings::SetAltMonitorTrim (unsigned index, double dB)
{
    (index == 0 ? server.altMonitor1Trim : server.altMonitor2Trim) = dB;
}

bool GlobalSettings::GetAltMonitorEnable (unsigned index) const
{
    return index == 0 ? server.altMonitor1Enable : server.altMonitor2Enable;
}

void GlobalSettings::SetAltMonitorEnable (unsigned index, bool enable)
{
    (index == 0 ? server.altMonitor1Enable : server.altMonitor2Enable) = enable;
    if (index == 0 && ! enable)
        server.altMonitor2Enable = false;
}

int GlobalSettings::GetHpDeviceMixInSource (std::uint64_t id, unsigned headphone) const
{
    return outputMixes.getHeadphoneSource (id, headphone);
}

void GlobalSettings::SetHpDeviceMixInSource (std::uint64_t id, unsigned headphone, unsigned source)
{
    outputMixes.setHeadphoneSource (id, headphone, (int) source);
}

bool GlobalSettings::GetPad (std::uint64_t id, bool isOutput, int index, bool inputHasPreamp) const
{
    return devices.getPad (id, isOutput, index, ! isOutput && ! inputHasPreamp);
}

juce::String GlobalSettings::GetChannelNameForDevice (std::uint64_t id, int channel, bool stereo) const
{
    return devices.getChannelName (id, channel, stereo);
}

void GlobalSettings::SetChannelNameForDevice (std::uint64_t id, int channel, bool stereo,
                                              const juce::String& name)
{
    devices.setChannelName (id, channel, stereo, name);
}

int GlobalSettings::GetMultiUnitOrder (const HardwareIds::Set& set, std::uint64_t id)
{
    return unitOrders.getPosition (set, id);
}

void GlobalSettings::SetMultiUnitOrder (const HardwareIds::Set& set, std::uint64_t id, unsigned position)
{
    unitOrders.setPosition (set, id, position);
}

std::uint64_t GlobalSettings::GetHardwareIDAtIndex (const HardwareIds::Set& set, int index)
{
    return unitOrders.getIdAt (set, index);
}

//======================================================================================================================
std::unique_ptr<juce::XmlElement> GlobalSettings::GetSurroundMonitorModeForIOMapXML() const
{
    const int mode = GetSurroundMonitorMode();
    if (mode == kSurroundStereo)
        return nullptr;

    auto element = std::make_unique<juce::XmlElement> (surroundModeTag);
    element->setAttribute ("value", mode);
    return element;
}

void GlobalSettings::SetIOMapFromXml (const juce::XmlElement* element)
{
    if (element == nullptr)
        return;

    const auto* mode = element->getChildByName (surroundModeTag);
    if (auto* mixer = firstMixer())
        mixer->SetInt (kPropSurroundMonitorMode,
                       mode != nullptr ? mode->getIntAttribute ("value") : (int) kSurroundStereo);

    ioMap.fromXml (*element);
}

//======================================================================================================================
int GlobalSettings::GetSurroundMonitorMode() const
{
    return app.enablePerDeviceSurroundMode
               ? surround.getDeviceMode (HardwareIds::withoutOfflineBit (masterId()))
               : server.surroundMonitorMode;
}

void GlobalSettings::SetSurroundMonitorMode (ESurroundModes mode)
{
    const auto master = masterId();
    server.surroundMonitorMode = mode;

    if (app.enablePerDeviceSurroundMode)
        surround.setDeviceMode (HardwareIds::withoutOfflineBit (master), mode);
    surround.loadTrims (master, mode);
}

void GlobalSettings::SetSurroundTrimLevel (unsigned channel, float dB)
{
    surround.setTrim (channel, dB);

    auto* root = CMxMixerTree::get().GetRoot();
    if (root != nullptr && root->GetInt (kPropMixerState) == kMixerStateReady)
        surround.storeTrims (masterId(), server.surroundMonitorMode);
}
