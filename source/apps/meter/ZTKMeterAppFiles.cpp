// The program's command line, and the files that are opened with it.

#include "import/ZTKRegFile.h"
#include "import/ZTKZip.h"
#include "meter/ZTKMeterApp.h"
#include "platform/app/ZTDialogs.h"

namespace
{
using Result = juce::Result;
}

bool ZTKMeterApp::HandleCommandLine (const juce::StringArray& arguments)
{
    const struct
    {
        const char* text;
        bool& flag;
        bool value = true;
        const char* saying = nullptr;
    } switches[] = {
        { "-q", interactive, false },
        { "-apply_to_any_compatible_device", appliesToAnyCompatibleDevice },
        { "-convert_c16_into_vesk", convertsC16IntoVesk, true, "Convert C16's to Vesk's" },
        { "-convert_vesk_into_c16", convertsVeskIntoC16, true, "Convert Vesk's to C16's" },
        { "-b", startsHidden },
        { "-h", startsHidden },
        { "-i", showsSystemInfo },
        { "-u", installsPackages, false },
        { "-v", installsPackages, false },
    };

    const juce::ScopedValueSetter<bool> ownSwitch (installsPackages, true);
    bool hasNothingElseToDo = false, checksFirmware = false;
    const auto note = [this] (bool succeeded)
    {
        if (! succeeded)
            returnValue = -1;
    };
    for (const auto& argument : arguments)
    {
        for (const auto& row : switches)
        {
            if (argument != row.text)
                continue;
            row.flag = row.value;
            if (row.saying != nullptr)
                std::printf ("%s\n", row.saying);
        }

        if (argument == "-gsp")
        {
            note (GenerateSystemProfile (false));
            hasNothingElseToDo = hasNothingElseToDo || ! ZTDialogs::hasDisplay();
        }
        else if (argument == "-fw")
        {
            checksFirmware = hasNothingElseToDo = true;
        }
        else if (argument == "-n" || argument == "-quit")
        {
            hasNothingElseToDo = true;
        }
        else if (argument.startsWithChar ('/'))
        {
            note (HandleFile (argument).wasOk());
            hasNothingElseToDo = true;
        }
    }

    if (checksFirmware)
        note (CheckFirmwareVersion (false) == kZTK2OK);
    return hasNothingElseToDo;
}

Result ZTKMeterApp::HandleFile (const juce::String& path)
{
    if (isHandlingFile)
        return Result::fail ("HandleFile: already handling file");
    const juce::ScopedValueSetter<bool> handling (isHandlingFile, true);

    if (path.endsWith (".reg"))
    {
        if (ZTKRegFile::LoadRegFile (path))
        {
            if (interactive)
                DisplayMessage ("Reg File Loaded", "Your registry entries have been successfully updated.");
            return Result::ok();
        }
        const juce::String failure =
            "An error occurred while loading your reg file. Please check the file and try "
            "again.\r\rContact technical support if this error persists.";
        DisplayMessage ("Reg File Load Error", failure);
        return Result::fail (failure);
    }
    if (path.endsWith (".bin"))
        return HandleBinFile (path) == kZTK2OK ? Result::ok() : Result::fail ("HandleBinFile failed");
    if (path.endsWith (".zip"))
    {
        if (ZTKZip (path).Extract())
            return Result::ok();
        DisplayMessage ("File Extract Error", "Unable to extract files.");
        return Result::fail ("unable to extract zip file");
    }
    if (path.endsWith (".ztk"))
        return HandlePackage (path);

    const juce::String failure = "This file cannot be loaded by the ZTK Meter.";
    DisplayMessage ("Unknown file type", failure);
    return Result::fail (failure);
}

Result ZTKMeterApp::HandlePackage (const juce::String& path)
{
    if (showsPackageStatus)
        DisplayMessage ("info", "processing pluginZip file: " + path);
    if (! installsPackages)
        return Result::ok();

    const auto result = InvokeInstallUpdaterCommand (juce::File (path));
    if (result.wasOk())
    {
        DisplayMessage ("ZTK Updater", "Plugin Update Complete.\nYour computer must be restarted to complete "
                                       "installation.\nPlease restart your computer now.");
        return result;
    }

    const juce::String prefix = "Updater Install error ";
    if (showsPackageStatus)
        DisplayMessage ("error", "HandleZTKFile error: " + prefix + " " + result.getErrorMessage());
    const auto failure = "Unable to Install Plugin\n" + prefix + result.getErrorMessage();
    DisplayMessage ("ZTK Updater", failure);
    return Result::fail (failure);
}
