#include "shell/ZTKVidurevApp.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/EngineLife.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/app/ZTDialogs.h"
#include "platform/ZTFolders.h"
#include "shared/ProgramGlobals.h"
#include "shell/AppCommand.h"
#include "shell/ApplicationCommands.h"
#include "shell/services/MixerPluginManager.h"
#include "shell/services/PluginWindow.h"
#include "shell/services/StPluginBarDisabled.h"
#include "shell/ShellPrograms.h"
#include "shell/TestCommands.h"

using namespace ApplicationCommands;

namespace
{
std::unique_ptr<juce::PropertiesFile> OpenProgramSettings()
{
    juce::PropertiesFile::Options options;
    options.storageFormat = juce::PropertiesFile::storeAsXML;
    options.millisecondsBeforeSaving = 0;
    const juce::File folder{ juce::String (ZTFolders::preferences()) };
    return std::make_unique<juce::PropertiesFile> (folder.getChildFile ("Vidurev.ini"), options);
}

bool IsSessionFile (const juce::File& file)
{
    return file.hasFileExtension (SessionFileManager::extension) && file.existsAsFile();
}

juce::File FileNamedBy (const juce::String& token)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (token.unquoted());
}

/** Options that order a command, and what they order. */
constexpr struct
{
    const char* option;
    juce::CommandID command;
} orders[] = { { "-config", kShowSettings },
               { "-newwindow", kNewRackWindow },
               { "-newsesion", kNewSession },
               { "-defaultsession", kOpenDefaultSession } };

/** This one comes with a value that means nothing here either. */
constexpr auto optionWithValue = "-NSDocumentRevisionsDebugMode";
} // namespace

ZTKVidurevApp::ZTKVidurevApp() { gSessionFileManager = new SessionFileManager; }

ZTKVidurevApp::~ZTKVidurevApp()
{
    delete std::exchange (gSessionFileManager, nullptr);
    gCommandManager.reset();
}

//======================================================================================================================
void ZTKVidurevApp::initialise (const juce::String& commandLine)
{
    if (! instanceLink.becomeFirst ([this] (const juce::String& line) { anotherInstanceStarted (line); }))
    {
        const bool reached = instanceLink.handOver (commandLine);
        if (! reached)
            std::fprintf (stderr, "ZT Mixer Engine runs already but does not answer; nothing was done.\n");
        setApplicationReturnValue (reached ? 0 : 1);
        quit();
        return;
    }
    StartUp (commandLine);
}

void ZTKVidurevApp::StartUp (const juce::String& commandLine)
{
    termination = std::make_unique<ZTTermination> ([this] { systemRequestedQuit(); });
    powerEvents =
        std::make_unique<ZTPowerEvents> ([] { DMixer::SystemSleep(); }, [] { DMixer::SystemWake(); });

    lookAndFeel = std::make_unique<juce::LookAndFeel_V4>();
    juce::LookAndFeel::setDefaultLookAndFeel (lookAndFeel.get());
    gAppProperties = OpenProgramSettings();
    gCommandManager = std::make_unique<juce::ApplicationCommandManager>();
    gCommandManager->registerAllCommandsForTarget (this);
    gCommandManager->setFirstCommandTarget (this);
    StPluginBarDisabled::setDefault (false);
    PluginWindow::Initialize ({ gAppProperties.get(), gCommandManager.get(),
                                [] (const juce::KeyPress& key) { ShellPrograms::SendKeyToDAW (key); } });

    const auto waitingForEngine = HandleEarlyOptions (juce::StringArray::fromTokens (commandLine, true));
    if (quitRequested)
    {
        gCommandManager.reset();
        quit();
        return;
    }

    undoManager = std::make_unique<CMxUndoManager>();
    DMixer::SetUndoManager (undoManager.get());
    InstallShellAppHooks();
    DMixer::RegisterClientDataCallback (this, clientDataHandle);

    DMixer::Initialize();
    engineInitialised = true;

    if (auto* root = DMixer::GetRoot())
        AddPropertyChangedCallback (DMixer::kPropAppCommand, root);
    if (ZTDialogs::canAsk())
        systemMenu =
            std::make_unique<SystemMenu> (gAppProperties->getBoolValue ("SystemMenuHasQuitItem", false));
    if (gAppProperties->getBoolValue ("EnableGlobalHotkeys", true))
        RegisterGlobalHotkeys();

    server.initialize();

    InitialiseRack (false);
    if (! silent)
        ShowRackWindows();
    CacheHiddenChannels();
    HandleCommandLine (waitingForEngine);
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
juce::StringArray ZTKVidurevApp::HandleEarlyOptions (const juce::StringArray& tokens)
{
    juce::StringArray later;
    for (const auto& token : tokens)
    {
        if (token.equalsIgnoreCase ("-silent"))
            ZTDialogs::setSilent (true);
        else if (token.equalsIgnoreCase ("-quit"))
            quitRequested = true;
        else if (token.equalsIgnoreCase ("-addlogin") || token.equalsIgnoreCase ("-removelogin"))
            HandleCommandLine (token);
        else
            later.add (token);
    }
    return later;
}

bool ZTKVidurevApp::HandleCommandLine (const juce::StringArray& tokens)
{
    if (tokens.size() >= 2 && tokens[0].equalsIgnoreCase ("-test"))
        return HandleTestProgramCommand (tokens);

    bool handled = false;
    for (int i = 0; i < tokens.size(); ++i)
    {
        const auto& token = tokens[i];
        const auto order =
            std::find_if (std::begin (orders), std::end (orders),
                          [&] (const auto& row) { return token.equalsIgnoreCase (row.option); });
        if (order != std::end (orders))
        {
            gCommandManager->invokeDirectly (order->command, false);
            handled = true;
        }
        else if (token.equalsIgnoreCase ("-silent"))
        {
            silent = true;
        }
        else if (token.equalsIgnoreCase ("-quit"))
        {
            quitRequested = handled = true;
        }
        else if (token.equalsIgnoreCase ("-addlogin"))
        {
            // The scan takes its time, better now than at the first login.
            AddAppToLoginItems();
            MixerPluginManager::getInstance();
            quitRequested = handled = true;
        }
        else if (token.equalsIgnoreCase ("-removelogin"))
        {
            RemoveAppFromLoginItems();
            quitRequested = handled = true;
        }
        else if (token.equalsIgnoreCase (optionWithValue))
        {
            ++i;
        }
        else if (const auto file = FileNamedBy (token); IsSessionFile (file))
        {
            getSessionFileManager()->OpenFileFromUser (file, true);
        }
    }
    return handled;
}

void ZTKVidurevApp::anotherInstanceStarted (const juce::String& commandLine)
{
    if (quitting)
        return;
    silent = false;
    const auto tokens = juce::StringArray::fromTokens (commandLine, true);
    const bool handled = ! tokens.isEmpty() && HandleCommandLine (tokens);

    if (quitRequested)
        systemRequestedQuit();
    else if (tokens.isEmpty() || (! handled && ! silent))
        ShowRackVidurev();
}

//======================================================================================================================
void ZTKVidurevApp::systemRequestedQuit()
{
    DoShutdown();
    quit();
}

void ZTKVidurevApp::DoShutdown()
{
    if (quitting || ! engineInitialised)
        return;

    if (auto* root = DMixer::GetRoot())
        root->EndOverridingApp();
    getSessionFileManager()->SaveLastUsedSession();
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
    if (property == DMixer::kPropAppCommand && AppCommand::IsForMixerEngine (command))
        Perform ((juce::CommandID) AppCommand::CommandOf (command));
}
