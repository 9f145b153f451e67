/*
 * Translates mixer parameters into bits of the unit's setting words and back. Two tables tell in
 * which word, under which mask and in which form a parameter lies. The find functions turn a
 * parameter, the mixer type and, for inputs, the input number into a Place, which pack() or
 * unpack() then applies. Writing and reading go through the same Place, so a changed table row
 * affects both. No state is kept here: the caller supplies the last preamp input and, for reading,
 * the words with a record of which bits are known.
 */
#include "driver/common/DeviceMixerSettings.h"
#include "interface/ZTK2MixerWords.h"

namespace
{
using DeviceMixerSettings::PackedSetting;

enum Form : uint8_t
{
    kSwitch,    // all bits of the mask, or none
    kField,     // the value's lowest bits, spread over the mask's bits from the lowest on
    kSwapped,   // two bits, the value's upper one first
    kUnityIsOff // none for the float 1.0, else all bits of the mask
};

/** Where a setting lies. Without a mask there is nothing to write. */
struct Place
{
    // Errors and parameters that only the software keeps both leave the mask at 0; the status
    // tells them apart.
    ZTK2Status status = kZTK2OK;
    uint32_t word = 0;
    uint32_t mask = 0;
    Form form = kSwitch;
};

// The mask may have gaps. Under 0x200C0000, the value 5 puts its bit 0 at bit 18, its bit 1
// (clear) at bit 19 and its bit 2 at bit 29, which makes 0x20040000. Value bits for which the mask
// has no room are dropped.
uint32_t spread (uint32_t value, uint32_t mask)
{
    uint32_t result = 0;
    for (uint32_t bit = 1; bit != 0; bit <<= 1)
        if ((mask & bit) != 0)
        {
            if ((value & 1) != 0)
                result |= bit;
            value >>= 1;
        }
    return result;
}

// The reverse of spread(): 0x20040000 under the mask 0x200C0000 gives 5 again.
uint32_t gather (uint32_t bits, uint32_t mask)
{
    uint32_t result = 0;
    for (uint32_t bit = 1, place = 1; bit != 0; bit <<= 1)
        if ((mask & bit) != 0)
        {
            result |= (bits & bit) != 0 ? place : 0;
            place <<= 1;
        }
    return result;
}

// Turns 1 into 2 and 2 into 1, leaves 0 and 3, and drops higher bits. It is its own inverse, so
// pack() and unpack() both use it.
constexpr uint32_t swapped (uint32_t value) { return (value >> 1 & 1) | (value & 1) << 1; }

uint32_t pack (Form form, uint32_t value, uint32_t mask)
{
    // The bits of the float 1.0. The comparison is exact, so any other level, 0 included, sets the
    // mask.
    constexpr uint32_t unity = 0x3F800000;
    switch (form)
    {
        case kSwitch:
            return value != 0 ? mask : 0;
        case kUnityIsOff:
            return value != unity ? mask : 0;
        case kSwapped:
            return spread (swapped (value), mask);
        case kField:
            break;
    }
    return spread (value, mask);
}

PackedSetting pack (const Place& place, uint32_t value)
{
    // The second member says whether there is anything to write. It is false for a refused
    // parameter as well as for one that only the software keeps.
    return { place.status,
             place.mask != 0,
             place.word,
             { place.mask != 0 ? pack (place.form, value, place.mask) : 0, place.mask } };
}

/** As far as it can be told from the bits. */
uint32_t unpack (const Place& place, const DeviceMixerSettings::Words& words, uint32_t unset)
{
    // One unknown bit under the mask is enough to return the caller's default, so that no
    // half-known value gets out. The test for an empty mask comes first, because the word of such
    // a place means nothing.
    if (place.mask == 0 || (words.known[place.word] & place.mask) != place.mask)
        return unset;
    const uint32_t bits = words.values[place.word] & place.mask;
    // These forms keep no more than on or off. A level stored as kUnityIsOff therefore comes back
    // as 1 or 0, not as the bits of a float, and a switch with several bits counts as on if one of
    // them is set.
    if (place.form == kSwitch || place.form == kUnityIsOff)
        return bits != 0 ? 1 : 0;
    const uint32_t value = gather (bits, place.mask);
    return place.form == kSwapped ? swapped (value) : value;
}

/** A bit for each mixer type. */
constexpr uint32_t types (std::initializer_list<uint32_t> list)
{
    // Types 1, 5 and 13 give 0x2022.
    uint32_t bits = 0;
    for (const uint32_t type : list)
        bits |= 1u << type;
    return bits;
}
constexpr uint32_t kAllTypes = 0xFFFFFFFF;
// Types 0, 2, 4, 6 to 12, 14 and 15. Type 3 is neither here nor in kTypesWithoutPreamps, so every
// input setting is refused for it.
constexpr uint32_t kTypesWithPreamps = 0xDFD5;
constexpr uint32_t kTypesWithHeadphones = 0xDFD4;
constexpr uint32_t kTypesWithoutPreamps = types ({ 1, 5, 13 });

// A negative type, which stands for an unknown mixer, belongs to no set, not even to kAllTypes.
// Types must stay below 32, the width of the set.
bool isOneOf (int32_t mixerType, uint32_t set) { return mixerType >= 0 && (set >> mixerType & 1) != 0; }

// ---- settings of one input ----

constexpr uint8_t xx = 0xFF; // this input has no such setting

struct InputField
{
    uint32_t kind;
    Form form;
    bool preampsOnly;
    uint8_t words[2]; // of inputs 0 to 3, of inputs 4 to 7
    // Given before the shift and not always one run of bits: the link's 0x41, shifted by 2, covers
    // bits 2 and 8, the same place in two neighbouring groups of six. That is why odd inputs have
    // no link of their own.
    uint32_t mask;
    uint8_t shifts[8]; // by input
    uint32_t mixerTypes = kTypesWithPreamps;
};

// The pad switch is found elsewhere on inputs without a preamp.

constexpr InputField inputFields[] = {
    { kZTK2InputIsLine, kSwitch, true, { 0, 12 }, 0x1, { 0, 6, 12, 18, 0, 6, 12, 18 } },
    { kZTK2InputPad, kSwitch, true, { 0, 12 }, 0x1, { 1, 7, 13, 19, 1, 7, 13, 19 } },
    { kZTK2InputLink, kSwitch, true, { 0, 12 }, 0x41, { 2, xx, 14, xx, 2, xx, 14, xx } },
    { kZTK2Input48V, kSwitch, true, { 0, 12 }, 0x1, { 3, 9, 15, 21, 3, 9, 15, 21 } },
    { kZTK2InputLowCut, kSwitch, true, { 0, 12 }, 0x1, { 4, 10, 16, 22, 4, 10, 16, 22 } },
    { kZTK2InputScale, kUnityIsOff, false, { 0, 12 }, 0x1, { 5, 11, 17, 23, 5, 11, 17, 23 } },
    { kZTK2InputGain, kField, true, { 3, 14 }, 0x3F, { 0, 6, 16, 22, 0, 6, 16, 22 } },
    { kZTK2InputImpedance, kField, true, { 1, 13 }, 0xF, { 9, 16, 20, 24, 9, 16, 20, 24 } },
    { 8, kSwitch, true, { 11, 11 }, 0x1, { 8, 9, 10, 11, 12, 13, 14, 15 } },
    { kZTK2InputGainDisplay, kField, true, { 16, 24 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputGainKnob, kField, true, { 17, 25 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputOutputKnob, kField, true, { 18, 26 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputCleanOutputKnob, kField, true, { 19, 27 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputMeterOffset, kField, true, { 20, 28 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputOutputDisplay, kField, true, { 21, 29 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputCleanOutputDisplay, kField, true, { 22, 30 }, 0xFF, { 0, 8, 16, 24, 0, 8, 16, 24 } },
    { kZTK2InputKnobSteps, kField, true, { 23, 31 }, 0xF, { 0, 4, 8, 12, 0, 4, 8, 12 } },
    { kZTK2InputHiZImpedance,
      kField,
      false,
      { 13, 13 },
      0xF,
      { 0, 4, xx, xx, xx, xx, xx, xx },
      kTypesWithHeadphones },
    { kZTK2InputSelectedKnob, kField, true, { 23, 31 }, 0x3, { 16, 18, 20, 22, 16, 18, 20, 22 } },
    { kZTK2InputHiZ, kSwitch, true, { 0, 0 }, 0x1, { 24, 25, 26, 27, 28, 29, 30, 31 } },
    { kZTK2InputFixedLine,
      kSwitch,
      false,
      { 15, 15 },
      0x1,
      { 24, 25, 26, 27, 28, 29, 30, 31 },
      types ({ 4, 6, 10, 11, 12 }) },
};

// Finds the pad switch of an input without a preamp.
Place findLineInputSwitch (int32_t mixerType, uint32_t input)
{
    const Place refused{ kZTK2ErrInvalidArgument };
    if (isOneOf (mixerType, kTypesWithoutPreamps))
    {
        // Three separate groups of inputs fill bits 8 to 23 of word 8 without a gap: inputs 0 to 7
        // take bits 8 to 15, 12 to 15 take bits 16 to 19, and 20 to 23 take bits 20 to 23. Input
        // 12, for example, gives 256 << 8, or 0x10000. The inputs in between have no switch.
        if (input < 8)
            return { kZTK2OK, 8, 256u << input };
        if (input >= 12 && input < 16)
            return { kZTK2OK, 8, 256u << (input - 4) };
        if (input >= 20 && input < 24)
            return { kZTK2OK, 8, 256u << (input - 8) };
        return refused;
    }
    if (! isOneOf (mixerType, kTypesWithPreamps) || input > 7)
        return refused;
    if (isOneOf (mixerType, types ({ 4, 10, 11, 12 })))
        return { kZTK2OK, 8, 256u << input };
    // One bit serves several inputs here: bit 26 those below 6, bit 27 inputs 6 and 7. Switching
    // one of them switches its whole group.
    return { kZTK2OK, 0, input < 6 ? 0x4000000u : 0x8000000u };
}

Place findInputParam (int32_t mixerType, int32_t lastPreampInput, uint32_t input, uint32_t kind)
{
    // The last preamp input is an index, not a count: 3 means that inputs 0 to 3 have preamps, and
    // -1 that none has.
    const bool hasPreamp = int32_t (input) <= lastPreampInput;
    if (kind == kZTK2InputPad && ! hasPreamp)
        return findLineInputSwitch (mixerType, input);

    for (const InputField& field : inputFields)
    {
        if (field.kind != kind)
            continue;
        // The limit of 7 must be tested before the shift is looked up, as the table has eight
        // shifts per row. The first row of a kind decides; if it doesn't fit, no other is tried.
        if (! isOneOf (mixerType, field.mixerTypes) || (field.preampsOnly && ! hasPreamp) || input > 7
            || field.shifts[input] == xx)
            break;
        // The gain of input 5 takes the second word, 14, and the mask 0x3F << 6, or 0xFC0.
        return { kZTK2OK, field.words[input / 4], field.mask << field.shifts[input], field.form };
    }
    return { kZTK2ErrInvalidArgument };
}

// ---- settings of the unit ----

struct OtherField
{
    uint8_t id;
    uint8_t count; // of ids that follow each other, each one mask width higher
    uint8_t word;
    uint32_t mask;
    Form form;
    uint32_t mixerTypes = kAllTypes;
    // Cuts the value before it is packed. The lights have a field of five bits but a value mask of
    // 0x7, so the upper two bits of the field are always written as 0.
    uint32_t valueMask = 0xFFFFFFFF;
};

// A row with a count above 1 needs a mask without gaps, and all its shifted masks must fit into
// one word. The eight surround trims of 8 bits each therefore take two rows, with four in word 33
// and four in word 34.
constexpr OtherField otherFields[] = {
    { kZTK2UnitMonitorLevel, 2, 2, 0x000000FF, kField },
    { kZTK2UnitMonitorSwitches, 1, 2, 0x00030000, kSwapped },
    { kZTK2UnitMonitorSource, 1, 2, 0x200C0000, kField },
    { kZTK2UnitCue1Source, 1, 2, 0x03000000, kField },
    { kZTK2UnitCue1Switches, 1, 2, 0x00300000, kSwapped },
    { kZTK2UnitCue2Source, 1, 2, 0x0C000000, kField },
    { kZTK2UnitCue2Switches, 1, 2, 0x00C00000, kSwapped },
    { kZTK2UnitAux1Switches, 1, 6, 0x00000300, kSwapped },
    { kZTK2UnitAux2Switches, 1, 7, 0x00000300, kSwapped },
    { kZTK2UnitClipHold, 1, 1, 0x70000000, kField },
    { kZTK2UnitPeakHold, 1, 1, 0x0000E000, kField },
    { kZTK2UnitPostFaderMeters, 1, 2, 0x10000000, kSwitch },
    { kZTK2UnitLinePads, 4, 0, 0x10000000, kSwitch },
    { kZTK2UnitLights, 1, 6, 0x0000F800, kField, kAllTypes, 0x7 },
    { kZTK2UnitMonitorToDigital, 1, 6, 0x00000400, kSwitch },
    { kZTK2UnitRateConverterOff, 1, 1, 0x80000000, kSwitch },
    { kZTK2UnitOutputsMuted, 1, 7, 0x00000400, kSwitch },
    { kZTK2UnitMode, 1, 8, 0x000000FF, kField },
    { kZTK2UnitCue3Source, 1, 8, 0x30000000, kField },
    { kZTK2UnitCue3Switches, 1, 8, 0x03000000, kSwapped },
    { kZTK2UnitCue4Source, 1, 8, 0xC0000000, kField },
    { kZTK2UnitCue4Switches, 1, 8, 0x0C000000, kSwapped },
    { kZTK2UnitUpperLinePads, 4, 11, 0x00000001, kSwitch, kTypesWithoutPreamps },
    { kZTK2UnitCue1Destination, 1, 6, 0x000000FF, kField },
    { kZTK2UnitCue2Destination, 1, 7, 0x000000FF, kField },
    { kZTK2UnitCue3Destination, 2, 11, 0x00FF0000, kField },
    { kZTK2UnitMonitorPad, 4, 11, 0x00000010, kSwitch },
    { kZTK2UnitSoundCheckLow, 1, 4, 0xFFFFFFFF, kField, types ({ 3 }) },
    { kZTK2UnitSoundCheckHigh, 1, 5, 0xFFFFFFFF, kField, types ({ 3 }) },
    { kZTK2UnitAltMon1Trim, 1, 15, 0x0000007F, kField },
    { kZTK2UnitAltMon2Trim, 1, 15, 0x007F0000, kField },
    { kZTK2UnitAltMon, 1, 13, 0x30000000, kField },
    { kZTK2UnitAltMon1Enabled, 1, 15, 0x00000100, kSwitch },
    { kZTK2UnitAltMon2Enabled, 1, 15, 0x00001000, kSwitch },
    { kZTK2UnitMonitorGainStage, 1, 15, 0x00000200, kSwitch },
    { kZTK2UnitPhones1Source, 2, 12, 0x07000000, kField },
    { kZTK2UnitRemoteMonitor, 1, 15, 0x00000080, kSwitch },
    { kZTK2UnitFuncSwitchMode, 1, 13, 0x0000E000, kField },
    { kZTK2UnitDimStep, 1, 14, 0x70000000, kField },
    { kZTK2UnitDim, 1, 2, 0x80000000, kSwitch },
    { kZTK2UnitJackSensingOff, 1, 7, 0x00000800, kSwitch },
    { kZTK2UnitTalkback, 1, 13, 0x00000100, kSwitch },
    { kZTK2UnitTalkbackInMonitor, 2, 7, 0x00001000, kSwitch },
    { kZTK2Unit24dBMode, 1, 14, 0x80000000, kSwitch, types ({ 10, 11, 12, 13 }) },
    { kZTK2UnitSurroundMode, 1, 32, 0x000000FF, kField },
    { kZTK2UnitSurroundTrims, 4, 33, 0x000000FF, kField },
    { kZTK2UnitSurroundTrims + 4, 4, 34, 0x000000FF, kField },
    { kZTK2UnitSurroundSolos, 8, 32, 0x01000000, kSwitch },
    { kZTK2UnitSurroundMutes, 8, 32, 0x00010000, kSwitch },
    { kZTK2UnitSurroundFoldDown, 1, 7, 0x00004000, kSwitch },
    { kZTK2UnitLargestSurroundTrim, 1, 32, 0x0000FF00, kField },
    { kZTK2UnitTalkbackMicrophone, 1, 31, 0x03000000, kField },
    { kZTK2UnitSecondPhonesLevel, 1, 14, 0x000000FF, kField },
};

/** Kept for the software, unknown to the unit. */
constexpr bool isCachedOnly (uint32_t id)
{
    return (id >= 11 && id <= 13) || (id >= 16 && id <= 18) || (id >= 22 && id <= 24)
           || (id >= 38 && id <= 41);
}

uint32_t maskWidth (uint32_t mask) { return uint32_t (__builtin_popcount (mask)); }

const OtherField* findOtherField (uint32_t id)
{
    for (const OtherField& field : otherFields)
        if (id >= field.id && id < uint32_t (field.id + field.count))
            return &field;
    return nullptr;
}

Place findOtherParam (int32_t mixerType, uint32_t id)
{
    const OtherField* const field = findOtherField (id);
    // An id that only the software keeps succeeds with an empty mask, so the caller sees no error
    // and nothing to write. The table is searched first and wins over that list.
    if (field == nullptr)
        return { isCachedOnly (id) ? kZTK2OK : kZTK2ErrNotImplemented };
    if (! isOneOf (mixerType, field->mixerTypes))
        return { kZTK2ErrInvalidArgument };
    // Each further id lies one field higher. The second phones source, 3 bits wide, moves from
    // 0x07000000 to 0x38000000; the third surround trim lies 16 bits up, at 0x00FF0000.
    const uint32_t shift = (id - field->id) * (field->count > 1 ? maskWidth (field->mask) : 0);
    return { kZTK2OK, field->word, field->mask << shift, field->form };
}
} // namespace

PackedSetting DeviceMixerSettings::packInputParam (int32_t mixerType, int32_t lastPreampInput, uint32_t input,
                                                   uint32_t kind, uint32_t value)
{
    return pack (findInputParam (mixerType, lastPreampInput, input, kind), value);
}

PackedSetting DeviceMixerSettings::packOtherParam (int32_t mixerType, uint32_t id, uint32_t value)
{
    // The row is looked up here as well, because a Place doesn't carry the value mask.
    const OtherField* const field = findOtherField (id);
    return pack (findOtherParam (mixerType, id), field != nullptr ? value & field->valueMask : value);
}

// Reports no error: a setting that this input or mixer type doesn't have yields the caller's
// default, just like one whose bits aren't known yet.
uint32_t DeviceMixerSettings::readInputParam (int32_t mixerType, int32_t lastPreampInput, uint32_t input,
                                              uint32_t kind, const Words& words, uint32_t unset)
{
    return unpack (findInputParam (mixerType, lastPreampInput, input, kind), words, unset);
}

// Ids that only the software keeps have no bits in the words and so give the default too; their
// values must come from wherever the caller remembers them.
uint32_t DeviceMixerSettings::readOtherParam (int32_t mixerType, uint32_t id, const Words& words,
                                              uint32_t unset)
{
    return unpack (findOtherParam (mixerType, id), words, unset);
}
