#pragma once

#include "support/DriverProcess.h"
#include "support/MixerClient.h"
#include "ZTToolkit.h"

#include <map>

/** The cards as witnesses of what a console shows and a mixer says: neither of them has told them. */
namespace CardWitness
{
/** What a console has copied of the mixer's values, by their paths. */
using Copies = std::map<std::string, juce::var>;

/** Each strip in which a card runs other programs than those of the plug-ins that are on and have no status. */
std::vector<std::string> findDifferences (const Copies&, MixerClient& mixer, const DriverProcess&);
} // namespace CardWitness
