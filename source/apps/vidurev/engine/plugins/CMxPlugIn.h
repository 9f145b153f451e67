#pragma once

#include "engine/model/CMxBase.h"

/** An installed plug-in that can be put into an insert, as clients are offered it. */
class CMxPlugIn : public CMxBase
{
public:
    /** @param shortNames  separated by ","
        @param tandor      whether the plug-in can also be a preamp or pedal */
    CMxPlugIn (const juce::String& name, const juce::String& shortNames, const juce::String& category,
               bool tandor);

    /** Lists the installed plug-ins below the root, unless they are there already. */
    static void CreatePlugIns();

    /** The folder of a plug-in's presets, whether it exists or not; empty for a name that leads elsewhere. */
    static juce::String GetPresetFolderBasePath (const juce::String& plugInName);
    /** What the preset file holds that a client names. False without one, and when the name leads out of the folder. */
    static bool ReadPreset (const juce::String& plugInName, const juce::String& preset, std::string& content);
    /** The same for the pages that show a plug-in in a browser. */
    static juce::String GetRemoteGUIFolderBasePath (const juce::String& plugInName);
    /** The names of those pages, separated by ","; empty without `scan`. */
    juce::String GetRemoteGUI (bool scan);

    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetPropertyInfo (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    DMixer::Status GetNameInfo (DMixer::PropValue&);
    DMixer::Status GetPresetInfo (DMixer::PropValue&);

    juce::String m_shortNames;
    juce::String m_category;
    bool m_tandor;
    juce::String m_remoteGUI;
};
