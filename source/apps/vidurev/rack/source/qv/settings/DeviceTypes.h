#pragma once

#include "client/MxClnt_Mixer.h"

/** Which types of units can be added, by the numbers of MxClnt_Mixer::GetDeviceTypeString(). */
namespace DeviceTypes
{
constexpr int count = 17;

/** The built-in picture of a type; null when there is none. */
juce::Image* getPicture (int type);

/** Those that can't be added to the present mixer. */
std::set<int> getExcluded (const MxClnt_Mixer&, int numDevices);

/** The same for what is known of a mixer: the names of its units' types, and whether they are connected by FireWire. */
std::set<int> getExcluded (const std::vector<juce::String>& present, bool byFireWire);
} // namespace DeviceTypes
