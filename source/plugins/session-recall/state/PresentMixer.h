#pragma once

#include "ZTToolkit.h"

#include <string>

/** A session as it came over the link, and whose it is for older engines. Empty when there was no answer. */
struct PresentMixer
{
    PresentMixer() = default;

    /** Takes the text of an XML document with a `mixer_tree`. */
    explicit PresentMixer (const juce::MemoryBlock& document);

    bool isEmpty() const { return session.empty(); }

    std::string session; ///< the tree alone, without the owner's mark
    juce::String owner;  ///< the name that came with the session; empty when no project has given it
};
