#pragma once

#include "engine/mixer/UnitPanel.h"

/** The meters of a unit's channels, which show the levels that it reports. They rest while nobody watches. */
namespace UnitMeters
{
void MeterTimerCallback (CMxMixer&, const UnitPanel::Report&);

/** For a unit that is away. */
void doOfflineMeters (CMxMixer&);

/** For who asks a meter once: afterwards all of them are at most one tick old. */
void CatchUp();
} // namespace UnitMeters
