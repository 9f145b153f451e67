#include "client/ZTClnt_Values.h"

#include "client/MxClnt_Types.h"
#include "client/ZTClnt_Value.h"

// The bodies are here, and not in the classes, so that nobody else compiles them for every type.

template <typename K, typename T>
ZTClnt_Values<K, T>::ZTClnt_Values (ZTClnt_ValueOwner& o, int valueID, const T& defaultValueToUse)
    : ZTClnt_ValueBase (o, valueID), defaultValue (defaultValueToUse)
{
}

template <typename K, typename T>
ZTClnt_Values<K, T>::~ZTClnt_Values()
{
    for (auto& entry : pathKeys)
        owner.unbindValue (entry.first, *this);
}

template <typename K, typename T>
bool ZTClnt_Values<K, T>::Set (const K& changedKey, const T& newValue, bool send)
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

template <typename K, typename T>
juce::var ZTClnt_Values<K, T>::getCopy (const juce::String& path) const
{
    const auto found = pathKeys.find (path);
    return found != pathKeys.end() ? ZTClnt_ValueConversion::toVar (Get (found->second)) : juce::var();
}

template <typename K, typename T>
bool ZTClnt_Values<K, T>::Update (const juce::String& path, const juce::var& data)
{
    const auto found = pathKeys.find (path);

    if (found == pathKeys.end())
        return false;

    if (ZTClnt_ValueConversion::isScalar (data))
        Set (found->second, ZTClnt_ValueConversion::fromVar<T> (data), false);

    return true;
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::SetPath (const K& key, const juce::String& path, ZTClnt_ESubscribe subscribe)
{
    if (path.isEmpty())
        return;

    pathKeys[path] = key;
    keyPaths[key] = path;
    owner.AddPathForValue (path, subscribe, *this);
}

template <typename K, typename T>
juce::String ZTClnt_Values<K, T>::getPath (const K& key) const
{
    const auto found = keyPaths.find (key);
    return found != keyPaths.end() ? found->second : juce::String();
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::RemoveKey (const K& key)
{
    const auto path = getPath (key);
    keyPaths.erase (key);

    if (const auto found = pathKeys.find (path); found != pathKeys.end() && found->second == key)
    {
        pathKeys.erase (found);
        owner.RemovePathForValue (path, *this);
    }
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::ClearPaths()
{
    keyPaths.clear();

    for (auto& entry : std::exchange (pathKeys, {}))
        owner.RemovePathForValue (entry.first, *this);
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::ClearPath (const juce::String& path)
{
    const auto found = pathKeys.find (path);

    if (found == pathKeys.end())
        return;

    if (getPath (found->second) == path)
        keyPaths.erase (found->second);

    pathKeys.erase (found);
    owner.RemovePathForValue (path, *this);
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::ClearValues()
{
    for (auto& entry : std::exchange (values, {}))
        reportChange (entry.first);
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::forgetValues()
{
    values.clear();
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::store (const K& key, const T& value)
{
    values[key] = value;
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::UpdateChangedValues()
{
    for (auto& key : std::exchange (pendingKeys, {}))
        owner.ValueChanged (id, key);
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::SetToRemoteDefault (const K& key)
{
    if (const auto path = getPath (key); path.isNotEmpty())
        owner.SetValueForPath (path, "default", false);
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::SetAllToDefault (bool send)
{
    for (auto& entry : std::map<K, T> (values))
        Set (entry.first, defaultValue, send);
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::ParseValueStrings (const K& key, const juce::var& list)
{
    auto& entry = choices[key];
    entry = {};

    ZTClnt_ValueConversion::forEachChoice<T> (list,
                                              [&entry] (const T& choice, const juce::var& description)
                                              {
                                                  entry.values.push_back (choice);

                                                  if (description.hasProperty ("string"))
                                                      entry.strings.emplace (
                                                          choice, description["string"].toString());

                                                  if (description.hasProperty ("enabled"))
                                                      entry.enabled.emplace (choice, description["enabled"]);
                                              });

    owner.PosibleValuesChanged (id, key);
}

template <typename K, typename T>
const std::vector<T>* ZTClnt_Values<K, T>::GetPossibleValues (const K& key) const
{
    const auto found = choices.find (key);
    return found != choices.end() ? &found->second.values : nullptr;
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::SetPossibleValues (const K& key, const std::vector<T>& list)
{
    choices[key].values = list;
}

template <typename K, typename T>
juce::String ZTClnt_Values<K, T>::GetValueString (const K& key, const T& choice) const
{
    if (const auto found = choices.find (key); found != choices.end())
        if (const auto text = found->second.strings.find (choice); text != found->second.strings.end())
            return text->second;

    return ZTClnt_ValueConversion::toText (choice);
}

template <typename K, typename T>
bool ZTClnt_Values<K, T>::GetValueEnabled (const K& key, const T& choice) const
{
    if (const auto found = choices.find (key); found != choices.end())
        if (const auto flag = found->second.enabled.find (choice); flag != found->second.enabled.end())
            return flag->second;

    return true;
}

template <typename K, typename T>
bool ZTClnt_Values<K, T>::FindKey (const T& value, K& key) const
{
    const auto found =
        std::find_if (values.begin(), values.end(), [&value] (auto& entry) { return entry.second == value; });

    if (found != values.end())
        key = found->first;

    return found != values.end();
}

template <typename K, typename T>
bool ZTClnt_Values<K, T>::AnySetTo (const T& value) const
{
    return std::any_of (values.begin(), values.end(),
                        [&] (auto& entry)
                        { return entry.second == value && keyPaths.count (entry.first) != 0; });
}

template <typename K, typename T>
void ZTClnt_Values<K, T>::reportChange (const K& key)
{
    if (! ZTClnt_ChangedValueCache::IsActive())
        return owner.ValueChanged (id, key);

    pendingKeys.insert (key);
    ZTClnt_ChangedValueCache::Add (this);
}

//======================================================================================================================
template <typename T>
ZTClnt_Value<T>::ZTClnt_Value (ZTClnt_ValueOwner& o, int valueID, const T& defaultValueToUse,
                               bool onlyChangesToReport)
    : ZTClnt_ValueBase (o, valueID), defaultValue (defaultValueToUse), value (defaultValueToUse),
      onlyChanges (onlyChangesToReport)
{
}

template <typename T>
ZTClnt_Value<T>::~ZTClnt_Value()
{
    owner.unbindValue (path, *this);
}

template <typename T>
bool ZTClnt_Value<T>::Set (const T& newValue, bool send)
{
    const auto changed = newValue != value || ! onlyChanges;
    const auto kept = newValue; // the argument may be this very value
    value = kept;

    if (send && path.isNotEmpty())
        owner.SetValueForPath (path, ZTClnt_ValueConversion::toVar (kept), true);

    if (changed)
        reportChange();

    return changed;
}

template <typename T>
juce::var ZTClnt_Value<T>::getCopy (const juce::String& askedPath) const
{
    return askedPath == path ? ZTClnt_ValueConversion::toVar (value) : juce::var();
}

template <typename T>
bool ZTClnt_Value<T>::Update (const juce::String& updatedPath, const juce::var& data)
{
    if (path.isEmpty() || updatedPath != path)
        return false;

    if (ZTClnt_ValueConversion::isScalar (data))
        Set (ZTClnt_ValueConversion::fromVar<T> (data), false);

    return true;
}

template <typename T>
void ZTClnt_Value<T>::SetPath (const juce::String& newPath)
{
    if (newPath.isEmpty())
        return;

    path = newPath;
    owner.AddPathForValue (path, kSubscribe, *this);
}

template <typename T>
void ZTClnt_Value<T>::ClearPaths()
{
    if (const auto gone = std::exchange (path, {}); gone.isNotEmpty())
        owner.RemovePathForValue (gone, *this);
}

template <typename T>
void ZTClnt_Value<T>::ClearPath (const juce::String& gone)
{
    if (gone == path)
        ClearPaths();
}

template <typename T>
void ZTClnt_Value<T>::ClearValues()
{
    value = defaultValue;
    reportChange();
}

template <typename T>
void ZTClnt_Value<T>::UpdateChangedValues()
{
    if (std::exchange (isPending, false))
        owner.ValueChanged (id);
}

template <typename T>
void ZTClnt_Value<T>::ParseValueStrings (const juce::var& list, const juce::String& dataKey)
{
    valueStrings.clear();
    plainValues.clear();
    possibleValues.clear();
    valueEnabled.clear();
    valueData.clear();

    ZTClnt_ValueConversion::forEachChoice<T> (
        list,
        [&] (const T& choice, const juce::var& description)
        {
            possibleValues.push_back (choice);

            if (description.hasProperty ("string"))
                valueStrings.emplace (choice, description["string"].toString());
            else
                plainValues.push_back (choice);

            if (description.hasProperty ("enabled"))
                valueEnabled[choice] = description["enabled"];

            if (dataKey.isNotEmpty() && description.hasProperty (dataKey))
                valueData[choice] = description[juce::Identifier (dataKey)];
        });

    owner.PosibleValuesChanged (id);
}

template <typename T>
juce::String ZTClnt_Value<T>::GetValueString (const T& choice) const
{
    const auto found = valueStrings.find (choice);
    return found != valueStrings.end() ? found->second : ZTClnt_ValueConversion::toText (choice);
}

template <typename T>
bool ZTClnt_Value<T>::GetValueEnabled (const T& choice) const
{
    const auto found = valueEnabled.find (choice);
    return found == valueEnabled.end() || found->second;
}

template <typename T>
juce::var ZTClnt_Value<T>::GetValueData (const T& choice) const
{
    const auto found = valueData.find (choice);
    return found != valueData.end() ? found->second : juce::var();
}

template <typename T>
void ZTClnt_Value<T>::reportChange()
{
    if (! ZTClnt_ChangedValueCache::IsActive())
        return owner.ValueChanged (id);

    isPending = true;
    ZTClnt_ChangedValueCache::Add (this);
}

#define APPLY(K, T) template class ZTClnt_Values<K, T>;
#define APPLY_SINGLE(T) template class ZTClnt_Value<T>;
#include "client/ZTClnt_ValueTypes.inc"
