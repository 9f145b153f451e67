#pragma once

#include "package/PackageAssets.h"
#include "platform/app/FileChanges.h"
#include "platform/ZTArchive.h"

#include <optional>

/** One kind of content of a package. */
struct PackageAsset
{
    int assetType;
    int hostFormat;
    juce::String sourcePath; ///< where it is unpacked
    juce::String fileName;
    std::set<juce::String> children;              ///< the names directly inside
    std::map<juce::String, juce::uint64> presets; ///< all files inside, each with its fingerprint
};

/** An update package: a zip archive with a plug-in product in all its formats, its presets, documents and pictures.

    To be installed, it is copied and unpacked into a private folder, which goes with this object. A package that may
    write anywhere but into the folders of its assets is refused whole. Messages go to standard output, where other
    programs read them.
*/
class ZTKUpdaterZip
{
public:
    enum class Use
    {
        install, ///< it is copied and unpacked
        look,    ///< it is only read, which a full disk doesn't keep from
        kept,    ///< the same for one that was good when it was installed
        names    ///< only what its files are called
    };

    ZTKUpdaterZip (const juce::File& packageFile, Use);
    virtual ~ZTKUpdaterZip();

    /** Why the package can't be used; it has no assets then. */
    const juce::Result& GetState() const { return state; }

    /** The name in the package's manifest, empty when there is none that can name a folder. */
    static juce::String GetUpdaterZipPluginProductName (const juce::String& packagePath);
    /** The same with ".ztk", under which the package is kept. */
    static juce::String GetPackageName (const juce::String& packagePath);

    /** Whether everything in the package is installed, or removed. */
    static juce::Result ValidateUpdaterZip (const juce::String& packagePath, bool removed);

    /** Installs the package in place of what is there of its product: all of it, or nothing, also when it can't be
        recorded. */
    static juce::Result InstallUpdaterZip (const juce::String& packagePath,
                                           const std::function<juce::Result()>& record);

    /** Removes everything that the package, or the version of it that is installed, has brought. Presets that the
        user has changed stay. */
    static juce::Result UninstallUpdaterZip (const juce::String& packagePath);

    /** Puts right what a killed updater has left. */
    static void MendLeftovers();

private:
    juce::Result UnpackAndScan (Use);
    juce::Result UnpackToTempFolder();
    juce::Result Read (Use);
    juce::Result Scan (ZTArchive&);
    void Cleanup();

    juce::File GetCopy() const { return unpackFolder.getChildFile ("package.ztk"); }
    juce::File GetContents() const { return unpackFolder.getChildFile ("contents"); }

    bool CanInstallAssetType (int type) const;
    bool CanInstallPlugin() const;
    bool CanUninstallPlugin() const;
    int FindLastAssetOfType (int type) const;
    juce::File GetInstallFolder() const;
    juce::Result CheckProductName() const;

    juce::Result ValidateInstall() const;
    juce::Result ValidateAssetsInstall (PackageAssets::Pass) const;
    juce::Result ValidateDSPVersionFilesInstall() const;
    juce::Result ValidateManifestInstall() const;
    juce::Result ValidateUninstall() const;
    juce::Result ValidateAssetsUninstall (PackageAssets::Pass) const;
    juce::Result ValidateDSPVersionFilesUninstall() const;
    juce::Result ValidateManifestUninstall() const;

    juce::Result InstallPlugin (FileChanges&) const;
    juce::Result InstallPluginZipAsset (PackageAssets::Pass, FileChanges&) const;
    juce::Result InstallPluginZipAssetToDestination (const juce::File& folder, const PackageAsset&, int type,
                                                     FileChanges&) const;
    juce::Result InstallManifest (const juce::File& newInstallFolder) const;
    juce::Result InstallDSPVersionFiles (const juce::File& newInstallFolder) const;
    juce::Result CopyUpdaterZipFileToDistFolder (FileChanges&) const;

    juce::Result UninstallPlugin() const;
    juce::Result UninstallPluginZipAssets (PackageAssets::Pass) const;
    juce::Result UninstallManifest() const;

    /** What the package has put there and may take away: no presets that the user has changed, and nothing that another
        installed product has brought, too. */
    std::vector<juce::File> FindInstalledFiles (PackageAssets::Pass) const;

    /** Where everything in the package goes, whether it is there or not. */
    void AddPlaces (std::set<juce::String>& paths) const;
    const std::set<juce::String>& GetPlacesOfOthers() const;
    void RemoveEmptyPresetFolders() const;

    /** The version of the product that was installed last; null when there is none, and for that package itself. */
    std::unique_ptr<ZTKUpdaterZip> OpenKeptPackage() const;
    juce::File GetKeptPackage() const;

    const juce::File packageFile;
    juce::File unpackFolder; ///< the private one; the package's copy lies in it, beside what was unpacked
    juce::String productName;
    std::vector<PackageAsset> assetList;
    mutable std::optional<std::set<juce::String>> placesOfOthers; ///< once they were asked for
    juce::Result state;

    JUCE_DECLARE_NON_COPYABLE (ZTKUpdaterZip)
};
