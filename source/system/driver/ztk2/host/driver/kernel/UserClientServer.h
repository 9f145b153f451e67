#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <thread>

/** Lets programs of the same user (and of root) open this process's services over a Unix socket.

    The calls of one connection run side by side: each worker reads a request, lets the next worker read, and
    carries its own request out. A program that hangs up, or dies, closes its connection; calls that are still
    under way end by themselves.
*/
class UserClientServer
{
public:
    UserClientServer() = default;
    ~UserClientServer() { stop(); }

    /** False when the path cannot be listened on, or another driver answers there; `error` says why. */
    bool start (const std::string& path, std::string& error);

    /** Whether it was another driver that start() has failed for. */
    bool hasFoundAnother() const { return anotherAnswers; }

    /** For a card that plays through a sound card of the computer: that must not be the card itself, by whatever name. */
    void turnAwayOwnProcess() { ownProcessMayCome = false; }

    /** Hangs up on everybody and waits until no call is under way. */
    void stop();

private:
    struct Connections;

    void acceptConnections();

    std::string socketPath;
    bool anotherAnswers = false;
    int listener = -1;
    int wakeUp[2] = { -1, -1 };
    std::atomic<bool> ownProcessMayCome{ true };
    std::thread acceptor;
    std::shared_ptr<Connections> connections;
};
