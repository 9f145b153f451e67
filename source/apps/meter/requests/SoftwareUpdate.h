#pragma once

#include "ZTToolkit.h"

/** What the maker's server says of newer software. Versions are numbers with a byte for each part. */
namespace SoftwareUpdate
{
/** False while one of the two isn't known. 9.13.0 was the last line for old systems; they hear of the next one only. */
bool isNewer (juce::uint32 newest, juce::uint32 installed, juce::SystemStats::OperatingSystemType);

/** Takes the newest version out of a server's answer; 0 when it names none. False when it isn't such an answer. */
bool readNewestVersion (const juce::String& answer, juce::uint32& newest);
} // namespace SoftwareUpdate
