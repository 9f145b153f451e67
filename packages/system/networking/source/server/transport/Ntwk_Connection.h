#pragma once

#include "platform/app/ZTConnection.h"

/** A connection that serves three kinds of peer on one port: programs that send texts ended by a NUL,
    browsers that speak WebSocket (RFC 6455, or the older protocol with two keys), and plain HTTP GET
    requests.

    What arrives first decides. Whatever the framing, a message handed upwards ends in a NUL, and so does
    every block given to sendMessage(). Without custom framing both directions use the toolkit's.
*/
class Ntwk_Connection : public ZTConnection, public juce::MultiTimer
{
public:
    Ntwk_Connection() = default;
    ~Ntwk_Connection() override;

    bool sendMessage (const juce::MemoryBlock& message) override;
    bool readNextMessageInt() override;

    /** True selects the framings of this class. */
    virtual bool useCustomSocket() { return false; }

    /** Answers an HTTP GET, on the message thread; the text is the request's target. */
    virtual void httpGetReceived (const juce::String& url);

    /** Sends a page as the answer to a GET. */
    void sendHTTPMessage (const juce::MemoryBlock& body);

    void timerCallback (int timerID) override;

    /** The pause between looks at an idle connection, in milliseconds; 0 or less means 1. */
    void setWaitTime (int milliseconds) { mWaitTime = juce::jmax (1, milliseconds); }
    int getWaitTime() const override { return mWaitTime; }

    /** False until the peer has shown which framing it speaks; until then, what nobody asked for would spoil
        a handshake. */
    bool hasSettledFraming() { return mHasSettled || ! useCustomSocket(); }

    /** Ends the connection of a peer that others need the place of. */
    void giveUp() { endConnection(); }

    /** Tells a WebSocket peer that the program ends, so that it doesn't take that for a fault of the line. */
    void sayGoodbye();

    /** Also refuses web pages that reached this machine under a name that isn't its own. Off at start. */
    static void setRequiresOwnHostName (bool shouldRequire);

    /** The longest text message or WebSocket frame, and the longest head of an HTTP request. */
    static constexpr size_t cMaxTextBytes = 16u << 20, cMaxHeadBytes = 16u << 10;

protected:
    void forgetPartialMessage() override;

private:
    enum Framing
    {
        rawText = 0,
        legacyWebSocket = 1,
        webSocket = 2
    };

    /** Each takes one message from the received bytes and tells how many it used, 0 when the rest is still to
        come. False ends the connection. */
    bool takeMessage (const char* data, size_t size, size_t& used);
    void noteRest (bool isNew);
    bool readStringMessage (const char* data, size_t size, size_t& used);
    bool readWebSocket (const char* data, size_t size, size_t& used);
    bool readWebSocketOrig (const char* data, size_t size, size_t& used);
    bool readHTTPMessage (const char* data, size_t size, size_t& used);

    bool receiveFrame (int opcode, bool isLast, std::vector<char> payload);
    bool receiveControlFrame (int opcode, const std::vector<char>& payload);
    void sendCloseFrame (int closeCode);
    bool refuseFrame (int closeCode);
    void finishHead();
    bool readHTTPGet (const juce::StringArray& lines);
    void intHTTPGetReceived (const juce::String& url);
    void sendHandshake (const juce::MemoryBlock& reply, Framing next);

    bool sendRawMessage (const juce::MemoryBlock& message);
    bool sendWebSocketMessage (const juce::MemoryBlock& message);
    bool sendWebSocketMessageOrig (const juce::MemoryBlock& message);
    bool sendWebSocketFrame (int opcode, const char* payload, size_t size);
    void deliverText (const char* text, size_t size);

    std::atomic<int> mWaitTime{ 1 }, mFraming{ rawText };
    std::atomic<bool> mKeepAlive{ false }, mHasSettled{ false };

    // the connection thread's own: bytes not yet taken, the frames of a message so far, and how far the bytes
    // were searched
    std::vector<char> mReceived, mFragments;
    size_t mSearched = 0;
    bool mIsMessageOpen = false; ///< a WebSocket message whose last frame is still to come
    bool mReadsHead = false, mHasBegun = false;

    JUCE_DECLARE_NON_COPYABLE (Ntwk_Connection)
};
