/*
 * Holds the program's settings and command manager and lends them out as plain pointers, while the
 * undo history is fetched from the engine.
 */
#include "shell/services/ProgramGlobals.h"

#include "engine/commands/CMxUndoManager.h"
#include "engine/model/DMixer.h"

std::unique_ptr<juce::PropertiesFile> gAppProperties;
std::unique_ptr<juce::ApplicationCommandManager> gCommandManager;

juce::PropertySet* getAppProperties() { return gAppProperties.get(); }
juce::ApplicationCommandManager* getCommandManager() { return gCommandManager.get(); }
juce::UndoManager* getUndoManager() { return DMixer::GetUndoManager(); }
