/*
 * Turns the bytes read from a connection's socket into messages that end in a NUL, and frames
 * outgoing messages to suit the peer. Reads collect in mReceived, from whose start takeMessage()
 * cuts one plain text, HTTP request or WebSocket frame at a time; texts go on through
 * deliverDataInt(). A handshake found in an HTTP request switches mFraming, which reading and
 * sending both follow from then on. Read deadlines limit how long an unfinished message may wait.
 * Without a custom socket, reading and sending are left to ZTConnection.
 */
#include "server/transport/Ntwk_Connection.h"

#include "server/transport/Ntwk_Handshake.h"
#include "server/transport/Ntwk_Utils.h"

#include <cstring>

namespace
{
constexpr int cReadBytes = 1 << 16;
constexpr size_t cKeptBytes = 4096; ///< by each of many idle connections
constexpr int cHeadMs = 5000, cMessageMs = 30000; ///< from the first byte to the last
// The third key follows the head of a two-key handshake. A control frame's length has to fit the
// seven bits of its second byte, where 126 and 127 have another meaning.
constexpr size_t cThirdKeyBytes = 8, cMaxControlBytes = 125;

constexpr int cIdleTimer = 0, cIdleMs = 5000, cKeepAliveIdleMs = 60000;

// receiveFrame() compares these by size: everything from closeFrame up is a control frame.
enum Opcode
{
    continuationFrame = 0,
    textFrame = 1,
    binaryFrame = 2,
    closeFrame = 8,
    pingFrame = 9,
    pongFrame = 10
};

/** Why a WebSocket is closed, as the peer is told. */
enum CloseCode
{
    goingAway = 1001,
    protocolError = 1002,
    isNoText = 1007
};

/** Others are for use inside a program, or mean nothing yet. */
bool mayBeSent (int closeCode)
{
    return (closeCode >= 1000 && closeCode <= 1003) || (closeCode >= 1007 && closeCode <= 1014)
           || (closeCode >= 3000 && closeCode <= 4999);
}

/** Encrypted greetings and other protocols soon have a character that no text has. */
bool isText (const char* data, size_t size)
{
    // A NUL passes, and so do bytes from 0x80 up: they are negative where char is signed and above
    // the space where it isn't.
    return std::none_of (data, data + size,
                         [] (char c) { return c > 0 && c < ' ' && c != '\t' && c != '\n' && c != '\r'; });
}

std::atomic<bool> sRequiresOwnHostName{ false };

const char* find (const char* data, size_t size, char wanted)
{
    return static_cast<const char*> (std::memchr (data, wanted, size));
}

/** True for the start of an HTTP request. Other texts may begin with capital letters, but not in this
    form. */
bool isHTTPMessage (const char* data, size_t size)
{
    // Needs no complete line, so that readHTTPMessage() can wait for the rest under the head's
    // deadline. A lone "GET " still goes to readStringMessage(), which keeps it until more
    // arrives.
    if (size >= 5 && std::memcmp (data, "GET ", 4) == 0)
        return true;

    const std::string_view text (data, juce::jmin (size, Ntwk_Connection::cMaxHeadBytes));
    const auto method = text.find_first_not_of ("ABCDEFGHIJKLMNOPQRSTUVWXYZ");

    if (method == 0 || method == text.npos || text[method] != ' ')
        return false;

    // Whichever comes first decides: a NUL ends a text message, a line feed may end a request
    // line. The length is given because the NUL would otherwise cut the set short.
    const auto end = text.find_first_of (std::string_view ("\n\0", 2));

    // a web page may ask for an address so long that its commands would come before the line's end
    if (end == text.npos)
        return size > Ntwk_Connection::cMaxHeadBytes;

    // In "POST / HTTP/1.1" the method ends at 4 and " HTTP/" is found at 6. The search starts
    // behind the first space, so something has to stand between the two.
    return text[end] == '\n' && text.substr (0, end).find (" HTTP/", method + 1) != text.npos;
}

/** The size of a request's head, its empty line included, or 0 while that is missing. */
size_t getHeadSize (const char* data, size_t size)
{
    // Looks for a line feed followed directly by another line end. In "GET / HTTP/1.1\r\n\r\n" the
    // first one is at 15 and the empty line fills 16 and 17, which gives 18.
    for (const auto* line = find (data, size, '\n'); line != nullptr;)
    {
        const auto* next = line + 1;
        const auto left = static_cast<size_t> (data + size - next);

        if (left >= 1 && next[0] == '\n')
            return static_cast<size_t> (next + 1 - data);

        if (left >= 2 && next[0] == '\r' && next[1] == '\n')
            return static_cast<size_t> (next + 2 - data);

        line = find (next, left, '\n');
    }

    return 0;
}
} // namespace

// Disconnects while this class's members still exist; the base class's destructor runs after they
// are gone.
Ntwk_Connection::~Ntwk_Connection() { disconnect(); }

void Ntwk_Connection::setRequiresOwnHostName (bool shouldRequire) { sRequiresOwnHostName = shouldRequire; }

//==================================================================================================================

bool Ntwk_Connection::readNextMessageInt()
{
    if (! useCustomSocket())
        return ZTConnection::readNextMessageInt();

    char buffer[cReadBytes];
    const auto numRead = readAvailable (buffer, sizeof (buffer));

    // Zero means that nothing was there to read, which is no failure; a negative count is one.
    if (numRead <= 0)
        return numRead == 0;

    mReceived.insert (mReceived.end(), buffer, buffer + numRead);
    size_t taken = 0, used = 0;

    // One read may bring several messages and the start of another. A message that is still
    // incomplete leaves `used` at 0, which ends the loop and keeps its bytes for the next read.
    do
    {
        if (! takeMessage (mReceived.data() + taken, mReceived.size() - taken, used))
            return false;

        taken += used;
    } while (used > 0 && taken < mReceived.size());

    eraseStart (mReceived, taken);
    if (mReceived.empty() && mReceived.capacity() > cKeptBytes)
        mReceived = {};
    noteRest (taken > 0);
    return true;
}

/** Nobody's half message may stay for ever. */
void Ntwk_Connection::noteRest (bool isNew)
{
    const auto size = mReceived.size() + mFragments.size();
    notePartialBytes (mReceived.capacity() + mFragments.capacity());

    // Bytes that complete nothing don't renew the deadline, so sending one byte at a time gains no
    // time. If half a text comes at 0 s and a little more at 10 s, it still ends at 30 s. A
    // pending head keeps its own, shorter deadline.
    if (! mReadsHead && (isNew || ! mHasBegun))
        setReadDeadline (size > 0 ? cMessageMs : 0);

    mHasBegun = size > 0;
}

void Ntwk_Connection::forgetPartialMessage()
{
    ZTConnection::forgetPartialMessage();
    mReceived = {};
    mFragments = {};
    mSearched = 0;
    mReadsHead = mIsMessageOpen = mHasBegun = false;
}

// False ends the connection; true with `used` at 0 asks for more bytes. The framing is looked up
// for each message, since the bytes right behind a handshake may already be frames.
bool Ntwk_Connection::takeMessage (const char* data, size_t size, size_t& used)
{
    used = 0;

    if (mFraming == webSocket)
        return readWebSocket (data, size, used);

    if (mFraming == legacyWebSocket)
        return readWebSocketOrig (data, size, used);

    return isHTTPMessage (data, size) ? readHTTPMessage (data, size, used)
                                      : readStringMessage (data, size, used);
}

bool Ntwk_Connection::readStringMessage (const char* data, size_t size, size_t& used)
{
    // Resumes where the last call stopped, so a long text that arrives in pieces is searched only
    // once. This relies on `data` still starting at the same message.
    const auto* end = find (data + mSearched, size - mSearched, 0);
    const auto* newEnd = end != nullptr ? end : data + size;

    // Checks only up to the NUL, as what follows belongs to the next message.
    if (! isText (data + mSearched, static_cast<size_t> (newEnd - data) - mSearched))
        return false;

    if (end == nullptr)
    {
        mSearched = size;
        return size <= cMaxTextBytes;
    }

    mSearched = 0;
    mHasSettled = true;
    // The NUL is part of the message: "get /a" and its NUL make 7 bytes.
    used = static_cast<size_t> (end + 1 - data);
    deliverDataInt ({ data, used });
    return true;
}

bool Ntwk_Connection::readWebSocket (const char* data, size_t size, size_t& used)
{
    const auto* bytes = reinterpret_cast<const juce::uint8*> (data);
    size_t position = 2;

    if (size < position)
        return true;

    // These three bits are reserved for extensions; a frame that sets one is refused.
    if ((bytes[0] & 0x70) != 0)
        return refuseFrame (protocolError);

    // 126 and 127 stand for a length in the next 2 or 8 bytes. A second byte of 0xfe means 126
    // with a mask, so the header takes 2 + 2 + 4 = 8 bytes.
    juce::uint64 length = bytes[1] & 0x7f;
    const size_t lengthBytes = length == 127 ? 8 : length == 126 ? 2 : 0;
    const size_t maskBytes = (bytes[1] & 0x80) != 0 ? 4 : 0;

    if (size < position + lengthBytes + maskBytes)
        return true;

    if (lengthBytes == 8)
        length = juce::ByteOrder::bigEndianInt64 (bytes + position);
    else if (lengthBytes == 2)
        length = juce::ByteOrder::bigEndianShort (bytes + position);

    // Comes before the wait for the payload, so a frame that announces too much is never
    // collected, and the sums below can't overflow.
    if (length > cMaxTextBytes)
        return false;

    position += lengthBytes;
    const auto* mask = bytes + position;
    position += maskBytes;

    if (size - position < length)
        return true;

    std::vector<char> payload (data + position, data + position + length);

    if (maskBytes != 0)
        for (size_t i = 0; i < payload.size(); ++i)
            payload[i] = static_cast<char> (payload[i] ^ mask[i % 4]);

    used = position + length;
    return receiveFrame (bytes[0] & 0x0f, (bytes[0] & 0x80) != 0, std::move (payload));
}

void Ntwk_Connection::sendCloseFrame (int closeCode)
{
    // The high byte goes first: 1002 becomes 3 and 234.
    const char code[] = { static_cast<char> (closeCode >> 8), static_cast<char> (closeCode) };
    sendWebSocketFrame (closeFrame, code, sizeof (code));
}

/** Tells the peer why, and ends the connection. */
bool Ntwk_Connection::refuseFrame (int closeCode)
{
    sendCloseFrame (closeCode);
    return false;
}

void Ntwk_Connection::sayGoodbye()
{
    const std::lock_guard<std::recursive_mutex> guard (getWriteLock());

    if (mFraming == webSocket)
        sendCloseFrame (goingAway);
}

bool Ntwk_Connection::receiveControlFrame (int opcode, const std::vector<char>& payload)
{
    // A close frame may be empty, but if it has a payload, that starts with a two-byte code, and a
    // text may follow.
    if (opcode == closeFrame && ! payload.empty())
    {
        if (payload.size() < 2 || ! mayBeSent (juce::ByteOrder::bigEndianShort (payload.data())))
            return refuseFrame (protocolError);

        if (! Ntwk_Utils::isUTF8 (payload.data() + 2, payload.size() - 2))
            return refuseFrame (isNoText);
    }

    deliverText (payload.data(), payload.size());

    // A ping is answered with its own payload and a close frame is echoed before the connection
    // ends. A pong gets no answer, or two peers could go on for ever.
    if (opcode != pongFrame)
        sendWebSocketFrame (opcode == pingFrame ? pongFrame : closeFrame, payload.data(), payload.size());

    return opcode != closeFrame;
}

bool Ntwk_Connection::receiveFrame (int opcode, bool isLast, std::vector<char> payload)
{
    // Control frames may come between the fragments of a message, so they are handled before
    // mFragments and mIsMessageOpen are touched. They can't be fragmented themselves.
    if (opcode >= closeFrame)
        return opcode <= pongFrame && isLast && payload.size() <= cMaxControlBytes
                   ? receiveControlFrame (opcode, payload)
                   : refuseFrame (protocolError);

    // A continuation needs an open message, and a text or binary frame needs that none is open.
    if (opcode > binaryFrame || (opcode == continuationFrame) != mIsMessageOpen)
        return refuseFrame (protocolError);

    mIsMessageOpen = ! isLast;

    if (mFragments.size() + payload.size() > cMaxTextBytes)
        return false;

    mFragments.insert (mFragments.end(), payload.begin(), payload.end());

    if (isLast)
    {
        // Only the joined message is checked, because a character's bytes may be split between two
        // frames.
        if (! Ntwk_Utils::isUTF8 (mFragments.data(), mFragments.size()))
            return refuseFrame (isNoText);

        deliverText (mFragments.data(), mFragments.size());
        eraseStart (mFragments, mFragments.size());
    }

    return true;
}

// Here a text stands between a NUL and a 0xff, a byte that UTF-8 never contains. Bytes before the
// NUL are dropped.
bool Ntwk_Connection::readWebSocketOrig (const char* data, size_t size, size_t& used)
{
    const auto* start = find (data, size, 0);

    if (start == nullptr)
    {
        used = size;
        return true;
    }

    const auto* end = find (start, static_cast<size_t> (data + size - start), '\xff');

    if (end == nullptr)
        return size <= cMaxTextBytes;

    // An empty frame delivers nothing, and a NUL inside a frame ends its text early.
    if (end > start + 1)
        deliverText (start + 1, strnlen (start + 1, static_cast<size_t> (end - start - 1)));

    used = static_cast<size_t> (end + 1 - data);
    return true;
}

void Ntwk_Connection::deliverText (const char* text, size_t size)
{
    // Frames carry no terminator, so the NUL that ends a message of the text protocol is added
    // here. The sending methods take it off again.
    juce::MemoryBlock message (text, size);
    message.append ("", 1);
    deliverDataInt (std::move (message));
}

//==================================================================================================================

bool Ntwk_Connection::readHTTPMessage (const char* data, size_t size, size_t& used)
{
    // isHTTPMessage() recognises other methods too, so that they end the connection here instead
    // of having their bodies read as text messages. It also ensures that there are four bytes to
    // compare.
    if (std::memcmp (data, "GET ", 4) != 0)
        return false;

    // The head is parsed anew with each read until it is complete, but only the first call sets
    // the deadline.
    if (! std::exchange (mReadsHead, true))
        setReadDeadline (cHeadMs);

    const auto headSize = getHeadSize (data, size);

    // Without a complete head this waits, up to the limit. A head above the limit fails the same
    // comparison, since `size` is at least as large.
    if (headSize == 0 || headSize > cMaxHeadBytes)
        return size <= cMaxHeadBytes;

    if (! Ntwk_Utils::isUTF8 (data, headSize))
        return false;

    const auto lines =
        juce::StringArray::fromLines (juce::String::fromUTF8 (data, static_cast<int> (headSize)));
    // Counts only as a whole line of this form, in upper or lower case.
    mKeepAlive = lines.contains ("Connection: keep-alive", true);
    used = headSize;

    if (! lines.contains ("Upgrade: WebSocket", true))
    {
        finishHead();
        return readHTTPGet (lines);
    }

    const Ntwk_Handshake handshake (lines);

    if (! handshake.isOriginAllowed (sRequiresOwnHostName))
    {
        static std::atomic_flag isTold = ATOMIC_FLAG_INIT;

        // nobody would look for the reason in a setting
        if (handshake.isOriginAllowed (false) && ! isTold.test_and_set())
            std::fputs ("A web page was refused that reached this machine by a name other than its own. "
                        "\"RequireOwnHostName\" in ZT Mixer Engine.ini decides about that.\n",
                        stderr);

        constexpr char cForbidden[] =
            "HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\nConnection: close\r\n\r\n";
        writeBytes (cForbidden, sizeof (cForbidden) - 1);
        return false;
    }

    // The third key isn't part of the head. Until its 8 bytes are there, `used` goes back to 0 so
    // that the head is kept and read again, and its deadline runs on: a head of 200 bytes is taken
    // at 208.
    if (handshake.hasTwoKeys() && size - headSize < cThirdKeyBytes)
    {
        used = 0;
        return true;
    }

    finishHead();

    if (handshake.hasTwoKeys())
    {
        used += cThirdKeyBytes;
        sendHandshake (handshake.createTwoKeyReply (data + headSize), legacyWebSocket);
    }
    else if (handshake.mKey.isNotEmpty())
        sendHandshake (handshake.createOneKeyReply(), webSocket);

    return true;
}

void Ntwk_Connection::finishHead()
{
    mReadsHead = false;
    // readStringMessage() may have searched the first bytes of this request, as with a lone "GET
    // ". The old offset would make it skip the start of the next text.
    mSearched = 0;
    setReadDeadline (0);
}

void Ntwk_Connection::sendHandshake (const juce::MemoryBlock& reply, Framing next)
{
    // The reply has to leave before mFraming changes, or sendMessage() would wrap it in a frame.
    // The lock keeps other senders from getting in between, and is recursive because sendMessage()
    // takes it again.
    const std::lock_guard<std::recursive_mutex> guard (getWriteLock());
    sendMessage (reply);
    mFraming = next;
    mHasSettled = true;

    // a browser may have asked for a page on the same connection before
    callAfterMessages ([this] { stopTimer (cIdleTimer); });
}

bool Ntwk_Connection::readHTTPGet (const juce::StringArray& lines)
{
    juce::StringArray tokens;
    tokens.addTokens (lines[0], true);
    tokens.removeEmptyStrings();

    // The lambda holds its own copy of the URL and so doesn't depend on `lines`.
    if (tokens.size() > 1 && tokens[0] == "GET")
        callAfterMessages ([this, url = tokens[1]] { intHTTPGetReceived (url); });

    return true;
}

void Ntwk_Connection::intHTTPGetReceived (const juce::String& url)
{
    httpGetReceived (url);
    // Starts again with each page, so the time counts from the last request.
    startTimer (cIdleTimer, mKeepAlive ? cKeepAliveIdleMs : cIdleMs);
}

void Ntwk_Connection::httpGetReceived (const juce::String&)
{
    const juce::String page ("<html>\r\n<body>\r\n<h1>Hello!!!</h1>\r\n</body>\r\n</html>\r\n");
    sendHTTPMessage ({ page.toRawUTF8(), page.getNumBytesAsUTF8() });
}

void Ntwk_Connection::sendHTTPMessage (const juce::MemoryBlock& body)
{
    juce::String head ("HTTP/1.0 200 OK\r\nContent-Type: text/html\r\nContent-Length: ");
    // Counts the body's bytes, by which the client finds the end of the answer when the connection
    // stays open.
    head << static_cast<juce::int64> (body.getSize()) << "\r\n";

    if (mKeepAlive)
        head << "Connection: keep-alive\r\n";

    head << "\r\n";

    juce::MemoryBlock answer (head.toRawUTF8(), head.getNumBytesAsUTF8());
    answer.append (body.getData(), body.getSize());
    // Bypasses sendMessage(), so a page is never put in a WebSocket frame.
    sendRawMessage (answer);
}

void Ntwk_Connection::timerCallback (int timerID)
{
    if (timerID != cIdleTimer)
        return;

    // The timer would fire again and report the loss a second time.
    stopTimer (cIdleTimer);

    // the owner deletes the connection, which no timer of it may be running for
    callAfterMessages ([this] { connectionLost(); });
}

//==================================================================================================================

bool Ntwk_Connection::sendMessage (const juce::MemoryBlock& message)
{
    if (! useCustomSocket())
        return ZTConnection::sendMessage (message);

    // Keeps sendHandshake() from changing mFraming between the choice and the write.
    const std::lock_guard<std::recursive_mutex> guard (getWriteLock());

    switch (mFraming)
    {
        case legacyWebSocket:
            return sendWebSocketMessageOrig (message);
        case webSocket:
            return sendWebSocketMessage (message);
        default:
            return sendRawMessage (message);
    }
}

bool Ntwk_Connection::sendRawMessage (const juce::MemoryBlock& message)
{
    return writeBytes (message.getData(), message.getSize());
}

bool Ntwk_Connection::sendWebSocketMessage (const juce::MemoryBlock& message)
{
    // Leaves out the final NUL. For an empty block jmax() gives 1 - 1 = 0, where a plain
    // subtraction would wrap round.
    return sendWebSocketFrame (textFrame, message.begin(), juce::jmax<size_t> (1, message.getSize()) - 1);
}

bool Ntwk_Connection::sendWebSocketFrame (int opcode, const char* payload, size_t size)
{
    // The header takes at most 10 bytes: two, and eight for a long length.
    juce::MemoryOutputStream frame (size + 10);
    // The top bit marks the last fragment; every message goes out as a single frame.
    frame.writeByte (static_cast<char> (0x80 | opcode));

    // The shortest form that fits is used: 125 goes into the byte itself, 126 is written as 126,
    // 0, 126, and 65536 is the first to need eight bytes.
    if (size <= 125)
        frame.writeByte (static_cast<char> (size));
    else if (size <= 65535)
    {
        frame.writeByte (126);
        frame.writeShortBigEndian (static_cast<short> (size));
    }
    else
    {
        frame.writeByte (127);
        frame.writeInt64BigEndian (static_cast<juce::int64> (size));
    }

    frame.write (payload, size);
    return writeBytes (frame.getData(), frame.getDataSize());
}

bool Ntwk_Connection::sendWebSocketMessageOrig (const juce::MemoryBlock& message)
{
    // The counterpart of readWebSocketOrig(): "hi" and its NUL go out as 0, 'h', 'i', 0xff.
    juce::MemoryBlock frame ("", 1);
    frame.append (message.getData(), juce::jmax<size_t> (1, message.getSize()) - 1);
    frame.append ("\xff", 1);
    return writeBytes (frame.getData(), frame.getSize());
}
