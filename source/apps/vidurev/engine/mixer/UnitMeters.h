#pragma once

#include "engine/mixer/UnitPanel.h"

/** The meters of a unit's channels, which show the levels that it reports. */
namespace UnitMeters
{
void MeterTimerCallback (CMxMixer&, const UnitPanel::Report&);

/** For a unit that is away. */
void doOfflineMeters (CMxMixer&);
} // namespace UnitMeters
