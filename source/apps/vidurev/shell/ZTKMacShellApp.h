#pragma once

#include "ZTToolkit.h"

/** Ties the program's windows to the console shell program: whenever the engine comes to the front, the
    shell is started unless it runs. */
class ZTKMacShellApp : private juce::FocusChangeListener
{
public:
    ~ZTKMacShellApp() override;

    void InstallShellAppHooks();
    void RemoveShellAppHooks();

    void ActivateAllWindows();
    void HideAllWindows();
    void ShowAllWindows(); ///< those that HideAllWindows has hidden

protected:
    virtual bool macShell_IsQuitting() = 0;
    virtual void macShell_LastWindowClosed() = 0;
    virtual void macShell_LaunchVidurevShellIfNotRunning() = 0;

private:
    void globalFocusChanged (juce::Component*) override;

    bool installed = false;
    bool wasInFront = false;
    bool hidden = false;
};
