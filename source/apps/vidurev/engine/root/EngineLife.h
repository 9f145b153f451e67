#pragma once

#include "engine/root/DMixer.h"

/** The engine's life. All of it runs on the message thread. */
namespace DMixer
{
/** Starts the engine: settings, device services, the tree with the last-used session, the two timers. No
    step's failure stops the later ones. */
void Initialize();

/** Takes everything down again; does nothing before Initialize has ended. */
void Cleanup();

/** The part of the two that makes the device list, the device identifier and GetZTK2Info work. */
void OpenDeviceServices();
void CloseDeviceServices();

/** The computer is about to sleep. */
void SystemSleep();
void SystemWake();

/** Waits until a unit that has just come online is ready, for a limited time, and shows a message meanwhile,
    when somebody can see it. The timers can be stopped for as long. */
void ConnectToHardware (const juce::String& deviceName, bool disableTimers, std::function<bool()> isReady);

/** Suspends all plug-ins and resumes them at once, which frees one that hangs. */
void TwiddlePlugins();

/** Disables all plug-ins for as long as a message is shown. */
void EnterMixdownMode();
} // namespace DMixer
