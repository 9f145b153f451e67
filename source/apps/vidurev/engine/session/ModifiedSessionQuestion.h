#pragma once

#include "ZTToolkit.h"

class SessionFileManager;

/** Asks what to do with a session's unsaved changes before another one takes its place, and saves them if
    told so. False when the session has to stay: the question was cancelled or closed, or saving failed. */
bool AskAboutModifiedSession (SessionFileManager&, const juce::String& title);
