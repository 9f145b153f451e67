#pragma once

class CMxBase;

/** The arithmetic that inputs, buses, outputs and meters share.

    Levels are in dB, -144 being silence; gains are linear. Gains are worked out in double precision and
    rounded once, so that a unit receives the same bits whoever sends them.
*/
namespace ChannelMath
{
constexpr float kSilenceDB = -144.0f;
constexpr float kMeterFloorDB = -77.0f;

/** The gain of a level: 0 at silence and below, and for a level that is not a number. */
float linearGain (float dB);

/** The level of a linear amplitude as meters show it: silence up to 0.0001. */
float meterLevel (float amplitude);

/** Whether a metered level lights the clip indicator. */
bool isClipping (float dB);

/** The gains with which one channel feeds the left and the right side of a bus. */
struct PanPair
{
    float left = 1.0f;
    float right = 1.0f;
};

/** Constant-power panning, -1 left to +1 right, 3 dB down in the middle. */
PanPair panLaw (float pan);

/** Whether a send follows the fader: its own override decides, and with -1 the switch of its mixer. */
constexpr bool isPostFader (int override, bool mixerSwitch)
{
    return override == 1 || (override == -1 && mixerSwitch);
}

/** The level of a send as it leaves the channel. */
constexpr float sendLevel (float levelDB, float faderDB, bool postFader)
{
    return postFader ? levelDB + faderDB : levelDB;
}

/** The position of the main fader for a level, and back. The channel's mixer decides which scale holds. */
float dBToMainFaderTaper (CMxBase& channel, float dB);
float mainFaderTaperTodB (CMxBase& channel, float position);

// How the DSP mixer wants its numbers.

/** A float parameter travels as its bit pattern. */
int floatBits (float value);
float floatOfBits (int bits);
/** 16-bit gain of the buses on FireWire units. */
int gainCode16 (float gain);
/** Level of a monitor or headphone output in half-dB steps, 0 below -95.5 dB and 192 at 0 dB. */
int monitorLevelCode (float dB);
/** Step of a preamp's analog gain. A custom preamp may also switch the gain stage off (0). */
int preampGainCode (float dB, bool customPreamp);
/** Code of the nearest instrument-input impedance. */
int hiZImpedanceCode (int ohms);
/** Nearest integer, a half going up. */
int roundHalfUp (double value);
} // namespace ChannelMath
