/*
 * Drives a pipe server inside the test's own process and checks names, broken records, object
 * commands, change reports and the format of lists. A test with a server asks for a private pipe
 * over the control pipe with requestPipe, opens that pipe with a PipeClient, then reads the status
 * and bytes of each answer. Requests block on a helper thread while the test's thread runs the
 * message loop, and ask returns after both are done. The tests named PipeRecord do without a
 * server.
 */
#include "server/pipe/PipeServer.h"
#include "network/PipeClient.h"
#include "network/ToyTree.h"
#include "platform/ZTFolders.h"

#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>

namespace
{
class PipeServerTest : public testing::Test
{
protected:
    PipeServerTest() { EXPECT_EQ (0, server.Init()); }

    // Declared before the server, so it is destroyed after it and the tree still stands while the
    // server goes.
    ToyTree tree;
    PipeServer server;
};
} // namespace

TEST_F (PipeServerTest, OnlyClientNamesBecomePipes)
{
    // the control pipe outlives any silence
    runFor (10500);

    const auto home = std::filesystem::path (std::getenv ("HOME"));
    EXPECT_EQ (0, requestPipe ("ZTPipeClient-7f00aB"));

    // The first name is refused because its pipe exists already. The others have nothing after the
    // dash, 17 characters there, a path separator, another prefix or no text at all.
    for (const auto& name : { "ZTPipeClient-7f00aB", "ZTPipeClient-", "ZTPipeClient-12345678901234567",
                              "ZTPipeClient-../x", "ZTPipeClient-1/a", "other", "" })
        EXPECT_NE (0, requestPipe (name)) << name;

    // An absolute path must not create a pipe elsewhere. The check looks for the name with the
    // ending _in, which pipes get on disk.
    EXPECT_NE (0, requestPipe (juce::String ((home / "a").string())));
    EXPECT_FALSE (std::filesystem::exists (home / "a_in"));

    const auto pipe = std::filesystem::path (ZTFolders::runtime()) / "ZTPipeClient-7f00aB_in";
    EXPECT_EQ (0600, static_cast<int> (std::filesystem::status (pipe).permissions()));
}

TEST_F (PipeServerTest, ALyingLengthOnTheControlPipeHarmsNobodyElse)
{
    const auto path = std::filesystem::path (ZTFolders::runtime()) / "ZTPipeServerControlConnection_in";
    // With O_NONBLOCK, opening a FIFO for writing fails at once when nobody reads it; a plain open
    // would hang the test.
    const int liar = ::open (path.c_str(), O_WRONLY | O_NONBLOCK);
    ASSERT_GE (liar, 0);

    constexpr juce::uint32 magic = 0xf2b49e2c, impossible = 0xfffffff0;
    // The frame's length is true here: '[', six integers of 4 bytes and ']' make 26 bytes, or 34
    // with the magic number and the length before them. The lie is the fifth integer inside.
    juce::MemoryBlock record = pack (magic, juce::uint32{ 26 }, '[');
    record.append (pack (0, 1, 12, 0, impossible, 0, ']').getData(), 25);

    int number = 1;
    // The other three lie in the frame's length: almost 4 GiB, 40 MiB with one byte sent, and 3000
    // with two. The liar stays connected throughout, and after each lie somebody else's request
    // must still succeed.
    for (const auto& lie : { record, pack (magic, impossible), pack (magic, juce::uint32{ 40 << 20 }, 'x'),
                             pack (magic, juce::uint32{ 3000 }, 'x', 'y') })
    {
        ASSERT_EQ ((ssize_t) lie.getSize(), ::write (liar, lie.getData(), lie.getSize()));
        runFor (50);
        EXPECT_EQ (0, requestPipe ("ZTPipeClient-" + juce::String (number))) << number;
        ++number;
    }
    ::close (liar);
}

TEST_F (PipeServerTest, ObjectsAreFoundReadAndSetByIdentifier)
{
    requestPipe ("ZTPipeClient-1");
    PipeClient client;
    ASSERT_EQ (0, client.open ("ZTPipeClient-1"));

    const auto input = tree.input (1).GetObjectID();
    const auto device = tree.root().FindChild (kMixer, 0)->GetObjectID();

    EXPECT_EQ (0, client.ask (kPipeFindChild, pack (device, 1, kInput)));
    EXPECT_EQ (input, unpack<juce::uint32> (client.answer));
    // The device has two inputs, so index 1 is the last one. Index 2 gives an error status and an
    // answer without bytes.
    EXPECT_EQ (-7, client.ask (kPipeFindChild, pack (device, 2, kInput)));
    EXPECT_EQ (0u, client.answer.getSize());
    EXPECT_EQ (0, client.ask (kPipeNumChildrenOfType, pack (kInput, device)));
    EXPECT_EQ (2, unpack<int> (client.answer));

    EXPECT_EQ (0, client.ask (kPipeGetProperty, pack (input, kPropGain)));
    // The value starts at offset 4, which leaves it 1024 of the 1028 bytes.
    EXPECT_EQ (1028u, client.answer.getSize());
    EXPECT_EQ (20.0f, unpack<float> (client.answer, 4));

    EXPECT_EQ (0, client.ask (kPipeSetProperty, pack (input, kPropGain, DMixer::PropValue::FromFloat (30))));
    EXPECT_EQ (30.0f, tree.input (1).GetFloat (kPropGain));

    // A text without a terminating NUL: whoever reads it has to stop at the end of the array.
    DMixer::PropValue endless;
    std::fill (std::begin (endless.bytes), std::end (endless.bytes), 'x');
    EXPECT_EQ (0, client.ask (kPipeSetProperty, pack (input, kPropName, endless)));

    // The statuses tell the reasons apart. The missing object 99999, for example, gives -4 for a
    // set and -7 for a get, and a payload that ends before the property gives -5.
    const struct
    {
        int code;
        juce::MemoryBlock payload;
        int status;
    } refused[] = { { kPipeSetProperty, pack (input, kPropEffectInstance, DMixer::PropValue::FromInt64 (1)),
                      -2 },
                    { kPipeSetProperty, pack (input, kPropClockSourceListGetNames, DMixer::PropValue()), -2 },
                    { kPipeSetProperty, pack (input, kPropSessionGetName, DMixer::PropValue()), -3 },
                    { kPipeSetProperty, pack (input, 5000, DMixer::PropValue()), -1 },
                    { kPipeSetProperty, pack (99999, kPropGain, DMixer::PropValue()), -4 },
                    { kPipeGetProperty, pack (99999, kPropGain), -7 },
                    { kPipeGetProperty, pack (input), -5 },
                    { 42, {}, -8 } };

    for (auto& c : refused)
        EXPECT_EQ (c.status, client.ask (c.code, c.payload)) << c.code;

    EXPECT_EQ (0, client.ask (kPipePropertyInformation, pack (input, kPropGain)));
    EXPECT_EQ ("float", text (juce::JSON::parse (juce::String (client.answer.begin() + 1028))["type"]));
}

TEST_F (PipeServerTest, ChangesAreReportedUntilTheClientLeaves)
{
    requestPipe ("ZTPipeClient-1");
    requestPipe ("ZTPipeClient-2");
    auto client = std::make_unique<PipeClient>();
    PipeClient other;
    ASSERT_EQ (0, client->open ("ZTPipeClient-1"));
    ASSERT_EQ (0, other.open ("ZTPipeClient-2"));

    const auto input = tree.input (0).GetObjectID();
    EXPECT_EQ (0, client->ask (kPipeAddPropertyChangeCallback, pack (input, kPropGain)));
    const auto handle = unpack<juce::uint64> (client->answer);

    tree.input (0).SetFloat (kPropGain, 5);
    // PipeClient raises the count after it has stored the bytes, so a count of 1 means that they
    // can be read.
    EXPECT_TRUE (waitUntil ([&] { return client->numNotifications == 1; }));
    EXPECT_EQ (5.0f, unpack<float> (client->notification, 8));

    // a registration is its client's own
    EXPECT_EQ (-4, other.ask (kPipeRemovePropertyChangeCallback, pack (input, kPropGain, handle)));
    EXPECT_EQ (1, tree.input (0).GetNumberOfPropertyChangeCallbacks());

    // The server learns of the departure in its own time, hence the wait. Afterwards the name can
    // be requested again, which fails as long as its pipe exists.
    client.reset();
    EXPECT_TRUE (waitUntil ([&] { return tree.input (0).GetNumberOfPropertyChangeCallbacks() == 0; }));
    EXPECT_EQ (0, requestPipe ("ZTPipeClient-1"));
}

TEST_F (PipeServerTest, DangerousSessionsAreRefusedWhole)
{
    requestPipe ("ZTPipeClient-1");
    PipeClient client;
    ASSERT_EQ (0, client.open ("ZTPipeClient-1"));

    // 300 nested elements are too deep. In the last session below, the entity b contains itself
    // twice, so expanding it would never end.
    const auto deep = juce::String::repeatedString ("<a>", 300) + juce::String::repeatedString ("</a>", 300);

    for (const auto& session : { juce::String ("no session"), deep,
                                 juce::String ("<!DOCTYPE a [<!ENTITY b \"&b;&b;\">]><a>&b;</a>") })
        EXPECT_EQ (-5, client.ask (kPipeLoadFromSessionXml, {}, session));
}

TEST (PipeRecord, WhoWaitsForAnAnswerHearsThatItsPeerHasGone)
{
    PipeClient silent, client;
    ASSERT_EQ (0, silent.create ("ZTPipeClient-1"));
    ASSERT_EQ (0, client.open ("ZTPipeClient-1"));
    // A notification is no answer, so ask has to go on waiting after it.
    EXPECT_EQ (0, silent.send (kPipeNotification, kPipeObjectChangeNotification, nullptr, 0, 0, 0, 0));
    // The timer fires in the message loop that runs while ask waits, so the peer leaves in the
    // middle of the request.
    juce::Timer::callAfterDelay (100, [&] { silent.disconnect(); });

    const auto start = juce::Time::getMillisecondCounter();
    EXPECT_EQ (-100, client.ask (kPipeSaveToSessionXml, {}));
    EXPECT_LT (juce::Time::getMillisecondCounter() - start, 5000u);
}

TEST (PipeRecord, ListsTravelAsOneBlock)
{
    const juce::StringArray names ("Internal", "ADAT 1");
    const auto block = ConvertStringArrayToBlockOfMemory (names);
    // 4 bytes for the total length, 9 for "Internal" and 7 for "ADAT 1", each text with its NUL.
    EXPECT_EQ (20u, block.getSize());
    EXPECT_EQ (20u, unpack<juce::uint32> (block));
    EXPECT_EQ (names, ConvertBlockOfMemoryToStringArray (block.getData(), block.getSize()));
    // 15 bytes end two letters into the second text, which then doesn't count.
    EXPECT_EQ (1, ConvertBlockOfMemoryToStringArray (block.getData(), 15).size());

    juce::StringPairArray pairs;
    pairs.set ("0", juce::String::fromUTF8 ("Hörbar"));
    const auto pairBlock = ConvertStringPairArrayToBlockOfMemory (pairs);
    EXPECT_EQ (pairs, ConvertBlockOfMemoryToStringPairArray (pairBlock.getData(), pairBlock.getSize()));
}
