#pragma once

#include <string>

/** A file that says what a program is doing, so that its next run knows what this one has ended with.

    A program holds a lock on its mark for as long as it runs. So two that share a home folder, as on two computers, have a
    mark each, and neither takes the other's for the end of a run.
*/
class ZTRunMark
{
public:
    ZTRunMark (const std::string& folder, const std::string& name);
    ~ZTRunMark();
    ZTRunMark (const ZTRunMark&) = delete;
    ZTRunMark& operator= (const ZTRunMark&) = delete;

    /** What the last run had written when it ended. */
    const std::string& getLast() const { return last; }

    /** Waits for no disk: it has to outlive the program, not the machine. */
    void write (const std::string& text);

private:
    int file = -1;
    std::string last;
};
