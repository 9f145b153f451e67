#pragma once

#include "vocabulary/Vocabulary.h"

#include <functional>

/** An order that clients post by name to an object of the tree, as the object knows it.

    It has two halves, since the user's disk may take its time: the first takes what is saved, as it is now, and the rest
    writes it. */
class ObjectCommand
{
public:
    virtual ~ObjectCommand() = default;

    virtual const juce::String& getName() const = 0;

    /** Adds what clients are told of the arguments to the object in `info`. */
    virtual void getCommandInfo (juce::var& info) const = 0;

    enum class Disk
    {
        none,
        needed,
        changesMix ///< and needs it
    };

    /** What such a post has to do with the disk. */
    virtual Disk getDisk (const juce::var& in) const = 0;

    /** Results become properties of the object in `out`, if there is one. */
    using Finish = std::function<DMixer::Status (juce::var& out)>;

    struct Rest
    {
        Finish finish;
        std::function<void()> write{}; ///< comes first, on any thread
    };
    virtual Rest begin (const juce::var& in) = 0;

    /** Runs a client's post at once. */
    DMixer::Status Post (const juce::var& in, juce::var& out) { return carryOut (begin (in), out); }

protected:
    static DMixer::Status carryOut (const Rest& rest, juce::var& out)
    {
        if (rest.write != nullptr)
            rest.write();
        return rest.finish (out);
    }
};
