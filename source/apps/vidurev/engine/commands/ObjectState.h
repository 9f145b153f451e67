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
    struct Object
    {
        explicit Object (const juce::String& path);

        juce::String path, preset;
        std::unique_ptr<juce::XmlElement> state;
    };

    std::vector<Object> objects; ///< the left channel of a pair first
};
