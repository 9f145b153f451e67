/*
 * Feeds texts to the parser for XML and JSON and checks that ordinary ones are read exactly, while
 * those that nest too deeply, take too long or bring too many new names are refused or cut down. A
 * refusal is a null pointer for XML and a void value for JSON. New names are counted for the
 * sender whose StReading is in scope, so the order of scopes matters in that test.
 */
#include "network/TestClient.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/app/ZTSenderNames.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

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
    // The "/>" inside the quotes is part of the value and doesn't end the tag.
    EXPECT_NE (nullptr, ZTSafeParser::parseXml ("<a b='/>'/>"));
    EXPECT_NE (nullptr, ZTSafeParser::parseXml (repeat ("<a>", 256) + repeat ("</a>", 256)));
}

TEST (SafeParser, XmlThatWouldRecurseOrReadTooFarIsRefused)
{
    const juce::String tags = repeat ("<a>", deep);

    // The depth is hidden here: start tags stand behind stray quotes, and end tags stand inside
    // entities, comments and instructions. Whoever counted those end tags would see no nesting in
    // 200000 levels. The last three texts stop in the middle or declare an entity.
    for (auto& text :
         { tags, "<a '>" + tags + "'/>", "<a><b '>" + tags + "'/></a>", "<a & b=\">" + tags + "\"/>",
           "<a>" + repeat ("<a>&</a>;", deep) + "</a>", "<a>" + repeat ("<a>&#x</a>", deep) + "</a>",
           "<a>" + repeat ("<a>x<!--></a>-->", deep) + "</a>", "<a>" + repeat ("<a><?></a>?>", deep) + "</a>",
           juce::String ("<a>&#x"), juce::String ("<!DOCTYPE a [<!ENTITY b \"c\">]><a>&b;</a>"),
           juce::String ("<a") })
        EXPECT_EQ (nullptr, ZTSafeParser::parseXml (text)) << text.substring (0, 40);
}

TEST (SafeParser, TextsThatWouldTakeTooLongAreLeftOut)
{
    const auto start = getThreadTime();
    const auto document = ZTSafeParser::parseXml ("<a b=\"1&quot;\"><c d=\"" + repeat ("&quot;x", deep)
                                                  + "\" e=\"2\"/>" + repeat ("<f g='&lt;'/>", 9) + "</a>");
    ASSERT_NE (nullptr, document);
    EXPECT_LT (getThreadTime() - start, 5000);
    EXPECT_EQ (juce::String ("1\""), document->getStringAttribute ("b"));
    const auto* child = document->getChildByName ("c");
    // Only the attribute with its 200000 entities is left out. Its neighbour e and the ten
    // children, one c and nine f, are read as usual.
    EXPECT_TRUE (child->getStringAttribute ("d").isEmpty());
    EXPECT_EQ (2, child->getIntAttribute ("e"));
    EXPECT_EQ (10, document->getNumChildElements());
}

TEST (SafeParser, JsonThatWouldTakeTooLongIsRefused)
{
    // Brackets and an escaped quote inside a key are text, so they don't count as nesting.
    EXPECT_EQ (1, static_cast<int> (ZTSafeParser::parseJson ("{\"a\": [{\"[{\\\"\": 1}]}")["a"][0]["[{\""]));
    EXPECT_TRUE (ZTSafeParser::parseJson ("{\"a\": " + repeat ("[", deep)).isVoid());
    // The escapes d83e and dd41 are the two halves of U+1F941 and become one character. After a
    // double backslash they stay plain text.
    EXPECT_EQ (juce::String::fromUTF8 ("\U0001f941 \\ud83e\\udd41 \u00e9"),
               ZTSafeParser::parseJson (R"({"a": "\ud83e\udd41 \\ud83e\\udd41 \u00e9"})")["a"].toString());
    // Halves in the wrong order have no partner, so each becomes U+FFFD.
    EXPECT_EQ (juce::String::fromUTF8 ("\ufffdx\ufffd"),
               ZTSafeParser::parseJson (R"({"a": "\udd41x\ud83e"})")["a"].toString());

    juce::MemoryOutputStream names;

    // One flat object with 200000 members: its number of names is the problem, not its depth.
    for (int i = 0; i < deep; ++i)
        names << (i == 0 ? "{\"" : ", \"") << i << "\" : 0";

    EXPECT_TRUE (ZTSafeParser::parseJson (names.toString() + "}").isVoid());
}

TEST (SafeParser, TextsBesideElementsAreRefused)
{
    // A single space counts as text too when it is written as &#32; or CDATA. Plain white space
    // and comments between elements are dropped, as the next text shows.
    for (const auto* text : { "<a>x<b><c/></b></a>", "<a><b/>x</a>", "<a><b><c/></b>&#32;</a>",
                              "<a><![CDATA[ ]]><b><c/></b></a>", "<a><b>x</b><!-- -->x</a>" })
        EXPECT_EQ (nullptr, ZTSafeParser::parseXml (text)) << text;

    const auto plain = ZTSafeParser::parseXml ("<a>\n <b>x</b> <!-- y --> <b><c/></b>\n</a>");
    ASSERT_NE (nullptr, plain);
    EXPECT_EQ ("<a><b>x</b><b><c/></b></a>",
               text (plain->toString (juce::XmlElement::TextFormat().singleLine().withoutHeader())));
}

TEST (SafeParser, WhoBringsTooManyNewNamesIsRefusedAlone)
{
    const auto makeText = [] (int first, int count)
    {
        juce::MemoryOutputStream text;
        text << "<a>";
        for (int i = first; i < first + count; ++i)
            text << "<b n" << i << "='1'/>";
        return text.toString() + "</a>";
    };
    EXPECT_EQ (nullptr, ZTSafeParser::parseXml (makeText (0, 5000)));

    const auto flooder = std::make_shared<ZTSenderNames>(), other = std::make_shared<ZTSenderNames>();
    flooder->setStranger();
    other->setStranger();
    {
        const ZTSenderNames::StReading reading (flooder);
        int numRead = 0;
        // Each text has 4000 names of its own, 80000 in all, and at most ten texts or 40000 names
        // may pass.
        for (int i = 0; i < 20; ++i)
            numRead += ZTSafeParser::parseXml (makeText (4000 * i, 4000)) != nullptr ? 1 : 0;
        EXPECT_TRUE (numRead >= 1 && numRead <= 10) << numRead;
        EXPECT_NE (nullptr, ZTSafeParser::parseXml (makeText (0, 10))) << "what is known goes on being read";

        const ZTSenderNames::StReading second (other);
        // The inner reading counts for the other sender, who has used up nothing yet.
        EXPECT_NE (nullptr, ZTSafeParser::parseXml (makeText (90000, 100)));
    }
    EXPECT_NE (nullptr, ZTSafeParser::parseXml (makeText (100000, 4000))) << "the program's own files";
}

TEST (SafeParser, OnlyRegularFilesAreRead)
{
    // Yields just an unused name, so mkfifo can create it. Nobody writes to this pipe, so a plain
    // open for reading would wait forever.
    const auto pipe = juce::File::createTempFile (".ztkmix");
    ASSERT_EQ (0, ::mkfifo (pipe.getFullPathName().toRawUTF8(), 0600));
    EXPECT_EQ (nullptr, ZTSafeParser::parseXmlFile (pipe));
    pipe.deleteFile();
}
