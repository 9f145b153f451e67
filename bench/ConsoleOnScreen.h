#pragma once

#include "OnScreen.h"
#include "support/HiddenDisplay.h"
#include "support/MixerTree.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"

/** A benchmark's main program: measures on a display, with a console whose mixer has so many inputs. With 0 there is a real
    one, which ZT_MIXER_SERVER names. */
template <typename Measure>
inline int runWithConsole (int inputs, Measure&& measureWith)
{
    // Only programs of their own forgive the display its complaints.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    if (! HiddenDisplay::get().isRunning())
    {
        std::printf ("There is no display here.\n");
        return 0;
    }

    Rack_Application console;
    console.InitialiseRack (false);
    if (inputs > 0)
        MixerTree::load (console, inputs);
    {
        Rack_Window window (console);
        measureWith (console, window);
    }
    console.ShutdownRack();
    return 0;
}
