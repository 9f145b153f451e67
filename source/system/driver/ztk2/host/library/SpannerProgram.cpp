#include "library/SpannerProgram.h"

namespace
{
/** The smallest image that the driver takes. */
struct Resource
{
    static constexpr uint32_t functionalSize = 6;

    PluginResourceHeader header;
    uint32_t words[functionalSize + 8]; // what belongs to the driver in front
};

constexpr Resource makeResource (uint32_t id, ZTK2ResourceType type)
{
    return { { kPluginResourceMagicHost, id, uint16_t (type), 0, 0, sizeof (Resource::words),
               Resource::functionalSize },
             {} };
}

constexpr Resource gResource165 = makeResource (165, kResourceCode);
constexpr Resource gResource194 = makeResource (194, kResourcePM);
} // namespace

std::array<const PluginResourceHeader*, 2> SpannerProgram::resources()
{
    return { &gResource165.header, &gResource194.header };
}
