#include "meter/requests/SoftwareUpdate.h"

#include "meter/ZTKMeterApp.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTOutside.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTPrograms.h"

namespace
{
constexpr auto newestVersionKey = "SwVersionNewest";
}

bool SoftwareUpdate::isNewer (juce::uint32 newest, juce::uint32 installed,
                              juce::SystemStats::OperatingSystemType system)
{
    constexpr juce::uint32 lastForOldSystems = 0x090D0000, endOfItsLine = 0x090D04FF;
    if (newest == 0 || installed == 0)
        return false;

    const bool isOldSystem =
        (system & juce::SystemStats::Windows) != 0
        || ((system & juce::SystemStats::MacOSX) != 0 && system < juce::SystemStats::MacOS_11);
    return installed == lastForOldSystems && isOldSystem ? newest > endOfItsLine : newest > installed;
}

bool SoftwareUpdate::readNewestVersion (const juce::String& answer, juce::uint32& newest)
{
    newest = 0;
    const auto document = ZTSafeParser::parseXml (answer);
    if (document == nullptr || ! document->hasTagName ("ztkparams"))
        return false;

    for (const auto* info : document->getChildWithTagNameIterator ("verinfo"))
        for (const auto* version : info->getChildWithTagNameIterator ("swvernewest"))
            if (const auto value = (juce::uint32) version->getIntAttribute ("val"); value != 0)
                newest = value;
    return true;
}

//======================================================================================================================
bool ZTKMeterApp::IsSwUpdateAvailable()
{
    const auto newest = pluginSettings != nullptr ? pluginSettings->getIntValue (newestVersionKey) : 0;
    return SoftwareUpdate::isNewer ((juce::uint32) newest, softwareVersion.number,
                                    juce::SystemStats::getOperatingSystemType());
}

void ZTKMeterApp::PerformUpdateAvailable()
{
    if (IsSwUpdateAvailable())
        LaunchSwUpdateDialog (true, true);
    else
        versionRequest.StartRequest (true, false, kCommandVersionInfoAvailable);
}

void ZTKMeterApp::HandleVersionInfo()
{
    juce::String text;
    juce::uint32 newest = 0;
    versionRequest.GetDataStr (text);
    const bool isAnswer = SoftwareUpdate::readNewestVersion (text, newest);
    if (newest != 0 && pluginSettings != nullptr)
    {
        pluginSettings->setValue (newestVersionKey, (int) newest);
        pluginSettings->save();
        if (auto* commands = getCommandManager())
            commands->commandStatusChanged();
    }
    if (versionRequest.IsManual())
        LaunchSwUpdateDialog (isAnswer, IsSwUpdateAvailable());
}

void ZTKMeterApp::PerformSoftwareUpdate()
{
    if (! versionRequest.HasSucceeded())
        LaunchSwUpdateDialog (false, IsSwUpdateAvailable());
}

void ZTKMeterApp::LaunchSwUpdateDialog (bool answered, bool updateAvailable)
{
    if (! updateAvailable)
    {
        DisplayMessage ({}, "Software Update Check",
                        answered ? juce::String ("Your ZTK Brannic Plug-Ins software is up to date")
                        : ! ServerRequestVerInfo::HasServer()
                            ? juce::String ("No update server is set.")
                            : "Unable to connect to " + GetZentraDomain() + " for update information");
        return;
    }

    constexpr int yes = 1;
    const bool wasOnTop = IsMainWindowAlwaysOnTop();
    SetAppWindowsAlwaysOnTop (false);
    const int answer = ZTDialogs::ask ("Newer ZTK Software Is Available",
                                       "\nVisit the ZTK software download page now?", { "No", "Yes" }, yes);
    SetAppWindowsAlwaysOnTop (wasOnTop);
    if (answer == yes)
        ZTOutside::open ("https://www." + GetZentraDomain() + "/downloads");
}

juce::Result ZTKMeterApp::InvokeInstallUpdaterCommand (const MeterJob& job, const juce::File& package)
{
    constexpr int programNotFound = 127 << 8; // as a shell reports it
    const auto wait = [&] (const std::function<bool()>& hasEnded)
    {
        const auto message = "Installing " + package.getFileName();
        if (ZTDialogs::canAsk())
            return ZTDialogs::wait (message, std::numeric_limits<int>::max(), hasEnded);

        constexpr int lookEveryMs = 20;
        job.complain (message);
        while (! hasEnded() && juce::MessageManager::getInstance()->runDispatchLoopUntil (lookEveryMs))
            ;
    };

    int status = 0;
    ZTPrograms::Output output;
    RunUninterrupted (
        [&]
        {
            status = ZTPrograms::run (ZTPrograms::find (ZTPrograms::updater),
                                      { package.getFullPathName().toStdString() }, wait, &output);
        });
    job.print (juce::String (output.text));
    if (status == 0)
        return juce::Result::ok();

    const auto reason = status == programNotFound
                            ? juce::String ("Updater command failed to execute")
                            : juce::String (output.errors).trim().fromLastOccurrenceOf ("\n", false, false);
    return juce::Result::fail ("ZTK Updater failed: \n" + reason + "\nerror code: " + juce::String (status));
}
