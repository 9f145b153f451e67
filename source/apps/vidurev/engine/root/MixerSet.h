#pragma once

#include "engine/root/DMixer.h"

/** Adding, replacing and deleting whole mixers. */
namespace DMixer
{
/** Starts anew from factory defaults: with one mixer of that type, or, with -1, with the types there are. */
void NewMixer (int mixerType, std::uint64_t hardwareId, bool newSession);

/** Adds a mixer in its factory state, for a unit or, with 0, without one. */
void AddMixer (int mixerType, std::uint64_t hardwareId = 0);

/** Adds a mixer as it was saved, for a unit. */
void AddMixer (const juce::XmlElement& mixer, std::uint64_t hardwareId);

/** Does nothing for an object that is no mixer of the root. */
void DeleteMixer (CMxObject*);

/** Applies the chosen number of cue buses to all mixers again. */
void ReloadCueBusCount();
} // namespace DMixer
