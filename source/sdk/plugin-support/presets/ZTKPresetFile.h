#pragma once

#include "ZTToolkit.h"

#include <optional>
#include <vector>

/** One program of an effect as a preset file (.fxp) holds it: a list of parameter values, or the effect's own data. */
struct ZTKPreset
{
    /** Larger chunks are neither written nor read. */
    static constexpr size_t chunkLimit = 500000;

    int effectID = 0;
    int numParameters = 0; ///< of the effect
    juce::String name;     ///< a file has room for 27 bytes of it
    bool isChunk = false;
    std::vector<float> values;
    juce::MemoryBlock chunk;

    /** The file's bytes; empty when the chunk is too large for one. */
    juce::MemoryBlock toFile() const;

    /** Nothing for data that is no preset, or that doesn't hold what it says. */
    static std::optional<ZTKPreset> fromFile (const juce::MemoryBlock&);

    /** The effect that a file is for, when it begins as a preset does. */
    static std::optional<int> effectOf (const juce::File&);
};
