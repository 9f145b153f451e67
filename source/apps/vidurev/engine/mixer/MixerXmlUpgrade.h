#pragma once

#include "ZTToolkit.h"

/** Brings the element of a mixer that an older version saved up to date, in place. */
void UpgradeMixerXml (juce::XmlElement& mixer);
