#pragma once

#include "ZTToolkit.h"

/** Where a recording project's state comes from: three names that it carries beside the mixer, hexadecimal numbers all. The
    states of older versions have none. */
struct StateOrigin
{
    juce::String project, ///< new for each opening of the song
        instance,         ///< the track's own, over saving and opening
        save;             ///< new each time that a state is handed out

    bool isKnown() const { return project.isNotEmpty(); }

    static juce::String newName() { return juce::Uuid().toString(); }

    /** Whether a text can be one of them. It may come from a foreign state, and become a file's name. */
    static bool isName (const juce::String& text)
    {
        return text.isNotEmpty() && text.length() <= 32 && text.containsOnly ("0123456789abcdef");
    }
};
