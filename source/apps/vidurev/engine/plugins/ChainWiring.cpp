#include "engine/plugins/ChainWiring.h"

#include "engine/plugins/CMxPluginHelper.h"

namespace
{
constexpr double sliceMs = 15;
}

ChainWiring& ChainWiring::get()
{
    static ChainWiring wiring;
    return wiring;
}

ChainWiring::StLater::StLater()
{
    auto& wiring = get();
    if (wiring.numScopes++ == 0 && ! wiring.isUpdatePending())
        wiring.turnStart = juce::Time::getMillisecondCounterHiRes();
}

ChainWiring::StLater::~StLater()
{
    auto& wiring = get();
    if (--wiring.numScopes > 0 || (wiring.chains.empty() && wiring.followers.empty()))
        return;
    // Who has held up everybody for longer than that leaves the wiring to the slices.
    wiring.triggerAsyncUpdate();
    wiring.work (sliceMs - (juce::Time::getMillisecondCounterHiRes() - wiring.turnStart));
}

bool ChainWiring::add (CMxPluginHelper& chain)
{
    if (numScopes == 0)
        return false;
    if (! waits (chain))
        chains.push_back (&chain);
    return true;
}

bool ChainWiring::waits (const CMxPluginHelper& chain) const
{
    return std::find (chains.begin(), chains.end(), &chain) != chains.end();
}

bool ChainWiring::remove (CMxPluginHelper& chain)
{
    const auto place = std::find (chains.begin(), chains.end(), &chain);
    if (place == chains.end())
        return false;
    chains.erase (place);
    return true;
}

void ChainWiring::whenDone (std::function<void()> function) { followers.push_back (std::move (function)); }

void ChainWiring::finish() { work (std::numeric_limits<double>::max()); }

void ChainWiring::work (double milliseconds)
{
    const auto start = juce::Time::getMillisecondCounterHiRes();
    while (numScopes == 0 && ! (chains.empty() && followers.empty()))
    {
        if (juce::Time::getMillisecondCounterHiRes() - start >= milliseconds)
            return triggerAsyncUpdate();

        if (! chains.empty())
        {
            auto* chain = chains.front();
            chains.erase (chains.begin());
            if (chain->PluginGraphIsRunning())
                chain->PluginSuspendGraph();
            chain->PluginResumeGraph();
        }
        else
        {
            const auto next = std::move (followers.front());
            followers.erase (followers.begin());
            next();
        }
    }
}

void ChainWiring::handleAsyncUpdate() { work (sliceMs); }
