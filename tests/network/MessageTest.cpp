/*
 * Checks the text form of requests and updates in memory, without a server. One helper parses a
 * text and expects a given code, the other writes a command as text, and joined they make round
 * trips. The codes expected here are 1 for set, 3 for update, 4 for subscribe and -1 for text that
 * is refused.
 */
#include "network/TestClient.h"
#include "server/transport/Ntwk_Command.h"

#include <gtest/gtest.h>

namespace
{
Ntwk_Command read (const juce::String& text, int expectedCode)
{
    Ntwk_Command command;
    // The length counts the closing zero too, so "get /a" is handed over as 7 bytes.
    EXPECT_EQ (expectedCode, command.StreamIn ({ text.toRawUTF8(), text.getNumBytesAsUTF8() + 1 })) << text;
    return command;
}

template <typename Command>
std::string write (Command command)
{
    return command.StreamOut()->begin();
}
} // namespace

TEST (Message, DataPartsHaveTheTypeOfTheirForm)
{
    // The type is part of the expectation: digits give an int, an int64 past 32 bits and text past
    // 64, while a leading zero or an exponent keeps them text. In quoted text the bell and 0x7f
    // are dropped and the tab stays.
    const struct
    {
        const char* text;
        juce::var value;
    } cases[] = { { "5", 5 },
                  { "-3", -3 },
                  { "5.0", 5.0 },
                  { "5000000000", juce::int64 (5000000000) },
                  { "007", "007" },
                  { "1e6", "1e6" },
                  { "99999999999999999999", "99999999999999999999" },
                  { "true \r\n", true },
                  { "\"abc\"", "abc" },
                  { "\"say \"so\"\"", "say \"so\"" },
                  { "\"", "" },
                  { "\"Ki\ack\tdrum\x7f\"", "Kick\tdrum" },
                  { "abc.def", 0.0 },
                  { "word", "word" },
                  { "{not json", juce::var() } };

    for (auto& c : cases)
        EXPECT_TRUE (c.value.equalsWithSameType (read (juce::String ("\t set /a\n  ") + c.text, 1).getData()))
            << c.text;
}

TEST (Message, RequestsComeBackAsTheyWereWritten)
{
    // 1.0e6 has to be written with a point, since "1e6" would be read back as text.
    const juce::var values[] = {
        true, 12, juce::int64 (1) << 40, 0.25, 120.0, 1.0e6, "a text", "", "\"Kick\""
    };

    for (auto& value : values)
    {
        const Ntwk_SetCommand set ("/devices/0/Name/?who=a%20b", value);
        const auto back = read (write (set), 1);
        EXPECT_TRUE (value.equalsWithSameType (back.getData())) << value.toString();
        EXPECT_EQ ("a b", text (back.GetParameter ("who")));
        EXPECT_EQ ("/devices/0/Name/", text (back.getURL().toString (false)));
    }

    EXPECT_EQ ("get /a ", write (Ntwk_GetCommand ("/a")));
    EXPECT_EQ (-1, read ("jump /a", -1).GetCommand());

    // The ?b is part of a path inside the JSON and must not be split off as a parameter.
    const auto batch = read (write (Ntwk_SubscribeCommand ("{\"paths\": [\"/a?b\", \"/c\"]}")), 4);
    EXPECT_EQ ("/a?b", text (batch.getData()["paths"][0]));
    EXPECT_TRUE (batch.getURL().isEmpty());
}

TEST (Message, RequestsThatNoClientWritesAreIgnored)
{
    read ("get /?propfilter=%f0", -1);
    read ("get /?propfilter=%00&levels=%f0", -1);
    read ("get /?propfilter=%ed%a0%bd", -1);
    // ed a0 bd encodes a lone surrogate and c0 af a slash in two bytes instead of one; neither is
    // valid UTF-8.
    read (juce::String::fromUTF8 ("set /a \"half a letter \xed\xa0\xbd\""), -1);
    read (juce::String::fromUTF8 ("set /a \"a slash \xc0\xaf\""), -1);
    read ("get /?" + juce::String::repeatedString ("&a", 1 << 20), -1);
    EXPECT_TRUE (read ("{\"path\": \"/a?b=%ff\"}", 3).getURL().isEmpty());
}

TEST (Message, UpdatesCarryOneOfDataErrorAndLog)
{
    Ntwk_UpdateCommand update (juce::URL ("/a/?trnsID=12&speed=fast&code=012"), 7);
    EXPECT_EQ (R"({"path": "/a", "parameters": {"trnsID": 12, "speed": "fast", "code": "012"}, "data": 7})",
               write (update));

    update.setLog ("seen");
    EXPECT_EQ ("seen", text (read (write (update), 3).getLog()));
    update.setError ("wrong");
    const auto back = read (write (update), 3);
    EXPECT_EQ ("wrong", text (back.getError()));
    EXPECT_TRUE (back.getLog().isEmpty() && back.getData().isVoid());

    Ntwk_UpdateCommand nested{ juce::URL ("/a") };
    // The data is the plain number 7 by then, and the array entry added after it leaves no trace
    // in the text.
    nested.AddEntry ("data", 7);
    nested.AddArrayEntry ("values", "Gain", "1");
    EXPECT_EQ (R"({"path": "/a", "data": 7})", write (nested));
}
