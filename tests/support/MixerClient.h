#pragma once

#include <arpa/inet.h>
#include <chrono>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <unistd.h>

/** A remote control at the other end of a TCP connection: texts that end with a NUL, and nothing of the
    system's own code. */
class MixerClient
{
public:
    explicit MixerClient (int port)
    {
        const int on = 1;
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons (static_cast<uint16_t> (port));
        address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
        open = ::connect (handle, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0;
        ::setsockopt (handle, IPPROTO_TCP, TCP_NODELAY, &on, sizeof (on));
    }

    ~MixerClient() { ::close (handle); }
    MixerClient (const MixerClient&) = delete;
    MixerClient& operator= (const MixerClient&) = delete;

    /** False once the other end has hung up. */
    bool isOpen() const { return open; }
    int getHandle() const { return handle; }

    void sendBytes (const std::string& bytes)
    {
        for (size_t sent = 0; open && sent < bytes.size();)
        {
            const auto count = ::send (handle, bytes.data() + sent, bytes.size() - sent, MSG_NOSIGNAL);
            open = count > 0;
            sent += open ? static_cast<size_t> (count) : 0;
        }
    }

    void send (const std::string& text) { sendBytes (text + '\0'); }

    /** The next message; empty when none comes in time. */
    std::string next (int milliseconds = 20000)
    {
        size_t end;
        pollfd readable{ handle, POLLIN, 0 };

        while ((end = received.find ('\0')) == std::string::npos)
        {
            if (! open || ::poll (&readable, 1, milliseconds) <= 0)
                return {};

            char buffer[16384];
            const auto count = ::recv (handle, buffer, sizeof (buffer), 0);
            open = count > 0;
            received.append (buffer, open ? static_cast<size_t> (count) : 0);
        }

        const auto message = received.substr (0, end);
        received.erase (0, end + 1);
        return message;
    }

    /** What a message says: its data as it is written on the wire, or its error. */
    static std::string content (const std::string& message)
    {
        for (const std::string member : { "\"data\": ", "\"error\": " })
            if (const auto start = message.find (member); start != std::string::npos)
                return message.substr (start + member.size(), message.rfind ('}') - start - member.size());

        return {};
    }

    /** Sends a request and returns what the answer says; what comes for everybody in between is dropped. */
    std::string ask (const std::string& request)
    {
        const auto start = request.find (' ') + 1;
        send (request);
        return awaitPath (request.substr (start, request.find_first_of (" ?", start) - start));
    }

    std::string get (const std::string& path) { return ask ("get " + path + "/value"); }
    std::string set (const std::string& path, const std::string& value)
    {
        return ask ("set " + path + "/value " + value);
    }

    /** Reads on until a subscribed path has a value that passes; false when it doesn't in time. */
    template <typename Condition>
    bool hears (const std::string& path, Condition&& passes,
                std::chrono::seconds limit = std::chrono::seconds (20))
    {
        const auto start = "{\"path\": \"" + path + "/value\"";
        const auto end = std::chrono::steady_clock::now() + limit;

        while (open && std::chrono::steady_clock::now() < end)
            if (const auto message = next (1000);
                message.compare (0, start.size(), start) == 0 && passes (content (message)))
                return true;

        return false;
    }

private:
    std::string awaitPath (const std::string& path)
    {
        const auto start = "{\"path\": \"" + path + "\"";

        for (auto message = next(); ! message.empty(); message = next())
            if (message.compare (0, start.size(), start) == 0)
                return content (message);

        return {};
    }

    const int handle = ::socket (AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bool open = false;
    std::string received;
};
