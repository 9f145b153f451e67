#pragma once

#include "ZTToolkit.h"

#include <functional>
#include <memory>

/** The mix as it is when this is made, for a file that may get it later. Whoever saves the same one again and again while the
    disk is away takes no more memory. */
class TakenMix
{
public:
    /** Where a session lies. All of its mixes share it, so those that are still to be saved go with it to another file. */
    using Place = std::shared_ptr<juce::File>;

    /** @param numChanges  says later whether the session has changed since
        Message thread. */
    TakenMix (Place, int numChanges);

    /** Finds the file for a mix; gets the one that its session has by then. File() when there is none. */
    using FindFile = std::function<juce::File (const juce::File& own)>;

    /** On any thread. */
    void write (const FindFile&);

    /** The mix, for somebody who changes it. Null without a tree. */
    std::shared_ptr<juce::XmlElement> takeState();

    const Place session;
    const int numChanges;

    /** File() when there was none to write to. */
    juce::File file;
    bool isWritten = false;
    juce::int64 print = 0; ///< of what was written

private:
    std::shared_ptr<juce::XmlElement> state; ///< others may have the same
};
