#pragma once

#include "support/ThreadTime.h"
#include "ZTToolkit.h"

#include <string>

constexpr int cGenerousMs = 60000; ///< for busy machines

/** Runs the message loop until the condition holds; false when it doesn't within the time. */
template <typename Condition>
bool waitUntil (Condition&& condition, int milliseconds = cGenerousMs)
{
    const auto end = juce::Time::getMillisecondCounter() + static_cast<juce::uint32> (milliseconds);

    while (! condition())
    {
        if (juce::Time::getMillisecondCounter() > end)
            return false;

        juce::MessageManager::getInstance()->runDispatchLoopUntil (1);
    }

    return true;
}

inline void runFor (int milliseconds)
{
    waitUntil ([] { return false; }, milliseconds);
}

inline std::string text (const juce::var& value) { return value.toString().toStdString(); }

/** A program at the other end of a TCP connection, without any code of the system under test. */
class TestClient
{
public:
    /** The host is the last number of the address that it comes from. */
    explicit TestClient (int port, int host = 1);
    ~TestClient();

    void send (const std::string& bytes);

    /** Sends a text of the protocol with its NUL. */
    void sendText (const std::string& text) { send (text + '\0'); }

    /** Everything received so far, until it is taken. */
    std::string received;

    /** Waits for the bytes and takes everything up to them; empty when they don't come. */
    std::string takeUntil (const std::string& end, int milliseconds = cGenerousMs);

    /** The next text message as JSON. */
    juce::var takeUpdate (int milliseconds = cGenerousMs);

    /** Sends a text and returns the answer. */
    juce::var ask (const std::string& text);

    bool isClosed();
    void readAvailable();
    int getHandle() const { return handle; }

private:
    int handle;
    bool closed = false;
};
