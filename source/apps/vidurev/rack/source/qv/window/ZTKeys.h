#pragma once

#include "ZTToolkit.h"

/** Which keys a user holds. "Command" is Ctrl, "option" is Alt, and a popup click is the right button alone. Mouse
    buttons don't count among the keys. */
namespace ZTKeys
{
bool isNone (const juce::ModifierKeys&);
bool isOnlyCommand (const juce::ModifierKeys&);
bool isOnlyOption (const juce::ModifierKeys&);
bool isCommandAndShift (const juce::ModifierKeys&);
bool isCommandAndOption (const juce::ModifierKeys&);

bool hasCommand (const juce::ModifierKeys&);
bool hasOption (const juce::ModifierKeys&);
bool hasShift (const juce::ModifierKeys&);

bool isPopupClick (const juce::MouseEvent&);

/** How many notches the wheel was turned, up if positive. With shift each counts a fifth. */
float getNotches (const juce::MouseEvent&, const juce::MouseWheelDetails&);
} // namespace ZTKeys
