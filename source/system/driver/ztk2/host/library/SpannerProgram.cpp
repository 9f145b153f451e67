#include "library/SpannerProgram.h"

#include "interface/ZTK2SmallestResource.h"

namespace
{
constexpr ZTK2SmallestResource gResource165 (165, kResourceCode);
constexpr ZTK2SmallestResource gResource194 (194, kResourcePM);
} // namespace

std::array<const PluginResourceHeader*, 2> SpannerProgram::resources()
{
    return { &gResource165.header, &gResource194.header };
}
