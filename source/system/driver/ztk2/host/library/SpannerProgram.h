#pragma once

#include "interface/ZTK2PluginRecords.h"
#include <array>

/** The DSP program that picks up a chain's audio behind a span. */
namespace SpannerProgram
{
constexpr uint32_t kPluginID = 2265;

/** Its shared resources, 165 and 194. */
std::array<const PluginResourceHeader*, 2> resources();
} // namespace SpannerProgram
