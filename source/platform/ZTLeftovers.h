#pragma once

#include <filesystem>

/** What killed programs and power cuts have left beside files. */
namespace ZTLeftovers
{
using Path = std::filesystem::path;

/** For a file that somebody is about to read: one that a power cut has cut off is again what it was before. */
void mendFile (const Path&);

/** The same for all files in a folder and those below it. What else was left there goes, and what was set aside gets its name
    back, or a numbered one when that is taken. */
void mendFolder (const Path&);
} // namespace ZTLeftovers
