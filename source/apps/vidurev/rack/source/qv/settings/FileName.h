#pragma once

#include "platform/ZTSafeName.h"
#include "ZTToolkit.h"

/** Whether a typed name can become a file or folder: it leads nowhere else, and leaves room for an ending. */
inline bool canBeFileName (const juce::String& name)
{
    constexpr size_t longest = 200;
    return ZTSafeName::isSafePart (name.toStdString()) && name.getNumBytesAsUTF8() <= longest;
}
