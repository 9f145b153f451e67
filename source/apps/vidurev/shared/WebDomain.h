#pragma once

#include "ZTToolkit.h"

/** The domain with the maker's pages for people: the text "WebDomain" among the settings that all programs share. */
juce::String GetWebDomain();
