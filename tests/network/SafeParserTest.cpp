#include "network/TestClient.h"
#include "platform/app/ZTSafeParser.h"

#include <gtest/gtest.h>

namespace
{
juce::String repeat (const char* text, int count) { return juce::String::repeatedString (text, count); }

constexpr int deep = 200000;
} // namespace

TEST (SafeParser, XmlIsReadAsItIsWritten)
{
    juce::XmlElement session ("session");
    session.setAttribute ("name", "\"Kick\" <&> 'Snare' \xc3\xa9\n");
    session.createNewChildElement ("a.b-c:d_e")->addTextElement ("1 < 2 & 3 > 2");

    const auto copy = ZTSafeParser::parseXml ("<?xml version=\"1.0\"?>\n<!-- <x> -->\n" + session.toString());
    ASSERT_NE (nullptr, copy);
    EXPECT_TRUE (session.isEquivalentTo (copy.get(), false));
    EXPECT_NE (nullptr, ZTSafeParser::parseXml ("<a b='/>'/>"));
    EXPECT_NE (nullptr, ZTSafeParser::parseXml (repeat ("<a>", 256) + repeat ("</a>", 256)));
}

TEST (SafeParser, XmlThatWouldRecurseOrReadTooFarIsRefused)
{
    const juce::String tags = repeat ("<a>", deep);

    for (auto& text :
         { tags, "<a '>" + tags + "'/>", "<a><b '>" + tags + "'/></a>", "<a & b=\">" + tags + "\"/>",
           "<a>" + repeat ("<a>&</a>;", deep) + "</a>", "<a>" + repeat ("<a>&#x</a>", deep) + "</a>",
           "<a>" + repeat ("<a>x<!--></a>-->", deep) + "</a>", "<a>" + repeat ("<a><?></a>?>", deep) + "</a>",
           juce::String ("<a>&#x"), juce::String ("<!DOCTYPE a [<!ENTITY b \"c\">]><a>&b;</a>"),
           juce::String ("<a") })
        EXPECT_EQ (nullptr, ZTSafeParser::parseXml (text)) << text.substring (0, 40);
}

TEST (SafeParser, JsonThatWouldTakeTooLongIsRefused)
{
    EXPECT_EQ (1, static_cast<int> (ZTSafeParser::parseJson ("{\"a\": [{\"[{\\\"\": 1}]}")["a"][0]["[{\""]));
    EXPECT_TRUE (ZTSafeParser::parseJson ("{\"a\": " + repeat ("[", deep)).isVoid());

    juce::MemoryOutputStream names;

    for (int i = 0; i < deep; ++i)
        names << (i == 0 ? "{\"" : ", \"") << i << "\" : 0";

    EXPECT_TRUE (ZTSafeParser::parseJson (names.toString() + "}").isVoid());
}
