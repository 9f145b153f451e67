#pragma once

#include "ZTToolkit.h"

/** Reads keys of a skin record into fields. A key that is absent leaves its fields alone, and a value of the wrong
    type is converted as well as can be.
*/
class Rack_RecordReader
{
public:
    enum Variants
    {
        keysAsWritten,
        platformKeysFirst
    };

    /** Nothing is read from a value that is no object. */
    explicit Rack_RecordReader (const juce::var& record, Variants = keysAsWritten);

    bool isObject() const { return object != nullptr; }

    /** Gives all the fields the value of one key. False when the record lacks it. */
    template <typename... Fields>
    bool read (const juce::Identifier& key, Fields&... fields) const
    {
        const auto value = find (key);
        if (value.isVoid())
            return false;

        (convert (value, fields), ...);
        return true;
    }

private:
    juce::var find (const juce::Identifier& key) const;

    static void convert (const juce::var&, int&);
    static void convert (const juce::var&, float&);
    static void convert (const juce::var&, bool&);
    static void convert (const juce::var&, juce::String&);
    static void convert (const juce::var&, juce::Rectangle<int>&);
    static void convert (const juce::var&, juce::BorderSize<int>&); ///< left, top, right, bottom
    static void convert (const juce::var&, juce::Colour&);          ///< an empty text changes nothing

    juce::DynamicObject::Ptr object;
    Variants variants;
};
