#pragma once

#include "driver/common/macosx/CZTMacOS.h"
#include "interface/ZTK2PluginRecords.h"
#include <vector>

/** The members of a chain that follow its first one, collected until the first one is allocated. */
class CChain final : public CZTK2Object
{
public:
    static constexpr uint32_t kMaxMembers = 64;

    ZTK2Status AddSubPlugin (const ZTK2PluginAllocInfo& member);
    std::vector<ZTK2PluginAllocInfo> Members() const;

private:
    mutable CMacMutex m_mutex;
    std::vector<ZTK2PluginAllocInfo> m_members;
};
