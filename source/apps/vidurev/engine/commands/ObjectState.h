#pragma once

#include "engine/model/CMxBase.h"
#include "engine/model/CMxUndoableProperty.h"

/** What an undo goes back to: the state of an object and, for an input, that of its partner, since most of what
    changes a whole input may link the two or take them apart. What others hold half way at that moment goes back to
    where they took it up: their own step comes later in the history, and is undone first. */
class ObjectState
{
public:
    explicit ObjectState (const juce::String& path);

    void restore() const;
    juce::StringArray GetPlaces() const;

private:
    struct Object
    {
        explicit Object (const juce::String& path);

        juce::String path, preset;
        std::unique_ptr<juce::XmlElement> state;
        std::unique_ptr<CMxUndoableProperty> halfWay;
    };

    std::vector<Object> objects; ///< the left channel of a pair first
};
