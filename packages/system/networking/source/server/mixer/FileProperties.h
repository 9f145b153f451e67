#pragma once

#include "vocabulary/Vocabulary.h"

#include <algorithm>

/** What clients have to do with the user's files by way of properties. */
namespace FileProperties
{
/** Their choices are files. */
constexpr DMixer::Property lists[] = { kPropSessionFile, kPropSnapshot, kPropModifiedSessions, kPropPreset,
                                       kPropIOMapPreset };

/** Who sets them keeps something in a file. */
constexpr DMixer::Property kept[] = { kPropOverridingApp, kPropDeviceName };

inline bool isList (DMixer::Property property)
{
    return std::find (std::begin (lists), std::end (lists), property) != std::end (lists);
}

/** Whether a set has to wait for the disk. */
inline bool needDisk (DMixer::Property property)
{
    return isList (property) || std::find (std::begin (kept), std::end (kept), property) != std::end (kept);
}
} // namespace FileProperties
