/*
 * Measures how far the DSP load falls when a plug-in is switched off and remembers that under the
 * plug-in's number for a minute. switchOff reads the load on both sides of the act, and once more
 * when waiting chains are wired. switchedOn drops the entry, and getLoads adds up what is left
 * while it clears out what is over.
 */
#include "engine/plugins/KeptPlaces.h"

#include "device-info/CZTK2Info.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/plugins/CMxPluginHelper.h"
#include "engine/plugins/StSuspendResume.h"

namespace
{
constexpr juce::uint32 keptForMs = 60000;
} // namespace

KeptPlaces& KeptPlaces::get()
{
    static KeptPlaces places;
    return places;
}

float KeptPlaces::readAllocated()
{
    auto* info = CZTK2Info::GetInstance (true);
    const float loads = info->GetTotalLoads().getSum();
    info->Release();
    return loads;
}

void KeptPlaces::switchOff (const CMxPluginHelper& row, const ZTPlugInInstance& plugIn,
                            const std::function<void()>& act)
{
    if (ChainWiring::get().isPutOff() || StSuspendResume::isActive())
        return act(); // it goes with many, as by a snapshot: nobody compares one of them

    const float before = readAllocated();
    const auto number = plugIn.GetNumber();
    act();
    auto& wiring = ChainWiring::get();
    if (! wiring.waits (row) && ! row.PluginGraphIsRunning())
        return; // its neighbours have left, too

    keep (number, before - readAllocated());
    if (wiring.waits (row)) // its neighbours come back in a moment
        wiring.whenDone (
            [this, number, before]
            {
                // The plug-in may have been switched on again meanwhile, or its minute may be
                // over: a place that is gone must not come back.
                if (places.count (number) > 0)
                    keep (number, before - readAllocated());
            });
}

void KeptPlaces::keep (std::uint64_t plugIn, float load)
{
    // Erased first, so that a load of zero or less leaves no entry. A second measurement replaces
    // the first and starts the minute again.
    places.erase (plugIn);
    if (load > 0)
        places[plugIn] = { load, juce::Time::getMillisecondCounter() };
}

void KeptPlaces::switchedOn (const ZTPlugInInstance& plugIn) { places.erase (plugIn.GetNumber()); }

float KeptPlaces::getLoads()
{
    const auto now = juce::Time::getMillisecondCounter();
    float sum = 0;
    for (auto place = places.begin(); place != places.end();)
    {
        const auto& [plugIn, kept] = *place;
        // The unsigned difference stays right when the counter wraps: 10 less 4294967290 gives 16.
        const bool isOver = now - kept.since >= keptForMs || ZTPlugInInstance::FromNumber (plugIn) == nullptr;
        sum += isOver ? 0 : kept.load;
        place = isOver ? places.erase (place) : std::next (place);
    }
    return sum;
}
