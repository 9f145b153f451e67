#pragma once

#include "network/TestClient.h"
#include "vocabulary/PipeConnection.h"

#include <gtest/gtest.h>
#include <thread>

/** A local program's end of a pipe. Its calls wait for the server, so they run beside the message loop. */
class PipeClient : public PipeConnection
{
public:
    ~PipeClient() override { disconnect(); }

    int open (const juce::String& name)
    {
        return beside ([&] { return connect (name); });
    }

    /** Sends a command and returns the status in the server's answer; -100 when there was none. */
    int ask (int code, const juce::MemoryBlock& payload, const juce::String& text = {})
    {
        auto data = payload;
        data.append (text.toRawUTF8(), text.getNumBytesAsUTF8());

        const auto result = beside (
            [&]
            {
                return send (kPipeCommand, static_cast<PipeMessageCode> (code), data.getData(),
                             static_cast<juce::uint32> (payload.getSize()),
                             static_cast<juce::uint32> (text.getNumBytesAsUTF8()), 0, 0);
            });

        return result == kPipeOK ? status.load() : -100;
    }

    juce::MemoryBlock answer;
    std::atomic<int> numNotifications{ 0 };
    juce::MemoryBlock notification;

private:
    void dispatchMessage() override
    {
        notification = getBuffer();
        ++numNotifications;
    }

    int dispatchResponse() override
    {
        status = getHeader().status;
        answer = { getBuffer().getData(), size_t{ getHeader().payloadLength } + getHeader().extraLength };
        return kPipeOK;
    }

    template <typename Function>
    static int beside (Function&& function)
    {
        std::atomic<bool> done{ false };
        int result = 0;
        std::thread thread (
            [&]
            {
                result = function();
                done = true;
            });
        EXPECT_TRUE (waitUntil ([&] { return done.load(); }, 15000));
        thread.join();
        return result;
    }

    std::atomic<int> status{ 0 };
};

template <typename... Values>
inline juce::MemoryBlock pack (Values... values)
{
    juce::MemoryBlock block;
    (block.append (&values, sizeof (values)), ...);
    return block;
}

template <typename Value>
Value unpack (const juce::MemoryBlock& block, size_t offset = 0)
{
    Value value{};
    EXPECT_GE (block.getSize(), offset + sizeof (value));
    memcpy (&value, block.begin() + offset, std::min (sizeof (value), block.getSize()));
    return value;
}

/** Asks the server for a private pipe of that name and returns the status of the answer. */
inline int requestPipe (const juce::String& name)
{
    PipeClient control;
    EXPECT_EQ (0, control.open ("ZTPipeServerControlConnection"));
    return control.ask (kPipeRequestCommunicationPipe, { name.toRawUTF8(), name.getNumBytesAsUTF8() + 1 });
}
