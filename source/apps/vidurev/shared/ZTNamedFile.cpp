/*
 * Judges a client's name by itself before the suffix joins it, then has ZTSafeName resolve both
 * below the folder; an empty path becomes File().
 */
#include "shared/ZTNamedFile.h"

#include "platform/ZTSafeName.h"

juce::File FindNamedFile (const juce::File& folder, const juce::String& name, const juce::String& suffix)
{
    if (folder == juce::File() || ! ZTSafeName::isSafe (name.toStdString()))
        return {};

    const auto path =
        ZTSafeName::resolve (folder.getFullPathName().toStdString(), (name + suffix).toStdString());
    return path.empty() ? juce::File() : juce::File (juce::String::fromUTF8 (path.c_str()));
}
