/*
 * Moves the engine's settings between memory and the user's settings file, and works out the
 * values that need more than one field. Init has to run before any save: it opens the file, fills
 * app, server, units, ioMap and outputMixes from it and writes the file back. Later saves bring
 * the file object up to date from these members, app excepted, and then store it. The surround
 * functions also ask the mixer tree for the master unit, under whose identifier trims and
 * per-device modes are kept.
 */
#include "engine/settings/GlobalSettings.h"

#include "engine/model/CMxMixerTree.h"
#include "engine/model/StMixerState.h"
#include "platform/ZTFolders.h"

namespace
{
constexpr auto interfaceSettingsKey = "kPropInterfaceSettings";
constexpr auto surroundModeTag = "SurroundMonitorMode";
constexpr int fireWire = 1, thunderbolt = 2;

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
    // Gives 0 while the tree has no root or the root has no mixer, so callers can't take the
    // result for a real unit at that time.
    return mixer != nullptr ? mixer->GetInt64 (kPropDeviceHwID) : 0;
}
} // namespace

GlobalSettings::GlobalSettings() = default;
GlobalSettings::~GlobalSettings() = default;

//======================================================================================================================
void GlobalSettings::Init (const std::function<bool()>& comesFromFireWire)
{
    openFile();
    // The app settings come before the server ones, because reading the surround section depends
    // on app.enablePerDeviceSurroundMode.
    readSettings (*file, app);
    readMixerServerSettings (comesFromFireWire);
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
    file = std::make_unique<ZTSettingsFile> (path); // puts right what a power cut has left
    // Searches the raw text, as the mark is spelled with its escapes. The result tells
    // units.orders.read how to parse the identifiers.
    firstGenerationFile = path.loadFileAsString().contains (firstGenerationMark);
}

void GlobalSettings::readMixerServerSettings (const std::function<bool()>& comesFromFireWire)
{
    readSettings (*file, server);
    // Has to precede readInterfaceSettings, or it would wipe what the surround section has just
    // read.
    units.surround.resetTrims();
    // Only a file without the key gets here. A callback that returns true gives 1; one that
    // returns false, or an empty one, gives 2.
    if (! file->containsKey (MixerServerSettings::connectionModeKey))
        server.deviceConnectionMode = comesFromFireWire && comesFromFireWire() ? fireWire : thunderbolt;

    readInterfaceSettings();
    // A file without a readable map leaves the default routes in force, and the flag is handed
    // back to ioMap.write on each save.
    ioMapUsingDefault = ! ioMap.read (*file);
    outputMixes.read (*file);
    if (const auto headphones = file->getXmlValue (HeadphoneSources::tag))
        units.headphones.read (*headphones);
    if (const auto monitors = file->getXmlValue (MonitorLevels::tag))
        units.monitors.read (*monitors);
    units.forgetMakeshift(); // as older versions have stored them
}

void GlobalSettings::WriteAllSettings (bool force)
{
    // Without Init there is no file object, and nothing is written.
    if (file == nullptr)
        return;

    bringFileUpToDate();
    if (force)
        file->save();
    else
        file->saveIfNeeded();
}

void GlobalSettings::WriteInBackground()
{
    if (file == nullptr)
        return;

    bringFileUpToDate();
    file->saveInBackgroundIfNeeded();
}

void GlobalSettings::bringFileUpToDate()
{
    // Server settings, map and mixes are handed over on each call; the unit settings only if one
    // of their change flags is set.
    writeSettings (*file, server);
    writeInterfaceSettings();
    ioMap.write (*file, ioMapUsingDefault);
    outputMixes.write (*file);
}

//======================================================================================================================
void GlobalSettings::readInterfaceSettings()
{
    if (const auto settings = file->getXmlValue (interfaceSettingsKey))
    {
        units.channels.read (*settings);
        units.orders.read (*settings, firstGenerationFile);
        units.surround.read (*settings, server.surroundMonitorMode, app.enablePerDeviceSurroundMode);
    }
}

void GlobalSettings::writeInterfaceSettings()
{
    // These three share one XML element that is replaced as a whole, so a change in any of them
    // writes all three again.
    const bool interfacesChanged =
        units.channels.hasChanged() || units.orders.hasChanged() || units.surround.hasChanged();
    if (! interfacesChanged && ! units.headphones.hasChanged() && ! units.monitors.hasChanged())
        return;

    // Makeshift entries are dropped from a copy, so they stay usable in memory but don't reach the
    // file.
    auto stored = units;
    stored.forgetMakeshift();
    if (interfacesChanged)
    {
        juce::XmlElement settings (interfaceSettingsKey);
        stored.channels.writePadsAndLineModes (settings);
        stored.orders.write (settings);
        stored.channels.writeOpticalInputsAndNames (settings);
        stored.channels.writeOpticalOutputs (settings);
        stored.surround.write (settings, masterId(), app.enablePerDeviceSurroundMode);
        file->setValue (interfaceSettingsKey, &settings);
    }
    if (units.headphones.hasChanged())
    {
        juce::XmlElement headphones (HeadphoneSources::tag);
        stored.headphones.write (headphones);
        file->setValue (HeadphoneSources::tag, &headphones);
    }
    if (units.monitors.hasChanged())
    {
        juce::XmlElement monitors (MonitorLevels::tag);
        stored.monitors.write (monitors);
        file->setValue (MonitorLevels::tag, &monitors);
    }

    // The flags are cleared last because the conditions above still test them; clearing earlier
    // would skip the headphones and monitors. Only the file object holds the changes at this
    // point, so the caller has to save it.
    units.channels.clearChanged();
    units.headphones.clearChanged();
    units.monitors.clearChanged();
    units.orders.clearChanged();
    units.surround.clearChanged();
}

void GlobalSettings::LastSessionLoaded()
{
    // Collects the units of all mixers under the root, which pruning must keep even in a section
    // that exceeds the limit. Headphones and monitors are not pruned.
    HardwareIds::Set present;
    if (auto* root = CMxMixerTree::get().GetRoot())
        for (auto* mixer : root->ChildrenOfType (kMixer))
            present.insert (mixer->GetUnit());

    units.channels.prune (app.maxDevicesSaved, present);
    units.orders.prune (app.maxDevicesSaved, present);
    units.surround.prune (app.maxDevicesSaved, present);
}

//======================================================================================================================
double GlobalSettings::GetAltMonitorTrim (unsigned index) const
{
    // Any index other than 0 means the second monitor, here and in the three functions below.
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
    // Works in one direction only. With both on, switching index 0 off clears both, and switching
    // it on again leaves the second off.
    if (index == 0 && ! enable)
        server.altMonitor2Enable = false;
}

int GlobalSettings::GetHpDeviceMixInSource (std::uint64_t id, unsigned headphone) const
{
    return units.headphones.get (id, headphone);
}

void GlobalSettings::SetHpDeviceMixInSource (std::uint64_t id, unsigned headphone, unsigned source)
{
    units.headphones.set (id, headphone, (int) source);
}

bool GlobalSettings::GetPad (std::uint64_t id, bool isOutput, int index, bool inputHasPreamp) const
{
    return units.channels.getPad (id, isOutput, index, ! isOutput && ! inputHasPreamp);
}

juce::String GlobalSettings::GetChannelNameForDevice (std::uint64_t id, int channel, bool stereo) const
{
    return units.channels.getChannelName (id, channel, stereo);
}

void GlobalSettings::SetChannelNameForDevice (std::uint64_t id, int channel, bool stereo,
                                              const juce::String& name)
{
    units.channels.setChannelName (id, channel, stereo, name);
}

int GlobalSettings::GetMultiUnitOrder (const HardwareIds::Set& set, std::uint64_t id)
{
    return units.orders.getPosition (set, id);
}

void GlobalSettings::SetMultiUnitOrder (const HardwareIds::Set& set, std::uint64_t id, unsigned position)
{
    units.orders.setPosition (set, id, position);
}

std::uint64_t GlobalSettings::GetHardwareIDAtIndex (const HardwareIds::Set& set, int index)
{
    return units.orders.getIdAt (set, index);
}

//======================================================================================================================
std::unique_ptr<juce::XmlElement> GlobalSettings::GetSurroundMonitorModeForIOMapXML() const
{
    const int mode = GetSurroundMonitorMode();
    // SetIOMapFromXml takes a missing mode element for stereo, so leaving it out loses nothing.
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
    // The mode goes through the mixer's property instead of straight into the settings. Without a
    // mixer it is dropped, but the routes below are still taken over.
    if (auto* mixer = firstMixer())
        mixer->SetInt (kPropSurroundMonitorMode,
                       mode != nullptr ? mode->getIntAttribute ("value") : (int) kSurroundStereo);

    ioMap.fromXml (*element);
}

//======================================================================================================================
int GlobalSettings::GetSurroundMonitorMode() const
{
    return app.enablePerDeviceSurroundMode
               ? units.surround.getDeviceMode (HardwareIds::withoutOfflineBit (masterId()))
               : server.surroundMonitorMode;
}

void GlobalSettings::SetSurroundMonitorMode (ESurroundModes mode)
{
    const auto master = masterId();
    // Set in per-device mode too, since the channel count, the largest trim and the storing of
    // trims all go by this field.
    server.surroundMonitorMode = mode;

    if (app.enablePerDeviceSurroundMode)
        units.surround.setDeviceMode (HardwareIds::withoutOfflineBit (master), mode);
    // Trims belong to a unit and a mode, so a new mode needs its own set in place of the current
    // one.
    units.surround.loadTrims (master, mode);
}

void GlobalSettings::SetSurroundTrimLevel (unsigned channel, float dB)
{
    units.surround.setTrim (channel, dB);

    auto* root = CMxMixerTree::get().GetRoot();
    // Before the mixer is ready, a trim changes the current value only and is not stored under the
    // master unit.
    if (root != nullptr && root->GetInt (kPropMixerState) == kMixerStateReady)
        units.surround.storeTrims (masterId(), server.surroundMonitorMode);
}
