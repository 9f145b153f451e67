/*
 * Moves whole frames over a stream socket, which may take or give any part of them at a time.
 * Reading starts with recvmsg(), because a descriptor arrives with the first bytes, and goes on
 * with as much data as the header states. Writing hands header and data to one sendmsg() and
 * continues where that stopped. A received descriptor belongs to the caller after a success and is
 * closed here after a failure.
 */
#include "platform/ZTUserClientFrame.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sys/socket.h>
#include <sys/uio.h>
#include <unistd.h>

namespace
{
bool readAll (int socket, void* buffer, size_t size)
{
    auto* bytes = static_cast<uint8_t*> (buffer);
    while (size > 0)
    {
        const ssize_t got = ::recv (socket, bytes, size, 0);
        if (got < 0 && errno == EINTR)
            continue;
        // 0 means that the peer has closed the connection, which in the middle of a frame is as
        // bad as an error.
        if (got <= 0)
            return false;
        bytes += got;
        size -= size_t (got);
    }
    return true;
}

/** The first bytes of a frame bring its descriptor along. */
bool readHeader (int socket, ZTUserClientFrame::Header& header, int& descriptor)
{
    alignas (cmsghdr) char control[CMSG_SPACE (sizeof (int))] = {};
    iovec part{ &header, sizeof (header) };
    msghdr message{};
    message.msg_iov = &part;
    message.msg_iovlen = 1;
    message.msg_control = control;
    message.msg_controllen = sizeof (control);

    ssize_t got;
    // Close-on-exec is set on arrival, so a program that another thread starts just then does not
    // inherit the descriptor.
    do
        got = ::recvmsg (socket, &message, MSG_CMSG_CLOEXEC);
    while (got < 0 && errno == EINTR);
    if (got <= 0)
        return false;

    const cmsghdr* rights = CMSG_FIRSTHDR (&message);
    if (rights != nullptr && rights->cmsg_level == SOL_SOCKET && rights->cmsg_type == SCM_RIGHTS)
    {
        std::memcpy (&descriptor, CMSG_DATA (rights), sizeof (int));

        // the padding has room for another one, which nobody asked for
        for (size_t offset = sizeof (int); CMSG_LEN (offset + sizeof (int)) <= rights->cmsg_len;
             offset += sizeof (int))
        {
            int unwanted = -1;
            std::memcpy (&unwanted, CMSG_DATA (rights) + offset, sizeof (int));
            ::close (unwanted);
        }
    }

    // recvmsg() may stop early: after 20 of the 32 bytes, 12 are still to come.
    return readAll (socket, reinterpret_cast<uint8_t*> (&header) + got, sizeof (header) - size_t (got));
}

/** Takes memory as the bytes come, whatever the header promises. */
bool readData (int socket, std::vector<uint8_t>& data, size_t size)
{
    // A header that promises 64 MiB and brings 10 bytes costs one step of 1 MiB, not all of it.
    constexpr size_t step = 1u << 20;
    data.clear();
    while (data.size() < size)
    {
        const size_t before = data.size(), count = std::min (step, size - before);
        data.resize (before + count);
        if (! readAll (socket, data.data() + before, count))
            return false;
    }
    return true;
}
} // namespace

bool ZTUserClientFrame::read (int socket, ZTUserClientFrame& frame)
{
    frame.descriptor = -1;
    if (readHeader (socket, frame.header, frame.descriptor) && frame.header.length <= kMaxLength)
    {
        if (readData (socket, frame.data, frame.header.length))
            return true;
    }
    // The descriptor may have come although the rest of the header or the data did not.
    if (frame.descriptor >= 0)
        ::close (frame.descriptor);
    frame.descriptor = -1;
    return false;
}

bool ZTUserClientFrame::write (int socket, const Header& header, const void* data, int descriptor)
{
    iovec parts[] = { { const_cast<Header*> (&header), sizeof (header) },
                      { const_cast<void*> (data), header.length } };
    alignas (cmsghdr) char control[CMSG_SPACE (sizeof (int))] = {};
    msghdr message{};
    message.msg_iov = parts;
    // Without data the second part is left out, and `data` may be null.
    message.msg_iovlen = header.length > 0 ? 2 : 1;
    if (descriptor >= 0)
    {
        message.msg_control = control;
        message.msg_controllen = sizeof (control);
        cmsghdr* rights = CMSG_FIRSTHDR (&message);
        rights->cmsg_level = SOL_SOCKET;
        rights->cmsg_type = SCM_RIGHTS;
        rights->cmsg_len = CMSG_LEN (sizeof (int));
        std::memcpy (CMSG_DATA (rights), &descriptor, sizeof (int));
    }

    while (message.msg_iovlen > 0)
    {
        // Without MSG_NOSIGNAL a peer that is gone would end this program by SIGPIPE.
        ssize_t sent = ::sendmsg (socket, &message, MSG_NOSIGNAL);
        if (sent < 0 && errno == EINTR)
            continue;
        if (sent <= 0)
            return false;
        // The descriptor has left with the first bytes; another round would send it again.
        message.msg_control = nullptr;
        message.msg_controllen = 0;
        // With 32 bytes of header and 100 of data, 50 sent bytes drop the header and leave 18, so
        // the data goes on at byte 18 with 82 to send.
        while (message.msg_iovlen > 0 && size_t (sent) >= message.msg_iov->iov_len)
        {
            sent -= ssize_t (message.msg_iov->iov_len);
            ++message.msg_iov;
            --message.msg_iovlen;
        }
        if (message.msg_iovlen > 0)
        {
            message.msg_iov->iov_base = static_cast<uint8_t*> (message.msg_iov->iov_base) + sent;
            message.msg_iov->iov_len -= size_t (sent);
        }
    }
    return true;
}
