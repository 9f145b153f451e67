/*
 * Listens on a free port of the loopback address and serves a single connection on a thread of its
 * own. The constructor returns once the port is known, so a client can connect at once.
 */
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

/** The least a server can do: it sends back what it reads. */
class EchoServer
{
public:
    EchoServer()
    {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
        /* The port is left at 0, so the system picks one, and getsockname reads it back. */
        socklen_t size = sizeof (address);
        ::bind (listener, reinterpret_cast<sockaddr*> (&address), size);
        ::listen (listener, 1);
        ::getsockname (listener, reinterpret_cast<sockaddr*> (&address), &size);
        port = ntohs (address.sin_port);
        thread = std::thread (
            [this]
            {
                const int handle = ::accept (listener, nullptr, nullptr), on = 1;
                ::setsockopt (handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof (on));
                char buffer[16384];

                /* Ends when the client closes the connection or reading fails, which lets the
                   thread finish and the destructor's join return. */
                for (ssize_t count = 0; (count = ::recv (handle, buffer, sizeof (buffer), 0)) > 0;)
                    ::send (handle, buffer, static_cast<size_t> (count), MSG_NOSIGNAL);

                ::close (handle);
            });
    }

    /** To be called when the client has gone. */
    ~EchoServer()
    {
        thread.join();
        ::close (listener);
    }

    int port = 0;

private:
    const int listener = ::socket (AF_INET, SOCK_STREAM, 0);
    std::thread thread;
};
