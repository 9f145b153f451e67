#include "ZTKCoreAudioCPApp.h"

START_JUCE_APPLICATION (ZTKCoreAudioCPApp)
