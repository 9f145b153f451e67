#pragma once

#include "ZTToolkit.h"

/** What the product's windows hand to other programs. */
namespace OutsidePrograms
{
void OpenDocumentationFolder();

/** Hands a key press to the running audio workstation; false when there is none. Programs whose names
    contain one of the texts in the setting "DAWProgramNames" count as one. */
bool SendKeyToDAW (const juce::KeyPress&);

/** That workstation doesn't survive a change of the interface's channels. */
bool IsProToolsRunning();
} // namespace OutsidePrograms
