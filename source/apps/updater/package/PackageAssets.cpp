#include "package/PackageAssets.h"

#include "shared/ZTKFilePaths.h"

namespace
{
using namespace PackageAssets;

struct Asset
{
    const char* folder; ///< in the package; of a plug-in format, what follows the configuration
    bool isPlugIn;
    HostFormat hostFormat;
    int destination; ///< as GetZTKFilePath() knows it, -1 for none
    const char* below;
};

constexpr Asset assets[] = {
    {},
    { "manifest.json", false, kNoFormat, -1, "" },
    { "-VST", true, kNoFormat, kPathZTK2Plugins, "" },
    { "-VST-Select", true, kNoFormat, kPathVSTSelectPlugins, "" },
    { "-VST-Mono", true, kNoFormat, kPathVSTMonoPlugins, "" },
    { "-AU-Select", true, kNoFormat, kPathAudioUnits, "" },
    { "-AAX-Select", true, kFormatAAX, kPathAAXPlugins, "" },
    { "-RTAS", true, kFormatRTAS, kPathRTASPlugins, "" },
    { "presets/VST", false, kNoFormat, kPathVSTPresets, "" },
    { "presets/AAX-Mac", false, kFormatAAX, kPathAAXPresets, "" },
    { "presets/AAX-Mac", false, kFormatRTAS, kPathRTASPresets, "" },
    // The numbers of these two may mean what came with the installation, where nothing is added.
    { "docs", false, kNoFormat, kPathAppSupport, "/Documentation" },
    { "images", false, kNoFormat, kPathAppSupport, "/Plug-In Icons" },
    { "version", false, kNoFormat, -1, "" },
};
static_assert (std::size (assets) == kDSPVersion + 1);

bool isType (int type) { return type >= kManifest && type <= kDSPVersion; }
} // namespace

juce::String PackageAssets::GetAssetZipPath (int type, const juce::String& configuration)
{
    if (! isType (type))
        return {};
    return (assets[type].isPlugIn ? "bin/" + configuration : juce::String()) + assets[type].folder;
}

bool PackageAssets::IsAssetFolderOfType (const juce::String& folder, int type)
{
    return std::any_of (std::begin (configurations), std::end (configurations),
                        [&] (const char* each) { return folder == GetAssetZipPath (type, each); });
}

int PackageAssets::GetAssetType (const juce::String& folder)
{
    for (int type = kManifest; type <= kDSPVersion; ++type)
        if (IsAssetFolderOfType (folder, type))
            return type;
    return 0;
}

juce::String PackageAssets::FindAssetFolder (const juce::String& entry)
{
    const auto parts = juce::StringArray::fromTokens (entry, "/", {});
    for (int depth = 1; depth <= std::min (2, parts.size()); ++depth)
        if (const auto folder = parts.joinIntoString ("/", 0, depth); GetAssetType (folder) > kManifest)
            return folder;
    return {};
}

HostFormat PackageAssets::GetHostFormat (int type)
{
    return isType (type) ? assets[type].hostFormat : kNoFormat;
}

bool PackageAssets::IsPreset (int type) { return type >= kVSTPresets && type <= kRTASPresets; }

bool PackageAssets::IsTakenIn (Pass pass, int type)
{
    if (type == kManifest || type == kDSPVersion)
        return false;
    const bool isRTAS = GetHostFormat (type) == kFormatRTAS;
    return pass == kPass32Bit ? isRTAS || type == kAAXPresets : ! isRTAS;
}

int PackageAssets::GetEffectiveType (Pass pass, int type)
{
    return type == kAAXPresets && pass == kPass32Bit ? kRTASPresets : type;
}

juce::String PackageAssets::GetInstalledName (const juce::String& child)
{
    return juce::File::createLegalPathName (child);
}

juce::String PackageAssets::GetAssetDestinationFolder (int type, bool ofUser)
{
    if (! isType (type) || assets[type].destination < 0)
        return {};
    return GetZTKFilePath (assets[type].destination, ofUser) + assets[type].below;
}

std::vector<juce::File> PackageAssets::GetDestinations (int type)
{
    std::vector<juce::File> folders = { GetAssetDestinationFolder (type, false) };
    if (type == kRTASPresets)
        folders.push_back (GetAssetDestinationFolder (type, true));
    return folders;
}
