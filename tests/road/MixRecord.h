#pragma once

#include "support/MixerClient.h"
#include "ZTToolkit.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

/** Every value of a mixer that has to be the same again when all steps of its history are undone, by path. */
class MixRecord
{
public:
    explicit MixRecord (MixerClient&);

    /** The mix once nothing changes it any more; nothing when that takes too long. */
    static std::optional<MixRecord> whenAtRest (MixerClient&);

    /** Whether undo covers what clients call so. */
    static bool isUndoable (const juce::String& property);

    std::vector<std::string> findDifferences (const MixRecord& later) const;

private:
    void add (const juce::String& path, const juce::var& object);

    std::map<juce::String, juce::var> values;
};
