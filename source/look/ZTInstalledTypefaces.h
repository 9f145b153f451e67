#pragma once

#include "look/ZTTypefaceFile.h"

/** The computer's own typefaces, for letters that ours lack. Each file is read once, when it is first needed. Message thread
    only. */
namespace ZTInstalledTypefaces
{
/** The one that the system prefers; null when none has the letter. */
ZTTypefaceFile findFor (juce::juce_wchar letter, bool isBold);
} // namespace ZTInstalledTypefaces
