#include "rack/source/qv/window/Rack_Application.h"

namespace
{
void TellThatThereIsNoConsole()
{
    static bool told = false;
    if (! std::exchange (told, true))
        std::fprintf (stderr,
                      "There is no console window in this version; the mixer is served on the network.\n");
}
} // namespace

void Rack_Application::InitialiseRack (bool) {}
void Rack_Application::ShutdownRack() {}
void Rack_Application::ShowRackWindows() { TellThatThereIsNoConsole(); }
void Rack_Application::ShowRackVidurev() { TellThatThereIsNoConsole(); }
void Rack_Application::ShowRackSettings() { TellThatThereIsNoConsole(); }
void Rack_Application::NewRackWindow() { TellThatThereIsNoConsole(); }
void Rack_Application::CloseRackWindows() {}
void Rack_Application::RackTrackMouse() {}
juce::var Rack_Application::GetHiddenChannels() { return {}; }

void ShowHideAllWindows (bool show)
{
    for (int i = juce::TopLevelWindow::getNumTopLevelWindows(); --i >= 0;)
        if (auto* window = juce::TopLevelWindow::getTopLevelWindow (i))
            window->setVisible (show);
}
