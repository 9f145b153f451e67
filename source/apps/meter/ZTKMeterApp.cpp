#include "meter/ZTKMeterApp.h"

#include "device-info/DriverAccess.h"
#include "import/ZTKZip.h"
#include "meter/MessageWindow.h"
#include "meter/panel/ZTKMeterSettingsDialog.h"
#include "meter/requests/ZTKSystemLogger.h"
#include "meter/window/ZTKMeterMainWindow.h"
#include "platform/app/ZTDesktopScale.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/app/ZTWindowLayer.h"
#include "platform/ZTFolders.h"
#include "usage/https/VerInfo.h"

namespace
{
constexpr int watchMs = 1000;
constexpr int reporterMs = 60 * 60 * 1000;
constexpr int centred = -1024; // as a position in the settings

std::unique_ptr<ZTSettingsFile> OpenSettings (const char* name)
{
    const auto file = juce::File (juce::String (ZTFolders::preferences())).getChildFile (name);
    return std::make_unique<ZTSettingsFile> (file, ZTSettingsFile::Saves::everyChange);
}

/** Puts a window where the settings say, whole on the screen, or in the middle when they don't. */
void place (juce::ResizableWindow& window, const juce::PropertiesFile& settings, const juce::String& name)
{
    const int x = settings.getIntValue (name + "XPosition", centred),
              y = settings.getIntValue (name + "YPosition", centred);
    const int width = window.getWidth(), height = window.getHeight();
    if (x == centred || y == centred)
        return window.centreWithSize (width, height);

    juce::ComponentBoundsConstrainer wholeOnScreen;
    wholeOnScreen.setMinimumOnscreenAmounts (height, width, height, width);
    auto* const usual = window.getConstrainer();
    window.setConstrainer (&wholeOnScreen);
    window.setBoundsConstrained ({ x, y, width, height });
    window.setConstrainer (usual);
}

void storePlace (const juce::Component& window, juce::PropertiesFile& settings, const juce::String& name)
{
    settings.setValue (name + "XPosition", window.getX());
    settings.setValue (name + "YPosition", window.getY());
}

struct CheckForDeviceChangeMessage : juce::CallbackMessage
{
    void messageCallback() override
    {
        if (auto* const app = ZTKMeterApp::getInstance())
            app->CheckForDeviceChange();
    }
};
} // namespace

ZTKMeterApp::ZTKMeterApp() { DriverAccess::SetClientName ("ZTK Meter"); }
ZTKMeterApp::~ZTKMeterApp() = default;

ZTKMeterApp* ZTKMeterApp::getInstance()
{
    return dynamic_cast<ZTKMeterApp*> (juce::JUCEApplicationBase::getInstance());
}

ZTKMeterApp::SoftwareVersion ZTKMeterApp::SoftwareVersion::parse (const juce::String& description)
{
    SoftwareVersion version;
    version.description = description;
    version.text = description.upToFirstOccurrenceOf (" ", false, false);
    const auto parts = juce::StringArray::fromTokens (version.text, ".", {});
    for (int i = 0; i < 4; ++i)
        version.number = version.number << 8 | (juce::uint32) juce::jlimit (0, 255, parts[i].getIntValue());
    return version;
}

//======================================================================================================================
void ZTKMeterApp::initialise (const juce::String&)
{
    // The toolkit's line has lost where a name with quotes or blanks ends.
    const auto arguments = getCommandLineParameterArray();
    using Launch = ZTInstanceLink::Launch;
    int exitCode = 0;
    const auto hear = [this] (const juce::String& line, std::unique_ptr<ZTInstanceLink::Caller> caller)
    { HandleLaterLaunch (line, std::move (caller)); };
    auto launch = Launch::abandoned;
    do
    {
        // Before this one is the first: from then on it ends in order.
        termination.reset();
        termination = std::make_unique<ZTTermination> ([this] { systemRequestedQuit(); });
        launch = instanceLink.launch (juce::JSON::toString (arguments, true), hear, exitCode);
    } while (launch == Launch::abandoned && MeterJob (arguments).isForWindow()); // that one had none
    if (launch == Launch::first)
        return StartUp (arguments);

    if (launch == Launch::unanswered)
    {
        std::fprintf (stderr, "ZTK Meter runs already but does not answer; nothing was done.\n");
        exitCode = 1;
    }
    else if (launch == Launch::abandoned)
    {
        std::fprintf (stderr, "ZTK Meter has ended before this was done.\n");
        exitCode = 255;
    }
    setApplicationReturnValue (exitCode);
    quit();
}

void ZTKMeterApp::StartUp (const juce::StringArray& arguments)
{
    softwareVersion = SoftwareVersion::parse (juce::String (VerInfo::getSoftwareVersion()));
    lookAndFeel = std::make_unique<ZTKLookAndFeel>();
    lookAndFeel->install();
    constexpr int panelHeight = 600;
    ZTDesktopScale::apply (panelHeight);

    ZTKZip::MendLeftovers();
    meterSettings = OpenSettings ("ZTK Meter.ini");
    if (! meterSettings->containsKey ("CheckSoftwareVersion"))
        meterSettings->setValue ("CheckSoftwareVersion", true);
    showsPackageStatus = meterSettings->getBoolValue ("ShowPluginZipStatus", false);
    usageReports = std::make_unique<UsageReports>();
    startTimer (reporterTimer, reporterMs);
    pluginSettings = OpenSettings ("Brannic Plugins.ini");

    const auto start = std::make_shared<MeterJob> (arguments);
    CarryOut (start);
    if (! start->isForWindow())
    {
        setApplicationReturnValue (start->getExitCode());
        return quit();
    }
    if (! ZTDialogs::hasDisplay())
    {
        std::fprintf (stderr, "There is no display for the meter, and nothing to do on the command line.\n");
        setApplicationReturnValue (1);
        return quit();
    }

    gCommandManager = std::make_unique<juce::ApplicationCommandManager>();
    gCommandManager->registerAllCommandsForTarget (this);
    gCommandManager->setFirstCommandTarget (this);
    deviceChanges = std::make_unique<juce::ChangeBroadcaster>();

    {
        const ZTWindowLayer::StQuietly quietly (! start->isClicked
                                                && ZTWindowLayer::isUserElsewhereAtStart());
        OpenMainWindow (*start);
    }
    tooltips = std::make_unique<juce::TooltipWindow> (nullptr, 700);
    EnableUnits();
    CheckFirmwareVersion ({}, false);
    if (meterSettings->getBoolValue ("CheckSoftwareVersion", true))
        versionRequest.StartRequest (false, false, kCommandVersionInfoAvailable);
    startTimer (watchTimer, watchMs);

    constexpr std::pair<int, ZTKMeterCommand> pages[] = {
        { 0, kCommandSystemInfo }, { 2, kCommandConfiguration }, { 3, kCommandFireWire }, { 4, kCommandHelp }
    };
    for (const auto& [number, command] : pages)
        if (meterSettings->getIntValue ("ShowControlPanel", -1) == number)
            gCommandManager->invokeDirectly (command, true);
    for (const auto& job : std::exchange (waitingForWindow, {}))
        CarryOut (job);
}

void ZTKMeterApp::OpenMainWindow (const MeterJob& start)
{
    mainWindow = std::make_unique<ZTKMeterMainWindow>();
    mainWindow->Initialize();
    place (*mainWindow, *meterSettings, "MainWindow");
    SetAppWindowsAlwaysOnTop (meterSettings->getBoolValue ("AlwaysOnTop", false));
    if (! start.startsHidden)
        ShowMainWindow();
    ZTWindowLayer::setDisplaysChanged ([this] { BringWindowsBack(); });
    if (start.showsSystemInfo)
        gCommandManager->invokeDirectly (kCommandSystemInfo, true);
}

void ZTKMeterApp::BringWindowsBack()
{
    SaveWindowsState();
    place (*mainWindow, *meterSettings, "MainWindow");
    if (settingsDialog != nullptr)
        place (*settingsDialog, *meterSettings, "SettingsDialog");
}

void ZTKMeterApp::ShowMainWindow()
{
    if (mainWindow == nullptr)
        return;
    if (ZTWindowLayer::StQuietly::isActive() && ! mainWindow->isVisible())
        ZTWindowLayer::appearQuietly (*mainWindow);
    mainWindow->setVisible (true);
    ZTWindowLayer::bringToFront (*mainWindow, true);
    if (auto* const question = juce::Component::getCurrentlyModalComponent();
        question != nullptr && question->isOnDesktop())
        ZTWindowLayer::bringToFront (*question, true);
}

void ZTKMeterApp::EnableUnits()
{
    const ZTK2InfoRef info;
    unitCount = info->NumUnits();
    info->SetGlobalBypass (false);
    for (int unit = 0; unit < unitCount; ++unit)
        info->SetEnabled (unit, true);
    hasEnabledUnits = true;
}

//======================================================================================================================
void ZTKMeterApp::HandleLaterLaunch (const juce::String& arguments,
                                     std::unique_ptr<ZTInstanceLink::Caller> caller)
{
    juce::StringArray list;
    const auto parsed = ZTSafeParser::parseJson (arguments);
    for (int i = 0; i < parsed.size(); ++i)
        list.add (parsed[i].toString());
    const auto job = std::make_shared<MeterJob> (list, std::move (caller));
    if (mainWindow != nullptr)
    {
        const ZTWindowLayer::StQuietly quietly (! job->isClicked && ! ZTWindowLayer::isUserHere());
        ShowMainWindow();
        if (settingsDialog != nullptr && settingsDialog->isVisible())
            ZTWindowLayer::bringToFront (*settingsDialog, true);
    }

    // Without a window there may never be one here. Then that launch becomes the program when this one has ended.
    if (job->isForWindow() && mainWindow == nullptr)
        return waitingForWindow.push_back (job);
    CarryOut (job);
}

void ZTKMeterApp::CarryOut (std::shared_ptr<MeterJob> job)
{
    if (job->hasWork())
    {
        jobs.push_back (std::move (job));
        return CarryOutJobs();
    }
    job->answer();
    if (job->quits)
        systemRequestedQuit();
}

void ZTKMeterApp::CarryOutJobs()
{
    // Others arrive meanwhile: all that takes long runs the message loop.
    while (! isWorking && ! isUninterrupted && ! jobs.empty())
    {
        const juce::ScopedValueSetter<bool> working (isWorking, true);
        const auto job = jobs.front();
        jobs.pop_front();
        HandleCommandLine (*job);
        job->answer();
        if (job->quits)
            systemRequestedQuit();
    }
}

void ZTKMeterApp::RunUninterrupted (const std::function<void()>& work)
{
    isUninterrupted = true;
    work();
    isUninterrupted = false;
    if (std::exchange (quitsAfterwards, false))
        quit();
    juce::MessageManager::callAsync (
        []
        {
            if (auto* const app = getInstance())
                app->CarryOutJobs();
        });
}

void ZTKMeterApp::systemRequestedQuit()
{
    jobs.clear();
    if (isUninterrupted)
        quitsAfterwards = true;
    else
        quit();
}

void ZTKMeterApp::shutdown()
{
    // Windows go first, here and in who waits for one: what follows may take long.
    waitingForWindow.clear();
    stopTimer (watchTimer);
    if (hasEnabledUnits)
        SaveWindowsState();
    ZTWindowLayer::setDisplaysChanged (nullptr);
    mainWindow.reset();
    settingsDialog.reset();
    tooltips.reset();

    versionRequest.StopRequest();
    if (std::exchange (hasEnabledUnits, false))
    {
        EnableUnits();
        hasEnabledUnits = false;
    }
    stopTimer (reporterTimer);
    if (usageReports != nullptr && unitCount > 0)
        usageReports->SendCachedData();
    usageReports.reset();
    meterSettings.reset();
    pluginSettings.reset();
    // Menus fade out longer than the display lasts.
    juce::Desktop::getInstance().getAnimator().cancelAllAnimations (false);
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
    lookAndFeel.reset();
    gCommandManager.reset();
    deviceChanges.reset();
}

void ZTKMeterApp::SaveWindowsState()
{
    if (mainWindow != nullptr)
    {
        storePlace (*mainWindow, *meterSettings, "MainWindow");
        meterSettings->setValue ("AlwaysOnTop", isAlwaysOnTop);
    }
    if (settingsDialog != nullptr)
        storePlace (*settingsDialog, *meterSettings, "SettingsDialog");
}

//======================================================================================================================
void ZTKMeterApp::timerCallback (int timerID)
{
    if (timerID == reporterTimer)
    {
        if (usageReports != nullptr && unitCount > 0)
            usageReports->SendCachedData();
        return;
    }

    stopTimer (watchTimer);
    (new CheckForDeviceChangeMessage)->post();
    {
        const CZTK2Info::StReadOnce together;
        if (mainWindow != nullptr)
            mainWindow->Update();
        if (settingsDialog != nullptr && settingsDialog->isVisible())
            settingsDialog->Update();
    }
    if (std::exchange (togglesAlwaysOnTop, false))
        SetAppWindowsAlwaysOnTop (! isAlwaysOnTop);
    startTimer (watchTimer, watchMs);
}

void ZTKMeterApp::CheckForDeviceChange()
{
    const ZTK2InfoRef info;
    if (! info->CanCommunicateWithDevice (true))
        info->OpenDevice();
    const bool changed = deviceCache.UpdateCache();
    isFirmwareCheckDue = isFirmwareCheckDue || changed;
    if (changed)
        unitCount = info->NumUnits();

    // Its questions would hold up whoever waits for a job.
    if (! isWorking && ! isFirmwareBusy && std::exchange (isFirmwareCheckDue, false))
        CheckFirmwareVersion ({}, false);
    if (! changed)
        return;
    if (deviceChanges != nullptr)
        deviceChanges->sendSynchronousChangeMessage();

    juce::var profile (new juce::DynamicObject);
    ZTKSystemLogger::LogConnectEventProfile (info.get(), profile);
    if (usageReports != nullptr && unitCount > 0)
    {
        usageReports->SendConnectEvent (juce::JSON::toString (profile));
        usageReports->SendCachedData();
    }
    if (info->IsUsbSlowerThanSuperSpeed())
        ShowWarning (
            "USB Connection Status",
            "Zentara Audio USB devices require SuperSpeed USB 3.0 to operate properly, but a USB 3.0 "
            "connection is not detected. \n\nVerify all USB ports, hubs, and cables support SuperSpeed "
            "USB 3.0, then reconnect the device.");
    startTimer (reporterTimer, reporterMs);
}

//======================================================================================================================
int ZTKMeterApp::DisplayMessage (const MeterJob& job, const juce::String& title, const juce::String& message,
                                 bool okCancel)
{
    int answer = job.asks && okCancel ? 0 : 1;
    if (job.asks && ZTDialogs::canAsk())
    {
        const bool wasOnTop = isAlwaysOnTop;
        SetAppWindowsAlwaysOnTop (false);
        const auto buttons = okCancel ? juce::StringArray ("OK", "Cancel") : juce::StringArray ("OK");
        answer = MessageWindow::Ask (title, message.replaceCharacter ('\r', '\n'), buttons) == 0 ? 1 : 0;
        SetAppWindowsAlwaysOnTop (wasOnTop);
    }
    job.print ("DisplayMessage: " + title + ", " + message);
    return answer;
}

void ZTKMeterApp::SetAppWindowsAlwaysOnTop (bool onTop)
{
    isAlwaysOnTop = onTop;
    if (mainWindow != nullptr)
        ZTWindowLayer::setFloating (*mainWindow, onTop);
    if (settingsDialog != nullptr)
        ZTWindowLayer::setFloating (*settingsDialog, onTop);
}

void ZTKMeterApp::CreateSettingsDialog()
{
    settingsDialog = std::make_unique<ZTKMeterSettingsDialog>();
    settingsDialog->Initialize();
    place (*settingsDialog, *meterSettings, "SettingsDialog");
    ZTWindowLayer::setFloating (*settingsDialog, isAlwaysOnTop);
}

void ZTKMeterApp::ShowSettingsPage (int page)
{
    if (settingsDialog == nullptr)
        CreateSettingsDialog();
    settingsDialog->SetTabIndexAndShow (page);
}
