#pragma once

#include "ZTToolkit.h"

/** A message and a row of buttons. */
namespace Rack_Question
{
/** Answers the index of the button pressed. Without buttons there are "Cancel" and "OK". What Escape and Return mean is -1
    for the first and the last button; a question that is closed, or that nobody can see, counts as Escape. */
int ask (juce::Component* source, const juce::String& title, const juce::String& message,
         const std::vector<juce::String>* buttons = nullptr, int escapeResult = -1, int returnResult = -1);
} // namespace Rack_Question
