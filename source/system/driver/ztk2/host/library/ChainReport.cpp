// What people get to see of the chains.

#include "library/ChainReport.h"
#include "library/CZTK2ChainManager.h"
#include <algorithm>
#include <cstdio>
#include <iterator>

// Gives the text for an input number; the array index is the number itself, so the order of the
// names must not change. The first virtual input has to stay at entry 24 to agree with
// ChainSpans::kFirstVirtualInput.
const char* inputName (uint32_t input)
{
    static constexpr const char* names[] = {
        "Analog1",        "Analog2",        "Analog3 (talkback on Brisa)",
        "Analog4",        "Analog5",        "Analog6",
        "Analog7",        "Analog8",        "DigitalL",
        "DigitalR",       "Talkback",       "Unused2",
        "Adat1/Analog9",  "Adat2/Analog10", "Adat3/Analog11",
        "Adat4/Analog12", "Aux1L",          "Aux1R",
        "Aux2L",          "Aux2R",          "Adat5/Analog13",
        "Adat6/Analog14", "Adat7/Analog15", "Adat8/Analog16",
        "Virtual1",       "Virtual2",       "Virtual3",
        "Virtual4",       "Virtual5",       "Virtual6",
        "Virtual7",       "Virtual8",
    };
    // The bound comes from the array, so 31 still gives "Virtual8" while 32 and kinds of "no
    // input" beyond it give "INVALID".
    return input < std::size (names) ? names[input] : "INVALID";
}

// Counts the entries that GetChainNames() fills for the same plug-in, so that a caller can size
// its array. The lock is released between the two calls, so the chains may have changed by then.
uint32_t CZTK2ChainManager::GetChainArrayLength (IZTK2Unknown* hostObject)
{
    const Lock lock;
    const Chain* const own = findChain (hostObject);
    if (own == nullptr)
        return 0;
    const auto chains = chainsOnTrackOf (*own);
    // Two chains of 3 and 2 plug-ins need 1 + 3 + 2 = 6 entries.
    auto length = uint32_t (chains.size() - 1); // what stands between them
    for (const Chain* const chain : chains)
        length += uint32_t (chain->size());
    return length;
}

int32_t CZTK2ChainManager::GetChainNames (IZTK2Unknown* hostObject, char (*names)[kZTK2ChainNameLength],
                                          uint32_t count)
{
    const Lock lock;
    // Done before the lookup, so that entries are empty strings when the plug-in is unknown or the
    // names run out early.
    for (uint32_t i = 0; i < count; ++i)
        names[i][0] = 0;
    const Chain* const own = findChain (hostObject);
    if (own == nullptr)
        return -1;
    auto chains = chainsOnTrackOf (*own);
    // A chain is placed by its first member, so none may be empty here. Chains with equal
    // positions keep their order, and kZTK2NoPosition sorts before the real ones.
    std::stable_sort (chains.begin(), chains.end(),
                      [] (const Chain* a, const Chain* b)
                      { return a->front()->GetNeighbors().position < b->front()->GetNeighbors().position; });

    int32_t result = -1;
    uint32_t used = 0;
    for (const Chain* const chain : chains)
    {
        // No separator goes before the first chain. One that takes the last entry is still fine,
        // as the next name then finds the array full.
        if (used > 0 && used < count)
            std::snprintf (names[used++], kZTK2ChainNameLength, "----");
        for (const Node& node : *chain)
        {
            // The result is already set if the plug-in was among the names written; otherwise the
            // caller gets -1, also for a count of 0.
            if (used == count)
                return result;
            const bool isUsable = node->IsEnabled() && ! node->IsErrorDisabled();
            // Both forms fit 64 bytes with the closing zero: 63 + 1, or 61 + 2 brackets + 1.
            // Cutting the name at 61 keeps the closing bracket.
            std::snprintf (names[used], kZTK2ChainNameLength, isUsable ? "%.63s" : "(%.61s)",
                           node->GetName());
            if (&node->HostObject() == hostObject)
                result = int32_t (used);
            ++used;
        }
    }
    return result;
}

// ---- a file for support ----

ZTK2Status CZTK2ChainManager::DumpChains (const char* path)
{
    // Success without a file, whatever the path is.
    if (! m_dumpsEnabled)
        return kZTK2OK;
    // Opened before the lock is taken, so that a slow or failing open does not hold up other
    // threads.
    std::FILE* const file = path != nullptr ? std::fopen (path, "w") : nullptr;
    if (file == nullptr)
        return kZTK2ErrInvalidArgument;

    const Lock lock;
    std::fputs ("Format for plugins is: name enabled-state [load, latency]\n", file);
    // Empty entries are skipped but still counted, so the printed numbers are indices into
    // m_chains and can have gaps.
    for (size_t i = 0; i < m_chains.size(); ++i)
        if (! m_chains[i].empty())
        {
            std::fprintf (file, "Chain %d ", int (i));
            writeChain (file, m_chains[i]);
        }
    // Must be read before fclose(), after which the stream no longer exists. fclose() can fail as
    // well when it writes out what is buffered, so both count.
    const bool hasFailed = std::ferror (file) != 0;
    return std::fclose (file) != 0 || hasFailed ? kZTK2ErrFile : kZTK2OK;
}

// Writes one chain: its place, its span if it has one, then its members. The first member is read
// unconditionally, so the chain must not be empty, and the caller holds the lock throughout.
void CZTK2ChainManager::writeChain (std::FILE* file, const Chain& chain) const
{
    const int32_t track = chain[0]->GetNeighbors().track;
    if (track >= 0)
        std::fprintf (file, "track %d", track);
    std::fputs ("\n", file);

    const ZTK2PluginAllocInfo head = chain[0]->GetZTK2PluginAllocInfo();
    const bool isSynchronous = (head.flags & ZTK2_AF_SYNCH_PLUGIN) != 0;
    // synchInput2 counts only for a synchronous plug-in, hence the test of the flag first.
    const bool isPair = isSynchronous && head.synchInput2 != kZTK2NoSynchInput;
    // Zeroed because it is filled only if a member is enabled, while lastDSP below is read from it
    // in either case.
    ZTK2PluginInfo place{};
    if (std::any_of (chain.begin(), chain.end(), [] (const Node& node) { return node->IsEnabled(); }))
    {
        chain[0]->GetZTK2PluginInfo (place);
        std::fprintf (file, "\t%s device index %d, DSP %d\n", isSynchronous ? "Corvane" : "ZTK2",
                      int (place.deviceIndex), int (place.dspIndex));
        if (isPair)
            std::fprintf (file, "\tSynchronous {%s , %s}\n", inputName (head.synchInput1),
                          inputName (head.synchInput2));
        else if (isSynchronous)
            std::fprintf (file, "\tSynchronous %s \n", inputName (head.synchInput1));
    }
    else
    {
        std::fputs ("\tNon-ZTK2 device.\n", file);
    }

    // The span hangs on the first plug-in that runs.
    const auto spanned =
        std::find_if (chain.begin(), chain.end(), [] (const Node& node) { return node->IsSpanValid(); });
    const bool isSpanned = spanned != chain.end();
    // ChainSpans::take() hands out two neighbouring inputs and names the first, so 24 prints as
    // {Virtual1, Virtual2}. A single input shows just the first.
    if (isSpanned && isPair)
        std::fprintf (file, "\tSpanned to {%s, %s}\n\n", inputName ((*spanned)->SpanInput()),
                      inputName ((*spanned)->SpanInput() + 1));
    else if (isSpanned)
        std::fprintf (file, "\tSpanned to %s\n\n", inputName ((*spanned)->SpanInput()));

    std::fputs ("\tPlugins:\n", file);
    uint32_t lastDSP = place.dspIndex;
    for (const Node& node : chain)
    {
        ZTK2PluginInfo own{};
        // Compared with the DSP last seen, so members on DSPs 0, 0, 1, 1 give one span line,
        // before the third. Members whose place cannot be read are passed over.
        if (isSpanned && node->GetZTK2PluginInfo (own) == kZTK2OK && own.dspIndex != lastDSP)
        {
            lastDSP = own.dspIndex;
            std::fprintf (file, "\t\t----Span to DSP %d [? %d]----\n", int (lastDSP),
                          int (m_spans.extraLatency ((*spanned)->SpanDevice())));
        }
        const int32_t position = node->GetNeighbors().position;
        std::fputs ("\t\t", file);
        if (position >= 0)
            std::fprintf (file, "position %d ", position);
        // The error is asked first, so it shows even for a member that is also enabled.
        const char* const state = node->IsErrorDisabled() ? "**Error Disabled**"
                                  : node->IsEnabled()     ? "Enabled"
                                                          : "Disabled";
        // Loads are in hundredths of a percent: 1250 prints as 12.50%.
        std::fprintf (file, "%s %s [%.2f%%, %d]\n", node->GetName(), state, node->ZTK2Load (false) * 0.01,
                      int (node->GetZTK2PluginAllocInfo().latency));
    }
}
