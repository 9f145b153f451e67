#pragma once

#include "client/ZTClnt_ChangedValueCache.h"
#include "client/ZTClnt_ValueConversion.h"
#include "client/ZTClnt_ValueOwner.h"

/** The copies of one property of many objects of the server. A key that was never set has the default value. K and T are a row of
    ZTClnt_ValueTypes.inc. */
template <typename K, typename T>
class ZTClnt_Values : public ZTClnt_ValueBase
{
public:
    ZTClnt_Values (ZTClnt_ValueOwner& o, int valueID, const T& defaultValueToUse);
    ~ZTClnt_Values() override;

    const T& Get (const K& key) const
    {
        const auto found = values.find (key);
        return found != values.end() ? found->second : defaultValue;
    }

    /** Returns whether this was a change. Sending goes to the key's path, if it has one, changed or not. */
    bool Set (const K& changedKey, const T& newValue, bool send);

    juce::var getCopy (const juce::String& path) const override;
    bool Update (const juce::String& path, const juce::var& data) override;
    void ClearPaths() override;
    void ClearPath (const juce::String& path) override;
    void ClearValues() override;
    void UpdateChangedValues() override;

    /** A second path of the same key updates it too, and takes what is set from then on. */
    void SetPath (const K& key, const juce::String& path, ZTClnt_ESubscribe subscribe = kSubscribe);

    /** Where what is set goes to; empty when the key has no path. */
    juce::String getPath (const K& key) const;
    /** Unbinds the key; its value stays. */
    void RemoveKey (const K& key);

    /** Both tell nobody. */
    void forgetValues();
    void store (const K& key, const T& value);

    /** Asks the server for the property's own default; the value changes with its answer. */
    void SetToRemoteDefault (const K& key);
    void SetAllToDefault (bool send);

    /** Replaces the key's choices. */
    void ParseValueStrings (const K& key, const juce::var& list);

    /** The key's choices in the server's order, null when it has never had any. */
    const std::vector<T>* GetPossibleValues (const K& key) const;
    void SetPossibleValues (const K& key, const std::vector<T>& list);

    /** What a choice is called. */
    juce::String GetValueString (const K& key, const T& choice) const;
    bool GetValueEnabled (const K& key, const T& choice) const;

    /** The first key with that value. */
    bool FindKey (const T& value, K& key) const;
    /** Whether a key that mirrors something has the value. */
    bool AnySetTo (const T& value) const;

    const std::map<K, T>& getValues() const { return values; }

private:
    struct Choices
    {
        std::vector<T> values;
        std::map<T, juce::String> strings;
        std::map<T, bool> enabled;
    };

    void reportChange (const K& key);

    const T defaultValue;
    std::map<K, T> values;
    Ntwk_PathMap<K> pathKeys;
    std::map<K, juce::String> keyPaths;
    std::map<K, Choices> choices;
    std::set<K> pendingKeys;
};
