#pragma once

#include <cstddef>

// The interface headers ask for attention with #warning wherever a compiler could show it, and mark what they
// are unsure of as deprecated. Neither may stop a build that treats warnings as errors.
#pragma push_macro("__GNUC__")
#undef __GNUC__
#ifdef __clang__
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-W#warnings"
#endif

/** The plug-in interface that hosted plug-ins speak, and the numbers that its headers leave out.

    The headers give an opcode they do not know the value 100000 + line without any error, so use the names
    below for those.
*/
namespace ZTVst2
{
#include <pluginterfaces/fst/aeffectx.h>

constexpr int kHostIdle = 3;
constexpr int kHostPinConnected = 4; // `value` is 1 for an output; answers 0 when the pin is connected
constexpr int kHostIOChanged = 13;
constexpr int kHostNeedIdle = 14;
constexpr int kHostVendorSpecific = 35;
constexpr int kHostGetDirectory = 41;
constexpr int kHostUpdateDisplay = 42;
constexpr int kEffectSetBlockSizeAndSampleRate = 43;
constexpr int kEffectSetBypass = 44;
constexpr int kEffectGetTailSize = 52;
constexpr int kEffectGetParameterProperties = 56; // fills in a ParameterProperties
constexpr int kEffectKeysRequired = 57;
constexpr int kEffectSetEditKnobMode = 61;

/** How a parameter moves. Only what a flag names is valid. */
struct ParameterProperties
{
    enum Flags : int
    {
        isSwitch = 1 << 0,
        usesIntegerMinMax = 1 << 1,
        usesFloatStep = 1 << 2,
        usesIntegerStep = 1 << 3,
        hasDisplayIndex = 1 << 4,
        hasCategory = 1 << 5,
        canRamp = 1 << 6
    };

    float stepFloat, smallStepFloat, largeStepFloat;
    char label[64];
    int flags;
    int minInteger, maxInteger, stepInteger, largeStepInteger;
    char shortLabel[8];
    short displayIndex, category, numParametersInCategory, reserved;
    char categoryLabel[24];
    char future[16];
};
static_assert (sizeof (ParameterProperties) == 152);

/** What a plug-in's shared object exports under the name "VSTPluginMain". */
using PluginMain = AEffect* (*) (audioMasterCallback);

static_assert (offsetof (AEffect, initialDelay) == 80 && offsetof (AEffect, uniqueID) == 112,
               "plug-ins read this record in their own layout");
} // namespace ZTVst2

#ifdef __clang__
#pragma clang diagnostic pop
#endif
#pragma pop_macro("__GNUC__")
