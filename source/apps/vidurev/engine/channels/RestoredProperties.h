#pragma once

#include "vocabulary/Vocabulary.h"

class CMxInput;

/** Whether an input takes the property from a saved state. Names say what is plugged in, so they stay unless sessions have
    them, and the pad of a line input is its neighbour's, too. */
bool IsRestoredWithInput (CMxInput&, DMixer::Property);
