#pragma once

/** What the configuration page says of its controls. */
namespace ZTKConfigurationHelp
{
constexpr auto loadLimit = "Determines the maximum ZTK DSP load allowed.\n\n"
                           "If audio performance issues such as dropouts, stuttering, and/or crackles occur, "
                           "lowering the value may improve these symptoms.\n\n"
                           "The default value is 100%.";

constexpr auto extraBuffering =
    "Adds an additional 64 samples of latency for increased audio application compatibility.\n\n"
    "When using certain audio applications, this setting can be disabled for reduced latency. If the "
    "application is incompatible when disabled, ZTK plug-ins will display a dialog indicating that this "
    "setting is required.\n\n"
    "Changes to this setting do not take effect until all open audio sessions are closed. The setting is "
    "enabled by default.";

constexpr auto loadLock =
    "Reserves the maximum ZTK DSP load required by each ZTK plug-in, even if certain plug-in features are "
    "disabled. Ensures there will always be enough DSP if those features are later enabled, or when "
    "automating parameters that affect the DSP load.\n\n"
    "Disabling LoadLock increases available ZTK DSP by turning off unused features in certain plug-ins, but "
    "may cause problems with previously saved sessions, or when automating parameters that affect the DSP "
    "load.\n\n"
    "Changes to this setting do not take effect until all open audio sessions are closed. The setting is "
    "enabled by default.";

constexpr auto auBypass =
    "Unloads ZTK Audio Units plug-ins during dynamic bypassing. When enabled, ZTK DSP usage may be reduced, "
    "but the possibility of audio glitches during playback is increased.\n\n"
    "Dynamic bypassing is used by some Audio Units applications when plug-ins are not being used during "
    "playback (for example, when no audio is present at the current playback position).\n\n"
    "Changes to this setting do not take effect until all open audio sessions are closed. The setting is "
    "disabled by default.";

constexpr auto logicLiveMode =
    "Reduces latency on all tracks containing ZTK plug-ins when Software Monitoring is used in Logic Pro.\n\n"
    "On multi-processor machines, Logic's live mode forces all native (non-ZTK) plug-ins on tracks "
    "containing ZTK plug-ins, and any aux/buses fed by those tracks, to run on a single processor. To allow "
    "native plug-ins to run on all processors under these conditions, deactivate this setting.\n\n"
    "Changes to this setting do not take effect until all open audio sessions are closed. The setting is "
    "disabled by default.";

constexpr auto controlsMode =
    "Determines how ZTK plug-in control knobs respond to adjustment.\n\n"
    "Knobs either respond to horizontal or vertical movement like a slider (Linear), or to rotary movement "
    "like a physical knob (Circular and Relative Circular).\n\n"
    "In Circular mode, knobs jump to the clicked position. In Relative Circular mode, knobs move relative to "
    "its initial value.\n\n"
    "Changes to this setting do not take effect until the ZTK plug-in window is closed. The default value is "
    "Linear.";

constexpr auto controlsModeCaption =
    "Determines how ZTK Brannic Plug-In parameter knobs respond to adjustment. Knobs either respond to "
    "horizontal or vertical movement like a slider (Linear), or to rotary movement like a physical knob "
    "(Circular and Relative Circular). In Circular mode the knob jumps to the clicked position, while in "
    "Relative Circular it moves relative to its initial value.\n\n"
    "You must close and re-open the plug-in editor window in order for changes to take effect.";

constexpr auto resetModifier = "Holding the specified modifier key while clicking a ZTK plug-in control will "
                               "toggle between the value of the control when the ZTK plug-in window was "
                               "opened and its last edited value. The default value is Command.";

constexpr auto useHostSetting =
    "When checked, the control mode setting of the audio application overrides the Controls Mode value set "
    "at left (if this feature is available in the audio application).\n\n"
    "The setting is disabled by default.";

constexpr auto usageStatistics =
    "Check this box to help make ZTK software better.\n\n"
    "If checked, statistics will be periodically sent to Zentara Audio in the interest of product "
    "improvement. These statistics are minimal, and do not impact your system performance.\n\n"
    "If this box is unchecked, statistics are not sent.";
} // namespace ZTKConfigurationHelp
