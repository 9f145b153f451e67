#pragma once

#include "support/ChildProgram.h"
#include "support/MixerClient.h"

/** The engine program without a window, on a port of its own. */
class EngineProcess : public ChildProgram
{
public:
    EngineProcess()
    {
        ::setenv ("ZT_MIXER_PORT", std::to_string (port).c_str(), 1);
        ::setenv ("ZT_MIXER_ENGINE", "/nowhere", 1); // or a plug-in starts one that nobody ends
        const auto leaks = "print_suppressions=0:suppressions='" + BinFolder() + "/toolkit-leaks.txt'";
        ::setenv ("LSAN_OPTIONS", leaks.c_str(), 1);
        const auto* options = std::getenv ("ASAN_OPTIONS");
        const auto faults = (options != nullptr ? std::string (options) + ":" : "") + "suppressions='"
                            + BinFolder() + "/toolkit-faults.txt'";
        ::setenv ("ASAN_OPTIONS", faults.c_str(), 1);
    }

    /** True when it serves a unit that is online. */
    bool start()
    {
        ChildProgram::start ("zt-mixer-engine", { "-silent" });
        return eventually ([this] { return ! isRunning() || isReady(); }) && isRunning();
    }

    int getPort() const { return port; }

private:
    bool isReady() const
    {
        MixerClient client (port);
        return client.isOpen() && client.get ("/MixerState") == "1"
               && client.get ("/devices/0/DeviceOnline") == "true";
    }

    /** One that is free, and that no outgoing connection gets. */
    static int findPort()
    {
        for (int port = 20000 + ::getpid() % 12000;; ++port)
        {
            const int handle = ::socket (AF_INET, SOCK_STREAM, 0);
            sockaddr_in address{};
            address.sin_family = AF_INET;
            address.sin_port = htons (static_cast<uint16_t> (port));
            const bool isFree =
                ::bind (handle, reinterpret_cast<sockaddr*> (&address), sizeof (address)) == 0;
            ::close (handle);

            if (isFree)
                return port;
        }
    }

    const int port = findPort();
};
