#pragma once

#include <string>

/** The one gate between names that come from outside and the file system. */
namespace ZTSafeName
{
/** True for a name whose "/"-separated parts are all non-empty, not "." or "..", free of control characters
    and without a leading "~". */
bool isSafe (const std::string& name);

/** The same, and no "/" at all. */
bool isSafePart (const std::string& name);

/** The path of `name` below `folder`, or an empty text when the name is not safe or leads out of the folder,
    links followed. The file itself need not exist. */
std::string resolve (const std::string& folder, const std::string& name);

/** True when `path`, links followed, lies strictly below `folder`. */
bool isBelow (const std::string& folder, const std::string& path);
} // namespace ZTSafeName
