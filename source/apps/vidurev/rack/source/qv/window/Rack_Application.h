#pragma once

#include "ZTToolkit.h"

/** The console's side of the program: opens, shows and closes its windows.

    The console has no windows so far; what asks for one is told so on standard error, once.
*/
class Rack_Application
{
public:
    virtual ~Rack_Application() = default;

    void InitialiseRack (bool firstStart);
    void ShutdownRack();

    /** The saved windows, or a new one. */
    void ShowRackWindows();
    void ShowRackVidurev();
    void ShowRackSettings();
    void NewRackWindow();
    void CloseRackWindows();

    /** Called on every movement of the mouse. */
    void RackTrackMouse();

    /** The channels that the console hides, or a void value as long as there is no console. */
    juce::var GetHiddenChannels();
};

/** Shows or hides all windows of the program. */
void ShowHideAllWindows (bool show);
