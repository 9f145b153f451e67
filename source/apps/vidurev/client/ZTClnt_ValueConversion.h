#pragma once

#include "ZTToolkit.h"

#include <cmath>
#include <limits>
#include <type_traits>

/** Between the types of cached values and what travels. */
namespace ZTClnt_ValueConversion
{
template <typename T>
juce::var toVar (const T& value)
{
    if constexpr (std::is_same_v<T, long long>)
        return static_cast<juce::int64> (value);
    else
        return value;
}

/** Brings a number into a range in which all scales of the mixer lie: a damaged mixer may say anything, and whoever draws a
    value makes whole numbers of it. */
template <typename T>
T toNumber (double number)
{
    constexpr double farthest = std::is_same_v<T, float> ? 1e7 : std::numeric_limits<int>::max();
    return static_cast<T> (std::isfinite (number) ? juce::jlimit (-farthest, farthest, number) : 0.0);
}

template <typename T>
T fromVar (const juce::var& value)
{
    if constexpr (std::is_same_v<T, juce::String>)
        return value.toString();
    else if constexpr (std::is_same_v<T, long long>)
        return value.isDouble() ? toNumber<int> (value) : static_cast<juce::int64> (value);
    else if constexpr (std::is_same_v<T, bool>)
        return value;
    else
        return toNumber<T> (value);
}

/** What a value is called that has no text of its own. */
template <typename T>
juce::String toText (const T& value)
{
    if constexpr (std::is_same_v<T, bool>)
        return value ? "1" : "0";
    else
        return juce::String (value);
}

/** Whether something that arrived for a value can be one. */
inline bool isScalar (const juce::var& value)
{
    return value.isBool() || value.isInt() || value.isInt64() || value.isDouble() || value.isString();
}

/** Calls function (value, description) for each entry of a list of choices. The description is void when the
    entry is a plain value. */
template <typename T, typename Function>
void forEachChoice (const juce::var& list, Function&& function)
{
    if (const auto* choices = list.getArray())
        for (auto& choice : *choices)
        {
            if (isScalar (choice))
                function (fromVar<T> (choice), juce::var());
            else if (choice.hasProperty ("value"))
                function (fromVar<T> (choice["value"]), choice);
        }
}
} // namespace ZTClnt_ValueConversion
