#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/** What travels over the driver's socket, both ways: a header and its data. */
struct ZTUserClientFrame
{
    enum Kind : uint32_t
    {
        kOpenService = 1,  // data: class name; value: arena base; value2: arena size
        kGetProperty = 2,  // data: property name
        kCall = 3,         // data: input; value: selector; capacity: room for the reply
        kReply = 4,        // to any of the above; value: kernel return code
        kNotification = 5, // data: ZTUserClientNotification
        kMapBuffer = 6,    // with a file descriptor; value: address; value2: size
        kUnmapBuffer = 7,  // value: address; value2: size
        kPost = 8,         // like kCall, in order; answered, with call ID 0, unless the reply is one word 0
        kGreeting = 9,     // the first frame of each connection, sent by the driver at once
        kGiveDescriptor = 10, // with a file descriptor; value: its name
        kTell = 11            // like kPost, and never answered
    };

    struct Header
    {
        uint32_t length = 0; // of the data
        uint32_t kind = 0;
        uint32_t callID = 0;
        uint32_t capacity = 0;
        uint64_t value = 0;
        uint64_t value2 = 0;
    };

    /** Longer frames end the connection. */
    static constexpr uint32_t kMaxLength = 64u << 20;

    Header header;
    std::vector<uint8_t> data;
    int descriptor = -1; // kMapBuffer, kGiveDescriptor: owned by whoever receives the frame

    /** Reads one whole frame; false when the connection is broken or the frame is not well formed. */
    static bool read (int socket, ZTUserClientFrame& frame);

    /** Writes header, data and, when it is not negative, the descriptor; false when the peer is gone. */
    static bool write (int socket, const Header& header, const void* data, int descriptor = -1);
};
static_assert (sizeof (ZTUserClientFrame::Header) == 32);
