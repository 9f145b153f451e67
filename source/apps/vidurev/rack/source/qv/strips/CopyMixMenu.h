#pragma once

class Rack_Window;
#include "ZTToolkit.h"

/** Offers to copy the main mix to one of the sends that an input has. The menu opens beside an area of the screen. */
void ShowCopyMixMenu (Rack_Window&, int input, juce::Rectangle<int> screenArea);
