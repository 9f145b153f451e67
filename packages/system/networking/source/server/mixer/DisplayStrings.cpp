#include "server/mixer/DisplayStrings.h"

namespace
{
const juce::Identifier cValue ("value"), cString ("string"), cValues ("values");

juce::var readInformation (CMxBase& object, DMixer::Property property)
{
    juce::var information;
    DMixer::PropValue slot (information);
    return object.GetInfo (property, slot) == DMixer::kStatusOk ? information : juce::var();
}

bool isPair (const juce::var& entry) { return entry.hasProperty (cValue) && entry.hasProperty (cString); }

/** An entry that tells nothing but the pair becomes the bare text; others keep what else they tell. */
juce::var describeEntry (const juce::var& entry)
{
    constexpr int cMembersOfPair = 2;

    if (entry.getDynamicObject()->getProperties().size() <= cMembersOfPair)
        return entry[cString];

    auto copy = entry.clone();
    copy.getDynamicObject()->setProperty (cValue, entry[cString]);
    copy.getDynamicObject()->removeProperty (cString);
    return copy;
}
} // namespace

juce::var DisplayStrings::fromValue (CMxBase& object, DMixer::Property property, const juce::var& value)
{
    const auto information = readInformation (object, property);

    if (const auto* entries = information.getProperty (cValues, {}).getArray())
        for (auto& entry : *entries)
            if (entry.hasProperty (cValue) && entry[cValue] == value)
                return entry[cString];

    return {};
}

DMixer::Status DisplayStrings::set (CMxBase& object, DMixer::Property property, const juce::String& text)
{
    const auto information = readInformation (object, property);

    if (const auto* entries = information.getProperty (cValues, {}).getArray())
        for (auto& entry : *entries)
            if (isPair (entry) && entry[cString].toString().equalsIgnoreCase (text))
                return object.SetInt (property, entry[cValue]);

    return DMixer::kStatusRefused;
}

juce::var DisplayStrings::describe (const juce::var& information)
{
    if (! information.isObject())
        return information;

    // the engine may keep the record it gave
    auto result = information.clone();
    auto& record = *result.getDynamicObject();

    if (record.hasProperty (cValues))
    {
        const auto values = record.getProperty (cValues);

        if (record.hasProperty ("readonly"))
        {
            record.removeProperty ("readonly");
            record.removeProperty (cValues);
        }
        else if (const auto* entries = values.getArray())
        {
            juce::Array<juce::var> texts;

            for (auto& entry : *entries)
                if (isPair (entry))
                    texts.add (describeEntry (entry));

            record.setProperty (cValues, texts);
        }

        record.setProperty ("type", "string");
    }

    record.removeProperty ("min");
    record.removeProperty ("max");
    return result;
}
