#pragma once

#include "window/Rack_WindowRef.h"

/** Whether something of the interface may change that interrupts what programs play and record. If not, a box says, once
    the present handler has returned, what has to end first.
*/
bool MayInterruptAudio (Rack_WindowRef&, const juce::String& title, const juce::String& what);

/** The same for what Pro Tools doesn't mind. */
bool MayInterruptRecording (Rack_WindowRef&, const juce::String& title, const juce::String& what);
