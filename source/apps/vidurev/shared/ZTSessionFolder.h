#pragma once

#include "ZTToolkit.h"

/** Where the user's sessions lie. Made when it is missing. */
juce::File GetSessionsFolder();
