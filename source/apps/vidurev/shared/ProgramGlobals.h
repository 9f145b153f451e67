#pragma once

#include "ZTToolkit.h"

/** What the application object owns and its windows use. Null before start-up and after shut-down. */

/** The program's own settings, kept in the file Vidurev.ini. */
juce::PropertySet* getAppProperties();
juce::ApplicationCommandManager* getCommandManager();

/** Only the application object changes these. */
extern std::unique_ptr<juce::PropertiesFile> gAppProperties;
extern std::unique_ptr<juce::ApplicationCommandManager> gCommandManager;
