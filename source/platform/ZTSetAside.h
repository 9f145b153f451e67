#pragma once

#include "platform/ZTHiddenFiles.h"

/** A file or folder that makes room for another one, under a hidden name beside its own, until somebody renames it again. As long
    as this exists, no other program takes it for something that a killed one has left. */
class ZTSetAside
{
public:
    using Path = std::filesystem::path;

    explicit ZTSetAside (const Path& what);
    ~ZTSetAside();
    ZTSetAside (const ZTSetAside&) = delete;
    ZTSetAside& operator= (const ZTSetAside&) = delete;

    /** Gives what a killed program has left its name back, or a numbered one when that is taken. */
    static void takeBack (const ZTHiddenFile&);

    /** Where it is now; empty when that failed, and nothing has changed. */
    const Path& getPath() const { return path; }

private:
    const int handle; ///< with a lock
    Path path;
};
