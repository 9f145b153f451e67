// What ZTKVidurevApp does for each of its commands.

#include "engine/model/CMxMixerTree.h"
#include "engine/root/EngineLife.h"
#include "engine/services/PluginWindow.h"
#include "engine/session/CommandInTurn.h"
#include "engine/session/SessionAhead.h"
#include "platform/app/ZTDialogs.h"
#include "platform/ZTFolders.h"
#include "platform/ZTPrograms.h"
#include "server/tree/ZTSrv_Client.h"
#include "shared/AppCommand.h"
#include "shared/ApplicationCommands.h"
#include "shell/MonitorOutput.h"
#include "shell/ShellPrograms.h"
#include "shell/ZTKVidurevApp.h"

using namespace ApplicationCommands;

namespace
{
/** Clients follow the history through this counter, so the menu moves it just as they do. */
void StepThroughHistory (int step)
{
    // The step is added to the counter's present value: at 7, undo writes 6 and redo writes 8.
    // Without a root nothing happens.
    if (auto* root = CMxMixerTree::get().GetRoot())
        root->SetInt (DMixer::kPropUndoRedo, root->GetInt (DMixer::kPropUndoRedo) + step);
}
} // namespace

void ZTKVidurevApp::getAllCommands (juce::Array<juce::CommandID>& commands)
{
    // The toolkit's own commands go in first, and an id that is in both lists is entered once.
    JUCEApplication::getAllCommands (commands);
    for (const auto id : GetListed())
        commands.addIfNotAlreadyThere (id);
}

void ZTKVidurevApp::getCommandInfo (juce::CommandID id, juce::ApplicationCommandInfo& info)
{
    // Ids that Describe doesn't know get their description from the toolkit's base class.
    if (! Describe (id, info))
        return JUCEApplication::getCommandInfo (id, info);

    // Without an undo manager both commands show as inactive, so the pointer is tested before it
    // is asked.
    if (id == kUndo)
        info.setActive (undoManager != nullptr && undoManager->canUndo());
    if (id == kRedo)
        info.setActive (undoManager != nullptr && undoManager->canRedo());
}

/** By a menu or a key. A window may do it for a client. */
bool ZTKVidurevApp::perform (const InvocationInfo& info)
{
    const auto client = ZTSrv_Client::current();
    // Lives until the return, so whatever runs below counts as a request of the current client, or
    // of this user when there is none.
    const ZTSrv_Client::StRequest request (client != nullptr ? client : ZTSrv_Client::ofThisUser());
    // The base class is asked only when Perform answers false, so a command handled here is never
    // carried out twice.
    return Perform (info.commandID) || JUCEApplication::perform (info);
}

// True means that the id is known, not that its work succeeded: the cases don't look at the
// results of what they call. Only an id without a case gives false.
bool ZTKVidurevApp::Perform (juce::CommandID id)
{
    auto* sessions = getSessionFileManager();
    switch (id)
    {
        case kQuit:
            systemRequestedQuit();
            return true;

        case kOpenSession:
            CommandInTurn::post ("OpenSession");
            return true;
        case kSaveSession:
            CommandInTurn::post ("SaveSession");
            return true;
        case kSaveSessionAs:
            CommandInTurn::post ("SaveSessionAs");
            return true;
        case kOpenPendingSession:
            // A command id carries no path, so the file to open has to be waiting in the session
            // manager already.
            sessions->OpenFileFromUser (sessions->GetAsynchOpenFile(), true);
            return true;
        case kNewSession:
            CommandInTurn::post ("NewSession");
            return true;
        case kOpenDefaultSession:
            OpenDefaultSession();
            return true;

        case kUndo:
            StepThroughHistory (-1);
            return true;
        case kRedo:
            StepThroughHistory (1);
            return true;

        case kShowSettings:
        case kShowRackSettings:
            ComeToFront();
            ShowRackSettings();
            return true;
        case kShowMixerWindow:
        case kShowRackWindows:
            ComeToFront();
            ShowRackVidurev();
            return true;
        case kNewRackWindow:
            ComeToFront();
            NewRackWindow();
            return true;
        case kCloseRackWindows:
            CloseRackWindows();
            return true;
        case kShowPlugInWindows:
            PluginWindow::bringAllCurrentlyOpenWindowsToFront();
            return true;
        case kClosePlugInWindows:
            PluginWindow::closeAllCurrentlyOpenWindows (false);
            return true;

        case kLaunchMeter:
            ShellPrograms::LaunchMeter();
            return true;
        case kAddLoginItem:
            AddAppToLoginItems();
            return true;
        case kRemoveLoginItem:
            RemoveAppFromLoginItems();
            return true;
        case kQuitConsoleShell:
        case kHideOthers:
            SendToConsoleShell (id);
            return true;
        case kHideConsoleShell:
            SendToConsoleShell (id);
            // The message goes out in either case, but with no console process to act on it the
            // engine hides its own windows.
            if (ZTPrograms::findProcess (ZTPrograms::console) == 0)
                HideAllWindows();
            return true;

        case kEnterMixdownMode:
            DMixer::EnterMixdownMode();
            return true;
        case kTwiddlePlugIns:
            DMixer::TwiddlePlugins();
            return true;

        case kActivate:
            ActivateAllWindows();
            return true;
        case kConsoleShellLaunched:
            RemoteVidurevShellLaunched();
            return true;
        case kCloseAllWindows:
            CloseAllWindowsOnRequest();
            return true;
        case kConsoleShellReady:
            // Makes up for a last window that closed before the engine was initialised, as noted
            // by macShell_LastWindowClosed. The exchange comes first in the condition, so the note
            // is cleared even when silent is false and can't act on a later launch.
            if (std::exchange (lastWindowClosedEarly, false) && silent)
                SendToConsoleShell (kQuitConsoleShell);
            return true;
        case kHideAllWindows:
            HideAllWindows();
            return true;
        case kShowAllWindows:
            ShowAllWindows();
            return true;

        // Known, but the windows that they belong to see to it themselves.
        case kCheckFocus:
        case kCloseSettings:
        case kCloseMixerWindow:
        case kFitMixerWindow:
        case kMetersPreFader:
        case kMetersPostFader:
        case kOpenDocumentation:
            // Answering true keeps perform from passing these on to the base class.
            return true;

        default:
            return false;
    }
}

void ZTKVidurevApp::OpenDefaultSession()
{
    const auto file = juce::File (juce::String (ZTFolders::support())).getChildFile ("Default.ztkmix");
    // Whether the file exists is checked when the callback runs, not when the command arrives, and
    // a missing default leads to a new session. The callback holds its own copy of the file, so it
    // doesn't depend on this function's local variable.
    DiskLine::join (SessionAhead::open (file,
                                        [file]
                                        {
                                            if (file.existsAsFile())
                                                getSessionFileManager()->Open (file, true);
                                            else
                                                getSessionFileManager()->New (-1);
                                        }));
}

void ZTKVidurevApp::SendToConsoleShell (juce::CommandID command)
{
    // The message is a property of the root, made from the engine, the console shell and the
    // command. Without a root it is dropped, and the caller isn't told.
    if (auto* root = CMxMixerTree::get().GetRoot())
        root->SetInt64 (
            DMixer::kPropAppCommand,
            AppCommand::Make (AppCommand::kMixerEngine, AppCommand::kConsoleShell, (std::uint32_t) command));
}

//======================================================================================================================
/** Plug-ins have dialogs of their own in their library, which the program is linked with and tests are not. */
extern "C" __attribute__ ((weak)) void ZTK_SetSilent (bool isSilent);

void ZTKVidurevApp::SetSilent (bool isSilent)
{
    ZTDialogs::setSilent (isSilent);
    // A weak function that no library defines has a null address, so it must be tested before the
    // call.
    if (ZTK_SetSilent != nullptr)
        ZTK_SetSilent (isSilent);
}

/** Whoever wants to see a window can answer questions too. */
void ZTKVidurevApp::ComeToFront()
{
    SetSilent (false);
    ShellPrograms::BringAppToFront();
}

void ZTKVidurevApp::RemoteVidurevShellLaunched()
{
    ComeToFront();
    // Noted before the windows are shown: with a dialog open at this moment, the next report of a
    // last closed window is swallowed, and the one after it counts again.
    if (juce::ModalComponentManager::getInstance()->getNumModalComponents() > 0)
        modalAtShellLaunch = true;
    ShowRackWindows();
}

void ZTKVidurevApp::CloseAllWindowsOnRequest()
{
    // While this is set, macShell_LastWindowClosed returns early, so closing the windows on
    // request doesn't tell the console shell to quit. The setter puts it back to false however the
    // function is left.
    const juce::ScopedValueSetter<bool> closing (closingOnRequest, true, false);
    PluginWindow::closeAllCurrentlyOpenWindows (false);
    CloseRackWindows();
}

void ZTKVidurevApp::macShell_LastWindowClosed()
{
    // The exchange stands before the test of closingOnRequest so that the note from the shell
    // launch is used up either way.
    if (std::exchange (modalAtShellLaunch, false) || closingOnRequest)
        return;
    // Before the engine is initialised the message is put off; kConsoleShellReady picks it up.
    if (engineInitialised)
        SendToConsoleShell (kQuitConsoleShell);
    else
        lastWindowClosedEarly = true;
}

void ZTKVidurevApp::macShell_LaunchVidurevShellIfNotRunning()
{
    ShellPrograms::LaunchVidurevShellIfNotRunning();
}

void ZTKVidurevApp::HandleGlobalHotkey (tGlobalHotkey key)
{
    // From 0, 48 steps reach about 0.99998 and the 49th is cut off at 1.
    constexpr float step = 0.020833f;
    auto* monitor = FindMonitorOutput();
    if (monitor == nullptr)
        return;

    // Mute leaves the level alone, so unmuting returns to the same loudness.
    if (key == kHotkeyMute)
    {
        monitor->SetBool (DMixer::kPropMute, ! monitor->GetBool (DMixer::kPropMute));
        return;
    }
    const float level = monitor->GetFloat (DMixer::kPropCRMonitorLevelTapered);
    // Any key other than mute and volume up lowers the level. The limit keeps it in range: up from
    // 0.99 would give 1.010833 and is stored as 1, down from 0.01 is stored as 0.
    monitor->SetFloat (DMixer::kPropCRMonitorLevelTapered,
                       juce::jlimit (0.0f, 1.0f, key == kHotkeyVolumeUp ? level + step : level - step));
}
