#pragma once

#include "ZTToolkit.h"

/** The program's commands, as menus, keys and other programs name them. */
namespace ApplicationCommands
{
enum : juce::CommandID
{
    kQuit = 0x1001,
    kOpenSession = 0x2100,
    kSaveSession = 0x2101,
    kSaveSessionAs = 0x2102,
    kOpenPendingSession = 0x2103,
    kNewSession = 0x2104,
    kOpenDefaultSession = 0x2105,
    kUndo = 0x3000,
    kRedo = 0x3001,
    kShowSettings = 0x4000,
    kCloseSettings = 0x4001,
    kShowMixerWindow = 0x5000,
    kCloseMixerWindow = 0x5001,
    kShowPlugInWindows = 0x5002,
    kClosePlugInWindows = 0x5003,
    kFitMixerWindow = 0x5004,
    kShowRackWindows = 0x5005,
    kShowRackSettings = 0x5006,
    kCloseRackWindows = 0x5007,
    kNewRackWindow = 0x5008,
    kLaunchMeter = 0x6000,
    kAddLoginItem = 0x7000,
    kRemoveLoginItem = 0x7001,
    kActivate = 0x8000,
    kConsoleShellLaunched = 0x8001,
    kCloseAllWindows = 0x8002,
    kConsoleShellReady = 0x8003,
    kCheckFocus = 0x8004,
    kHideAllWindows = 0x8005,
    kShowAllWindows = 0x8006,
    kQuitConsoleShell = 0x9000,
    kEngineQuits = 0x9001,
    kHideConsoleShell = 0x9002,
    kHideOthers = 0x9003,
    kEnterMixdownMode = 0x10000,
    kTwiddlePlugIns = 0x10001,
    kMetersPreFader = 0x11000,
    kMetersPostFader = 0x11001,
    kOpenDocumentation = 0x13000
};

/** In the order in which they are listed. Those that only other programs send are not among them. */
const juce::Array<juce::CommandID>& GetListed();

/** Fills in names and default key; false for a command that is not listed. */
bool Describe (juce::CommandID, juce::ApplicationCommandInfo&);
} // namespace ApplicationCommands
