#pragma once

/** What the FireWire page says of its controls. */
namespace ZTKFirewireHelp
{
constexpr auto linkSpeed =
    "Displays the current FireWire link speed between the computer and the ZTK FireWire device.\n\n"
    "To maximize ZTK plug-in counts, use FireWire 800-to-800 connections whenever possible.\n\n"
    "To maximize ZTK plug-in counts with mixed FireWire 800/400 systems, ensure the Current Link Speed is "
    "FireWire 800, then connect FireWire 400 devices to the extra port on the ZTK FireWire device.";

constexpr auto targetSpeed =
    "Sets the target FireWire link speed of the ZTK FireWire device connection.\n\n"
    "In some cases, selecting 400 may result in more stable performance even with FireWire 800 connections. "
    "Results vary depending on the FireWire chipset in the computer.\n\n"
    "This setting cannot be changed while ZTK plug-ins are loaded.\n\n"
    "Changes to this setting do not take effect until all open audio sessions are closed. The default value "
    "is 800.";

constexpr auto buffering =
    "Adjusts overall FireWire performance. Set to Normal for less latency. Set to Safeguard if computer "
    "processor spikes occur when using ZTK plug-ins that have high DSP requirements.\n\n"
    "Changes to this setting do not take effect until all open audio sessions are closed. The default value "
    "is Normal.";

constexpr auto bandwidth =
    "Determines how much of the available FireWire bandwidth is allocated to ZTK plug-in streams.\n\n"
    "Limiting the percentage ensures that a certain amount of bandwidth is available for other FireWire "
    "devices on the same FireWire bus as the ZTK device.\n\n"
    "This setting cannot be changed while ZTK plug-ins are loaded, and changes to this setting do not take "
    "effect until all open audio sessions are closed. The default value is 65%.";

constexpr auto maxPlugins =
    "Displays the approximate maximum number of stereo ZTK plug-ins that can run simultaneously.\n\n"
    "The number displayed here varies based on the FireWire Link Speed, the ZTK Bandwidth Allocation, the "
    "amount of FireWire bandwidth used by non-ZTK devices, and the \"At the following sample rate:\" setting "
    "at right.";

constexpr auto sampleRate =
    "Calculates the approximate maximum amount of stereo ZTK plug-ins that can be loaded on ZTK FireWire "
    "device(s) at the selected sample rate. After changing the value, the approximate maximum count is shown "
    "in the \"Max Stereo Plug-Ins\" display at left.\n\n"
    "Note: This setting does not change the operating sample rate of the ZTK system (the plug-in calculator "
    "does not effect ZTK FireWire or DSP performance in any way).";

constexpr auto usedByPlugins =
    "Displays the amount of FireWire bandwidth currently used by loaded ZTK plug-ins.";

constexpr auto usedByOthers = "Displays the amount of FireWire bandwidth currently used by audio devices "
                              "(typically, audio interface I/O streams).";

constexpr auto busMeter = "Indicates the amount, for Bus %d, of available FireWire bandwidth that is "
                          "currently allocated for ZTK plug-ins (green), currently used by loaded ZTK "
                          "plug-ins (blue), and currently used by audio devices (orange).";
} // namespace ZTKFirewireHelp
