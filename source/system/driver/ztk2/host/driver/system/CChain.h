#pragma once

#include "driver/common/CZTK2Object.h"
#include "interface/ZTK2PluginRecords.h"
#include <vector>

/** The members of a chain that follow its first one, collected until the first one is allocated. */
class CChain final : public CZTK2Object
{
public:
    static constexpr uint32_t kMaxMembers = 64;

    ZTK2Status AddSubPlugin (const ZTK2PluginAllocInfo& member);
    const std::vector<ZTK2PluginAllocInfo>& Members() const { return m_members; }

private:
    std::vector<ZTK2PluginAllocInfo> m_members;
};
