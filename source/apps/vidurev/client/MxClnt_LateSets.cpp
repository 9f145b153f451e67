/*
 * Keeps values that were set by path until a new tree is there, then files each under the path
 * that its target has now. Monitor paths keep their ending and get the new monitor output's path
 * in front, others are looked up through the units' places. placesAreKnown() has to run before
 * take(), which hands out the paths as they stand.
 */
#include "client/MxClnt_LateSets.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"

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

    // Only now, because findNewPath() needs the old places and the old monitor path for each value
    // above.
    places = appRef.GetMixerPaths()->GetPlaces();
    monitorPath = getMonitorPath();
}

void MxClnt_LateSets::forget()
{
    values.clear();
    places = {};
    monitorPath.clear();
}

juce::String MxClnt_LateSets::findNewPath (const juce::String& oldPath) const
{
    if (isForMonitor (oldPath))
    {
        const auto monitor = getMonitorPath();
        return monitor.isNotEmpty() ? monitor + oldPath.substring (monitorPath.length()) : juce::String();
    }

    return places.findPath (oldPath, appRef.GetMixerPaths()->GetPlaces());
}

juce::String MxClnt_LateSets::getMonitorPath() const
{
    const auto output = appRef.GetMixer()->monitorOutputChannel.Get();
    return output >= 0 ? appRef.GetMixerPaths()->GetOutputPath (output) : juce::String();
}
