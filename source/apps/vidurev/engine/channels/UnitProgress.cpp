#include "engine/channels/UnitProgress.h"

#include "device-info/CZTK2Info.h"
#include "engine/root/DMixer.h"

namespace
{
constexpr int longestWayMs = 2000; ///< in which all others wait for a unit
constexpr int blindWayMs = 100;    ///< for one whose driver is too old to be asked

double now() { return juce::Time::getMillisecondCounterHiRes(); }
} // namespace

bool UnitProgress::Unit::hasTime() const { return now() - since < longestWayMs; }

UnitProgress::Mark UnitProgress::mark (std::uint64_t id)
{
    auto& unit = units.try_emplace (id, Unit{ newest, newest, newest, now() }).first->second;
    return unit.last = ++newest;
}

/** One question after the other, each about all that has left before it. */
std::vector<std::uint64_t> UnitProgress::ask()
{
    std::vector<std::uint64_t> late;
    for (auto entry = units.begin(); entry != units.end();)
    {
        auto& [id, unit] = *entry;
        if (unit.asked == unit.reached)
            unit.asked = newest;

        bool hasTaken = false;
        const auto status =
            DMixer::GetZTK2Info()->MixerHasTakenAll (id, static_cast<std::uint32_t> (unit.asked), hasTaken);
        if (status == kZTK2ErrInvalidArgument) // an old driver refuses the question
            hasTaken = now() - unit.since >= blindWayMs;
        const bool isAway = status == kZTK2ErrNoDriver || status == kZTK2ErrInvalidDevice;
        if ((hasTaken || isAway) && isLate (id))
            late.push_back (id);

        unit.saysSo = status == kZTK2OK;
        if (hasTaken)
        {
            unit.reached = unit.asked;
            unit.since = now();
        }
        entry = isAway || unit.reached >= unit.last ? units.erase (entry) : std::next (entry);
    }
    return late;
}

bool UnitProgress::hasReached (std::uint64_t id, Mark mark) const
{
    const auto unit = units.find (id);
    return unit == units.end() || unit->second.reached >= mark;
}

bool UnitProgress::isAwaited (std::uint64_t id, Mark mark) const
{
    return ! hasReached (id, mark) && units.at (id).hasTime();
}

bool UnitProgress::isAnyAwaited (Mark mark) const
{
    return std::any_of (units.begin(), units.end(),
                        [this, mark] (const auto& unit) { return isAwaited (unit.first, mark); });
}

bool UnitProgress::isLate (std::uint64_t id) const
{
    const auto unit = units.find (id);
    return unit != units.end() && unit->second.saysSo && ! unit->second.hasTime();
}
