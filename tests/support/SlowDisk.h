#pragma once

#include "support/BinFolder.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <string>

/** While one exists, programs that are started have a disk that takes its time with each file and folder, as a stick or a
    network's may. */
class SlowDisk
{
public:
    explicit SlowDisk (int milliseconds, bool hasLinks = true)
    {
        ::setenv ("LD_PRELOAD", (BinFolder() + "/slow-disk.so").c_str(), 1);
        ::setenv ("SLOW_DISK_MS", std::to_string (milliseconds).c_str(), 1);
        ::setenv ("SLOW_DISK_WITHOUT_LINKS", hasLinks ? "0" : "1", 1);
        ::setenv ("SLOW_DISK_NOTES", notes.c_str(), 1);
        ::setenv ("SLOW_DISK_SILENCE", silence.c_str(), 1);
    }

    ~SlowDisk()
    {
        answerAgain();
        ::unsetenv ("LD_PRELOAD");
    }

    /** As a server that is away: whoever asks for anything below the home folder waits until it answers again. */
    void fallSilent() const { std::ofstream (silence).flush(); }
    void answerAgain() const { std::remove (silence.c_str()); }

    /** What the programs' first threads have waited for since the last call, a line for each wait. */
    std::string takeWaits() const
    {
        std::stringstream text;
        text << std::ifstream (notes).rdbuf();
        std::ofstream (notes).flush();
        return text.str();
    }

private:
    const std::string notes = std::string (std::getenv ("HOME")) + "/waits", silence = notes + " for ever";
};
