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
    kZTK2InputHiZ = 20,
    kZTK2InputFixedLine = 21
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
