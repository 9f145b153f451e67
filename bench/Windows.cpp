// How long the console takes to appear, and what many windows leave behind.

#include "support/HiddenDisplay.h"
#include "support/PrivateHome.h"
#include "support/ToolkitLoop.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
double measureFirstPicture (juce::Component& window)
{
    const auto start = juce::Time::getMillisecondCounterHiRes();
    window.setVisible (true);
    window.getPeer()->performAnyPendingRepaintsNow();
    return juce::Time::getMillisecondCounterHiRes() - start;
}

/** What the program holds in memory, in KB. */
int getMemory()
{
    const auto status = juce::File ("/proc/self/status").loadFileAsString();
    return status.fromFirstOccurrenceOf ("VmRSS:", false, false).getIntValue();
}

void run()
{
    Rack_Application console;
    console.InitialiseRack (false);
    auto& manager = *console.GetWindowMgr();

    auto* window = manager.NewWindow();
    runFor (500);
    window->setVisible (false);
    runFor (100);

    juce::DocumentWindow empty ("Empty", juce::Colours::black, juce::DocumentWindow::allButtons);
    empty.setBounds (window->getBounds());
    std::printf ("first picture of an empty window: %6.1f ms\n", measureFirstPicture (empty));
    std::printf ("first picture of the console:     %6.1f ms\n", measureFirstPicture (*window));
    empty.setVisible (false);

    for (int i = 1; i <= 500; ++i)
    {
        manager.CloseWindow (manager.OpenInsertWindow (kAreaInput, i % 8, 0, true), false);
        runFor (1);
        if (i == 50 || i == 500)
            std::printf ("memory after %3d plug-in windows:   %6d KB\n", i, getMemory());
    }
    console.ShutdownRack();
}
} // namespace

int main()
{
    const PrivateHome home;
    if (! HiddenDisplay::get().isRunning())
    {
        std::fprintf (stderr, "There is no program for a hidden display.\n");
        return 1;
    }

    // As in a program of its own, the window system's complaints end nothing.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    juce::ScopedJuceInitialiser_GUI toolkit;
    run();
}
