#pragma once

/** What programs do right now with the interfaces as a sound card. Programs with DSP plug-ins have sessions of their own
    (CZTK2Info::HostSession).
*/
struct SoundCardUse
{
    bool isPlaying = false, isRecording = false;

    /** Asks the driver. Nobody does anything when there is none, or no interface. */
    static SoundCardUse read();
};
