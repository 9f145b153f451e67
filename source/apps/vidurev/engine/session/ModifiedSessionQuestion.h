#pragma once

#include "ZTToolkit.h"

class SessionFileManager;

/** Asks what to do with a session's unsaved changes before another one takes its place, and saves them if told so. Calls
    back when the session may go; never when it has to stay, since the question was cancelled or saving failed. */
void AskAboutModifiedSession (SessionFileManager&, const juce::String& title, std::function<void()> mayGo);
