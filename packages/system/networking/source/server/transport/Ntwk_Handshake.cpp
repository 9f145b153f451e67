/*
 * Takes the WebSocket headers out of a request's lines, judges whether the page behind it may
 * connect, and builds the bytes that accept it. The constructor fills the fields that the other
 * methods read. A request with one key is answered with a SHA-1 digest as Base64 in a header, one
 * with two numbered keys with a raw MD5 digest behind the head.
 */
#include "server/transport/Ntwk_Handshake.h"

#include <cstdio>
#include <juce_cryptography/juce_cryptography.h>
#include <libwebsockets.h>

namespace
{
constexpr auto cWebKey = "Sec-WebSocket-Key:";
constexpr auto cWebKey1 = "Sec-WebSocket-Key1:";
constexpr auto cWebKey2 = "Sec-WebSocket-Key2:";
constexpr auto cWebHost = "Host:";
constexpr auto cWebOrigin = "Origin:";

constexpr auto cSwitching =
    "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n";
constexpr auto cKeySuffix = "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";

juce::MemoryBlock toBlock (const juce::String& text)
{
    // The count leaves out the ending NUL, which must not go out within a reply.
    return { text.toRawUTF8(), text.getNumBytesAsUTF8() };
}

/** "http://name:port/" and "name:port" both give the name. */
juce::String getHostPart (const juce::String& address)
{
    const auto host =
        address.fromLastOccurrenceOf ("://", false, false).upToFirstOccurrenceOf ("/", false, false);
    // The colons inside a bracketed address would cut it short, so "[::1]:80" is cut behind the
    // bracket and gives "[::1]".
    return host.startsWithChar ('[') ? host.upToFirstOccurrenceOf ("]", true, false)
                                     : host.upToFirstOccurrenceOf (":", false, false);
}

bool isAddress (const juce::String& host)
{
    return host.startsWithChar ('[') || (host.isNotEmpty() && host.containsOnly ("0123456789."));
}

bool isOwnName (const juce::String& host)
{
    const auto name = juce::SystemStats::getComputerName();
    const auto shortName = name.upToFirstOccurrenceOf (".", false, false);

    // A computer called "desk.lan" answers to "localhost", "desk.lan", "desk" and "desk.local", in
    // upper or lower case.
    return juce::StringArray{ "localhost", name, shortName, shortName + ".local" }.contains (host, true);
}

bool isThisMachine (const juce::String& host)
{
    // The test for an address keeps out a name that merely begins with "127.".
    if ((isAddress (host) && host.startsWith ("127.")) || host == "[::1]" || isOwnName (host))
        return true;

    for (auto& address : juce::IPAddress::getAllAddresses())
        if (host == address.toString())
            return true;

    return false;
}
} // namespace

Ntwk_Handshake::Ntwk_Handshake (const juce::StringArray& lines)
{
    for (auto& line : lines)
    {
        const auto colon = line.indexOf (": ");

        if (colon <= 0)
            continue;

        const auto value = line.substring (colon + 2);

        // The colon at the end of cWebKey keeps it from matching the numbered keys, so the order
        // of these tests doesn't matter.
        if (line.startsWithIgnoreCase (cWebKey))
            mKey = value;
        else if (line.startsWithIgnoreCase (cWebKey1))
        {
            mHasKey1 = true;
            interpretWebKey (value, mKey1);
        }
        else if (line.startsWithIgnoreCase (cWebKey2))
        {
            mHasKey2 = true;
            interpretWebKey (value, mKey2);
        }
        else if (line.startsWithIgnoreCase (cWebOrigin))
            mOrigin = value;
        else if (line.startsWithIgnoreCase (cWebHost))
            mHost = value;
    }
}

bool Ntwk_Handshake::isOriginAllowed (bool mustUseOwnHostName) const
{
    if (mOrigin.isEmpty())
        return true;

    const auto origin = getHostPart (mOrigin), host = getHostPart (mHost);

    // Whoever owns a name can have it lead here; nobody owns an address that the browser was told.
    if (mustUseOwnHostName && ! isAddress (host) && ! isOwnName (host))
        return false;

    return origin.isNotEmpty() && (origin.equalsIgnoreCase (host) || isThisMachine (origin));
}

int Ntwk_Handshake::interpretWebKey (const juce::String& key, unsigned long& number)
{
    constexpr int cMaxDigits = 19;
    const auto digits = key.retainCharacters ("0123456789");

    if (digits.isEmpty())
        return -2;

    // A number of 19 digits stays below 2^64, about 1.8e19, so strtoul can't overflow where
    // unsigned long has 64 bits.
    if (digits.length() > cMaxDigits)
        return -1;

    const auto blanks = static_cast<unsigned long> (key.retainCharacters (" ").length());

    if (blanks == 0)
        return -3;

    const auto whole = std::strtoul (digits.toRawUTF8(), nullptr, 10);

    // The key "1 2x 0" has the digits 120 and two blanks, which gives 60. "1 2x 1" gives 121,
    // leaves a remainder and is refused.
    if (whole % blanks != 0)
    {
        std::fputs ("nonzero handshake remainder\n", stderr);
        return -1;
    }

    number = whole / blanks;
    return 0;
}

juce::MemoryBlock Ntwk_Handshake::createOneKeyReply() const
{
    // The digest covers the key's text as it was sent, not the bytes it encodes. Its 20 bytes
    // become 28 characters.
    const auto key = mKey + cKeySuffix;
    unsigned char digest[20];
    lws_SHA1 (reinterpret_cast<const unsigned char*> (key.toRawUTF8()), key.getNumBytesAsUTF8(), digest);

    char encoded[165] = "";
    lws_b64_encode_string (reinterpret_cast<const char*> (digest), sizeof (digest), encoded,
                           sizeof (encoded));
    return toBlock (juce::String (cSwitching) + "Sec-WebSocket-Accept: " + juce::String (encoded)
                    + "\r\n\r\n");
}

juce::MemoryBlock Ntwk_Handshake::createTwoKeyReply (const char* thirdKey) const
{
    // The digest is taken over 16 bytes: both numbers with the high byte first, four bytes each,
    // then the eight at thirdKey, which must all have arrived.
    const juce::uint32 keys[] = { juce::ByteOrder::swapIfLittleEndian (static_cast<juce::uint32> (mKey1)),
                                  juce::ByteOrder::swapIfLittleEndian (static_cast<juce::uint32> (mKey2)) };

    juce::MemoryBlock question (keys, sizeof (keys));
    question.append (thirdKey, 8);

    auto reply = toBlock (juce::String (cSwitching) + "Sec-WebSocket-Origin: " + mOrigin
                          + "\r\nSec-WebSocket-Location: ws://" + mHost + "/\r\n\r\n");
    // These bytes are binary and may contain a NUL, so the reply has to be sent by its size.
    reply.append (juce::MD5 (question).getChecksumDataArray(), 16);
    return reply;
}
