#pragma once

#include "client/ZTClnt_ChangedValueCache.h"
#include "client/ZTClnt_ValueConversion.h"
#include "client/ZTClnt_ValueOwner.h"

/** The copies of one property of many objects of the server. A key that was never set has the default value. */
template <typename K, typename T>
class ZTClnt_Values : public ZTClnt_ValueBase
{
public:
    ZTClnt_Values (ZTClnt_ValueOwner& o, int valueID, const T& defaultValueToUse)
        : ZTClnt_ValueBase (o, valueID), defaultValue (defaultValueToUse)
    {
    }
    ~ZTClnt_Values() override
    {
        for (auto& entry : pathKeys)
            owner.unbindValue (entry.first, *this);
    }

    const T& Get (const K& key) const
    {
        const auto found = values.find (key);
        return found != values.end() ? found->second : defaultValue;
    }

    /** Returns whether this was a change. Sending goes to the key's path, if it has one, changed or not. */
    bool Set (const K& changedKey, const T& newValue, bool send)
    {
        const auto key = changedKey;
        const auto kept = newValue; // the arguments may be parts of what changes now
        const auto changed = kept != Get (key);

        if (changed)
            values[key] = kept;

        if (send)
            if (const auto path = getPath (key); path.isNotEmpty())
                owner.SetValueForPath (path, ZTClnt_ValueConversion::toVar (kept), true);

        if (changed)
            reportChange (key);

        return changed;
    }

    juce::var getCopy (const juce::String& path) const override
    {
        const auto found = pathKeys.find (path);
        return found != pathKeys.end() ? ZTClnt_ValueConversion::toVar (Get (found->second)) : juce::var();
    }

    bool Update (const juce::String& path, const juce::var& data) override
    {
        const auto found = pathKeys.find (path);

        if (found == pathKeys.end())
            return false;

        if (ZTClnt_ValueConversion::isScalar (data))
            Set (found->second, ZTClnt_ValueConversion::fromVar<T> (data), false);

        return true;
    }

    /** A second path of the same key updates it too, and takes what is set from then on. */
    void SetPath (const K& key, const juce::String& path, ZTClnt_ESubscribe subscribe = kSubscribe)
    {
        if (path.isEmpty())
            return;

        pathKeys[path] = key;
        keyPaths[key] = path;
        owner.AddPathForValue (path, subscribe, *this);
    }

    /** Where what is set goes to; empty when the key has no path. */
    juce::String getPath (const K& key) const
    {
        const auto found = keyPaths.find (key);
        return found != keyPaths.end() ? found->second : juce::String();
    }

    /** Unbinds the key; its value stays. */
    void RemoveKey (const K& key)
    {
        const auto path = getPath (key);
        keyPaths.erase (key);

        if (const auto found = pathKeys.find (path); found != pathKeys.end() && found->second == key)
        {
            pathKeys.erase (found);
            owner.RemovePathForValue (path, *this);
        }
    }

    void ClearPaths() override
    {
        keyPaths.clear();

        for (auto& entry : std::exchange (pathKeys, {}))
            owner.RemovePathForValue (entry.first, *this);
    }

    void ClearPath (const juce::String& path) override
    {
        const auto found = pathKeys.find (path);

        if (found == pathKeys.end())
            return;

        if (getPath (found->second) == path)
            keyPaths.erase (found->second);

        pathKeys.erase (found);
        owner.RemovePathForValue (path, *this);
    }

    void ClearValues() override
    {
        for (auto& entry : std::exchange (values, {}))
            reportChange (entry.first);
    }

    /** Both tell nobody. */
    void forgetValues() { values.clear(); }
    void store (const K& key, const T& value) { values[key] = value; }

    void UpdateChangedValues() override
    {
        for (auto& key : std::exchange (pendingKeys, {}))
            owner.ValueChanged (id, key);
    }

    /** Asks the server for the property's own default; the value changes with its answer. */
    void SetToRemoteDefault (const K& key)
    {
        if (const auto path = getPath (key); path.isNotEmpty())
            owner.SetValueForPath (path, "default", false);
    }

    void SetAllToDefault (bool send)
    {
        for (auto& entry : std::map<K, T> (values))
            Set (entry.first, defaultValue, send);
    }

    /** Replaces the key's choices. */
    void ParseValueStrings (const K& key, const juce::var& list)
    {
        auto& entry = choices[key];
        entry = {};

        ZTClnt_ValueConversion::forEachChoice<T> (
            list,
            [&entry] (const T& choice, const juce::var& description)
            {
                entry.values.push_back (choice);

                if (description.hasProperty ("string"))
                    entry.strings.emplace (choice, description["string"].toString());

                if (description.hasProperty ("enabled"))
                    entry.enabled.emplace (choice, description["enabled"]);
            });

        owner.PosibleValuesChanged (id, key);
    }

    /** The key's choices in the server's order, null when it has never had any. */
    const std::vector<T>* GetPossibleValues (const K& key) const
    {
        const auto found = choices.find (key);
        return found != choices.end() ? &found->second.values : nullptr;
    }
    void SetPossibleValues (const K& key, const std::vector<T>& list) { choices[key].values = list; }

    /** What a choice is called. */
    juce::String GetValueString (const K& key, const T& choice) const
    {
        if (const auto found = choices.find (key); found != choices.end())
            if (const auto text = found->second.strings.find (choice); text != found->second.strings.end())
                return text->second;

        return ZTClnt_ValueConversion::toText (choice);
    }
    bool GetValueEnabled (const K& key, const T& choice) const
    {
        if (const auto found = choices.find (key); found != choices.end())
            if (const auto flag = found->second.enabled.find (choice); flag != found->second.enabled.end())
                return flag->second;

        return true;
    }

    /** The first key with that value. */
    bool FindKey (const T& value, K& key) const
    {
        const auto found = std::find_if (values.begin(), values.end(),
                                         [&value] (auto& entry) { return entry.second == value; });

        if (found != values.end())
            key = found->first;

        return found != values.end();
    }

    /** Whether a key that mirrors something has the value. */
    bool AnySetTo (const T& value) const
    {
        return std::any_of (values.begin(), values.end(),
                            [&] (auto& entry)
                            { return entry.second == value && keyPaths.count (entry.first) != 0; });
    }

    const std::map<K, T>& getValues() const { return values; }

private:
    struct Choices
    {
        std::vector<T> values;
        std::map<T, juce::String> strings;
        std::map<T, bool> enabled;
    };

    void reportChange (const K& key)
    {
        if (! ZTClnt_ChangedValueCache::IsActive())
            return owner.ValueChanged (id, key);

        pendingKeys.insert (key);
        ZTClnt_ChangedValueCache::Add (this);
    }

    const T defaultValue;
    std::map<K, T> values;
    Ntwk_PathMap<K> pathKeys;
    std::map<K, juce::String> keyPaths;
    std::map<K, Choices> choices;
    std::set<K> pendingKeys;
};

#define APPLY(K, T) extern template class ZTClnt_Values<K, T>;
#define APPLY_SINGLE(T)
#include "client/ZTClnt_ValueTypes.inc"
#undef APPLY
#undef APPLY_SINGLE
