#pragma once

#include <memory>
#include <vector>

class MixerTypeBase;

/** One descriptor for each supported interface model. Where two answer for a device, the later one counts. */
std::vector<std::unique_ptr<MixerTypeBase>> CreateMixerTypes();
