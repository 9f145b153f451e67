/*
 * Judges a name twice before it becomes a path: first as text, part by part, then as a place on
 * the disk with links followed. resolve() asks for both and gives a path only when both agree.
 */
#include "platform/ZTSafeName.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace ZTSafeName
{
bool isSafePart (const std::string& name)
{
    const auto isControl = [] (unsigned char c) { return c < 0x20 || c == 0x7f; };

    return ! name.empty() && name != "." && name != ".." && name[0] != '~'
           && name.find ('/') == std::string::npos && std::none_of (name.begin(), name.end(), isControl);
}

bool isSafe (const std::string& name)
{
    for (size_t start = 0;;)
    {
        // For the last part `end` is npos, so the length reaches past the end and substr() takes
        // the rest. "a/" gives "a" and then "", which is refused.
        const auto end = name.find ('/', start);
        if (! isSafePart (name.substr (start, end - start)))
            return false;
        if (end == std::string::npos)
            return true;
        start = end + 1;
    }
}

bool isBelow (const std::string& folder, const std::string& path)
{
    std::error_code error;
    const auto base = fs::weakly_canonical (folder, error);
    if (error)
        return false;

    const auto target = fs::weakly_canonical (path, error);
    if (error || target == base)
        return false;

    // Compares whole path elements, not characters: "/a/bc" is not below "/a/b".
    const auto ends = std::mismatch (base.begin(), base.end(), target.begin(), target.end());
    return ends.first == base.end() && ends.second != target.end();
}

std::string resolve (const std::string& folder, const std::string& name)
{
    if (! isSafe (name))
        return {};

    const auto path = folder + "/" + name;
    return isBelow (folder, path) ? path : std::string();
}
} // namespace ZTSafeName
