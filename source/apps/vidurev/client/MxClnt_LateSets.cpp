#include "client/MxClnt_LateSets.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"

static constexpr auto cDevices = "/devices/";

MxClnt_LateSets::MxClnt_LateSets (MxClnt_Application& app) : appRef (app) {}

bool MxClnt_LateSets::isForMonitor (const juce::String& path) const
{
    return monitorPath.isNotEmpty() && path.startsWith (monitorPath);
}

void MxClnt_LateSets::add (const juce::String& path, const juce::var& value) { values[path] = value; }

void MxClnt_LateSets::placesAreKnown()
{
    std::map<juce::String, juce::var> moved;
    for (auto& [path, value] : values)
        if (const auto newPath = findNewPath (path); newPath.isNotEmpty())
            moved[newPath] = value;
    values = std::move (moved);

    const auto& paths = *appRef.GetMixerPaths();
    mixers.clear();
    for (int device = 0; device < paths.GetNumDevices(); ++device)
        mixers.push_back (paths.GetDeviceObject (device));
    monitorPath = getMonitorPath();
}

void MxClnt_LateSets::forget()
{
    values.clear();
    mixers.clear();
    monitorPath.clear();
}

juce::String MxClnt_LateSets::findNewPath (const juce::String& oldPath) const
{
    if (isForMonitor (oldPath))
    {
        const auto monitor = getMonitorPath();
        return monitor.isNotEmpty() ? monitor + oldPath.substring (monitorPath.length()) : juce::String();
    }

    const auto place = oldPath.fromFirstOccurrenceOf (cDevices, false, false);
    const auto device = static_cast<size_t> (place.getIntValue());
    if (device >= mixers.size() || mixers[device] == 0)
        return {};

    const auto& paths = *appRef.GetMixerPaths();
    for (int now = 0; now < paths.GetNumDevices(); ++now)
        if (paths.GetDeviceObject (now) == mixers[device])
            return cDevices + juce::String (now) + place.fromFirstOccurrenceOf ("/", true, false);
    return {};
}

juce::String MxClnt_LateSets::getMonitorPath() const
{
    const auto output = appRef.GetMixer()->monitorOutputChannel.Get();
    return output >= 0 ? appRef.GetMixerPaths()->GetOutputPath (output) : juce::String();
}
