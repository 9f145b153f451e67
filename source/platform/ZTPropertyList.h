#pragma once

#include <cstdint>
#include <string>
#include <vector>

/** A value of a property list, the XML format in which desktop programs keep preferences.

    Values of kinds that this system does not use keep their source text: they are written back as they came.
*/
struct ZTPropertyValue
{
    enum class Kind
    {
        dictionary,
        array, // kept as text
        integer,
        string,
        data,
        other // kept as text: dates, truth values, reals
    };

    struct Entry;

    Kind kind = Kind::dictionary;
    int64_t number = 0;
    std::string text; // of a string, the bytes of data, or the source text
    std::vector<Entry> entries;

    static ZTPropertyValue ofInteger (int64_t number);
    static ZTPropertyValue ofString (const std::string& text);
    static ZTPropertyValue ofData (const void* bytes, size_t size);

    bool isDictionary() const { return kind == Kind::dictionary; }

    // Of a dictionary.
    const ZTPropertyValue* find (const std::string& name) const;
    ZTPropertyValue* find (const std::string& name);
    ZTPropertyValue& set (const std::string& name, ZTPropertyValue value);
    void remove (const std::string& name);
};

struct ZTPropertyValue::Entry
{
    std::string name;
    ZTPropertyValue value;
};

namespace ZTPropertyList
{
/** False when the text is not a property list that holds a dictionary; `root` is unchanged then. */
bool parse (const std::string& text, ZTPropertyValue& root);

std::string format (const ZTPropertyValue& root);
} // namespace ZTPropertyList
