#include "shared/ApplicationCommands.h"

namespace
{
using namespace ApplicationCommands;

constexpr int cmd = juce::ModifierKeys::commandModifier;
constexpr int opt = juce::ModifierKeys::altModifier;
constexpr int shift = juce::ModifierKeys::shiftModifier;
constexpr int ctrl = juce::ModifierKeys::ctrlModifier;

struct Row
{
    juce::CommandID id;
    const char* shortName;
    const char* description;
    const char* category;
    char key; // 0: none
    int modifiers;
};

constexpr Row rows[] = {
    { kQuit, "Quit", "Quit console and mixer server", "General", 'Q', ctrl | opt | cmd },
    { kOpenSession, "Open Session...", "Open session file", "Files", 'O', cmd },
    { kSaveSession, "Save Session", "Save session to current file", "Files", 'S', cmd },
    { kSaveSessionAs, "Save Session As...", "Save session to file", "Files", 'S', shift | cmd },
    { kOpenPendingSession, "Open Session...", "Open session file", "Files", 0, 0 },
    { kNewSession, "New Session", "Creates a new session", "Files", 'N', cmd },
    { kOpenDefaultSession, "Open Session...", "Open session file", "Files", 0, 0 },
    { kUndo, "Undo", "Undoes the last operation", "Undo", 'Z', cmd },
    { kRedo, "Redo", "Redoes the last operation", "Undo", 'Z', shift | cmd },
    { kShowSettings, "Settings", "Open settings dialog", "Settings", ',', cmd },
    { kCloseSettings, "Close Settings Window", "Closes settings window", "Settings", 0, 0 },
    { kShowMixerWindow, "Show Mixer Window", "Shows main console mixer window", "Windows", 'M', cmd },
    { kShowRackWindows, "Show Rack Windows", "Shows Rack windows", "Windows", 0, 0 },
    { kShowRackSettings, "Show Rack Settings", "Shows Rack Settings", "Windows", 0, 0 },
    { kCloseRackWindows, "Close Rack Windows", "Close Rack Windows", "Misc", 'W', cmd },
    { kNewRackWindow, "New Rack Window", "Creates a new Rack window", "Windows", 0, 0 },
    { kCloseMixerWindow, "Close Mixer Window", "Closes main console mixer window", "Windows", 0, 0 },
    { kFitMixerWindow, "Fit Mixer Window To Screen", "Resizes the Mixer Window to fit on the current screen",
      "Windows", 'F', cmd },
    { kShowPlugInWindows, "Show Plug-In Editor Windows", "Shows all plug-in editor windows", "Windows", 'P',
      cmd },
    { kClosePlugInWindows, "Close All Plug-In Editor Windows", "Closes all plug-in editor windows", "Windows",
      'W', opt | cmd },
    { kLaunchMeter, "ZTK Meter", "Opens ZTK Meter", "System Menu", 0, 0 },
    { kAddLoginItem, "Add Login Item", "Adds mixer engine to login items", "Remote", 0, 0 },
    { kRemoveLoginItem, "Remove Login Item", "Removes mixer engine from login items", "Remote", 0, 0 },
    { kQuitConsoleShell, "Quit Vidurev Shell", "Quit Vidurev shell app", "Remote", 'Q', cmd },
    { kHideConsoleShell, "Hide Vidurev Shell", "Hide Vidurev shell app", "Remote", 'H', cmd },
    { kHideOthers, "Hide Others", "Hide other applications", "Remote", 'H', opt | cmd },
    { kEnterMixdownMode, "Enter Mixdown Mode",
      "Temporarily disables all plug-ins and ASIO inputs, so all DSP is available for regular ZTK plug-ins "
      "in your DAW",
      "Misc", 0, 0 },
    { kTwiddlePlugIns, "Twiddle Plug-ins", "Suspends and resumes all plug-ins (including input headers)",
      "Misc", 0, 0 },
    { kMetersPreFader, "Pre-Fader", "Configures metering to show levels before the fader", "Metering", 0, 0 },
    { kMetersPostFader, "Post-Fader", "Configures metering to show levels after the fader", "Metering", 0,
      0 },
    { kOpenDocumentation, "Open Documentation Folder", "Opens ZTK documentation folder", "Help", 0, 0 },
};
} // namespace

const juce::Array<juce::CommandID>& ApplicationCommands::GetListed()
{
    static const auto ids = []
    {
        juce::Array<juce::CommandID> all;
        for (const auto& row : rows)
            all.add (row.id);
        return all;
    }();
    return ids;
}

bool ApplicationCommands::Describe (juce::CommandID id, juce::ApplicationCommandInfo& info)
{
    for (const auto& row : rows)
    {
        if (row.id != id)
            continue;
        info.setInfo (juce::translate (row.shortName), juce::translate (row.description),
                      juce::translate (row.category), 0);
        if (row.key != 0)
            info.addDefaultKeypress (row.key, row.modifiers);
        return true;
    }
    return false;
}
