#pragma once

#include "client/MxClnt_Mixer.h"

/** The types of units, by the numbers of MxClnt_Mixer::GetDeviceTypeString(): what the console has to know of them, and
    which can be added. */
namespace DeviceTypes
{
extern const int count;

/** -1 for a name that no type has. */
int find (const juce::String& name);

/** Its units have fixed places and a mixer of their own, with faders of another scale. */
bool isRackSystem (int type);

/** Of a preamp's gain. */
int getKnobSteps (int type);

/** Whether cue mixes can leave through line outputs. */
bool hasLineCues (int type);

/** The built-in picture of a type; null when there is none. */
juce::Image* getPicture (int type);

/** Those that can't be added to the present mixer. */
std::set<int> getExcluded (const MxClnt_Mixer&, int numDevices);

/** The same for what is known of a mixer: the names of its units' types, and whether they are connected by FireWire. */
std::set<int> getExcluded (const std::vector<juce::String>& present, bool byFireWire);
} // namespace DeviceTypes
