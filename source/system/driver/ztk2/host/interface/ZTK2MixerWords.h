#pragma once

#include <cstdint>

// The words of an interface's mixer, as the engine, the driver and the card know them.

/** What can be set on one input: ZTK2SetMixerParam::a of kind kZTK2MixerInput. */
enum ZTK2InputParam : uint32_t
{
    kZTK2InputIsLine = 0,
    kZTK2InputPad = 1,
    kZTK2InputLink = 2,
    kZTK2Input48V = 3,
    kZTK2InputLowCut = 4,
    kZTK2InputScale = 5, ///< the bits of a float: -1 turns the phase
    kZTK2InputGain = 6,
    kZTK2InputImpedance = 7,
    kZTK2InputCustomPreamp = 8, ///< whether a plug-in takes the place of the unit's preamp
    kZTK2InputGainDisplay = 9,
    kZTK2InputGainKnob = 10,
    kZTK2InputOutputKnob = 11,
    kZTK2InputCleanOutputKnob = 12,
    kZTK2InputMeterOffset = 13,
    kZTK2InputOutputDisplay = 14,
    kZTK2InputCleanOutputDisplay = 15,
    kZTK2InputKnobSteps = 16,
    kZTK2InputHiZImpedance = 17,
    kZTK2InputSelectedKnob = 18,
    kZTK2InputDirectOutput = 19,
    kZTK2InputHiZ = 20,
    kZTK2InputFixedLine = 21,
    kZTK2InputSpan = 22 ///< the input whose DSP goes on with this one's plug-ins
};

/** What can be set on a unit as a whole: ZTK2SetMixerParam::a of kind kZTK2MixerOther. */
enum ZTK2UnitParam : uint32_t
{
    kZTK2UnitMonitorLevel = 1,
    kZTK2UnitPhonesLevel = 2,
    kZTK2UnitMonitorSwitches = 3, ///< bit 0 makes it mono, bit 1 mutes it; so with cues and auxes
    kZTK2UnitMonitorSource = 4,
    kZTK2UnitCue1Source = 5,
    kZTK2UnitCue1Switches = 6,
    kZTK2UnitCue2Source = 7,
    kZTK2UnitCue2Switches = 8,
    kZTK2UnitAux1Destination = 9,
    kZTK2UnitAux1Switches = 10,
    kZTK2UnitAux1Level = 11,
    kZTK2UnitAux1ToCue1 = 12,
    kZTK2UnitAux1ToCue2 = 13,
    kZTK2UnitAux2Destination = 14,
    kZTK2UnitAux2Switches = 15,
    kZTK2UnitAux2Level = 16,
    kZTK2UnitAux2ToCue1 = 17,
    kZTK2UnitAux2ToCue2 = 18,
    kZTK2UnitClipHold = 19,
    kZTK2UnitPeakHold = 20,
    kZTK2UnitPostFaderMeters = 21,
    kZTK2UnitLinePads = 25, ///< of outputs 8 and 9, and of the three pairs behind them
    kZTK2UnitLights = 29,
    kZTK2UnitMonitorToDigital = 30,
    kZTK2UnitRateConverterOff = 31,
    kZTK2UnitOutputsMuted = 32,
    kZTK2UnitMode = 33, ///< its place among the units, and what its optical ports are
    kZTK2UnitCue3Source = 34,
    kZTK2UnitCue3Switches = 35,
    kZTK2UnitCue4Source = 36,
    kZTK2UnitCue4Switches = 37,
    kZTK2UnitAux1ToCue3 = 38,
    kZTK2UnitAux1ToCue4 = 39,
    kZTK2UnitAux2ToCue3 = 40,
    kZTK2UnitAux2ToCue4 = 41,
    kZTK2UnitUpperLinePads = 42, ///< of outputs 16 and 17, and of the three pairs behind them
    kZTK2UnitCue1Destination = 46,
    kZTK2UnitCue2Destination = 47,
    kZTK2UnitCue3Destination = 48,
    kZTK2UnitCue4Destination = 49,
    kZTK2UnitMonitorPad = 50,
    kZTK2UnitMADITxSmux = 51,
    kZTK2UnitMADIRxSmux = 52,
    kZTK2UnitMADI56 = 53,
    kZTK2UnitSoundCheckLow = 54,
    kZTK2UnitSoundCheckHigh = 55,
    kZTK2UnitAltMon1Trim = 56,
    kZTK2UnitAltMon2Trim = 57,
    kZTK2UnitAltMon = 58, ///< which one plays; 0 for none
    kZTK2UnitAltMon1Enabled = 59,
    kZTK2UnitAltMon2Enabled = 60,
    kZTK2UnitMonitorGainStage = 62,
    kZTK2UnitPhones1Source = 63,
    kZTK2UnitPhones2Source = 64,
    kZTK2UnitRemoteMonitor = 65,
    kZTK2UnitFuncSwitchMode = 66,
    kZTK2UnitDimStep = 67,
    kZTK2UnitDim = 68,
    kZTK2UnitJackSensingOff = 69,
    kZTK2UnitTalkback = 70,
    kZTK2UnitTalkbackInMonitor = 71,
    kZTK2UnitTalkbackMaster = 72,
    kZTK2Unit24dBMode = 73,
    kZTK2UnitSurroundMode = 74,
    kZTK2UnitSurroundTrims = 75, ///< of eight channels; so with solos and mutes
    kZTK2UnitSurroundSolos = 83,
    kZTK2UnitSurroundMutes = 91,
    kZTK2UnitSurroundFoldDown = 99,
    kZTK2UnitLargestSurroundTrim = 100,
    kZTK2UnitTalkbackMicrophone = 101,
    kZTK2UnitSecondPhonesLevel = 102
};

/** The words of the readback. Where two belong together, the first is for inputs 0 to 3, the second for 4 to 7. */
enum ZTK2ReadbackWord : uint32_t
{
    kZTK2ReadSwitches =
        0, ///< six bits for each input; also instrument jacks and the focus of the monitor knob
    kZTK2ReadMonitor = 2, ///< level, mute, mono, dim
    kZTK2ReadGains = 3,   ///< six bits for each input; also the selected input
    kZTK2ReadSwitches2 = 5,
    kZTK2ReadUnit = 6, ///< talkback, alternate monitors, the clock's lock
    kZTK2ReadGains2 = 7,
    kZTK2ReadInputLevels = 8,
    kZTK2ReadTemperature = 17,
    kZTK2ReadMonitorLevel = 18,
    kZTK2ReadAux1Level = 19,
    kZTK2ReadAux2Level = 20,
    kZTK2ReadUpperInputLevels = 22,
    kZTK2ReadGainKnobs = 26, ///< eight bits for each input; three words further on for inputs 4 to 7
    kZTK2ReadOutputKnobs = 27,
    kZTK2ReadCleanOutputKnobs = 28,
    kZTK2ReadSelectedKnobs = 32,
    kZTK2ReadSelectedKnobs2 = 33,
    kZTK2ReadUnused = 34,
    kZTK2ReadSurroundLevels = 35,
    kZTK2ReadCheck = 38, ///< all words before it, combined by exclusive or
    kZTK2ReadCheckInverse = 39
};

constexpr uint32_t kZTK2KnobWordsOfNextInputs = 3;

/** The loudest that the readback's levels can be. */
constexpr uint32_t kZTK2InputFullScale = 65535, kZTK2BusFullScale = 4095;

/** The readback word that holds the level of a hardware input: in its upper half for even ones, else in its lower. */
constexpr uint32_t ZTK2InputLevelWord (uint32_t input)
{
    if (input >= 24)
        return kZTK2ReadUpperInputLevels + (input - 24) / 2;
    const uint32_t slot = input >= 8 && input <= 10    ? input + 8
                          : input >= 20                ? input - 8
                          : input >= 12 && input <= 15 ? input - 4
                                                       : input;
    return kZTK2ReadInputLevels + slot / 2;
}
