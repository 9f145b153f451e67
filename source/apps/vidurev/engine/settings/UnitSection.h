#pragma once

#include "vocabulary/HardwareIds.h"

#include <functional>
#include <map>
#include <tuple>
#include <vector>

/** Which units an operation is about, by identifiers without their offline bit. */
using UnitFilter = std::function<bool (std::uint64_t)>;

/** Which setting stays when a unit gets one that it has already. */
enum class UnitCopy
{
    keepsOwn,
    replacesOwn
};

/** Settings of one kind by unit and place. */
template <typename Value, typename... Place>
struct UnitSection
{
    using Key = std::tuple<std::uint64_t, Place...>; ///< the unit comes first
    std::map<Key, Value> entries;
    bool changed = false;

    void set (Value value, std::uint64_t id, Place... place)
    {
        entries[{ id, place... }] = value;
        changed = true;
    }

    Value get (Value fallback, std::uint64_t id, Place... place) const
    {
        const auto found = entries.find ({ id, place... });
        return found != entries.end() ? found->second : fallback;
    }

    /** Gives a unit what the source, which may be this one, has for another. */
    void copyUnit (const UnitSection& source, std::uint64_t from, std::uint64_t to, UnitCopy copy)
    {
        std::vector<std::pair<Key, Value>> theirs;
        for (const auto& entry : source.entries)
            if (std::get<0> (entry.first) == from)
                theirs.push_back (entry);

        for (auto& [key, value] : theirs)
        {
            std::get<0> (key) = to;
            const auto [own, isNew] = entries.emplace (key, value);
            if (! isNew && (copy == UnitCopy::keepsOwn || own->second == value))
                continue;
            own->second = value;
            changed = true;
        }
    }

    void forgetUnits (const UnitFilter& filter)
    {
        for (auto entry = entries.begin(); entry != entries.end();)
        {
            const bool goes = filter (std::get<0> (entry->first));
            changed = changed || goes;
            entry = goes ? entries.erase (entry) : std::next (entry);
        }
    }
};
