#pragma once

#include "ZTToolkit.h"

/** What buttons and links of our windows show in other programs. */
namespace ZTOutside
{
/** Opens a web page or a file with the desktop's program for it. When there is none, the user reads where it would have
    led him. */
void open (const juce::String& pageOrFile);
} // namespace ZTOutside
