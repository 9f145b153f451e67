#pragma once

#include "ZTToolkit.h"

/** The name of a unit by the number that the driver's information has for it; empty for an unknown one. */
juce::String GetDeviceModelName (int cardType);
