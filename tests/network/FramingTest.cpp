/*
 * Sends raw bytes to a server and checks how they are cut into messages, for plain text ending in
 * NUL, for WebSocket frames and for HTTP requests. EchoServer keeps each message it is handed and
 * sends it back, so a test can compare both the echo and what the server saw; an empty list shows
 * that nothing got through. The later tests are about load: peers that flood, stop reading or stay
 * silent, and which of them must give way. Server and tests share the message thread, so the
 * server's handlers run while a test waits.
 */
#include "network/TestClient.h"
#include "server/transport/Ntwk_Handshake.h"
#include "server/transport/Ntwk_Server.h"
#include "server/transport/Ntwk_Socket.h"

#include <gtest/gtest.h>
#include <sys/socket.h>
#include <thread>

namespace
{
using namespace std::string_literals;

/** Keeps what arrives, and sends each text back. */
struct EchoServer : Ntwk_Server
{
    EchoServer() : Ntwk_Server ("Echo", true, false, true)
    {
        setBindAddress ("127.0.0.1");
        EXPECT_TRUE (initializeServer ("_test._tcp.", "Echo", 0, {}, false));
    }

    ~EchoServer() override { shutdownServer(); }

    void messageReceived (Ntwk_Socket* socket, const juce::MemoryBlock& message) override
    {
        messages.push_back (message.toString().toStdString());
        // The size is kept apart from the text because it includes the closing NUL.
        sizes.push_back (message.getSize());
        socket->sendMessage (message);
    }

    std::vector<std::string> messages;
    std::vector<size_t> sizes;
};

// The empty line that ends the head is missing, so a test can add headers of its own before it.
// The key is the standard's sample, whose accept value is known.
constexpr auto upgrade =
    "GET / HTTP/1.1\r\nHost: studio:4710\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
    "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n";

// Builds a frame as a client sends it. The first byte holds the final bit and the opcode, so 0x81
// is a whole text message and 0x01 the first part of one. Clients must mask what they send, which
// is the 0x80 in the second byte. Above 125 bytes that byte is 0xfe and the length follows in two
// bytes: 9000 is 0x23 0x28.
std::string frame (int firstByte, const std::string& payload)
{
    const std::string mask = "\x11\x22\x33\x44";
    std::string bytes (1, static_cast<char> (firstByte));

    if (payload.size() <= 125)
        bytes += static_cast<char> (0x80 | payload.size());
    else
        bytes +=
            "\xfe"s + static_cast<char> (payload.size() >> 8) + static_cast<char> (payload.size() & 0xff);

    bytes += mask;

    for (size_t i = 0; i < payload.size(); ++i)
        bytes += static_cast<char> (payload[i] ^ mask[i % 4]);

    return bytes;
}
} // namespace

TEST (Framing, TextMessagesEndInNulWhereverTheReadsAreCut)
{
    EchoServer server;
    TestClient client (server.getBoundPort());

    // Two messages in one send must come apart again, while the next one arrives in two pieces and
    // must be joined.
    client.send ("a\0b\0"s);
    EXPECT_EQ ("a\0b\0"s, client.takeUntil ("b\0"s));

    client.send ("abc");
    runFor (20);
    client.send ("def\0"s);
    EXPECT_EQ ("abcdef\0"s, client.takeUntil ("\0"s));

    const std::string large (200000, 'x');
    client.sendText (large);
    EXPECT_EQ (large + '\0', client.takeUntil ("\0"s));
    // The closing NUL counts: "a" has size 2, "abcdef" 7 and the large text 200001.
    EXPECT_EQ ((std::vector<size_t>{ 2, 2, 7, 200001 }), server.sizes);

    // The transport answers this itself. The handler never sees it, so the number of messages
    // stays at four.
    client.sendText ("ZT Ping");
    EXPECT_EQ ("ZT Pong\0"s, client.takeUntil ("\0"s));
    EXPECT_EQ (4u, server.messages.size());
}

TEST (Framing, WebSocketFramesAreJoinedMaskedAndAnswered)
{
    EchoServer server;
    TestClient client (server.getBoundPort());

    // One byte at a time, so that the handshake is cut at every place.
    for (const auto c : std::string (upgrade) + "\r\n")
        client.send ({ c });

    const auto reply = client.takeUntil ("\r\n\r\n");
    EXPECT_EQ (0u, reply.find ("HTTP/1.1 101 Switching Protocols\r\n"));
    EXPECT_NE (std::string::npos, reply.find ("Sec-WebSocket-Accept: s3pPLMBiTxaQ9kYGzzhZRbK+xOo=\r\n"));

    // The server's frames are not masked: 0x81, the length 7, then the text as it is.
    client.send (frame (0x81, "ZT Ping"));
    EXPECT_EQ ("\x81\x07ZT Pong", client.takeUntil ("Pong"));

    // a ping between the parts of a message
    client.send (frame (0x01, "hal") + frame (0x89, "now") + frame (0x80, "ves"));
    // The pong comes before the joined message, because control frames may stand between its
    // parts.
    EXPECT_EQ ("\x8a\x03now", client.takeUntil ("now"));
    client.takeUntil ("halves");
    EXPECT_EQ ("halves", server.messages.back());

    // sizes at which the length changes its form, in a frame longer than one read
    for (const size_t size : { 125u, 126u, 9000u })
    {
        const std::string text (size, 'y');
        // What is left of earlier answers must go, for the comparison starts at the first byte of
        // the header.
        client.received.clear();
        client.send (frame (0x81, text));
        // 125 still fits into the second byte as 0x7d. From 126 on that byte is 0x7e and two more
        // follow: 00 7e for 126, 23 28 for 9000.
        const auto header =
            size < 126 ? "\x81\x7d"s
                       : "\x81\x7e"s + static_cast<char> (size >> 8) + static_cast<char> (size & 0xff);
        EXPECT_EQ (header + text, client.takeUntil (text));
    }

    // Letters of two, three and four bytes in UTF-8.
    const std::string letters = "\xc3\xa9\xe2\x82\xac\xf0\x9f\x98\x80";
    client.send (frame (0x81, letters));
    client.takeUntil (letters);
    EXPECT_EQ (letters, server.messages.back());

    // Close code 0x03e8 is 1000, a normal end. The server sends the code back and then closes.
    client.send (frame (0x88, "\x03\xe8"));
    client.takeUntil ("\x88\x02\x03\xe8");
    EXPECT_TRUE (waitUntil ([&] { return client.isClosed(); }));
}

TEST (Framing, FramesThatBreakTheRulesEndTheConnection)
{
    EchoServer server;
    // Close frames with the codes 1002 for a breach of the protocol and 1007 for text that is not
    // valid.
    const auto protocolError = "\x88\x02\x03\xea"s, noText = "\x88\x02\x03\xef"s;

    // In the first byte 0x40 is a reserved bit, hence 0xc1, and the opcodes 3 and 11 have no
    // meaning. 0x09 is a ping without the final bit, which control frames must have. The code
    // 0x03ed is 1005, which may not be sent in a frame. Most payloads begin like a command, so one
    // that slipped through would show up as a message.
    const struct
    {
        const char* what;
        std::string frames, answer;
    } cases[] = {
        { "a reserved bit", frame (0xc1, "get /"), protocolError },
        { "a reserved opcode", frame (0x83, "get /"), protocolError },
        { "a reserved control opcode", frame (0x8b, "get /"), protocolError },
        { "an end without a beginning", frame (0x80, "get /"), protocolError },
        { "a message within another", frame (0x01, "a") + frame (0x81, "get /"), protocolError },
        { "half a ping", frame (0x09, "get /"), protocolError },
        { "no UTF-8", frame (0x81, "get /\xff"), noText },
        { "more bytes than a slash needs", frame (0x81, "get \xc0\xaf"), noText },
        { "more bytes than a letter needs", frame (0x81, "get /\xe0\x83\xa9"), noText },
        { "half a surrogate pair", frame (0x81, "get /\xed\xa0\xbd"), noText },
        { "half a letter", frame (0x81, "get /\xe2\x82"), noText },
        { "a close code for inner use", frame (0x88, "\x03\xed"), protocolError },
        { "half a close code", frame (0x88, "\x03"), protocolError },
    };

    for (auto& c : cases)
    {
        TestClient client (server.getBoundPort());
        client.send (std::string (upgrade) + "\r\n");
        client.takeUntil ("\r\n\r\n");
        client.send (c.frames);
        EXPECT_TRUE (waitUntil ([&] { return client.isClosed(); })) << c.what;
        EXPECT_NE (std::string::npos, client.received.find (c.answer)) << c.what;
    }
    EXPECT_TRUE (server.messages.empty());
}

TEST (Framing, AWebSocketHearsThatTheServerEnds)
{
    EchoServer server;
    TestClient client (server.getBoundPort()), plain (server.getBoundPort());
    client.send (std::string (upgrade) + "\r\n");
    client.takeUntil ("\r\n\r\n");
    // The echo proves that the server has taken this connection on as plain text before it stops.
    plain.sendText ("x");
    plain.takeUntil ("x\0"s);

    server.stopServer();
    EXPECT_TRUE (waitUntil ([&] { return client.isClosed() && plain.isClosed(); }));
    // Code 0x03e9 is 1001, for a peer that goes away. The plain client has no such frame and just
    // sees the connection end.
    EXPECT_EQ ("\x88\x02\x03\xe9", client.received);
    EXPECT_EQ ("", plain.received);
}

TEST (Framing, AnEncryptedGreetingIsNoCommand)
{
    EchoServer server;
    TestClient client (server.getBoundPort());
    // A TLS handshake begins with the bytes 16 03 01. The NUL after them would end a text message
    // and make the rest a command of its own, so the connection has to end at the first bytes.
    client.send ("\x16\x03\x01\0set /devices/0/inputs/0/Mute true\0"s);
    EXPECT_TRUE (waitUntil ([&] { return client.isClosed(); }));
    EXPECT_TRUE (server.messages.empty());
}

TEST (Framing, TheOlderHandshakeAnswersItsThreeKeys)
{
    EchoServer server;
    TestClient client (server.getBoundPort());

    // The second key stands before the first, so the headers have to be found by name. The third
    // key is the eight bytes after the head, and it is cut here after three of them.
    client.send ("GET /demo HTTP/1.1\r\nHost: example.com\r\nConnection: Upgrade\r\n"
                 "Sec-WebSocket-Key2: 12998 5 Y3 1  .P00\r\nUpgrade: WebSocket\r\n"
                 "Sec-WebSocket-Key1: 4 @1  46546xW%0l 1 5\r\nOrigin: http://example.com\r\n\r\n^n:");
    runFor (20);
    client.send ("ds[4U");

    // The sixteen bytes awaited are the answer computed from all three keys. For a key the digits
    // are joined and divided by the number of spaces: the first gives 4146546015 / 5 = 829309203.
    const auto reply = client.takeUntil ("8jKS'y:G*Co,Wxa-");
    EXPECT_NE (std::string::npos, reply.find ("Sec-WebSocket-Origin: http://example.com\r\n"));
    EXPECT_NE (std::string::npos, reply.find ("Sec-WebSocket-Location: ws://example.com/\r\n\r\n"));

    // In this older form a text lies between 00 and ff. The second text is cut right after its
    // opening byte.
    client.send ("\0one\xff\0"s);
    client.send ("two\xff"s);
    EXPECT_EQ ("\0one\xff\0two\xff"s, client.takeUntil ("two\xff"));
}

TEST (Framing, PagesOfOtherHostsAreTurnedAway)
{
    // A request without an origin passes. Otherwise the origin's host must match the Host header,
    // whatever the port or capitals, or both must mean this machine. With ownHostNameOnly a
    // matching name is not enough: the "rebound" pair passes without it and fails with it, while
    // numeric addresses pass. A name that merely begins with a number, such as the last one, does
    // not count as an address.
    const struct
    {
        const char* origin;
        const char* host;
        bool ownHostNameOnly;
        bool allowed;
    } cases[] = {
        { "", "studio:4710", true, true },
        { "http://studio:4713", "studio:4710", false, true },
        { "http://STUDIO", "studio", false, true },
        { "http://localhost:8080", "127.0.0.1:4710", true, true },
        { "http://evil.example", "studio:4710", false, false },
        { "http://studio.evil.example", "studio:4710", false, false },
        { "http://evil.example/studio", "studio:4710", false, false },
        { "null", "studio:4710", false, false },
        { "file://", "", false, false },
        { "http://127.evil.example", "studio:4710", false, false },
        { "http://rebound.example", "rebound.example:4710", false, true },
        { "http://rebound.example", "rebound.example:4710", true, false },
        { "http://192.168.7.7:4710", "192.168.7.7:4710", true, true },
        { "http://[fe80::7]:4710", "[fe80::7]:4710", true, true },
        { "http://1.evil.example", "1.evil.example:4710", true, false },
    };

    for (auto& c : cases)
    {
        juce::StringArray lines ("GET / HTTP/1.1", juce::String ("Host: ") + c.host);

        // An empty origin stands for a request that has no such header at all.
        if (*c.origin != 0)
            lines.add (juce::String ("Origin: ") + c.origin);

        EXPECT_EQ (c.allowed, Ntwk_Handshake (lines).isOriginAllowed (c.ownHostNameOnly)) << c.origin;
    }

    EchoServer server;
    TestClient client (server.getBoundPort());
    client.send (std::string (upgrade) + "Origin: http://evil.example\r\n\r\n");
    EXPECT_EQ (0u, client.takeUntil ("\r\n\r\n").find ("HTTP/1.1 403"));
    EXPECT_TRUE (waitUntil ([&] { return client.isClosed(); }));

    // The setting is static and holds for later connections of the whole process, so it is taken
    // back at the end of the test.
    Ntwk_Connection::setRequiresOwnHostName (true);
    TestClient byOtherName (server.getBoundPort());
    // The capture has to begin before the request goes out, since the refusal is logged with the
    // name of the setting that caused it.
    testing::internal::CaptureStderr();
    byOtherName.send (std::string (upgrade) + "Origin: http://studio:4710\r\n\r\n");
    EXPECT_TRUE (waitUntil ([&] { return byOtherName.isClosed(); }));
    EXPECT_NE (std::string::npos, testing::internal::GetCapturedStderr().find ("RequireOwnHostName"));
    Ntwk_Connection::setRequiresOwnHostName (false);
}

TEST (Framing, NothingOfAnHttpRequestIsTakenAsCommands)
{
    EchoServer server;

    const auto longHead = "POST /" + std::string (40000, 'x') + " HTTP/1.1";

    for (const auto& head : { "POST / HTTP/1.1"s, "PUT /x HTTP/1.0"s, "OPTIONS * HTTP/1.1"s, longHead })
    {
        TestClient client (server.getBoundPort());
        // The body lies between two NULs, so it would be a message of its own if the request were
        // read as plain text.
        client.send (head + "\r\nHost: studio\r\nContent-Length: 9\r\n\r\n\0set it\0"s);
        EXPECT_TRUE (waitUntil ([&] { return client.isClosed(); })) << head.substr (0, 20);
    }

    // This head never ends. The server must give up at some length instead of gathering it on and
    // on.
    TestClient endless (server.getBoundPort());
    endless.send ("GET / HTTP/1.1\r\n" + std::string (20000, 'x'));
    EXPECT_TRUE (waitUntil ([&] { return endless.isClosed(); }));

    EXPECT_TRUE (server.messages.empty());

    // Capitals alone do not make a request: this has no path or version after the first word and
    // is echoed as text.
    TestClient shouting (server.getBoundPort());
    shouting.sendText ("NOTHINGBUTCAPITALLETTERS\n");
    EXPECT_EQ ("NOTHINGBUTCAPITALLETTERS\n\0"s, shouting.takeUntil ("\0"s));
}

TEST (Framing, AGetIsAnsweredAndTheConnectionEndsAfterAWhile)
{
    EchoServer server;
    TestClient client (server.getBoundPort());
    client.send ("GET /page HTTP/1.1\r\nHost: studio\r\n\r\n");

    const auto answer = client.takeUntil ("</html>\r\n");
    EXPECT_EQ (0u,
               answer.find ("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\nContent-Length: 78\r\n\r\n<html>"))
        << answer;

    TestClient changing (server.getBoundPort());
    changing.send ("GET / HTTP/1.1\r\nHost: studio\r\n\r\n");
    changing.takeUntil ("</html>\r\n");
    // The upgrade goes over a connection that has just been given a page, before the time for
    // closing it runs out.
    changing.send (std::string (upgrade) + "\r\n");

    // The connection stays open after the answer and must be closed within seven seconds. The
    // extra half second shows that the upgraded one, whose page came later, is not closed by the
    // same rule.
    EXPECT_FALSE (client.isClosed());
    EXPECT_TRUE (waitUntil ([&] { return client.isClosed(); }, 7000));
    runFor (500);
    EXPECT_FALSE (changing.isClosed());
    EXPECT_EQ (1u, server.getSockets().size());
}

TEST (Framing, KeysOfTheOlderHandshake)
{
    // The digits are joined and divided by the number of spaces. "1 2 3 4" has 1234 and three
    // spaces, which does not divide evenly and gives -1. No digits give -2 and no spaces -3.
    // Twenty digits are too many while nineteen pass. In the cases that fail, the number is 0.
    const struct
    {
        const char* key;
        int result;
        unsigned long number;
    } cases[] = { { "1a2b3 ", 0, 123 },
                  { "1 2 3 4", -1, 0 },
                  { "", -2, 0 },
                  { "no digits", -2, 0 },
                  { "123", -3, 0 },
                  { "12345678901234567890 ", -1, 0 },
                  { "1234567890123456789 ", 0, 1234567890123456789 } };

    for (auto& c : cases)
    {
        unsigned long number = 0;
        EXPECT_EQ (c.result, Ntwk_Handshake::interpretWebKey (c.key, number)) << c.key;
        EXPECT_EQ (c.number, number) << c.key;
    }
}

TEST (Framing, APeerThatFloodsOrStopsReadingHarmsNobodyElse)
{
    EchoServer server;
    TestClient quiet (server.getBoundPort()), flooding (server.getBoundPort());

    std::atomic<bool> ended{ false };
    std::thread flood (
        [&]
        {
            // never reads, so the echoes pile up
            std::string texts (60000, 'x');

            // A NUL at the end of each thousand bytes makes sixty messages of one block.
            for (size_t i = 999; i < texts.size(); i += 1000)
                texts[i] = 0;

            // This blocks when the buffers are full and ends once the server has closed the
            // connection. MSG_NOSIGNAL turns the signal that would end the process into an error.
            while (::send (flooding.getHandle(), texts.data(), texts.size(), MSG_NOSIGNAL) > 0)
            {
            }

            ended = true;
        });

    for (int i = 0; i < 20; ++i)
    {
        const auto start = getThreadTime(); // which is the server's message thread, too
        quiet.sendText ("hello");
        EXPECT_EQ ("hello\0"s, quiet.takeUntil ("\0"s));
        // One exchange beside the flood may cost this thread less than 500 ms, so neither the
        // flood nor its unread echoes may hold it.
        EXPECT_LT (getThreadTime() - start, 500);
        runFor (10);
    }

    // Waiting first shows that the server gave the flooding peer up; only then does the join have
    // nothing left to wait for.
    EXPECT_TRUE (waitUntil ([&] { return ended.load(); }));
    flood.join();
    EXPECT_FALSE (quiet.isClosed());
    EXPECT_TRUE (waitUntil ([&] { return server.getSockets().size() == 1; }));
}

TEST (Framing, PeersWithMuchToSayTakeTurnsWithTheOthers)
{
    struct BusyServer : EchoServer
    {
        void messageReceived (Ntwk_Socket* socket, const juce::MemoryBlock& message) override
        {
            juce::Thread::sleep (20);
            EchoServer::messageReceived (socket, message);
        }
    } server;

    TestClient quiet (server.getBoundPort());
    std::vector<std::unique_ptr<TestClient>> busy;

    for (int i = 0; i < 4; ++i)
    {
        busy.push_back (std::make_unique<TestClient> (server.getBoundPort()));
        // A lone NUL is an empty message, so each of the four queues 1000 of them. At 20 ms apiece
        // that is about 80 seconds of work, which keeps the server busy throughout the test.
        busy.back()->send (std::string (1000, '\0'));
    }

    ASSERT_TRUE (waitUntil ([&] { return server.messages.size() > 10; }));
    size_t longestWait = 0;

    for (int i = 0; i < 30; ++i)
    {
        // The wait is counted in messages handled between question and answer, which does not
        // depend on the speed of the machine.
        const auto start = server.messages.size();
        quiet.sendText ("hello");
        EXPECT_EQ ("hello\0"s, quiet.takeUntil ("\0"s));
        longestWait = std::max (longestWait, server.messages.size() - start);
    }

    // one turn of everybody, or two for who just missed one
    EXPECT_LE (longestWait, 12u);
}

TEST (Framing, APeerThatStopsReadingIsGivenUpAndNobodyWaitsForIt)
{
    EchoServer server;
    TestClient stopped (server.getBoundPort());
    ASSERT_TRUE (waitUntil ([&] { return server.getSockets().size() == 1; }));

    const auto start = juce::Time::getMillisecondCounter();
    // 30 MiB are more than the system's buffers take at once. sendMessage has to return all the
    // same and leave the rest to be sent later.
    EXPECT_TRUE ((*server.getSockets().begin())->sendMessage (juce::MemoryBlock (30u << 20, true)));
    EXPECT_LT (juce::Time::getMillisecondCounter() - start, 5000u);

    // The system's buffers may take some more bytes now and then, and each time counts as progress.
    EXPECT_TRUE (waitUntil ([&] { return server.getSockets().empty(); }));
    // The peer is given up only after about ten seconds without progress, with 100 ms allowed for
    // the clocks.
    EXPECT_GE (juce::Time::getMillisecondCounter() - start, 9900u);
}

TEST (Framing, WhoeverNeverSpeaksMakesRoomForOthers)
{
    // The limit is static, so it must be set before the connections come in and it outlasts this
    // test.
    Ntwk_Socket_Server::sMaxSockets = 100;
    EchoServer server;
    std::vector<std::unique_ptr<TestClient>> silent;
    for (int i = 0; i < 120; ++i)
    {
        silent.push_back (std::make_unique<TestClient> (server.getBoundPort()));
        // Lets the server take the connections on as they come, so that the first one is also the
        // oldest.
        runFor (1);
    }

    TestClient late (server.getBoundPort());
    late.sendText ("me too");
    EXPECT_EQ ("me too\0"s, late.takeUntil ("\0"s));
    // 121 connections compete for 100 places, and the one that has been silent longest is among
    // those that go.
    EXPECT_TRUE (waitUntil ([&] { return silent.front()->isClosed(); }));
}

TEST (Framing, TheHostWithMostPeersMakesRoomWithTheQuietestThatFollowsNothing)
{
    Ntwk_Socket_Server::sMaxSockets = 100;
    EchoServer server;
    std::vector<std::unique_ptr<TestClient>> idle;
    for (size_t i = 0; i < 120; ++i)
    {
        idle.push_back (std::make_unique<TestClient> (server.getBoundPort()));
        idle.back()->sendText ("hello");
        EXPECT_EQ ("hello\0"s, idle.back()->takeUntil ("\0"s)) << i;
        // There is just one socket at this point, so the first in the set is surely that of the
        // first client.
        if (i == 0)
            (*server.getSockets().begin())->setFollowing (true);
    }
    // Twenty of the 120 are too many. The second client spoke longest ago of those that follow
    // nothing and has to go, while the first is older but follows, and the last has only just
    // spoken.
    EXPECT_TRUE (waitUntil ([&] { return idle[1]->isClosed(); }));
    EXPECT_FALSE (idle.front()->isClosed());
    EXPECT_FALSE (idle.back()->isClosed());
}

TEST (Framing, AStudiosTabletsKeepTheirPlaceBesideManyHosts)
{
    Ntwk_Socket_Server::sMaxSockets = 100;
    EchoServer server;
    TestClient tablets[] = { TestClient (server.getBoundPort()), TestClient (server.getBoundPort()) };
    for (auto& tablet : tablets)
    {
        tablet.sendText ("hello");
        EXPECT_EQ ("hello\0"s, tablet.takeUntil ("\0"s));
    }
    // The two tablets are the only peers so far, so this marks just them.
    for (auto* socket : server.getSockets())
        socket->setFollowing (true);

    std::vector<std::unique_ptr<TestClient>> idle;
    for (int host = 2; host < 122; ++host)
    {
        // The second argument gives each idle client a host of its own. The tablets share theirs,
        // which makes it the host with most peers, and they must stay nevertheless because they
        // follow something.
        idle.push_back (std::make_unique<TestClient> (server.getBoundPort(), host));
        idle.back()->sendText ("hello");
        EXPECT_EQ ("hello\0"s, idle.back()->takeUntil ("\0"s)) << host;
    }
    for (auto& tablet : tablets)
        EXPECT_FALSE (tablet.isClosed());
}

/** While nobody reads them, as behind a long piece of work. */
TEST (Framing, WholeMessagesCountUntilTheyAreRead)
{
    struct Reader : EchoServer
    {
        // Only counts, since echoes of this size would add their own load.
        void messageReceived (Ntwk_Socket*, const juce::MemoryBlock&) override { ++numRead; }
        size_t numRead = 0;
    } server;
    TestClient quiet (server.getBoundPort());
    quiet.sendText ("hello");

    // Fourteen peers send 15 MiB each, or 210 MiB in all. The sending does not run the message
    // loop, so whole messages wait unread and have to count toward what the server holds.
    const auto text = std::string (15u << 20, 'x') + '\0';
    std::vector<std::unique_ptr<TestClient>> busy;
    for (int i = 0; i < 14; ++i)
    {
        busy.push_back (std::make_unique<TestClient> (server.getBoundPort()));
        for (size_t sent = 0; sent < text.size();) // it may be the one that is given up
        {
            const auto count =
                ::send (busy.back()->getHandle(), text.data() + sent, text.size() - sent, MSG_NOSIGNAL);
            // send may take only a part, so the loop goes on from there. An error means that this
            // peer was given up, and the loop ends as if everything had gone.
            sent = count > 0 ? sent + static_cast<size_t> (count) : text.size();
        }
    }
    const auto isClosed = [] (const auto& client) { return client->isClosed(); };
    EXPECT_TRUE (waitUntil ([&] { return std::any_of (busy.begin(), busy.end(), isClosed); }));
    // More than four means that at least four large messages were read, even if the small one of
    // the quiet peer is among them.
    EXPECT_TRUE (waitUntil ([&] { return server.numRead > 4; })) << "and some have room";
    EXPECT_FALSE (quiet.isClosed());
}

TEST (Framing, AllWhoStopReadingTogetherHoldNoMoreThanAFewDo)
{
    EchoServer server;
    std::vector<std::unique_ptr<TestClient>> stopped;
    for (int i = 0; i < 8; ++i)
        stopped.push_back (std::make_unique<TestClient> (server.getBoundPort()));
    ASSERT_TRUE (waitUntil ([&] { return server.getSockets().size() == 8; }));

    for (auto* socket : server.getSockets())
        EXPECT_TRUE (socket->sendMessage (juce::MemoryBlock (60u << 20, true)));
    EXPECT_TRUE (waitUntil ([&] { return server.getSockets().size() <= 4; }));
    // Three or four peers may remain, which is 180 to 240 MiB. Fewer would mean that the server
    // cut off more than it had to.
    EXPECT_GE (server.getSockets().size(), 3u);
}
