#pragma once

#include "ZTToolkit.h"

/** Where a project's state comes from: three names that it carries beside the mixer. The states of older versions have none. */
struct StateOrigin
{
    juce::String project, ///< shared by all instances in the project
        instance,         ///< the instance's own, over saving and opening
        save;             ///< new each time that the instance hands out its state

    bool isKnown() const { return project.isNotEmpty(); }

    /** The half of `save` that states have in common when the host has asked all instances for them, one after the other. */
    juce::String getRound() const { return save.substring (0, halfLength); }

    static juce::String newName() { return juce::Uuid().toString(); }
    static juce::String newHalf() { return newName().substring (halfLength); }

private:
    static constexpr int halfLength = 16;
};
