#pragma once

#include "ZTToolkit.h"

class Rack_EditText;

/** Shows a value that came from the mixer. Notifies nobody, so nothing goes back, and leaves alone what the user holds
    or types in. */
void SetShown (juce::Slider&, double value);
void SetShown (juce::Button&, bool on);
void SetShown (juce::ComboBox&, int id);
void SetShown (Rack_EditText&, const juce::String&);
