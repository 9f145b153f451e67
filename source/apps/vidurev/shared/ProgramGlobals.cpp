#include "shared/ProgramGlobals.h"

std::unique_ptr<juce::PropertiesFile> gAppProperties;
std::unique_ptr<juce::ApplicationCommandManager> gCommandManager;

juce::PropertySet* getAppProperties() { return gAppProperties.get(); }
juce::ApplicationCommandManager* getCommandManager() { return gCommandManager.get(); }
