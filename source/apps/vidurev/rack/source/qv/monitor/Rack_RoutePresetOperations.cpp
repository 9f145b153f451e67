/*
 * Checks the name typed in a file panel against the mixer's route presets and passes saving,
 * renaming and deleting on to the mixer.
 */
#include "monitor/Rack_RoutePresetOperations.h"
#include "client/MxClnt_Mixer.h"

void Rack_RoutePresetOperations::GetEntryInfo (bool& exists, bool& locked)
{
    const auto& names = GetMixer()->ioMapPreset.GetPossibleValues();
    const auto typed = GetTypedName();
    // With "Live" in the list, typing "LIVE" sets exists.
    exists = std::any_of (names.begin(), names.end(),
                          [&typed] (const auto& n) { return n.equalsIgnoreCase (typed); });
    locked = false;
}

void Rack_RoutePresetOperations::SavePreset (const juce::String& name)
{
    GetMixer()->SaveRoutesAsPreset (name);
}

bool Rack_RoutePresetOperations::GetMovePresetInfo (juce::String& from, juce::String& to)
{
    bool exists = false, locked = false;
    GetEntryInfo (exists, locked);
    from = preset;
    to = GetTypedName();
    return exists;
}

void Rack_RoutePresetOperations::RenamePreset()
{
    juce::String from, to;
    // True means that the new name is taken, so the preset then keeps its old one.
    if (! GetMovePresetInfo (from, to))
        GetMixer()->RenameRoutePreset (from, to);
}

void Rack_RoutePresetOperations::DeletePreset() { GetMixer()->DeleteRoutePreset (preset); }
