#pragma once

#include "ZTToolkit.h"

/** Carries out a command of the factory's test program: the tokens of the command line, "-test" first.
    False when the command is not known or something it needs is missing; settings made before that stay. */
bool HandleTestProgramCommand (const juce::StringArray& tokens);
