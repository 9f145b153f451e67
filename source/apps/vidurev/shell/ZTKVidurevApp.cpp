#include "shell/ZTKVidurevApp.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/EngineLife.h"
#include "engine/services/MixerPluginManager.h"
#include "engine/services/PluginWindow.h"
#include "engine/session/DiskLine.h"
#include "engine/settings/GlobalSettings.h"
#include "look/ExternalImageCache.h"
#include "platform/app/ZTDesktopScale.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTSettingsFile.h"
#include "platform/app/ZTWindowLayer.h"
#include "platform/ZTFolders.h"
#include "plugins/PlugInsViewport.h"
#include "server/automation/AutomationPort.h"
#include "server/mixer/TreeChanges.h"
#include "server/tree/ZTSrv_Client.h"
#include "shared/AppCommand.h"
#include "shared/ApplicationCommands.h"
#include "shared/OutsidePrograms.h"
#include "shared/ProgramGlobals.h"
#include "shared/StPluginBarDisabled.h"
#include "shared/ZTPlugInFiles.h"
#include "shared/ZTPlugInLoader.h"
#include "shell/ConsoleCopies.h"
#include "shell/ShellPrograms.h"
#include "shell/TestCommands.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"

#include <unistd.h>

using namespace ApplicationCommands;

namespace
{
/** Looks for the installed plug-ins when the first one is wanted. */
void LendPlugIns()
{
    static ZTPlugInLoader loader{ [] (const juce::String& name)
                                  {
                                      return std::unique_ptr<ZTPlugInInstance> (
                                          MixerPluginManager::getInstance().CreatePluginFromName (
                                              ZTPlugInFiles::TruncatePluginName (name)));
                                  },
                                  [] (ZTPlugInInstance& instance, const juce::MemoryBlock& state) {
                                      MixerPluginManager::getInstance().RestorePluginState (instance, state);
                                  } };
    ZTPlugInLoader::lent = &loader;
}

/** The line for an instance that runs already and has a working folder of its own. */
juce::String ToCommandLine (juce::StringArray tokens)
{
    const bool isTest = CommandLine::isTestCommand (tokens);
    for (auto& token : tokens)
    {
        if (const auto file = CommandLine::sessionNamedBy (token); ! isTest && file != juce::File())
            token = file.getFullPathName();
        if (token.containsAnyOf (" \t\r\n"))
            token = token.quoted();
    }
    return tokens.joinIntoString (" ");
}
constexpr auto noWindowHere =
    "The mixer runs without a display, as it was started, so it can't open a window. End it "
    "with \"zt-mixer-engine -quit\" and start it again.\n";

/** Whether a launch is for nothing but a window. */
bool WantsWindow (const juce::String& commandLine)
{
    const auto tokens = juce::StringArray::fromTokens (commandLine, true);
    return tokens.isEmpty()
           || std::any_of (
               tokens.begin(), tokens.end(),
               [] (const juce::String& token)
               { return juce::StringArray ("-console", "-config", "-newwindow").contains (token, true); });
}

/** Whether the line says what is to be done, and not only how or with which file. */
bool HasOrder (const juce::StringArray& tokens)
{
    using Order = CommandLine::Order;
    return std::any_of (tokens.begin(), tokens.end(),
                        [] (const juce::String& token)
                        {
                            const auto* const option = CommandLine::find (token);
                            return option != nullptr && option->order != Order::beSilent
                                   && option->order != Order::beClicked;
                        });
}
} // namespace

ZTKVidurevApp::ZTKVidurevApp() { gSessionFileManager = new SessionFileManager; }

ZTKVidurevApp::~ZTKVidurevApp()
{
    delete std::exchange (gSessionFileManager, nullptr);
    gCommandManager.reset();
}

//======================================================================================================================
void ZTKVidurevApp::initialise (const juce::String&)
{
    // The toolkit's line has lost where a name with quotes or tabs ends.
    const auto tokens = getCommandLineParameterArray();
    using Launch = ZTInstanceLink::Launch;
    int exitCode = 0;
    const auto launch = instanceLink.launch (
        ToCommandLine (tokens),
        [this] (const juce::String& line, std::unique_ptr<ZTInstanceLink::Caller> caller)
        {
            const bool canDoIt = ZTDialogs::hasDisplay() || ! WantsWindow (line);
            if (! canDoIt)
                caller->write (STDERR_FILENO, noWindowHere);
            caller->answer (canDoIt ? 0 : 1);
            caller.reset(); // what follows may take long
            anotherInstanceStarted (line);
        },
        exitCode);
    if (launch == Launch::first)
        return StartUp (tokens);

    setApplicationReturnValue (launch == Launch::handedOver ? exitCode : 1);
    if (launch != Launch::handedOver)
        std::fprintf (stderr, "ZT Mixer Engine runs already but does not answer; nothing was done.\n");
    else if (exitCode != 0 && ::isatty (STDERR_FILENO) == 0 && ZTDialogs::hasDisplay())
        return TellThatThereIsNoWindow();
    quit();
}

/** To who has come by a menu, where nobody sees what is printed. He is there now, or it was a script. */
void ZTKVidurevApp::TellThatThereIsNoWindow()
{
    constexpr int patienceMs = 30000;
    lookAndFeel = std::make_unique<ZTKLookAndFeel>();
    lookAndFeel->install();
    ZTDialogs::askLater (getApplicationName(), juce::String (noWindowHere).trim(), { "OK" },
                         [] (int) { quit(); });
    juce::Timer::callAfterDelay (patienceMs, [] { quit(); });
}

void ZTKVidurevApp::StartUp (const juce::StringArray& tokens)
{
    PrepareProgram();
    HandleCommandLine (tokens);
    if (quitRequested)
    {
        gCommandManager.reset();
        quit();
        return;
    }

    StartEngine();
#if ZT_TESTS
    automationPort = OpenAutomationPort (std::make_unique<ConsoleCopies> (*GetMixer()));
#endif

    InitialiseRack (false);
    const ZTWindowLayer::StQuietly quietly (! tokens.contains ("-clicked", true)
                                            && ZTWindowLayer::isUserElsewhereAtStart());
    if (! silent)
        ShowRackWindows();
    CacheHiddenChannels();
    for (const auto& order : std::exchange (waitingForStart, {}))
        order();
}

void ZTKVidurevApp::PrepareProgram()
{
    diskInBackground = std::make_unique<StDiskInBackground>();
    termination =
        std::make_unique<ZTTermination> ([this] { systemRequestedQuit(); }, [this] { SaveState(); });
    powerEvents =
        std::make_unique<ZTPowerEvents> ([] { DMixer::SystemSleep(); }, [] { DMixer::SystemWake(); });

    lookAndFeel = std::make_unique<ZTKLookAndFeel>();
    lookAndFeel->install();
    constexpr int consoleWithFaders = 500;
    ZTDesktopScale::apply (consoleWithFaders);
    juce::ExternalImageCache::init();
    const juce::File preferences{ juce::String (ZTFolders::preferences()) };
    gAppProperties = std::make_unique<ZTSettingsFile> (preferences.getChildFile ("Vidurev.ini"),
                                                       ZTSettingsFile::Saves::everyChange);
    gCommandManager = std::make_unique<juce::ApplicationCommandManager>();
    gCommandManager->registerAllCommandsForTarget (this);
    gCommandManager->setFirstCommandTarget (this);
    StPluginBarDisabled::setDefault (false);
    PluginWindow::Initialize ({ gAppProperties.get(), gCommandManager.get(),
                                [] (const juce::KeyPress& key) { OutsidePrograms::SendKeyToDAW (key); },
                                PlugInsViewport::closeAllCurrentlyOpenWindows });

    LendPlugIns();
}

void ZTKVidurevApp::StartEngine()
{
    undoManager = std::make_unique<CMxUndoManager>();
    DMixer::SetUndoManager (undoManager.get());
    InstallShellAppHooks();
    DMixer::RegisterClientDataCallback (this, clientDataHandle);

    pipeServer = std::make_unique<PipeServer>();
    pipeServer->Init();
    DMixer::Initialize();
    pipeServer->GetProjectMixes().begin();
    engineInitialised = true;

    if (auto* root = DMixer::GetRoot())
        AddPropertyChangedCallback (DMixer::kPropAppCommand, root);
    if (ZTDialogs::hasDisplay())
        systemMenu =
            std::make_unique<SystemMenu> (gAppProperties->getBoolValue ("SystemMenuHasQuitItem", false));
    if (gAppProperties->getBoolValue ("EnableGlobalHotkeys", true))
        RegisterGlobalHotkeys();

    server.initialize();
}

void ZTKVidurevApp::CacheHiddenChannels()
{
    const auto channels = GetHiddenChannels();
    if (channels.isVoid())
        return;
    auto* settings = DMixer::GetGlobalSettings();
    settings->SetClientHiddenChannelCache (juce::JSON::toString (channels, true));
    settings->UpdateMixerTreeFromClientHiddenChannelCache();
}

//======================================================================================================================
bool ZTKVidurevApp::HandleCommandLine (const juce::StringArray& tokens)
{
    if (CommandLine::isTestCommand (tokens))
    {
        const bool done = HandleTestProgramCommand (tokens);
        if (! done)
            std::fprintf (stderr, "Not carried out: %s\n", tokens.joinIntoString (" ").toRawUTF8());
        return done;
    }

    bool handled = false;
    for (int i = 0; i < tokens.size(); ++i)
    {
        const auto& token = tokens[i];
        if (const auto* option = CommandLine::find (token))
            handled = CarryOut (*option) || handled;
        else if (token.equalsIgnoreCase (CommandLine::ignoredWithValue))
            ++i;
        else if (const auto file = CommandLine::sessionNamedBy (token); file != juce::File())
        {
            const bool isStart = ! engineInitialised;
            DoWhenStarted (
                [file, isStart]
                {
                    // At the start nobody has a fader that would wait for the disk, and the first client finds this mix.
                    auto& sessions = *getSessionFileManager();
                    if (! isStart)
                        sessions.OpenFileFromUser (file, true);
                    else if (file.existsAsFile())
                        sessions.Open (file, true);
                });
            if (isStart && ! tokens.contains ("-silent", true)) // a running one shows its console anyway
                DoWhenStarted ([this] { ShowConsole(); });
        }
    }
    return handled;
}

bool ZTKVidurevApp::CarryOut (const CommandLine::Option& option)
{
    using Order = CommandLine::Order;
    switch (option.order)
    {
        case Order::command:
            DoWhenStarted ([id = option.command] { gCommandManager->invokeDirectly (id, false); });
            break;
        case Order::beSilent:
            silent = true;
            if (! engineInitialised)
                SetSilent (true);
            return false;
        case Order::beClicked:
            return false;
        case Order::showConsole:
            DoWhenStarted ([this] { ShowConsole(); });
            break;
        case Order::quit:
            quitRequested = true;
            break;
        case Order::startAtLogin:
            // The scan takes its time, better now than at the first login.
            AddAppToLoginItems();
            MixerPluginManager::getInstance();
            quitRequested = ! engineInitialised; // one that runs goes on
            break;
        case Order::stayAwayAtLogin:
            RemoveAppFromLoginItems();
            quitRequested = ! engineInitialised;
            break;
    }
    return true;
}

void ZTKVidurevApp::DoWhenStarted (std::function<void()> order)
{
    const auto ofUser = [order = std::move (order)]
    {
        const ZTSrv_Client::StRequest request (ZTSrv_Client::ofThisUser());
        order();
    };
    if (engineInitialised)
        ofUser();
    else
        waitingForStart.push_back (ofUser);
}

void ZTKVidurevApp::anotherInstanceStarted (const juce::String& commandLine)
{
    // Whoever waits for an answer still uses the tree. An order to quit does not wait for a person.
    const auto tokens = juce::StringArray::fromTokens (commandLine, true);
    if (ZTDialogs::isOpen() && tokens.contains ("-quit", true))
        systemRequestedQuit();
    else
        TreeChanges::run ([this, tokens] { HandleLaterLaunch (tokens); });
}

void ZTKVidurevApp::HandleLaterLaunch (const juce::StringArray& tokens)
{
    // A script may do it while somebody types elsewhere.
    const ZTWindowLayer::StQuietly quietly (! tokens.contains ("-clicked", true)
                                            && ! ZTWindowLayer::isUserHere());
    const bool isTest = CommandLine::isTestCommand (tokens), isSilent = tokens.contains ("-silent", true);
    silent = false;
    if (! isTest && ! isSilent)
        SetSilent (false);

    // It comes first, or it would take the keyboard from a question about a session on this line.
    if (! isTest && ! isSilent && ! HasOrder (tokens))
        ShowConsole();
    const bool handled = HandleCommandLine (tokens);
    if (quitRequested)
        systemRequestedQuit();
    else if (isTest && ! handled)
        ShowConsole();
}

void ZTKVidurevApp::ShowConsole()
{
    ShowRackWindows(); // the saved ones, the first time
    if (ZTDialogs::hasDisplay())
        ShowRackVidurev();
}

//======================================================================================================================
void ZTKVidurevApp::systemRequestedQuit()
{
    // An open question ends with the message loop. Only then does nobody use the tree any more, and shutdown()
    // can take it down.
    const ZTSrv_Client::StRequest nobodys (nullptr);
    if (ZTDialogs::isOpen())
        quit();
    else
        DiskLine::join ({ [] { quit(); }, {}, {}, false, true });
}

void ZTKVidurevApp::SaveState()
{
    if (! engineInitialised || std::exchange (stateSaved, true))
        return;
    const ZTFileOps::StDiskLater untilItIsOnDisk;
    DiskLine::finish();

    // Whoever waits for an answer still uses the tree. The mix of seconds ago is saved anyway.
    if (! ZTDialogs::isOpen())
    {
        if (auto* root = DMixer::GetRoot())
            root->EndOverridingApp();
        getSessionFileManager()->SaveLastUsedSession();
    }
    pipeServer->GetProjectMixes().finish();
    SaveRackPropertiesNow();
}

void ZTKVidurevApp::DoShutdown()
{
    if (quitting || ! engineInitialised)
        return;

    SaveState();
    automationPort.reset();
    ShutdownRack();
    server.shutdown();
    quitting = true;
    SendToConsoleShell (kEngineQuits);
    RemoveShellAppHooks();
    ShellPrograms::QuitVidurevShellIfRunning();
    Perform (kClosePlugInWindows);
    CloseRackWindows();

    UnregisterGlobalHotkeys();
    systemMenu.reset();
    PluginWindow::Cleanup();
    powerEvents.reset();
    RemovePropertyChangeListeners();

    gAppProperties.reset();
    juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
    lookAndFeel.reset();

    // The tree is still there and must not reach for a history that is gone.
    DMixer::SetUndoManager (nullptr);
    undoManager.reset();

    pipeServer.reset();
    DMixer::Cleanup();
    DMixer::UnregisterClientDataCallback (clientDataHandle);
}

//======================================================================================================================
std::unique_ptr<juce::XmlElement> ZTKVidurevApp::getClientData (DMixer::CMxObject*)
{
    return clientData != nullptr ? std::make_unique<juce::XmlElement> (*clientData) : nullptr;
}

void ZTKVidurevApp::setClientData (DMixer::CMxObject*, const juce::XmlElement& element)
{
    if (&element != clientData.get())
        clientData = std::make_unique<juce::XmlElement> (element);
}

void ZTKVidurevApp::PropertyChangedCallback (DMixer::Property property, const DMixer::PropValue& value, void*)
{
    const auto command = value.GetInt64();
    if (property != DMixer::kPropAppCommand || ! AppCommand::IsForMixerEngine (command))
        return;

    // Which page of the settings is seen is the user's choice, but for those that he asks for by their name.
    Perform ((juce::CommandID) AppCommand::CommandOf (command));
    if (AppCommand::SenderOf (command) == AppCommand::kCoreAudioPanel)
        if (auto* const window = ShowRackSettings())
            window->GetSelection()->SetSettingsDisplay (kSettingsHardware);
}
