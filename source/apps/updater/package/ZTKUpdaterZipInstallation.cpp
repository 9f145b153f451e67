#include "package/ZTKUpdaterZip.h"

#include "package/PlainReason.h"
#include "platform/ZTFolders.h"
#include "shared/ZTKFilePaths.h"
#include "shared/ZTPlugInFiles.h"

#include <unistd.h>

using namespace PackageAssets;
using juce::Result;

namespace
{
/** Where packages put documents of their own, those of the installation must still be found. */
void linkInstalledDocuments()
{
    const juce::File folder (GetAssetDestinationFolder (kDocuments, false)),
        link = folder.getChildFile ("ZT Mixer Engine");
    const auto installed =
        juce::File (juce::String (ZTFolders::installedSupport())).getChildFile ("Documentation");
    if (folder.isDirectory() && (link.isSymbolicLink() || ! link.exists()))
        installed.createSymbolicLink (link, true);
}

/** The place of a preset that lies anywhere below its asset's folder. */
juce::File installedPreset (const juce::File& folder, const juce::String& file)
{
    const auto child = file.upToFirstOccurrenceOf ("/", false, false);
    return folder.getChildFile (GetInstalledName (child) + file.substring (child.length()));
}

/** A path that isn't there counts as deleted, and links are not followed. */
Result DeletePath (const juce::File& path)
{
    std::error_code error;
    std::filesystem::remove_all (path.getFullPathName().toStdString(), error);
    return error ? Result::fail ("unable to delete file " + path.getFullPathName()) : Result::ok();
}
} // namespace

//======================================================================================================================
Result ZTKUpdaterZip::InstallUpdaterZip (const juce::String& packagePath,
                                         const std::function<Result()>& record)
{
    const juce::File file (packagePath);
    if (! file.existsAsFile())
    {
        const auto message = "InstallUpdaterZip: updateFile does not exist: " + packagePath;
        std::printf ("error: %s", message.toRawUTF8());
        return Result::fail (message);
    }

    const ZTKUpdaterZip package (file, Use::install);
    if (! package.CanInstallPlugin())
    {
        const juce::String message = "InstallUpdaterZip: CanInstallPlugin returned false";
        std::printf ("info%s\n", message.toRawUTF8());
        return package.state.failed() ? package.state : Result::fail (message);
    }
    if (const auto named = package.CheckProductName(); named.failed())
        return named;

    const auto journal = ZTPlugInFiles::UnfinishedUpdate();
    FileChanges changes (journal);
    const auto kept = package.OpenKeptPackage();
    if (kept != nullptr)
        for (const auto pass : { kPass32Bit, kPass64Bit })
            for (const auto& old : kept->FindInstalledFiles (pass))
                changes.remove (old);
    if (const auto copied = package.CopyUpdaterZipFileToDistFolder (changes); copied.failed())
    {
        std::printf ("error%s", copied.getErrorMessage().toRawUTF8());
        return copied;
    }

    std::printf ("ZTK Updater: Begin Installation \n");
    auto result = package.InstallPlugin (changes);
    if (result.wasOk())
        result = changes.apply();
    if (result.failed())
    {
        PlainReason::note (result.getErrorMessage());
        std::printf ("errorInstallUpdaterZip error: %s", result.getErrorMessage().toRawUTF8());
        return result;
    }

    result = package.ValidateInstall();
    if (result.wasOk())
        result = record();
    if (result.wasOk() && ! changes.commit())
        result = Result::fail ("InstallUpdaterZip: " + journal.getFullPathName() + " can't be written");
    if (result.wasOk() && kept != nullptr)
        kept->RemoveEmptyPresetFolders();
    if (result.wasOk())
        linkInstalledDocuments();
    return result;
}

juce::File ZTKUpdaterZip::GetKeptPackage() const
{
    return juce::File (GetZTKFilePath (kPathUpdaterDist)).getChildFile (productName + ".ztk");
}

std::unique_ptr<ZTKUpdaterZip> ZTKUpdaterZip::OpenKeptPackage() const
{
    const auto file = GetKeptPackage();
    return file.existsAsFile() && file != packageFile ? std::make_unique<ZTKUpdaterZip> (file, Use::kept)
                                                      : nullptr;
}

/** One copy of each product stays, by which the next version knows what this one has brought. */
Result ZTKUpdaterZip::CopyUpdaterZipFileToDistFolder (FileChanges& changes) const
{
    const auto kept = GetKeptPackage();
    if (kept == packageFile)
        return Result::ok();
    const auto put = changes.put (GetCopy(), kept);
    if (put.wasOk())
        return put;
    PlainReason::note (put.getErrorMessage());
    return Result::fail ("Copy of pluginZip to Dist folder failed " + kept.getFullPathName());
}

Result ZTKUpdaterZip::InstallPlugin (FileChanges& changes) const
{
    const auto newInstallFolder = unpackFolder.getChildFile ("installed");
    newInstallFolder.createDirectory();

    auto result = InstallPluginZipAsset (kPass32Bit, changes);
    if (result.wasOk())
        result = InstallPluginZipAsset (kPass64Bit, changes);
    if (result.wasOk())
        result = InstallManifest (newInstallFolder);
    if (result.wasOk())
        result = InstallDSPVersionFiles (newInstallFolder);
    return result.wasOk() ? changes.put (newInstallFolder, GetInstallFolder()) : result;
}

Result ZTKUpdaterZip::InstallPluginZipAsset (Pass pass, FileChanges& changes) const
{
    for (const auto& asset : assetList)
        if (const int type = GetEffectiveType (pass, asset.assetType); IsTakenIn (pass, asset.assetType))
            for (const auto& folder : GetDestinations (type))
                if (const auto result = InstallPluginZipAssetToDestination (folder, asset, type, changes);
                    result.failed())
                {
                    std::printf ("error: InstallPluginZipAssetFile failed: %s",
                                 result.getErrorMessage().toRawUTF8());
                    return result;
                }
    return Result::ok();
}

/** Presets that are there already are the user's, unless they are those of the former version. */
Result ZTKUpdaterZip::InstallPluginZipAssetToDestination (const juce::File& folder, const PackageAsset& asset,
                                                          int type, FileChanges& changes) const
{
    const juce::File source (asset.sourcePath);
    const auto install = [&] (const juce::String& name, const juce::File& target, FileChanges::Source use)
    {
        const auto from = source.getChildFile (name);
        const auto result = changes.put (from, target, use);
        if (result.wasOk())
            return result;
        PlainReason::note (result.getErrorMessage());
        return Result::fail (juce::String ("error copying ") + (type <= kAAXPresets ? "directory " : "file ")
                             + from.getFullPathName() + " to: " + target.getFullPathName());
    };

    if (! IsPreset (type))
    {
        for (const auto& child : asset.children)
            if (const auto result = install (child, folder.getChildFile (GetInstalledName (child)),
                                             FileChanges::Source::moved);
                result.failed())
                return result;
        return Result::ok();
    }

    for (const auto& child : asset.children)
        if (source.getChildFile (child).isDirectory())
            folder.getChildFile (GetInstalledName (child)).createDirectory();
    for (const auto& [file, fingerprint] : asset.presets)
        if (const auto target = installedPreset (folder, file);
            ! target.exists() || changes.isRemoved (target))
            if (const auto result = install (file, target, FileChanges::Source::copied); result.failed())
                return result;
    return Result::ok();
}

Result ZTKUpdaterZip::InstallManifest (const juce::File& newInstallFolder) const
{
    const juce::File manifest (assetList[(size_t) FindLastAssetOfType (kManifest)].sourcePath);
    const auto target = newInstallFolder.getChildFile (manifest.getFileName());
    return manifest.moveFileTo (target)
               ? Result::ok()
               : Result::fail ("error copying file to manifest destination " + target.getFullPathName());
}

Result ZTKUpdaterZip::InstallDSPVersionFiles (const juce::File& newInstallFolder) const
{
    const auto& asset = assetList[(size_t) FindLastAssetOfType (kDSPVersion)];
    const auto folder = newInstallFolder.getChildFile ("version");
    bool isCopied = folder.createDirectory().wasOk();
    for (const auto& child : asset.children)
        isCopied = isCopied
                   && juce::File (asset.sourcePath)
                          .getChildFile (child)
                          .moveFileTo (folder.getChildFile (GetInstalledName (child)));
    return isCopied
               ? Result::ok()
               : Result::fail ("error copying file to DSPVersion destination " + folder.getFullPathName());
}

//======================================================================================================================
Result ZTKUpdaterZip::UninstallUpdaterZip (const juce::String& packagePath)
{
    const juce::File file (packagePath);
    if (! file.existsAsFile())
        return Result::fail ("updater File does not exist" + packagePath);

    const ZTKUpdaterZip package (file, Use::look);
    if (! package.CanUninstallPlugin())
        return package.state.failed()
                   ? package.state
                   : Result::fail ("CanUninstallPlugin() returns false. Aborting uninstallation.\n");
    if (const auto named = package.CheckProductName(); named.failed())
        return named;

    if (const auto kept = package.OpenKeptPackage())
        if (const auto result = kept->UninstallPlugin(); result.failed())
            return result;
    const auto result = package.UninstallPlugin();
    return result.wasOk() ? package.ValidateUninstall() : result;
}

/** Goes on after a failure, and tells all. */
Result ZTKUpdaterZip::UninstallPlugin() const
{
    juce::String message;
    const auto note = [&] (const char* step, const Result& result)
    {
        if (result.failed())
            message << step << result.getErrorMessage();
    };
    note ("error in UninstallPluginZipAssets 32 bit: ", UninstallPluginZipAssets (kPass32Bit));
    note ("error in UninstallPluginZipAssets 64 bit: ", UninstallPluginZipAssets (kPass64Bit));
    note ("error in UninstallManifest:", UninstallManifest());
    RemoveEmptyPresetFolders();
    return message.isEmpty() ? Result::ok() : Result::fail (message);
}

Result ZTKUpdaterZip::UninstallPluginZipAssets (Pass pass) const
{
    for (const auto& file : FindInstalledFiles (pass))
        if (const auto result = DeletePath (file); result.failed())
            return result;
    return Result::ok();
}

Result ZTKUpdaterZip::UninstallManifest() const
{
    const auto folder = GetInstallFolder();
    return DeletePath (folder).wasOk()
               ? Result::ok()
               : Result::fail ("error deleting install directory" + folder.getFullPathName());
}

void ZTKUpdaterZip::AddPlaces (std::set<juce::String>& paths) const
{
    for (const auto pass : { kPass32Bit, kPass64Bit })
        for (const auto& asset : assetList)
            for (const auto& folder : GetDestinations (GetEffectiveType (pass, asset.assetType)))
            {
                if (! IsTakenIn (pass, asset.assetType))
                    continue;
                for (const auto& child : asset.children)
                    paths.insert (folder.getChildFile (GetInstalledName (child)).getFullPathName());
                for (const auto& [file, fingerprint] : asset.presets)
                    paths.insert (installedPreset (folder, file).getFullPathName());
            }
}

const std::set<juce::String>& ZTKUpdaterZip::GetPlacesOfOthers() const
{
    if (placesOfOthers.has_value())
        return *placesOfOthers;

    placesOfOthers.emplace();
    const auto own = GetKeptPackage();
    for (const auto& file : own.getParentDirectory().findChildFiles (juce::File::findFiles, false, "*.ztk"))
        if (file != own)
            if (const ZTKUpdaterZip other (file, Use::names); other.GetInstallFolder().isDirectory())
                other.AddPlaces (*placesOfOthers);
    return *placesOfOthers;
}

std::vector<juce::File> ZTKUpdaterZip::FindInstalledFiles (Pass pass) const
{
    std::vector<juce::File> found;
    const auto add = [&] (const juce::File& file)
    {
        if (GetPlacesOfOthers().count (file.getFullPathName()) == 0)
            found.push_back (file);
    };
    for (const auto& asset : assetList)
        for (const auto& folder : GetDestinations (GetEffectiveType (pass, asset.assetType)))
        {
            if (! IsTakenIn (pass, asset.assetType))
                continue;
            if (! IsPreset (asset.assetType))
                for (const auto& child : asset.children)
                    add (folder.getChildFile (GetInstalledName (child)));
            for (const auto& [file, fingerprint] : asset.presets)
                if (const auto target = installedPreset (folder, file);
                    target.existsAsFile()
                    && ZTArchive::fingerprintOf (target.getFullPathName().toStdString()) == fingerprint)
                    add (target);
        }
    return found;
}

void ZTKUpdaterZip::RemoveEmptyPresetFolders() const
{
    for (const auto pass : { kPass32Bit, kPass64Bit })
        for (const auto& asset : assetList)
            if (IsPreset (asset.assetType))
                for (const auto& folder : GetDestinations (GetEffectiveType (pass, asset.assetType)))
                    for (const auto& [file, fingerprint] : asset.presets)
                        for (auto each = installedPreset (folder, file).getParentDirectory();
                             each != folder && ::rmdir (each.getFullPathName().toRawUTF8()) == 0;)
                            each = each.getParentDirectory();
}
