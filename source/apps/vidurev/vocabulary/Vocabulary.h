#pragma once

#include "ZTToolkit.h"

#include "vocabulary/PropValue.h"

#include <array>
#include <cstdint>
#include <limits>

namespace DMixer
{

/** The properties of mixer objects. kPropertyCount, one past the last, stands for "no property". */
enum Property : std::int32_t
{
#define MX_PROPERTY(name, pathName, type, minimum, maximum, standard, flags) name,
#include "vocabulary/PropertyTable.inc"
#undef MX_PROPERTY
    kPropertyCount
};

static_assert (kPropGain == 7 && kPropSoloSafe == 315);

/** The node types of the mixer tree. */
enum ObjectType : std::int32_t
{
    kRoot = 0,
    kMixer = 1,
    kInput = 2,
    kAuxBus = 3,
    kOutput = 4,
    kEffect = 5,
    kParameter = 6,
    kMeter = 7,
    kPreamp = 8,
    kSend = 9,
    kInputRoute = 10,
    kOutputRoute = 11,
    kContainer = 12,
    kPlugIn = 13,
    kIORoutesInputs = 14,
    kIORoutesOutputs = 15,
    kObjectTypeCount
};

/** 0 for success, negative for failure. */
using Status = std::int32_t;

inline constexpr Status kStatusOk = 0;
inline constexpr Status kStatusUnknownProperty = -1; ///< no such property, or not one of this object's
inline constexpr Status kStatusWrongType = -2;       ///< a typed setter on a property of another value type
inline constexpr Status kStatusRefused = -3;         ///< the value can't be taken now
inline constexpr Status kStatusNotFound = -4;        ///< unknown command, no such object, no root
inline constexpr Status kStatusBadXml = -5; ///< XML that can't be loaded, or a declined newer session
inline constexpr Status kStatusMissingArgument = -7; ///< no object, callback or identifier; no mixer above
inline constexpr Status kStatusNotSupported = -8; ///< byte serialisation; a root callback without a function
inline constexpr Status kStatusOutOfRange = -12;  ///< a choice that doesn't exist
inline constexpr Status kStatusRemoveCallback = -13; ///< a callback's answer: don't call me again
inline constexpr Status kStatusStopRestoring = -14;  ///< a value that ends the restore of the whole object

// Answers of SetProperty that the setter sees as 0.
inline constexpr Status kStatusSilentlyRefused = -17;   ///< nothing happens
inline constexpr Status kStatusStoredDifferently = -18; ///< callbacks get the value as stored

/** The bits of the flags that travel with every set. */
enum SetFlags : unsigned
{
    kSetDefault = 0x01,   ///< take the object's default instead of the given value
    kSetOthersToo = 0x02, ///< channels: apply to every object of the same kind; always runs, changed or not
    kSetRelative = 0x04,  ///< channels: the value is a change relative to the current one
    kSetUnchanged = 0x08, ///< run the set even when the value is the current one
    kSetUntracked = 0x10  ///< don't mark the session modified
};

} // namespace DMixer

/** How the value cell of a property is read. */
enum PropertyType : std::int32_t
{
    kPTBoolean = 0,
    kPTFloat = 1,
    kPTInt = 2,
    kPTString = 3,
    kPTObjectID = 4,
    kPTObjectType = 5,
    kPTPointer = 6,
    kPTInt64 = 7,
    kPTList = 8,      ///< a new juce::StringArray that the reader deletes
    kPTDictionary = 9 ///< a new juce::StringPairArray that the reader deletes
};

/** What holds for a property on every object. */
struct PropDesc
{
    enum Flags : std::uint32_t
    {
        kReadOnly = 1,   ///< published to clients; whether a set succeeds is the object's decision
        kNotRemote = 2,  ///< published to clients as not remotely settable
        kTracked = 4,    ///< a change marks the session modified
        kKeepErrors = 8, ///< a failed set reports success
        kUndoable = 16,  ///< the user can take a change back
        kSaved = 32,     ///< sessions keep it, after those whose place among the others the class fixes

        // Whose objects offer it to clients. Classes add what only some of them have.
        kTheRoot = 1 << 8,
        kMixers = kTheRoot << DMixer::kMixer,
        kInputs = kTheRoot << DMixer::kInput,
        kAuxBuses = kTheRoot << DMixer::kAuxBus,
        kOutputs = kTheRoot << DMixer::kOutput,
        kEffects = kTheRoot << DMixer::kEffect,
        kParameters = kTheRoot << DMixer::kParameter,
        kMeters = kTheRoot << DMixer::kMeter,
        kSends = kTheRoot << DMixer::kSend,
        kPlugIns = kTheRoot << DMixer::kPlugIn,
        kRoutes = (kTheRoot << DMixer::kInputRoute) | (kTheRoot << DMixer::kOutputRoute)
                  | (kTheRoot << DMixer::kIORoutesInputs) | (kTheRoot << DMixer::kIORoutesOutputs)
    };

    /** Whether every object of that type offers it to clients. */
    constexpr bool IsOfferedBy (DMixer::ObjectType t) const { return (flags & (kTheRoot << t)) != 0; }

    /** The standard of a property whose objects know it themselves, or that has none. */
    static constexpr float none = std::numeric_limits<float>::quiet_NaN();
    constexpr bool HasStandard() const { return standard == standard; }

    DMixer::Property property;
    const char* pathName; ///< what clients call it, who know it by heart; empty for those that none sees
    PropertyType type;
    float minimum; ///< the bounds clamp float and int values on every set
    float maximum;
    float standard; ///< the value after a reset
    std::uint32_t flags;
};

/** One row for each property, at the index of its identifier. */
extern const std::array<PropDesc, DMixer::kPropertyCount> g_PropertyDescriptions;

/** Copies as many bytes of a cell as its value type uses. */
void CopyPropValue (const DMixer::PropValue& source, DMixer::PropValue& destination, PropertyType);

/** Fills the name maps. The engine does it before any session is read; calling it again changes nothing. */
void SetupPropertyMaps();

namespace DMixer
{

/** Whether the identifier is one of the table. */
constexpr bool IsProperty (Property p) { return p >= 0 && p < kPropertyCount; }

/** Whether the number is one of the sixteen node types. */
constexpr bool IsObjectType (ObjectType t) { return t >= 0 && t < kObjectTypeCount; }

/** The version that an object of that type writes into its XML. */
constexpr int XmlVersion (ObjectType type)
{
    constexpr int versions[] = { 1, 3, 3, 2, 1, 1 }; // root, mixer, input, aux bus, output, effect
    return type >= kRoot && type <= kEffect ? versions[type] : 0;
}

/** Names to numbers and back, with case-sensitive keys: getIntValue (name, -1) gives the number. */
juce::PropertySet& GetObjectTypeMap();
juce::PropertySet& GetPropertiesMap();
juce::PropertySet& GetPropertyTypesMap();

/** "kPropGain"; "illegal property value" above the last identifier, empty below the first. */
juce::String GetPropertyName (Property);

/** The same name as UTF-8, empty for anything that is no property. Stays valid. */
const char* PropertyToCStr (Property);

/** The property that clients call so, or kPropertyCount. */
Property GetPropertyOfPathName (const juce::String&);

/** "kInput"; empty for a type without a name in session XML (8 to 13) and anything that is no type. Stays
    valid. */
const char* ObjectTypeToCStr (ObjectType);

} // namespace DMixer

// The identifiers are this program's everyday words, so they are visible without the namespace too.
#define MX_PROPERTY(name, pathName, type, minimum, maximum, standard, flags) using DMixer::name;
#include "vocabulary/PropertyTable.inc"
#undef MX_PROPERTY

using DMixer::kAuxBus, DMixer::kContainer, DMixer::kEffect, DMixer::kInput, DMixer::kInputRoute,
    DMixer::kIORoutesInputs, DMixer::kIORoutesOutputs, DMixer::kMeter, DMixer::kMixer, DMixer::kOutput,
    DMixer::kOutputRoute, DMixer::kParameter, DMixer::kPlugIn, DMixer::kPreamp, DMixer::kRoot, DMixer::kSend;
