#pragma once

#include "support/BinFolder.h"
#include "support/Eventually.h"

#include <chrono>
#include <csignal>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

/** A program of this build, or any other by its full path. It inherits the environment and never outlives its starter. */
class ChildProgram
{
public:
    ~ChildProgram() { kill(); }

    void start (const std::string& name, std::vector<std::string> arguments)
    {
        kill();
        const auto file = (std::filesystem::path (programFolder) / name).string();
        std::vector<char*> words{ const_cast<char*> (name.c_str()) };

        for (auto& argument : arguments)
            words.push_back (argument.data());

        words.push_back (nullptr);
        process = ::fork();

        if (process == 0)
        {
            ::prctl (PR_SET_PDEATHSIG, SIGKILL);
            ::execv (file.c_str(), words.data());
            ::_exit (127);
        }
    }

    bool isRunning()
    {
        if (process > 0 && ::waitpid (process, &status, WNOHANG) == process)
            process = -1;

        return process > 0;
    }

    /** Asks it to end, as a logout does. True when it ended by itself and without a failure. */
    bool stop()
    {
        if (! isRunning())
            return false;

        ::kill (process, SIGTERM);
        return endsWell();
    }

    /** True when it ends in time, by itself and without a failure. */
    bool endsWell()
    {
        return eventually ([this] { return ! isRunning(); }) && WIFEXITED (status)
               && WEXITSTATUS (status) == 0;
    }

    /** Without a chance to say goodbye. */
    void kill()
    {
        if (! isRunning())
            return;

        ::kill (process, SIGKILL);
        ::waitpid (process, &status, 0);
        process = -1;
    }

    pid_t id() const { return process; }

    std::string programFolder = BinFolder();

private:
    pid_t process = -1;
    int status = 0;
};
