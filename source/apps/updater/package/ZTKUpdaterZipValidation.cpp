#include "package/PlainReason.h"
#include "package/ZTKUpdaterZip.h"

using namespace PackageAssets;
using juce::Result;

namespace
{
/** Goes on only as long as all is well. */
template <typename... Checks>
Result firstFailure (Checks&&... checks)
{
    auto result = Result::ok();
    ((result = result.failed() ? result : checks()), ...);
    return result;
}

juce::File installedFile (const juce::File& folder, const juce::String& child)
{
    return folder.getChildFile (GetInstalledName (child));
}
} // namespace

bool ZTKUpdaterZip::CanInstallAssetType (int type) const
{
    if (FindLastAssetOfType (type) >= 0)
        return true;
    PlainReason::note ("it is incomplete: it has no " + GetAssetZipPath (type, configurations[0]));
    std::printf ("error: CanInstallAssetType: could not install: %d", type);
    return false;
}

bool ZTKUpdaterZip::CanInstallPlugin() const
{
    for (const int type : required)
        if (! CanInstallAssetType (type))
        {
            std::printf ("error: CanInstallPlugin: can not install asset type %d", type);
            return false;
        }
    return true;
}

bool ZTKUpdaterZip::CanUninstallPlugin() const
{
    return std::all_of (std::begin (required), std::end (required),
                        [this] (int type) { return CanInstallAssetType (type); });
}

int ZTKUpdaterZip::FindLastAssetOfType (int type) const
{
    for (int i = (int) assetList.size(); --i >= 0;)
        if (assetList[(size_t) i].assetType == type)
            return i;
    return -1;
}

Result ZTKUpdaterZip::CheckProductName() const
{
    return productName.isEmpty() ? Result::fail ("Unable to get plugin name from .ztk file") : Result::ok();
}

//======================================================================================================================
Result ZTKUpdaterZip::ValidateUpdaterZip (const juce::String& packagePath, bool removed)
{
    const juce::File file (packagePath);
    if (! file.existsAsFile())
    {
        const juce::String message = "ValidateUpdaterZip: updater file does not exist";
        std::printf ("error: %s", message.toRawUTF8());
        return Result::fail (message);
    }

    const ZTKUpdaterZip package (file, Use::look);
    return package.state.failed() ? package.state
           : removed              ? package.ValidateUninstall()
                                  : package.ValidateInstall();
}

Result ZTKUpdaterZip::ValidateInstall() const
{
    return firstFailure (
        [this] { return ValidateAssetsInstall (kPass32Bit); },
        [this] { return ValidateAssetsInstall (kPass64Bit); }, [this] { return CheckProductName(); },
        [this] { return ValidateDSPVersionFilesInstall(); }, [this] { return ValidateManifestInstall(); });
}

Result ZTKUpdaterZip::ValidateAssetsInstall (Pass pass) const
{
    for (const auto& asset : assetList)
        if (IsTakenIn (pass, asset.assetType))
            for (const auto& child : asset.children)
            {
                const auto file = installedFile (GetAssetDestinationFolder (asset.assetType, false), child);
                if (! file.exists())
                    return Result::fail ("asset install destination file does not exist: "
                                         + file.getFullPathName());
            }
    return Result::ok();
}

Result ZTKUpdaterZip::ValidateDSPVersionFilesInstall() const
{
    const auto folder = GetInstallFolder().getChildFile ("version");
    if (! folder.isDirectory())
        return Result::fail ("ValidateDSPVersionFilesInstall: manifest install directory does not exist "
                             + folder.getFullPathName());

    if (const int index = FindLastAssetOfType (kDSPVersion); index >= 0)
        for (const auto& child : assetList[(size_t) index].children)
            if (const auto file = installedFile (folder, child); ! file.exists())
                return Result::fail ("asset install destination file does not exist: "
                                     + file.getFullPathName());
    return Result::ok();
}

Result ZTKUpdaterZip::ValidateManifestInstall() const
{
    const auto folder = GetInstallFolder();
    if (! folder.isDirectory())
        return Result::fail ("ValidateManifestInstall: manifest install directory does not exist "
                             + folder.getFullPathName());

    const auto manifest = folder.getChildFile ("manifest.json");
    return manifest.existsAsFile()
               ? Result::ok()
               : Result::fail ("manifest dest file does not exist " + manifest.getFullPathName());
}

//======================================================================================================================
Result ZTKUpdaterZip::ValidateUninstall() const
{
    return firstFailure ([this] { return ValidateAssetsUninstall (kPass32Bit); },
                         [this] { return ValidateAssetsUninstall (kPass64Bit); },
                         [this] { return CheckProductName(); },
                         [this] { return ValidateDSPVersionFilesUninstall(); },
                         [this] { return ValidateManifestUninstall(); });
}

/** Presets may well be there still: the user's own lie in the same folders. */
Result ZTKUpdaterZip::ValidateAssetsUninstall (Pass pass) const
{
    for (const auto& asset : assetList)
        if (IsTakenIn (pass, asset.assetType) && ! IsPreset (asset.assetType))
            for (const auto& child : asset.children)
            {
                const auto file = installedFile (GetAssetDestinationFolder (asset.assetType, false), child);
                if ((file.exists() || file.isSymbolicLink())
                    && GetPlacesOfOthers().count (file.getFullPathName()) == 0)
                    return Result::fail ("asset install destination file still exists: "
                                         + file.getFullPathName());
            }
    return Result::ok();
}

Result ZTKUpdaterZip::ValidateDSPVersionFilesUninstall() const
{
    return GetInstallFolder().getChildFile ("version").exists()
               ? Result::fail ("DSP Version File Directory not removed.")
               : Result::ok();
}

Result ZTKUpdaterZip::ValidateManifestUninstall() const
{
    const auto folder = GetInstallFolder();
    return folder.exists()
               ? Result::fail ("manifest install directory still exists: " + folder.getFullPathName())
               : Result::ok();
}
