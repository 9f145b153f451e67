#pragma once

#include "meter/window/ZTKMeterMainWindow.h"
#include "meter/ZTKMeterApp.h"
#include "support/HiddenDisplay.h"
#include "support/ToolkitLoop.h"

/** The meter program in this process, started and ended as usual. It needs a display. */
class RunningMeter
{
public:
    RunningMeter() { app.initialise ({}); }
    ~RunningMeter() { app.shutdown(); }

    /** A part of the window or of a dialog, by the text or name that it shows; null when nobody can see it. */
    static juce::Component* findShown (const juce::String& name)
    {
        for (int i = juce::Desktop::getInstance().getNumComponents(); --i >= 0;)
            if (auto* const found = find (*juce::Desktop::getInstance().getComponent (i), name))
                return found;
        return nullptr;
    }

    ZTKMeterApp app;

private:
    static juce::Component* find (juce::Component& component, const juce::String& name)
    {
        if (component.isShowing() && component.getName() == name)
            return &component;
        for (auto* const child : component.getChildren())
            if (auto* const found = find (*child, name))
                return found;
        return nullptr;
    }
};
