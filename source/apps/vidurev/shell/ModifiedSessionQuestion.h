#pragma once

#include "ZTToolkit.h"

/** Asks what to do with unsaved changes before a session is replaced. True when it may be: it was saved, or
   the user does not want to save it. */
bool AskAboutModifiedSession (const juce::String& title);
