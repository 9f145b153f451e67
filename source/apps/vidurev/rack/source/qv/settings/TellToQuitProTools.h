#pragma once

#include "window/Rack_WindowRef.h"

/** Says, once the present handler has returned, that something of the interface can't change now. */
void TellToQuitProTools (Rack_WindowRef&, const juce::String& title, const juce::String& what);
