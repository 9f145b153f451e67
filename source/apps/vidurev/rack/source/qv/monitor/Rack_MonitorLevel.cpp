/*
 * Shows and sets the level of the current monitor output for whatever knob or readout is handed
 * in, so that different views behave alike. The output is looked up in the mixer at each call or
 * turn instead of being kept, so a change of output needs no new set-up here. A bypassed level
 * overrides the rest of the display: the text is "BYP", the knob is disabled at full and the ring
 * doesn't dim.
 */
#include "monitor/Rack_CalibratePopover.h"
#include "monitor/Rack_MonitorSection.h"
#include "strips/MeterScale.h"
#include "window/Rack_Preferences.h"
#include "window/SetShown.h"

juce::String Rack_MonitorSection::GetLevelText (float dB)
{
    // Turning in decibels stops at -96, so the lowest setting reads -INF, while -95 still reads as
    // a number.
    return dB < -95.9f ? juce::String ("-INF") : MeterScale::toText (dB) + " dB";
}

void Rack_MonitorSection::UpdateMonitorLevel (Rack_ApplicationRef& application, Rack_StaticText* readout,
                                              Rack_Knob* knob)
{
    auto& mixer = *application.GetMixer();
    const int monitor = mixer.monitorOutputChannel.Get();
    const bool isBypassed = mixer.ControlRoomPGABypass (monitor);

    // Either pointer may be null, for a caller that has just one of the two.
    if (readout != nullptr)
    {
        const auto& preferences = *application.GetPreferences();
        // The sound pressure reading drops its fraction, so 84.7 shows as 84, and it gives way to
        // -INF below -95.9 dB.
        const float dB = mixer.GetGainDB (kAreaOutput, monitor);
        if (isBypassed)
            readout->SetButtonText ("BYP");
        else if (preferences.monitorSPLMode && dB >= -95.9f)
            readout->SetButtonText (juce::String ((int) Rack_CalibratePopover::getdbSPL (
                                        preferences.monitorSPLOffset, preferences.monitorSPLSetPoint, dB))
                                    + " dB SPL");
        else
            readout->SetButtonText (GetLevelText (dB));
    }
    if (knob != nullptr)
    {
        knob->setEnabled (! isBypassed);
        SetShown (*knob, isBypassed ? 1.0 : mixer.GetGain (kAreaOutput, monitor));
    }
}

void Rack_MonitorSection::UpdateMonitorGainRings (Rack_ApplicationRef& application, Rack_Knob* knob,
                                                  bool dimPhase)
{
    auto& mixer = *application.GetMixer();
    const bool isBypassed = mixer.ControlRoomPGABypass (mixer.monitorOutputChannel.Get());
    const int alt = isBypassed ? 0 : mixer.GetAltMonitorSelection();
    // Mute outranks the alternative monitors: alternative 2 is "Monitor-Red" when muted and
    // "Monitor-Yellow" otherwise, with "-Dim" added in the dim phase.
    const juce::String colour = mixer.monitorMute.Get() ? "Red"
                                : alt == 1              ? "Amber"
                                : alt == 2              ? "Yellow"
                                                        : "Green";
    knob->SetKnobInfoID ("Monitor-" + colour + (dimPhase && ! isBypassed ? "-Dim" : ""));
}

void Rack_MonitorSection::TurnMonitorLevelInDecibels (MxClnt_Mixer& mixer, Rack_Knob& knob)
{
    // One notch is 1 dB, and from -0.4 a step up stops at 0. The handlers keep a reference, so the
    // mixer must outlive them.
    knob.onWheel = knob.onFineStep = [&mixer] (float notches)
    {
        const int monitor = mixer.monitorOutputChannel.Get();
        mixer.SetGainDB (kAreaOutput, monitor,
                         juce::jlimit (-96.0f, 0.0f, mixer.GetGainDB (kAreaOutput, monitor) + notches));
    };
}

void Rack_MonitorSection::SetMonitorLevel (MxClnt_Mixer& mixer, Rack_Knob& knob)
{
    const int monitor = mixer.monitorOutputChannel.Get();
    // A reset goes to the mixer as such, and the knob's own value isn't used.
    if (knob.SettingDefault())
        mixer.SetDefaultGain (kAreaOutput, monitor);
    else
        mixer.SetGain (kAreaOutput, monitor, (float) knob.getValue());
}
