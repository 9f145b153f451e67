#pragma once

#include "client/ZTClnt_ChangedValueCache.h"
#include "client/ZTClnt_ValueConversion.h"
#include "client/ZTClnt_ValueOwner.h"

/** The copy of one value of the server, with its choices. T is one of the types in ZTClnt_ValueTypes.inc. */
template <typename T>
class ZTClnt_Value : public ZTClnt_ValueBase
{
public:
    /** With onlyChanges false, the owner also hears of an update with the same value. */
    ZTClnt_Value (ZTClnt_ValueOwner& o, int valueID, const T& defaultValueToUse, bool onlyChangesToReport = true);
    ~ZTClnt_Value() override;

    const T& Get() const { return value; }

    /** Returns whether this was a change. Sending goes to the path, if there is one, changed or not. */
    bool Set (const T& newValue, bool send);

    juce::var getCopy (const juce::String& askedPath) const override;
    bool Update (const juce::String& updatedPath, const juce::var& data) override;
    void ClearPaths() override;
    void ClearPath (const juce::String& gone) override;
    void ClearValues() override;
    void UpdateChangedValues() override;

    const juce::String& getPath() const { return path; }
    void SetPath (const juce::String& newPath);

    /** Replaces the choices. The member dataKey of each entry is kept too, when that is given. */
    void ParseValueStrings (const juce::var& list, const juce::String& dataKey = {});

    /** All choices, in the server's order. */
    const std::vector<T>& GetPossibleValues() const { return possibleValues; }
    /** The choices with a text to show. */
    const std::map<T, juce::String>& GetValueStrings() const { return valueStrings; }
    /** The choices that are shown as they are, in the server's order. */
    const std::vector<T>& GetPlainValues() const { return plainValues; }
    /** What a choice is called. */
    juce::String GetValueString (const T& choice) const;
    bool GetValueEnabled (const T& choice) const;
    juce::var GetValueData (const T& choice) const;

private:
    void reportChange();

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
