#pragma once

#include "engine/model/DMixer.h"

class CMxMixer;

/** Adding, replacing and deleting whole mixers. */
namespace DMixer
{
/** Starts anew from factory defaults: with one mixer of that type, or, with -1, with the types there are. */
void NewMixer (int mixerType, std::uint64_t hardwareId, bool newSession);

/** Builds the factory default of a type, or of the default type when it is not supported. Answers the mixer
    that has the hardware id, or null. */
CMxMixer* CreateMixerFromFactoryDefault (int mixerType, std::uint64_t hardwareId, bool append,
                                         bool newSession);

void AddMixer (int mixerType);

/** Does nothing for an object that is no mixer of the root. */
void DeleteMixer (CMxObject*);

/** Applies the chosen number of cue buses to all mixers again. */
void ReloadCueBusCount();
} // namespace DMixer
