#pragma once

#include "platform/app/ZTConnectionServer.h"

#include <condition_variable>
#include <set>

class Ntwk_Socket;
class Ntwk_Socket_Owner;

/** Sockets in a fixed order. */
class Ntwk_Sockets : public std::set<Ntwk_Socket*>
{
public:
    /** Writes the title and one line for each socket. */
    void listSockets (const juce::String& title) const;
};

/** Listens for an endpoint and owns the sockets it accepted. */
class Ntwk_Socket_Server : public ZTConnectionServer
{
public:
    explicit Ntwk_Socket_Server (Ntwk_Socket_Owner& owner);
    ~Ntwk_Socket_Server() override;

    /** Listens on the port, on all addresses when none is named, unless the owner listens by itself. False
        when the port can't be had. */
    bool startServer (int port, const juce::String& bindAddress = {});

    /** Stops listening and deletes every socket. */
    void shutdown();

    void deleteSocket (Ntwk_Socket* socket);

    /** The accepted sockets as they are now. */
    Ntwk_Sockets getSockets() const;

    /** Each takes a thread and two descriptors, and the program needs some for its own files. Tests have fewer. */
    static inline std::atomic<size_t> sMaxSockets{ 1000 };

protected:
    ZTConnection* createConnectionObject() override;

private:
    Ntwk_Socket_Owner& mOwner;
    std::condition_variable mHasLeft;
    mutable std::mutex mLock;
    Ntwk_Sockets mSockets;
};
