#pragma once

#include "engine/model/CMxBase.h"

/** What an undo goes back to: the state of an object and, for an input, that of its partner, since most of what
    changes a whole input may link the two or take them apart. */
class ObjectState
{
public:
    explicit ObjectState (const juce::String& path, std::initializer_list<DMixer::Property> alsoKept = {});

    void restore() const;

private:
    /** By their paths, the left channel of a pair first. */
    std::vector<std::pair<juce::String, std::unique_ptr<juce::XmlElement>>> objects;
};
