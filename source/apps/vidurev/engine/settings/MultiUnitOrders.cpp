#include "engine/settings/MultiUnitOrders.h"

#include <algorithm>

namespace
{
constexpr auto sectionTag = "MultiUnitOrderMap";

bool contains (const std::vector<std::uint64_t>& order, std::uint64_t id)
{
    return std::find (order.begin(), order.end(), id) != order.end();
}

/** Whether the order names each of these units once and nobody else. Older settings have others. */
bool isOrderOf (const HardwareIds::Set& set, const std::vector<std::uint64_t>& order)
{
    return order.size() == set.size() && HardwareIds::Set (order.begin(), order.end()) == set;
}

/** The units of a configuration as it was, with the offline bits of then. */
HardwareIds::Set unitsOf (const juce::String& configuration)
{
    HardwareIds::Set units;
    for (const auto& id : juce::StringArray::fromTokens (configuration, "_", {}))
        units.insert (HardwareIds::fromHex (id));
    return units;
}
} // namespace

juce::String MultiUnitOrders::configurationOf (const HardwareIds::Set& set)
{
    juce::StringArray ids;
    for (const auto id : set)
        ids.add (HardwareIds::toHex (id));
    return ids.joinIntoString ("_");
}

int MultiUnitOrders::getPosition (const HardwareIds::Set& set, std::uint64_t id)
{
    if (set.size() < 2)
        return 0;

    const auto order = orderFor (set);
    return (int) (std::find (order.begin(), order.end(), id) - order.begin());
}

std::uint64_t MultiUnitOrders::getIdAt (const HardwareIds::Set& set, int index)
{
    if (set.size() < 2)
        return set.size() == 1 && index == 0 ? *set.begin() : 0;

    const auto order = orderFor (set);
    return index >= 0 && index < (int) order.size() ? order[(size_t) index] : 0;
}

void MultiUnitOrders::setPosition (const HardwareIds::Set& set, std::uint64_t id, unsigned position)
{
    if (set.size() < 2 || getPosition (set, id) == (int) position)
        return;

    auto order = orderFor (set);
    order.erase (std::remove (order.begin(), order.end(), id), order.end());
    order.insert (order.begin() + (long) std::min<size_t> (position, order.size()), id);
    orders[configurationOf (set)] = std::move (order);
    changed = true;
}

MultiUnitOrders::Order MultiUnitOrders::orderFor (const HardwareIds::Set& set)
{
    const auto configuration = configurationOf (set);
    const auto found = orders.find (configuration);
    if (found != orders.end() && isOrderOf (set, found->second))
        return found->second;

    // Most such sets last a moment. Their orders, if kept, would outlive a later one that the user has chosen.
    if (set.count (HardwareIds::noUnitYet) != 0)
        return makeOrder (set);

    changed = true;
    return orders[configuration] = makeOrder (set);
}

/** From the stored order that has most units in common and then fewest others; a unit that is offline now counts
    for less. */
MultiUnitOrders::Order MultiUnitOrders::makeOrder (const HardwareIds::Set& set) const
{
    Order best;
    int bestScore = 0;
    size_t bestSize = 0;

    for (const auto& [configuration, order] : orders)
    {
        Order candidate;
        int score = 0;
        for (const auto stored : order)
        {
            for (const auto id : set)
            {
                if (HardwareIds::withoutOfflineBit (id) != HardwareIds::withoutOfflineBit (stored)
                    || contains (candidate, id))
                    continue;
                score += id == stored ? 3 : 1;
                candidate.push_back (id);
            }
        }

        if (score > bestScore || (score == bestScore && order.size() < bestSize))
        {
            best = std::move (candidate);
            bestScore = score;
            bestSize = order.size();
        }
    }

    // A mixer that has no unit yet comes last, as does its unit when that is there.
    for (const bool makeshift : { false, true })
        for (const auto id : set)
            if (HardwareIds::isMakeshift (id) == makeshift && ! contains (best, id))
                best.push_back (id);
    return best;
}

//======================================================================================================================
void MultiUnitOrders::read (const juce::XmlElement& settings, bool decimalIds)
{
    const auto* section = settings.getChildByName (sectionTag);
    if (section == nullptr)
        return;

    for (const auto* configuration : section->getChildIterator())
    {
        Order order;
        for (const auto* unit : configuration->getChildIterator())
            order.push_back (decimalIds ? HardwareIds::fromDecimal (unit->getTagName())
                                        : HardwareIds::fromHex (unit->getTagName()));
        orders[configuration->getTagName()] = std::move (order);
    }

    changed = changed || decimalIds;
}

void MultiUnitOrders::write (juce::XmlElement& settings) const
{
    if (orders.empty())
        return;

    auto* section = settings.createNewChildElement (sectionTag);
    for (const auto& [configuration, order] : orders)
    {
        auto* element = section->createNewChildElement (configuration);
        for (const auto id : order)
            element->createNewChildElement (HardwareIds::toHex (id));
    }
}

//======================================================================================================================
bool MultiUnitOrders::hasTooManyDevices (int max) const
{
    HardwareIds::Set seen;
    for (const auto& entry : orders)
        seen.insert (entry.second.begin(), entry.second.end());
    return (int) seen.size() > max;
}

void MultiUnitOrders::prune (int max, const HardwareIds::Set& keep)
{
    if (! hasTooManyDevices (max))
        return;

    const auto isKept = [&keep] (const juce::String& configuration)
    {
        HardwareIds::Set units;
        for (const auto id : unitsOf (configuration))
            units.insert (HardwareIds::withoutOfflineBit (id));
        return units == keep;
    };

    for (auto entry = orders.begin(); entry != orders.end();)
        entry = isKept (entry->first) ? std::next (entry) : orders.erase (entry);
    changed = true;
}

void MultiUnitOrders::copyUnit (const MultiUnitOrders& source, std::uint64_t from, std::uint64_t to)
{
    const auto renamed = [=] (std::uint64_t id)
    { return HardwareIds::withoutOfflineBit (id) == from ? to | (id & HardwareIds::offlineBit) : id; };

    for (auto [configuration, order] : std::map (source.orders))
    {
        HardwareIds::Set units, present; // no unit stands beside itself, there and away
        for (const auto id : unitsOf (configuration))
        {
            units.insert (renamed (id));
            present.insert (HardwareIds::withoutOfflineBit (renamed (id)));
        }

        std::transform (order.begin(), order.end(), order.begin(), renamed);
        if (present.size() == units.size() && isOrderOf (units, order) && contains (order, to))
            changed = orders.emplace (configurationOf (units), std::move (order)).second || changed;
    }
}

void MultiUnitOrders::forgetUnits (const UnitFilter& filter)
{
    for (auto entry = orders.begin(); entry != orders.end();)
    {
        const auto units = unitsOf (entry->first);
        const bool goes = std::any_of (units.begin(), units.end(),
                                       [&filter] (std::uint64_t id)
                                       { return filter (HardwareIds::withoutOfflineBit (id)); });
        changed = changed || goes;
        entry = goes ? orders.erase (entry) : std::next (entry);
    }
}
