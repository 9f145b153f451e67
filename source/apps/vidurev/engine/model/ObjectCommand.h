#pragma once

#include "vocabulary/Vocabulary.h"

/** An order that clients post by name to an object of the tree, as the object knows it. */
class ObjectCommand
{
public:
    virtual ~ObjectCommand() = default;

    virtual const juce::String& getName() const = 0;

    /** Adds what clients are told of the arguments to the object in `info`. */
    virtual void getCommandInfo (juce::var& info) const = 0;

    /** Runs a client's post. Results become properties of the object in `out`, if there is one. */
    virtual DMixer::Status Post (juce::var& in, juce::var& out) = 0;
};
