/*
 * Implements the test's end of a TCP connection on plain sockets. Bytes are read without blocking
 * into received, while takeUntil runs the message loop until a wanted end is there. Messages end
 * with a NUL, and ask returns the next one, whatever it answers.
 */
#include "network/TestClient.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

TestClient::TestClient (int port, int host) : handle (::socket (AF_INET, SOCK_STREAM, 0))
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl (INADDR_LOOPBACK + static_cast<in_addr_t> (host) - 1);
    EXPECT_EQ (0, ::bind (handle, reinterpret_cast<sockaddr*> (&address), sizeof (address)));
    address.sin_port = htons (static_cast<uint16_t> (port));
    address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
    EXPECT_EQ (0, ::connect (handle, reinterpret_cast<sockaddr*> (&address), sizeof (address)));
}

TestClient::~TestClient() { ::close (handle); }

void TestClient::send (const std::string& bytes)
{
    EXPECT_EQ (static_cast<ssize_t> (bytes.size()),
               ::send (handle, bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

void TestClient::readAvailable()
{
    char buffer[65536];
    ssize_t count = 0;

    while ((count = ::recv (handle, buffer, sizeof (buffer), MSG_DONTWAIT)) > 0)
        received.append (buffer, static_cast<size_t> (count));

    // 0 means that the peer has closed; -1 mostly means that nothing is there yet.
    closed = closed || count == 0 || errno == ECONNRESET;
}

bool TestClient::isClosed()
{
    readAvailable();
    return closed;
}

std::string TestClient::takeUntil (const std::string& end, int milliseconds)
{
    const auto found = waitUntil (
        [&]
        {
            readAvailable();
            return received.find (end) != std::string::npos;
        },
        milliseconds);

    if (! found)
        return {};

    const auto size = received.find (end) + end.size();
    const auto taken = received.substr (0, size);
    received.erase (0, size);
    return taken;
}

juce::var TestClient::takeUpdate (int milliseconds)
{
    // The c_str drops the NUL at the end. After a timeout the text is empty and the result void.
    return juce::JSON::parse (juce::String (takeUntil (std::string (1, '\0'), milliseconds).c_str()));
}

juce::var TestClient::ask (const std::string& text)
{
    sendText (text);
    return takeUpdate();
}
