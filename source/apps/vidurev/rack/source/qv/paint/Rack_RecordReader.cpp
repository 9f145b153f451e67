/*
 * Turns the values of a skin record into typed fields. read() fetches a value with find() and
 * passes it to the convert() that fits each field's type. A void value from find() ends read()
 * before any field is touched. Rectangles and borders both go through fourNumbers().
 */
#include "paint/Rack_RecordReader.h"

#include "paint/Rack_LookAndFeelInfo.h"
#include "window/Rack_Utils.h"

namespace
{
/** Layouts add up what they read, so no number is larger than any screen needs. */
int toNumber (double value) { return static_cast<int> (juce::jlimit (-32768.0, 32767.0, value)); }

/** The numbers of a text like "10, 4, 60"; those that are missing are 0. */
std::array<int, 4> fourNumbers (const juce::var& value)
{
    // Each separator ends a token, so "10, 4" splits into "10", "" and "4"; the empty one would
    // otherwise count as a 0 in between.
    auto parts = juce::StringArray::fromTokens (value.toString(), " ,;\t\r\n", {});
    parts.removeEmptyStrings();

    std::array<int, 4> numbers{};
    // StringArray gives an empty string for an index past its end, which reads as 0. A fifth
    // number is ignored.
    for (size_t i = 0; i < numbers.size(); ++i)
        numbers[i] = toNumber (parts[static_cast<int> (i)].getDoubleValue());
    return numbers;
}
} // namespace

Rack_RecordReader::Rack_RecordReader (const juce::var& record, Variants variantsToUse)
    : object (record.getDynamicObject()), variants (variantsToUse)
{
}

juce::var Rack_RecordReader::find (const juce::Identifier& key) const
{
    if (object == nullptr)
        return {};

    return variants == platformKeysFirst ? Rack_LookAndFeelInfo::getPlatformProperty (object.get(), key)
                                         : object->getProperty (key);
}

void Rack_RecordReader::convert (const juce::var& value, int& field)
{
    // Fractions are cut off after limiting: 2.9 gives 2, and 40000 gives 32767.
    field = toNumber (value.isString() ? value.toString().getDoubleValue() : static_cast<double> (value));
}

void Rack_RecordReader::convert (const juce::var& value, float& field) { field = static_cast<float> (value); }
void Rack_RecordReader::convert (const juce::var& value, bool& field) { field = static_cast<bool> (value); }
void Rack_RecordReader::convert (const juce::var& value, juce::String& field) { field = value.toString(); }

void Rack_RecordReader::convert (const juce::var& value, juce::Rectangle<int>& field)
{
    const auto [x, y, width, height] = fourNumbers (value);
    field = { x, y, width, height };
}

void Rack_RecordReader::convert (const juce::var& value, juce::BorderSize<int>& field)
{
    // The text and BorderSize differ in order: "1, 2, 3, 4" becomes top 2, left 1, bottom 4, right
    // 3.
    const auto [left, top, right, bottom] = fourNumbers (value);
    field = { top, left, bottom, right };
}

void Rack_RecordReader::convert (const juce::var& value, juce::Colour& field)
{
    if (const auto text = value.toString(); text.isNotEmpty())
        field = Rack_Utils::StringToColor (text);
}
