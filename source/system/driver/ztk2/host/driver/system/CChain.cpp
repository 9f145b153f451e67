#include "driver/system/CChain.h"

ZTK2Status CChain::AddSubPlugin (const ZTK2PluginAllocInfo& member)
{
    const CZTLock held (m_mutex);
    if (m_members.size() >= kMaxMembers)
        return kZTK2ErrInvalidChain;
    m_members.push_back (member);
    m_members.back().next = 0;
    return kZTK2OK;
}

std::vector<ZTK2PluginAllocInfo> CChain::Members() const
{
    const CZTLock held (m_mutex);
    return m_members;
}
