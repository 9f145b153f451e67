#include "driver/system/CChain.h"

ZTK2Status CChain::AddSubPlugin (const ZTK2PluginAllocInfo& member)
{
    if (m_members.size() >= kMaxMembers)
        return kZTK2ErrInvalidChain;
    m_members.push_back (member);
    m_members.back().next = 0;
    return kZTK2OK;
}
