#pragma once

#include "settings/Rack_FileOperations.h"

/** Saves, renames and deletes the presets of the I/O routes. The mixer keeps them as files, whose names don't differ in
    capitals alone. */
class Rack_RoutePresetOperations : public Rack_FileOperations
{
public:
    using Rack_FileOperations::Rack_FileOperations;

    void GetEntryInfo (bool& exists, bool& locked) override;
    void SavePreset (const juce::String& name) override;
    bool GetMovePresetInfo (juce::String& from, juce::String& to) override;
    void RenamePreset() override;
    void DeletePreset() override;
};
