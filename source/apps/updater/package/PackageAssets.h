#pragma once

#include "ZTToolkit.h"

/** What a plug-in package may hold, by number: where it lies in the package and where it is installed. */
namespace PackageAssets
{
enum Type : int
{
    kManifest = 1,
    kVST = 2,
    kVSTSelect = 3,
    kVSTMono = 4,
    kAudioUnit = 5,
    kAAX = 6,
    kRTAS = 7,
    kVSTPresets = 8,
    kAAXPresets = 9, ///< for both passes of an installation; in the 32-bit one they are of the next type
    kRTASPresets = 10,
    kDocuments = 11,
    kImages = 12,
    kDSPVersion = 13
};

enum HostFormat : int
{
    kNoFormat = 0,
    kFormatRTAS = 1,
    kFormatAAX = 2
};

/** Installations, removals and their checks go over the assets twice. */
enum Pass : int
{
    kPass32Bit = 0,
    kPass64Bit = 1
};

/** Without these a package is not installed, nor removed. */
constexpr Type required[] = { kManifest, kVST, kVSTSelect, kAudioUnit, kAAX, kDSPVersion };

/** The builds of a plug-in that a package may bring, each in folders of its own. */
constexpr const char* configurations[] = { "Release", "Debug" };

/** The folder inside the package; empty for a number that is none. */
juce::String GetAssetZipPath (int type, const juce::String& configuration);
bool IsAssetFolderOfType (const juce::String& folder, int type);

/** The type of a folder inside the package, 0 for none. */
int GetAssetType (const juce::String& folder);

/** The folder of an asset that something in the package is, or lies in; empty for none. */
juce::String FindAssetFolder (const juce::String& entry);

HostFormat GetHostFormat (int type);
bool IsPreset (int type);
bool IsTakenIn (Pass, int type);

/** What an asset counts as in a pass. */
int GetEffectiveType (Pass, int type);

/** The name under which something directly inside an asset's folder is installed: some characters are left out. */
juce::String GetInstalledName (const juce::String& child);

/** Empty for what goes into the package's own folder. Presets of type 10 have a second folder, that of the user. */
juce::String GetAssetDestinationFolder (int type, bool ofUser);

/** All folders that an asset is installed into. */
std::vector<juce::File> GetDestinations (int type);
} // namespace PackageAssets
