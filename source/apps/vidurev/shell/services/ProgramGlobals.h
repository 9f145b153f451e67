#pragma once

#include "ZTToolkit.h"

/** What the application object owns and the rest of the program uses. Null before start-up and after
 * shut-down. */

/** The program's own settings, kept in the file Vidurev.ini. */
juce::PropertySet* getAppProperties();
juce::ApplicationCommandManager* getCommandManager();

/** The engine's undo history, as the toolkit sees it. */
juce::UndoManager* getUndoManager();

/** Only the application object changes these. */
extern std::unique_ptr<juce::PropertiesFile> gAppProperties;
extern std::unique_ptr<juce::ApplicationCommandManager> gCommandManager;
