#pragma once

#include "shared/ZTPlugInInstance.h"

/** Deletes a plug-in one second from now, when no editor or callback refers to it any more, and itself with
    it. */
class DelayedPluginDeleter : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    explicit DelayedPluginDeleter (std::unique_ptr<ZTPlugInInstance> plugIn) : m_plugIn (std::move (plugIn))
    {
        startTimer (1000);
    }

private:
    void timerCallback() override { delete this; }

    std::unique_ptr<ZTPlugInInstance> m_plugIn;
};
