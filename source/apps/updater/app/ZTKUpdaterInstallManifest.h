#pragma once

#include "ZTToolkit.h"

#include <map>

/** The list of all packages that were ever handled, and whether each is installed. */
class ZTKUpdaterInstallManifest
{
public:
    explicit ZTKUpdaterInstallManifest (const juce::File& manifestFile) : manifestFile (manifestFile) {}

    /** Reads the file, or makes an empty one. False when there is none and none can be made. */
    bool Initialize();

    /** Records a package at once. */
    juce::Result Update (const juce::String& packageName, bool installed);

private:
    juce::Result Create();
    bool Parse (const juce::String& text);
    juce::Result Write() const;

    const juce::File manifestFile;
    std::map<juce::String, bool> installedByName;

    JUCE_DECLARE_NON_COPYABLE (ZTKUpdaterInstallManifest)
};
