#include "shell/ZTKVidurevApp.h"

START_JUCE_APPLICATION (ZTKVidurevApp)
