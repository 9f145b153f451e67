/*
 * Installs and removes packages and keeps the install manifest in step with them. The name inside
 * the package, not its file name, is the key of the record. Uninstall goes through the packages in
 * the updater's own folder and gathers the failures into one result.
 */
#include "app/ZTKUpdater.h"

#include "package/ZTKUpdaterZip.h"
#include "shared/ZTKFilePaths.h"

using juce::Result;

ZTKUpdater::ZTKUpdater() : installManifest (juce::File (GetZTKFilePath (kPathInstallManifest))) {}

Result ZTKUpdater::Initialize()
{
    return installManifest.Initialize() ? Result::ok()
                                        : Result::fail ("Initialize of InstallManifest failed");
}

Result ZTKUpdater::InstallPackage (const juce::String& path)
{
    if (! juce::File (path).existsAsFile())
        return Result::fail ("file does not exist: " + path);

    // Read before anything is changed, because without a name nothing could be recorded.
    const auto name = ZTKUpdaterZip::GetPackageName (path);
    if (name.isEmpty())
        return Result::fail ("failed to get plugin name from manifest in .ztk file x32");

    // The record is made by a callback from within the installation, not after it.
    const auto installed =
        ZTKUpdaterZip::InstallUpdaterZip (path, [&] { return installManifest.Update (name, true); });
    if (installed.failed())
        std::printf ("error");
    return installed;
}

Result ZTKUpdater::UninstallPackage (const juce::String& path)
{
    const auto name = ZTKUpdaterZip::GetPackageName (path);
    if (name.isEmpty())
        return Result::fail ("failed to get plugin name from manifest in .ztk file 44");

    const auto removed = ZTKUpdaterZip::UninstallUpdaterZip (path);
    // After a failed removal the manifest stays as it is, so the package still counts as
    // installed.
    return removed.wasOk() ? installManifest.Update (name, false) : removed;
}

juce::Array<juce::File> ZTKUpdater::ListDistPackages() const
{
    if (isStopped)
        return {};
    auto found =
        juce::File (GetZTKFilePath (kPathUpdaterDist)).findChildFiles (juce::File::findFiles, false, "*.ztk");
    // A folder is listed in no fixed order; sorting makes each run work in the same one.
    found.sort();
    return found;
}

Result ZTKUpdater::Uninstall()
{
    juce::String message;
    // An unreadable manifest is noted but doesn't keep the packages from being removed.
    if (const auto loaded = Initialize(); loaded.failed())
        message << loaded.getErrorMessage();

    for (const auto& package : ListDistPackages())
        if (const auto removed = UninstallPackage (package.getFullPathName()); removed.failed())
            message << "getting file: " << package.getFullPathName() << " " << removed.getErrorMessage()
                    << "\n";
    return message.isEmpty() ? Result::ok() : Result::fail (message);
}
