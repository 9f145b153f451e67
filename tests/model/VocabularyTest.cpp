/*
 * Checks the table of property descriptions, the lookups between names and numbers, and the way
 * PropValue holds text. The lookup maps find nothing until SetupPropertyMaps has run, which fixes
 * the order of steps in the second test.
 */
#include "vocabulary/Vocabulary.h"

#include <gtest/gtest.h>
#include <set>

using namespace DMixer;

TEST (Vocabulary, EachRowCanBeFoundAndHasARange)
{
    std::set<std::string> names;
    for (const auto& description : g_PropertyDescriptions)
    {
        const std::string name = description.pathName;
        // A row's place in the table must equal its property number, so that the property can
        // serve as the index.
        EXPECT_EQ (&description - g_PropertyDescriptions.data(), description.property) << name;
        EXPECT_TRUE (name.empty() || names.insert (name).second) << name << " stands for two properties";
        EXPECT_LE (description.minimum, description.maximum) << name;
        if (description.HasStandard() && description.maximum > description.minimum)
        {
            EXPECT_GE (description.standard, description.minimum) << name;
            EXPECT_LE (description.standard, description.maximum) << name;
        }
    }
}

TEST (Vocabulary, NamesAndNumbersFindEachOther)
{
    // Holds only as long as no earlier test in the same process has called SetupPropertyMaps.
    EXPECT_EQ (GetPropertiesMap().getIntValue ("kPropGain", -1), -1)
        << "nothing is known before the engine starts";
    SetupPropertyMaps();
    // Calling it a second time must do no harm to the maps.
    SetupPropertyMaps();

    EXPECT_EQ (GetPropertiesMap().getIntValue ("kPropGain", -1), 7);
    EXPECT_EQ (GetPropertiesMap().getIntValue ("kpropgain", -1), -1);
    EXPECT_EQ (GetObjectTypeMap().getIntValue ("kPreamp", -1), -1);
    EXPECT_EQ (GetObjectTypeMap().getIntValue ("kIORoutesInputs", -1), 14);
    EXPECT_EQ (GetPropertyTypesMap().getIntValue ("kPTInt64", -1), 7);
    EXPECT_EQ (GetPropertyName (kPropertyCount), "illegal property value");
    EXPECT_EQ (GetPropertyName (static_cast<Property> (-1)), "");
    EXPECT_STREQ (PropertyToCStr (kPropSoloSafe), "kPropSoloSafe");
    EXPECT_STREQ (PropertyToCStr (kPropertyCount), "");
    EXPECT_STREQ (ObjectTypeToCStr (kPreamp), "");
    EXPECT_STREQ (ObjectTypeToCStr (kIORoutesOutputs), "kIORoutesOutputs");
}

TEST (PropValue, CutsTextBetweenCharacters)
{
    const auto umlaut = juce::String::charToString (0xe4);
    EXPECT_EQ (PropValue::FromString (juce::String::repeatedString ("x", 1100)).GetString().length(), 1022);

    // The umlaut takes two bytes in UTF-8. After 1021 letters it would reach byte 1023, past the
    // limit of 1022, so it is dropped whole; after 1020 letters it just fits.
    const auto text = juce::String::repeatedString ("x", 1021);
    EXPECT_EQ (PropValue::FromString (text + umlaut).GetString(), text);
    EXPECT_EQ (PropValue::FromString (text.dropLastCharacters (1) + umlaut).GetString(),
               text.dropLastCharacters (1) + umlaut);
}

TEST (PropValue, TextWithoutEndStopsAtTheCell)
{
    PropValue cell;
    // This leaves no terminating zero, so reading has to stop at the size of the array.
    std::memset (cell.bytes, 'x', sizeof (cell.bytes));
    EXPECT_EQ (cell.GetString().length(), 1024);
}
