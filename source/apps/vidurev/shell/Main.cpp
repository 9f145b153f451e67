#include "shell/MixerEngineApplication.h"

START_JUCE_APPLICATION (MixerEngineApplication)
