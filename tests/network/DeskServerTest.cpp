/*
 * Speaks the desk server's binary protocol byte by byte and checks the answers and what reaches
 * the data handler. A record is a row of big-endian words, sometimes followed by data, and
 * framed() puts a header before it. The fixture starts a server with a Handler and connects one
 * client; expectAnswer() makes one exchange and leave() a whole upload.
 */
#include "network/TestClient.h"
#include "server/desk/DeskS_Server.h"

#include <gtest/gtest.h>
#include <zlib.h>

namespace
{
using namespace std::string_literals;

struct Handler : DeskS_DataHandler
{
    bool GetData (juce::MemoryBlock& data) override
    {
        data = { "session", 7 };
        return true;
    }

    bool SetData (const juce::MemoryBlock& data) override
    {
        received.push_back (data.toString().toStdString());
        return true;
    }

    void connectionMade (Ntwk_Socket*) override { ++made; }
    void connectionLost (Ntwk_Socket*) override { ++lost; }

    std::vector<std::string> received;
    int made = 0, lost = 0;
};

// Writes each value as four bytes, highest first: 14 becomes 00 00 00 0e.
std::string words (std::initializer_list<unsigned> values)
{
    std::string bytes;

    for (const auto value : values)
        for (int shift = 24; shift >= 0; shift -= 8)
            bytes += static_cast<char> (value >> shift);

    return bytes;
}

std::string framed (const std::string& record)
{
    // The length counts the record without the eight bytes of the header, so a single word has
    // length 4.
    return words ({ 0xf2b49e2c, static_cast<unsigned> (record.size()) }) + record;
}

unsigned checksum (const std::string& data)
{
    return static_cast<unsigned> (
        ::crc32 (0, reinterpret_cast<const Bytef*> (data.data()), static_cast<unsigned> (data.size())));
}

class DeskServer : public testing::Test
{
protected:
    DeskServer()
    {
        server.setDataHandler (&handler);
        server.setBindAddress ("127.0.0.1");
        EXPECT_TRUE (server.initialize (0));
        client = std::make_unique<TestClient> (server.getBoundPort());
    }

    ~DeskServer() override { server.shutdown(); }

    void expectAnswer (const std::string& request, const std::string& answer)
    {
        client->send (framed (request));
        EXPECT_EQ (framed (answer), client->takeUntil (framed (answer), 1000));
    }

    /** Sends the data in blocks of four bytes and expects the status at the end. */
    void leave (const std::string& data, unsigned sum, unsigned status)
    {
        // Announces the size and checksum before the data. Ten bytes then go out as blocks of 4, 4
        // and 2.
        expectAnswer (words ({ 14, 0, static_cast<unsigned> (data.size()), sum }), words ({ 15 }));

        for (size_t i = 0; i < data.size(); i += 4)
            client->send (framed (words ({ 16 }) + data.substr (i, 4)));

        expectAnswer (words ({ 18, 0 }), words ({ 19, 0, status }));
    }

    Handler handler;
    DeskS_Server server;
    std::unique_ptr<TestClient> client;
};
} // namespace

TEST_F (DeskServer, GreetsAndHandsItsDataOut)
{
    // The string suffix keeps the NUL bytes, at which a plain literal would end. The answer's
    // length is 0x12, or 18: three words and the six bytes of "Ready" with its NUL.
    client->send ("\xf2\xb4\x9e\x2c\0\0\0\x04\0\0\0\x02"s);
    EXPECT_EQ ("\xf2\xb4\x9e\x2c\0\0\0\x12\0\0\0\x03\0\0\0\0\0\0\0\x06Ready\0"s,
               client->takeUntil ("Ready\0"s));

    expectAnswer (words ({ 0, 1, 2 }), words ({ 1, 0 }));
    expectAnswer (words ({ 4, 0 }), words ({ 5, 7, checksum ("session") }));
    expectAnswer (words ({ 6, 0 }), words ({ 7 }) + "session");
    expectAnswer (words ({ 10 }), words ({ 11 }));

    // records of a wrong size or kind get no answer
    client->send (framed (words ({ 0, 1 })) + framed ("\0\0"s) + framed (words ({ 17 }))
                  + framed (words ({ 99, 1 })));
    runFor (50);
    EXPECT_EQ ("", client->received);
}

TEST_F (DeskServer, OnlyWholeRequestedDataIsAcceptedAndSaidToBe)
{
    leave ("0123456789", checksum ("0123456789"), 0);
    // The data is the same, but the announced checksum of 1 does not fit, so the status is 1 and
    // the handler gets nothing.
    leave ("0123456789", 1, 1);

    // these bytes have the checksum 0, which is what nobody asked for
    client->send (framed (words ({ 16 }) + "\x9d\x0a\xd9\x6d"));
    expectAnswer (words ({ 18, 0 }), words ({ 19, 0, 1 }));

    // A size of 0xffffffff is refused at once with record 13, before a block is sent.
    expectAnswer (words ({ 14, 0, 0xffffffff, 0 }), words ({ 13, 0 }));
    EXPECT_EQ (std::vector<std::string>{ "0123456789" }, handler.received);

    client.reset();
    EXPECT_TRUE (waitUntil ([&] { return handler.lost == 1; }));
    EXPECT_TRUE (server.getSockets().empty());
}
