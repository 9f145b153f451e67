#pragma once

#include "ZTToolkit.h"

/** A text in capitals, for showing it. The toolkit's own call leaves "é" as it is, since the programs never choose a
    locale: that isn't theirs in a recording program, and files would get commas in their numbers. */
juce::String ZTCapitals (const juce::String&);
