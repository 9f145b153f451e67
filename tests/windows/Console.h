#pragma once

#include "client/MxClnt_Mixer.h"
#include "support/HiddenDisplay.h"
#include "support/ToolkitLoop.h"
#include "window/Rack_Application.h"
#include "window/Rack_MIDI.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"
#include <gtest/gtest.h>

/** The console as the program runs it, with nobody at the other end: what its mixer looks like is set by the test. */
class Console : public Rack_Application
{
public:
    Console() { InitialiseRack (false); }
    ~Console() override { ShutdownRack(); }

    /** Inputs that are all there, of which some pairs are linked. */
    void setInputs (int count, const std::set<int>& linked = {})
    {
        GetMixer()->SetNumInputs (count);
        for (int i = 0; i < count; ++i)
        {
            GetMixer()->SetActive (kAreaInput, i, linked.count (i - 1) == 0);
            GetMixer()->SetStereo (kAreaInput, i, linked.count (i) != 0, false);
        }
    }
};
