#pragma once

#include "client/ZTClnt_ChangedValueCache.h"
#include "client/ZTClnt_ValueConversion.h"
#include "client/ZTClnt_ValueOwner.h"

/** The copy of one value of the server, with its choices. T is bool, int, float, long long or juce::String. */
template <typename T>
class ZTClnt_Value : public ZTClnt_ValueBase
{
public:
    /** With onlyChanges false, the owner also hears of an update with the same value. */
    ZTClnt_Value (ZTClnt_ValueOwner& o, int valueID, const T& defaultValueToUse,
                  bool onlyChangesToReport = true)
        : ZTClnt_ValueBase (o, valueID), defaultValue (defaultValueToUse), value (defaultValueToUse),
          onlyChanges (onlyChangesToReport)
    {
    }
    ~ZTClnt_Value() override { owner.unbindValue (path, *this); }

    const T& Get() const { return value; }

    /** Returns whether this was a change. Sending goes to the path, if there is one, changed or not. */
    bool Set (const T& newValue, bool send)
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

    juce::var getCopy (const juce::String& askedPath) const override
    {
        return askedPath == path ? ZTClnt_ValueConversion::toVar (value) : juce::var();
    }

    bool Update (const juce::String& updatedPath, const juce::var& data) override
    {
        if (path.isEmpty() || updatedPath != path)
            return false;

        if (ZTClnt_ValueConversion::isScalar (data))
            Set (ZTClnt_ValueConversion::fromVar<T> (data), false);

        return true;
    }

    const juce::String& getPath() const { return path; }

    void SetPath (const juce::String& newPath)
    {
        if (newPath.isEmpty())
            return;

        path = newPath;
        owner.AddPathForValue (path, kSubscribe, *this);
    }

    void ClearPaths() override
    {
        if (const auto gone = std::exchange (path, {}); gone.isNotEmpty())
            owner.RemovePathForValue (gone, *this);
    }

    void ClearPath (const juce::String& gone) override
    {
        if (gone == path)
            ClearPaths();
    }

    void ClearValues() override
    {
        value = defaultValue;
        reportChange();
    }

    void UpdateChangedValues() override
    {
        if (std::exchange (isPending, false))
            owner.ValueChanged (id);
    }

    /** Replaces the choices. The member dataKey of each entry is kept too, when that is given. */
    void ParseValueStrings (const juce::var& list, const juce::String& dataKey = {})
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

    /** All choices, in the server's order. */
    const std::vector<T>& GetPossibleValues() const { return possibleValues; }
    /** The choices with a text to show. */
    const std::map<T, juce::String>& GetValueStrings() const { return valueStrings; }
    /** The choices that are shown as they are, in the server's order. */
    const std::vector<T>& GetPlainValues() const { return plainValues; }
    /** What a choice is called. */
    juce::String GetValueString (const T& choice) const
    {
        const auto found = valueStrings.find (choice);
        return found != valueStrings.end() ? found->second : ZTClnt_ValueConversion::toText (choice);
    }

    bool GetValueEnabled (const T& choice) const
    {
        const auto found = valueEnabled.find (choice);
        return found == valueEnabled.end() || found->second;
    }
    juce::var GetValueData (const T& choice) const
    {
        const auto found = valueData.find (choice);
        return found != valueData.end() ? found->second : juce::var();
    }

private:
    void reportChange()
    {
        if (! ZTClnt_ChangedValueCache::IsActive())
            return owner.ValueChanged (id);

        isPending = true;
        ZTClnt_ChangedValueCache::Add (this);
    }

    const T defaultValue;
    T value;
    const bool onlyChanges;
    juce::String path;
    bool isPending = false;
    std::vector<T> possibleValues, plainValues;
    std::map<T, juce::String> valueStrings;
    std::map<T, bool> valueEnabled;
    std::map<T, juce::var> valueData;
};

#define APPLY(K, T)
#define APPLY_SINGLE(T) extern template class ZTClnt_Value<T>;
#include "client/ZTClnt_ValueTypes.inc"
#undef APPLY
#undef APPLY_SINGLE
