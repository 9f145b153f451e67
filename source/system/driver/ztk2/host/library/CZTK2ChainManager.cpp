#include "library/CZTK2ChainManager.h"

#include "library/ChainPlacement.h"
#include "library/ZTK2PluginSupport.h"
#include "library/ZTK2Settings.h"
#include <algorithm>

namespace
{
ZT::CStaticMutex s_ChainManagerMutex;
CZTK2ChainManager* s_pChainManager = nullptr;

constexpr ZTK2Settings::Setting kOptimizeTransactions{ "OptimizeChainerTransactions", 1 };
constexpr ZTK2Settings::Setting kSplittingEnabled{ "ChainSplittingEnabled", 1 };
constexpr ZTK2Settings::Setting kDumpsEnabled{ "DumpChainsEnabled", 0 };
} // namespace

// ---- the one object ----

CZTK2ChainManager::Lock::Lock() : StLock (s_ChainManagerMutex) {}

IZTK2ChainManager* OpenZTK2ChainManager (const char* clientName, uint32_t version, ZTK2Status* status)
{
    const bool isKnown = version == 6 || version == 10;
    if (status != nullptr)
        *status = isKnown ? kZTK2OK : kZTK2ErrInvalidInterface;
    return isKnown ? CZTK2ChainManager::Open (clientName) : nullptr;
}

CZTK2ChainManager* CZTK2ChainManager::Open (const char* clientName)
{
    const Lock lock;
    if (s_pChainManager == nullptr)
        s_pChainManager = new CZTK2ChainManager (clientName);
    s_pChainManager->AddRef();
    return s_pChainManager;
}

CZTK2ChainManager::CZTK2ChainManager (const char* clientName)
    : m_clientName (clientName != nullptr ? std::string (clientName).substr (0, kZTK2ClientNameLength) : ""),
      m_optimizeTransactions (kOptimizeTransactions.Get() != 0),
      m_splittingEnabled (kSplittingEnabled.Get() == 1), m_dumpsEnabled (kDumpsEnabled.Get() == 1)
{
}

CZTK2ChainManager::~CZTK2ChainManager()
{
    for (size_t i = 0; i < m_chains.size(); ++i)
        undoChain (std::exchange (m_chains[i], {}));
    s_pChainManager = nullptr;
}

ZTK2Status CZTK2ChainManager::QueryInterface (ZTK2Interface id, void** object)
{
    *object = nullptr;
    if (id != kIZTK2Unknown && id != kIZTK2ChainManager)
        return kZTK2ErrInvalidInterface;
    AddRef();
    *object = static_cast<IZTK2ChainManager*> (this);
    return kZTK2OK;
}

uint32_t CZTK2ChainManager::AddRef()
{
    const Lock lock;
    return ++m_references;
}

uint32_t CZTK2ChainManager::Release()
{
    const Lock lock;
    const uint32_t count = --m_references;
    if (count == 0)
        delete this;
    return count;
}

// ---- finding ----

const CZTK2ChainManager::Chain* CZTK2ChainManager::findChain (const IZTK2Unknown* hostObject) const
{
    for (const Chain& chain : m_chains)
        for (const Node& node : chain)
            if (&node->HostObject() == hostObject)
                return &chain;
    return nullptr;
}

std::vector<const CZTK2ChainManager::Chain*> CZTK2ChainManager::chainsOnTrackOf (const Chain& chain) const
{
    std::vector<const Chain*> found;
    const int32_t track = chain[0]->GetNeighbors().track;
    for (const Chain& other : m_chains)
        if (! other.empty() && other[0]->GetNeighbors().track == track)
            found.push_back (&other);
    return found;
}

// ---- changes ----

ZTK2Status CZTK2ChainManager::ChainChanged (IZTK2Unknown* hostObject, uint32_t transaction)
{
    if (hostObject == nullptr)
        return kZTK2ErrInvalidArgument;
    const Lock lock;
    const bool forced = transaction == kZTK2ForceReallocation;
    const bool knowsAll =
        m_optimizeTransactions && transaction != 0 && ! forced && transaction == m_lastTransaction;
    if (knowsAll && findChain (hostObject) != nullptr)
        return kZTK2OK;

    for (size_t i = 0; i < m_chains.size() && ! knowsAll; ++i)
        if (! m_chains[i].empty()
            && (chainDidChange (m_chains[i]) || (forced && findChain (hostObject) == &m_chains[i])))
            undoChain (std::exchange (m_chains[i], {}));

    if (transaction != 0 && ! forced)
        m_lastTransaction = transaction;
    return findChain (hostObject) == nullptr ? buildChain (*hostObject, nullptr) : kZTK2OK;
}

ZTK2Status CZTK2ChainManager::PluginWillBeDeleted (IZTK2Unknown* hostObject)
{
    const Lock lock;
    std::vector<Node> left; // without a chain
    for (size_t i = 0; i < m_chains.size(); ++i)
        if (! m_chains[i].empty() && (findChain (hostObject) == &m_chains[i] || chainDidChange (m_chains[i])))
        {
            const Chain undone = std::exchange (m_chains[i], {});
            undoChain (undone);
            left.insert (left.end(), undone.begin(), undone.end());
        }

    ZTK2Status result = kZTK2OK;
    for (const Node& node : left)
        if (&node->HostObject() != hostObject && findChain (&node->HostObject()) == nullptr)
            if (const ZTK2Status status = buildChain (node->HostObject(), hostObject); result == kZTK2OK)
                result = status;
    return result;
}

/** Whether the host has put the plug-ins elsewhere, or anything beside them that belongs to them. */
bool CZTK2ChainManager::chainDidChange (const Chain& chain) const
{
    const auto isUsable = [] (IZTK2Unknown* neighbor)
    { return neighbor != nullptr && CZTK2ChainNode (*neighbor).IsEnabled(); };

    if (isUsable (chain.front()->GetNeighbors().previous))
        return true;
    for (size_t i = 0; i < chain.size(); ++i)
    {
        const auto neighbors = chain[i]->GetNeighbors();
        if (neighbors.disabled == 1 || chain[i]->IsDirty())
            return true;
        const bool isTail = i + 1 == chain.size();
        if (isTail ? isUsable (neighbors.next) : neighbors.next != &chain[i + 1]->HostObject())
            return true;
    }
    return false;
}

void CZTK2ChainManager::undoChain (Chain chain)
{
    for (const Node& node : chain)
        freeSpan (*node); // while its instance still exists
    for (const Node& node : chain)
        node->UnsetZTK2PlugIn();
}

void CZTK2ChainManager::freeSpan (CZTK2ChainNode& node)
{
    if (! node.IsSpanValid())
        return;
    m_spans.giveBack (node.SpanDevice(), node.SpanInput());
    node.DeconfigureAndUnsetSpan();
}

// ---- a new chain ----

ZTK2Status CZTK2ChainManager::buildChain (IZTK2Unknown& hostObject, const IZTK2Unknown* deleted)
{
    const Chain chain = collectChain (hostObject, deleted);
    if (chain.empty())
        return kZTK2OK;
    const ZTK2Status status = placeChain (chain);
    if (deleted == nullptr) // else the host is about to close the gap
        checkTrack (chain);

    const auto place =
        std::find_if (m_chains.begin(), m_chains.end(), [] (const Chain& other) { return other.empty(); });
    if (place != m_chains.end())
        *place = chain;
    else
        m_chains.push_back (chain);
    return status;
}

/** Null when the plug-in cannot be part of a new chain. */
CZTK2ChainManager::Node CZTK2ChainManager::makeNode (IZTK2Unknown* hostObject,
                                                     const IZTK2Unknown* deleted) const
{
    if (hostObject == nullptr || hostObject == deleted || findChain (hostObject) != nullptr)
        return nullptr;
    const auto node = std::make_shared<CZTK2ChainNode> (*hostObject);
    if (! node->IsEnabled())
        return nullptr;
    node->HandleError (kZTK2OK);
    return node;
}

CZTK2ChainManager::Chain CZTK2ChainManager::collectChain (IZTK2Unknown& hostObject,
                                                          const IZTK2Unknown* deleted) const
{
    Chain chain;
    for (Node node = makeNode (&hostObject, deleted); node != nullptr;
         node = makeNode (node->GetNeighbors().next, deleted))
        chain.push_back (node);
    if (chain.empty())
        return chain;

    Chain before;
    for (Node node = makeNode (chain[0]->GetNeighbors().previous, deleted); node != nullptr;
         node = makeNode (node->GetNeighbors().previous, deleted))
        before.push_back (node);
    chain.insert (chain.begin(), before.rbegin(), before.rend());
    return chain;
}

/** Until the rest has room, one plug-in after the other is left out. */
ZTK2Status CZTK2ChainManager::placeChain (const Chain& chain)
{
    ZTK2Status status = kZTK2OK;
    size_t numDisabled = 0;
    do
        status = ChainPlacement (*this, chain).place();
    while (ChainPlacement::IsFull (status) && numDisabled++ < chain.size() && disableOne (chain, status));

    if (ZTFAILED (status) && status != kZTK2ErrInvalidChain && ! ChainPlacement::IsFull (status))
        for (const Node& node : chain)
            if (! node->IsErrorDisabled())
                node->HandleError (status);
    return status;
}

/** The newest plug-in has to go, or else the last one of the chain. False when there is none left. */
bool CZTK2ChainManager::disableOne (const Chain& chain, ZTK2Status status) const
{
    const auto disable = [status] (const Node& node) { node->HandleError (status); };
    const auto isNewest = [this] (const Node& node) { return node->BirthOrder() == m_birthOrder; };

    constexpr uint32_t strip = ZTK2_AF_INTEGRATED_PREAMP | ZTK2_AF_SPANNER;
    const bool isStrip = (chain[0]->GetZTK2PluginAllocInfo().flags & strip) == strip;
    if (! isStrip || ! isNewest (chain[0]))
        for (const Node& node : chain)
            if (isNewest (node) && ! node->IsErrorDisabled())
            {
                disable (node);
                return true;
            }
    for (auto node = chain.rbegin(); node != chain.rend(); ++node)
        if (! (*node)->IsErrorDisabled())
        {
            disable (*node);
            return true;
        }
    return false;
}

/** Tells the first chain that is separated from the new one by other plug-ins. */
void CZTK2ChainManager::checkTrack (const Chain& chain) const
{
    const auto head = chain.front()->GetNeighbors();
    if (head.track == kZTK2NoPosition || head.position == kZTK2NoPosition)
        return;
    const int64_t tailPosition = chain.back()->GetNeighbors().position;
    for (const Chain* const other : chainsOnTrackOf (chain))
    {
        const int64_t otherHead = other->front()->GetNeighbors().position;
        const int64_t otherTail = other->back()->GetNeighbors().position;
        const bool hasGap =
            otherHead <= head.position ? head.position > otherTail + 1 : otherHead > tailPosition + 1;
        if (hasGap)
            return other->front()->HandleError (kZTK2ErrBrokenChain);
    }
}

// ---- requests of members ----

ZTK2Status CZTK2ChainManager::SetZeroLatency (IZTK2Unknown* hostObject, uint32_t enabled)
{
    const Lock lock;
    const Chain* const found = findChain (hostObject);
    if (found == nullptr)
        return kZTK2ErrInvalidChain;
    const Chain chain = *found; // the plug-ins may change it when they are called
    for (const Node& node : chain)
        if (&node->HostObject() == hostObject && node->AllocatedZeroLatencyState() == enabled)
            return kZTK2OK;
    for (const Node& node : chain)
        if (&node->HostObject() != hostObject)
            node->ChainSetZeroLatency (enabled != 0);
    return chain.back()->ReResumeAndTellHostToGetDelayComp();
}

ZTK2Status CZTK2ChainManager::DispatchSubPlugError (IZTK2Unknown* hostObject, ZTK2Status status,
                                                    uint32_t subPlug)
{
    const Lock lock;
    const Chain* const found = findChain (hostObject);
    if (found == nullptr)
        return kZTK2ErrInvalidChain;
    const Chain chain = *found;
    const Node& own =
        *std::find_if (chain.begin(), chain.end(),
                       [hostObject] (const Node& node) { return &node->HostObject() == hostObject; });
    for (const Node& node : chain)
    {
        // Each part of a chain that was split numbers its members anew.
        if (subPlug != kZTK2WholeChain && (node->SubPlugNumber() != subPlug || ! node->RunsWith (*own)))
            continue;
        node->HandleError (status, true);
        if (subPlug != kZTK2WholeChain)
            return kZTK2OK;
    }
    return subPlug == kZTK2WholeChain ? kZTK2OK : kZTK2ErrInvalidArgument;
}

uint32_t CZTK2ChainManager::BirthOrder()
{
    const Lock lock;
    return ++m_birthOrder;
}

uint32_t CZTK2ChainManager::GetNextTransactionNumber()
{
    const Lock lock;
    return m_lastTransaction + 1;
}

// ---- spans ----

ZTK2Status CZTK2ChainManager::SetDeviceSpan (uint64_t hardwareID, uint32_t firstInput, uint32_t inputCount,
                                             uint32_t extraLatency)
{
    const Lock lock;
    const ZTK2Status status = m_spans.reserve (hardwareID, firstInput, inputCount, extraLatency);
    if (ZTFAILED (status))
        return status;

    // No input is led on anywhere to begin with.
    constexpr uint32_t numInputs = 32, firstAux = 16, lastAux = 19, spanParameter = 22, noSpan = 160;
    constexpr uint32_t version = 1, checkVersion = 1;
    const auto driver = ZTK2Ref<IZTK2Driver>::adopt (
        static_cast<IZTK2Driver*> (OpenZTK2Driver2 ("Vidurev", version, nullptr, checkVersion)));
    for (uint32_t input = 0; input < numInputs && driver; ++input)
        if (input < firstAux || input > lastAux)
            driver->SetMixerInputParam (hardwareID, input, spanParameter, noSpan);
    return kZTK2OK;
}

uint32_t CZTK2ChainManager::GetActiveSpansOnDevice (uint64_t hardwareID)
{
    const Lock lock;
    return m_spans.numInUse (hardwareID);
}
