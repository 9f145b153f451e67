// The program's command line, and the files that are opened with it.

#include "import/ZTKRegFile.h"
#include "import/ZTKZip.h"
#include "meter/MessageWindow.h"
#include "meter/ZTKMeterApp.h"

namespace
{
using Result = juce::Result;
}

void ZTKMeterApp::HandleCommandLine (MeterJob& job)
{
    if (job.writesProfile && ! GenerateSystemProfile (false))
    {
        job.complain ("The system profile could not be written.");
        job.fail();
    }
    for (const auto& file : job.files)
    {
        const bool isEnding = juce::MessageManager::getInstance()->hasStopMessageBeenSent();
        if (isEnding)
            job.complain ("ZTK Meter is ending, so nothing was done with " + file);
        if (isEnding || HandleFile (job, file).failed())
            job.fail();
    }
    if (job.checksFirmware && CheckFirmwareVersion (job, false) != kZTK2OK)
        job.fail();
}

Result ZTKMeterApp::HandleFile (const MeterJob& job, const juce::String& path)
{
    if (path.endsWith (".reg"))
    {
        juce::StringArray passedOver;
        const auto loaded = ZTKRegFile::LoadRegFile (path, passedOver);
        if (loaded.wasOk())
        {
            const auto kept = passedOver.isEmpty()
                                  ? juce::String()
                                  : "These settings lead to the maker's services, and no file "
                                    "changes them: "
                                        + passedOver.joinIntoString (", ");
            if (job.asks)
                DisplayMessage (job, "Reg File Loaded",
                                "Your registry entries have been successfully updated."
                                    + (kept.isEmpty() ? kept : "\r\r" + kept));
            else if (kept.isNotEmpty())
                job.complain (kept);
            return Result::ok();
        }
        const juce::String failure =
            "An error occurred while loading your reg file. Please check the file and try "
            "again.\r\rContact technical support if this error persists.";
        DisplayMessage (job, "Reg File Load Error", failure + "\r\r" + loaded.getErrorMessage());
        return Result::fail (failure);
    }
    if (path.endsWith (".bin"))
        return HandleBinFile (job, path) == kZTK2OK ? Result::ok() : Result::fail ("HandleBinFile failed");
    if (path.endsWith (".zip"))
    {
        ZTKZip archive (path);
        if (archive.Extract())
            return Result::ok();
        DisplayMessage (job, "File Extract Error", "Unable to extract files.\r\r" + archive.GetProblem());
        return Result::fail ("unable to extract zip file");
    }
    if (path.endsWith (".ztk"))
        return HandlePackage (job, path);

    const juce::String failure = "This file cannot be loaded by the ZTK Meter.";
    DisplayMessage (job, "Unknown file type", failure);
    return Result::fail (failure);
}

Result ZTKMeterApp::HandlePackage (const MeterJob& job, const juce::String& path)
{
    if (showsPackageStatus)
        DisplayMessage (job, "info", "processing pluginZip file: " + path);
    if (! job.installsPackages)
        return Result::ok();

    // A double click on a download is enough to get here, and the mixer runs what it brings.
    const juce::File package (path);
    if (! MessageWindow::Agrees (
            job, "Install Plug-Ins",
            package.getFileName()
                + " holds programs, and nobody has checked who made them.\nThe mixer and "
                  "your recording programs will run them. Install it?",
            "Install", MessageWindow::Return::cancels))
        return Result::fail (package.getFileName() + " isn't installed");

    const auto result = InvokeInstallUpdaterCommand (job, package);
    if (result.wasOk())
    {
        DisplayMessage (job, "ZTK Updater",
                        "Plugin Update Complete.\nYour computer must be restarted to complete "
                        "installation.\nPlease restart your computer now.");
        return result;
    }

    const juce::String prefix = "Updater Install error ";
    if (showsPackageStatus)
        DisplayMessage (job, "error", "HandleZTKFile error: " + prefix + " " + result.getErrorMessage());
    const auto failure = "Unable to Install Plugin\n" + prefix + result.getErrorMessage();
    DisplayMessage (job, "ZTK Updater", failure);
    return Result::fail (failure);
}
