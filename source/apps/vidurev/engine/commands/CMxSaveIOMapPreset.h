#pragma once

#include "engine/commands/CMxPostCommand.h"

#include <functional>

/** Saves the computer-audio I/O map as a preset; its static functions recall, list, export and import them
    for others. */
class CMxSaveIOMapPreset : public CMxDiskCommand
{
public:
    static constexpr const char* extension = ".ztkio";

    CMxSaveIOMapPreset();

    static juce::File getIOPresetsFolder (bool create);

    /** The file of a preset, or File() for a name that leads out of the folder. */
    static juce::File getPresetFile (const juce::String& name);

    /** Makes the preset of that name the current map. kStatusNotFound when there is none that can be read;
        an empty name does nothing. */
    static DMixer::Status RestoreIOMapPreset (const DMixer::PropValue& name);

    /** The record of all presets, for the information slot of the cell. */
    static DMixer::Status GetIOMapPresetInfo (DMixer::PropValue&);

    /** Presets at places that the user chose. They become the current one by name only. */
    static Rest Export (const juce::File&);
    static bool Import (const juce::File&);

    /** The map as presets have it; null when a direction has no routes. */
    static std::unique_ptr<juce::XmlElement> SaveGlobalIOMapToXml();

    /** Makes such a map the current one, whatever it is called. */
    static void ApplyMap (const juce::XmlElement&);

    static void ClearCurrentIOPreset() { s_currentIOPreset.clear(); }

    /** The preset that the map was last saved to or recalled from. */
    inline static juce::String s_currentIOPreset;

    /** The map has changed since. */
    inline static bool s_IOPresetDirty = false;

protected:
    Rest take (const juce::var& in) override;

private:
    static Rest saveMap (const std::shared_ptr<juce::XmlElement>& map, std::function<juce::File()> find,
                         std::function<void()> name);
    static bool readMap (const juce::File&, const std::function<void()>& announce);
};
