#include "shell/ZTKMacShellApp.h"

#include "rack/source/qv/window/Rack_Application.h"
#include "shell/ShellPrograms.h"

ZTKMacShellApp::~ZTKMacShellApp() { RemoveShellAppHooks(); }

void ZTKMacShellApp::InstallShellAppHooks()
{
    if (! std::exchange (installed, true))
        juce::Desktop::getInstance().addFocusChangeListener (this);
}

void ZTKMacShellApp::RemoveShellAppHooks()
{
    if (std::exchange (installed, false))
        juce::Desktop::getInstance().removeFocusChangeListener (this);
}

void ZTKMacShellApp::globalFocusChanged (juce::Component*)
{
    const bool inFront = juce::Process::isForegroundProcess();
    if (inFront && ! std::exchange (wasInFront, inFront) && ! macShell_IsQuitting())
        macShell_LaunchVidurevShellIfNotRunning();
    wasInFront = inFront;
}

void ZTKMacShellApp::ActivateAllWindows()
{
    if (! juce::Process::isForegroundProcess())
        ShellPrograms::BringAppToFront();
}

void ZTKMacShellApp::HideAllWindows()
{
    hidden = true;
    ShowHideAllWindows (false);
}

void ZTKMacShellApp::ShowAllWindows()
{
    if (std::exchange (hidden, false))
        ShowHideAllWindows (true);
}
