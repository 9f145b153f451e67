/*
 * Counts how often each helper is taken apart and joined again while a scope exists, so that its
 * channel is taken apart once and wired once. The first call for a helper adds it to the outermost
 * scope's list, and that scope's destructor wires those that are due.
 */
#include "engine/plugins/StSuspendResume.h"

#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/CMxPluginHelper.h"

StSuspendResume* StSuspendResume::sSuspendResume = nullptr;

StSuspendResume::StSuspendResume() : m_outermost (sSuspendResume == nullptr)
{
    if (m_outermost)
        sSuspendResume = this;
}

StSuspendResume::~StSuspendResume()
{
    if (! m_outermost)
        return;
    // With the scope still set, a resumeAndConnect asked for by the loop below would only count
    // down.
    sSuspendResume = nullptr;
    const ChainWiring::StLater later;
    // Two disconnects and one reconnect leave 1: such a helper stays apart.
    for (auto& [helper, disconnects] : m_helpers)
        if (disconnects <= 0)
            helper->resumeAndConnect();
}

bool StSuspendResume::suspendAndDisconnect (CMxPluginHelper* helper)
{
    if (sSuspendResume == nullptr)
        return false;
    for (auto& [known, disconnects] : sSuspendResume->m_helpers)
        if (known == helper)
        {
            ++disconnects;
            return true;
        }
    // False tells the caller to take the channel apart itself; from then on there is nothing left
    // to do but count.
    sSuspendResume->m_helpers.emplace_back (helper, 1);
    return false;
}

bool StSuspendResume::resumeAndConnect (CMxPluginHelper* helper)
{
    if (sSuspendResume != nullptr)
        for (auto& [known, disconnects] : sSuspendResume->m_helpers)
            if (known == helper)
            {
                --disconnects;
                return true;
            }
    return false;
}

void StSuspendResume::deleteHelper (CMxPluginHelper* helper)
{
    if (sSuspendResume == nullptr)
        return;
    // An entry left behind would have the destructor call a deleted helper.
    auto& helpers = sSuspendResume->m_helpers;
    helpers.erase (
        std::remove_if (helpers.begin(), helpers.end(), [helper] (auto& h) { return h.first == helper; }),
        helpers.end());
}
