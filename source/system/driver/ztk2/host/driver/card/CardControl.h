#pragma once

#include "driver/card/DriverHost.h"

/** Commands that handle the virtual cards from outside, for tests: one line in, some lines out. "help" lists them. */
class CardControl
{
public:
    /** Mixers without a unit have the smaller ones, so nobody would ever mix a card with such an identifier. */
    static constexpr uint64_t kFirstHardwareID = 0x8000;

    /** What is wrong with a new card's identifier, empty for nothing. */
    static std::string parseHardwareID (const std::string& text, uint64_t& id);

    explicit CardControl (DriverHost& driverHost) : host (driverHost) {}

    /** The answer's lines, without an end mark. An answer that starts with "error" says what is wrong. */
    std::string run (const std::string& line);

private:
    using Words = std::vector<std::string>;
    struct Command;
    static const Command commands[];

    std::string plug (const Words& words);
    std::string unplug (const Words& words);
    std::string peek (const Words& words);
    std::string poke (const Words& words);
    std::string trace (const Words& words);
    std::string level (const Words& words);
    std::string panel (const Words& words);
    std::string freeze (const Words& words);
    std::string thaw (const Words& words);
    std::string programs (const Words& words);
    std::string feed (const Words& words);
    std::string record (const Words& words);
    std::string help (const Words& words);

    DriverHost& host;
};

/** Serves CardControl on a Unix stream socket: each answer ends with a line that holds only a point. */
class CardControlServer
{
public:
    explicit CardControlServer (DriverHost& driverHost) : control (driverHost) {}
    ~CardControlServer();

    bool start (const std::string& path);

private:
    void serve();
    void converse (int socket);

    CardControl control;
    std::string socketPath;
    int listener = -1;
    int wakeUp[2] = { -1, -1 };
    std::thread thread;
};
