#pragma once

#include "ZTToolkit.h"

/** A number that tells mixes apart, from a `mixer_tree`. What is only soloed or isolated isn't part of a mix, nor is the mark that
    somebody has touched the mixer. */
juce::int64 getMixPrint (const juce::XmlElement& tree);
