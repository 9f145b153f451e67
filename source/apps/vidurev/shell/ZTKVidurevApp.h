#pragma once

#include "engine/commands/CMxUndoManager.h"
#include "engine/root/DMixer.h"
#include "engine/session/SessionFileManager.h"
#include "look/ZTKLookAndFeel.h"
#include "platform/app/ZTInstanceLink.h"
#include "platform/app/ZTPowerEvents.h"
#include "platform/app/ZTTermination.h"
#include "platform/ZTVersion.h"
#include "rack/source/qv/window/Rack_Application.h"
#include "server/mixer/CMxNtwk_Server.h"
#include "server/pipe/PipeServer.h"
#include "shared/PropertyChangeListener.h"
#include "shell/CommandLine.h"
#include "shell/StDiskInBackground.h"
#include "shell/SystemMenu.h"
#include "shell/ZTKAppLoginItem.h"
#include "shell/ZTKHotKeysApp.h"
#include "shell/ZTKMacShellApp.h"

/** The program ZT Mixer Engine: starts and stops the engine, its servers and the shell around them in a
    fixed order, and carries out the program's commands, whoever sends them. */
class ZTKVidurevApp : public juce::JUCEApplication,
                      public PropertyChangeListener,
                      public DMixer::ClientDataCallback,
                      public ZTKMacShellApp,
                      public ZTKHotKeysApp,
                      public ZTKAppLoginItem,
                      public Rack_Application
{
public:
    ZTKVidurevApp();
    ~ZTKVidurevApp() override;

    //==================================================================================================================
    const juce::String getApplicationName() override { return "Vidurev"; }
    const juce::String getApplicationVersion() override { return ZTVersion::text; }

    /** The toolkit's way to a running instance does nothing on this system, so instances find each other
        through a link of their own. */
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String& commandLine) override;
    void shutdown() override { DoShutdown(); }
    void anotherInstanceStarted (const juce::String& commandLine) override;
    void systemRequestedQuit() override;

    juce::ApplicationCommandTarget* getNextCommandTarget() override { return nullptr; }
    void getAllCommands (juce::Array<juce::CommandID>&) override;
    void getCommandInfo (juce::CommandID, juce::ApplicationCommandInfo&) override;
    bool perform (const InvocationInfo&) override;

    bool IsQuitting() const { return quitting; }

    /** The engine goes on when its windows are closed. */
    bool CanQuit() override { return false; }

private:
    void TellThatThereIsNoWindow();
    void StartUp (const juce::StringArray& tokens);
    void PrepareProgram();
    void StartEngine();

    /** True when something on the line was an order rather than an option. */
    bool HandleCommandLine (const juce::StringArray& tokens);
    bool CarryOut (const CommandLine::Option&);
    void HandleLaterLaunch (const juce::StringArray& tokens);
    /** At once, or at the end of start-up. */
    void DoWhenStarted (std::function<void()> order);
    /** What the next start begins with, once. */
    void SaveState();
    void DoShutdown();

    bool Perform (juce::CommandID);
    void ComeToFront();
    static void SetSilent (bool isSilent);
    void ShowConsole();
    void RemoteVidurevShellLaunched();
    void CloseAllWindowsOnRequest();
    void OpenDefaultSession();
    void SendToConsoleShell (juce::CommandID);
    void CacheHiddenChannels();

    void PropertyChangedCallback (DMixer::Property, const DMixer::PropValue&, void* object) override;

    std::unique_ptr<juce::XmlElement> getClientData (DMixer::CMxObject* root) override;
    juce::String getClientDataID() override { return "Vidurev_Application"; }
    void setClientData (DMixer::CMxObject* root, const juce::XmlElement&) override;

    void LastRackWindowClosed() override { macShell_LastWindowClosed(); }
    bool macShell_IsQuitting() override { return quitting; }
    void macShell_LastWindowClosed() override;
    void macShell_LaunchVidurevShellIfNotRunning() override;
    void HandleGlobalHotkey (tGlobalHotkey) override;

    ZTInstanceLink instanceLink{ "zt-mixer-engine" };
    std::unique_ptr<StDiskInBackground> diskInBackground;
    std::unique_ptr<ZTTermination> termination;
    std::unique_ptr<ZTPowerEvents> powerEvents;
    std::unique_ptr<ZTKLookAndFeel> lookAndFeel;
    std::unique_ptr<CMxUndoManager> undoManager;
    std::unique_ptr<SystemMenu> systemMenu;
    std::unique_ptr<PipeServer> pipeServer;
    CMxNtwk_Server server;
    std::shared_ptr<void> automationPort; ///< for tests

    std::unique_ptr<juce::XmlElement> clientData;
    std::uint64_t clientDataHandle = 0;

    std::vector<std::function<void()>> waitingForStart;

    bool silent = true;
    bool quitRequested = false;
    bool engineInitialised = false;
    bool stateSaved = false;
    bool quitting = false;
    bool closingOnRequest = false;
    bool lastWindowClosedEarly = false;
    bool modalAtShellLaunch = false;

    JUCE_DECLARE_NON_COPYABLE (ZTKVidurevApp)
};
