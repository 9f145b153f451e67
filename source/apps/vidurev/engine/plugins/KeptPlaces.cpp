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
    act();
    if (! row.PluginGraphIsRunning())
        return; // its neighbours have left, too

    if (const float load = before - readAllocated(); load > 0)
        places[plugIn.GetNumber()] = { load, juce::Time::getMillisecondCounter() };
}

void KeptPlaces::switchedOn (const ZTPlugInInstance& plugIn) { places.erase (plugIn.GetNumber()); }

float KeptPlaces::getLoads()
{
    const auto now = juce::Time::getMillisecondCounter();
    float sum = 0;
    for (auto place = places.begin(); place != places.end();)
    {
        const auto& [plugIn, kept] = *place;
        const bool isOver = now - kept.since >= keptForMs || ZTPlugInInstance::FromNumber (plugIn) == nullptr;
        sum += isOver ? 0 : kept.load;
        place = isOver ? places.erase (place) : std::next (place);
    }
    return sum;
}
