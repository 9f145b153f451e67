#pragma once

#include "ZTToolkit.h"

/** Keeps the values used last, up to a capacity. Only Find() and Add() count as use.

    Each value counts 1; a derived cache may weigh them otherwise in ValueAdded() and ValueRemoved(). A value that
    is still held elsewhere lives on after it has left the cache.
*/
template <typename Key, typename Value>
class ZTLRUCache
{
public:
    explicit ZTLRUCache (size_t capacityToUse) : capacity (capacityToUse) {}
    virtual ~ZTLRUCache() = default;

    virtual void ValueAdded (const Key&, const Value&) { ++count; }
    virtual void ValueRemoved (const Key&, const Value&) { --count; }

    /** Empty when there is no such key. */
    std::shared_ptr<Value> Find (const Key& key)
    {
        const auto entry = entries.find (key);
        if (entry == entries.end())
            return {};

        uses.splice (uses.end(), uses, entry->second.use);
        return entry->second.value;
    }

    /** A key that is there keeps its value and its place. */
    void Add (const Key& key, std::shared_ptr<Value> value)
    {
        const auto [entry, isNew] = entries.try_emplace (key);
        if (! isNew)
            return;

        entry->second = { uses.insert (uses.end(), &entry->first), value };
        ValueAdded (key, *value);

        while (count > capacity && ! uses.empty())
            Clear (Key (*uses.front()));
    }

    /** Takes the value out and returns it; empty when there is no such key. */
    std::shared_ptr<Value> Clear (const Key& key)
    {
        const auto entry = entries.find (key);
        if (entry == entries.end())
            return {};

        auto value = std::move (entry->second.value);
        uses.erase (entry->second.use);
        entries.erase (entry);
        ValueRemoved (key, *value);
        return value;
    }

protected:
    size_t count = 0;

private:
    struct Entry
    {
        typename std::list<const Key*>::iterator use;
        std::shared_ptr<Value> value;
    };

    std::map<Key, Entry> entries;
    std::list<const Key*> uses; ///< the one used longest ago comes first
    size_t capacity;

    JUCE_DECLARE_NON_COPYABLE (ZTLRUCache)
};
