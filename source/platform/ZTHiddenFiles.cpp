#include "platform/ZTHiddenFiles.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <regex>
#include <unistd.h>

namespace fs = std::filesystem;

namespace
{
constexpr size_t longestName = 255;

long long nanoseconds (std::chrono::system_clock::time_point time)
{
    return std::chrono::duration_cast<std::chrono::nanoseconds> (time.time_since_epoch()).count();
}

std::string endOf (const std::string& purpose, const std::string& tag) { return "." + purpose + "-" + tag; }

template <typename Iterator>
std::vector<ZTHiddenFile> collect (const fs::path& folder)
{
    std::vector<ZTHiddenFile> found;
    std::error_code error;
    for (Iterator entry (folder, fs::directory_options::skip_permission_denied, error), end;
         ! error && entry != end; entry.increment (error))
        if (auto hidden = ZTHiddenFile::parse (entry->path()))
            found.push_back (std::move (*hidden));
    return found;
}
} // namespace

/** Process numbers come again, times don't. */
std::string ZTHiddenFile::makeTag()
{
    static std::atomic<long long> last{ 0 };
    auto before = last.load(), next = before;
    do
        next = std::max (before + 1, nanoseconds (std::chrono::system_clock::now()));
    while (! last.compare_exchange_weak (before, next));
    return std::to_string (::getpid()) + "-" + std::to_string (next);
}

std::string ZTHiddenFile::shortened (std::string name, size_t addition)
{
    const auto isInsideCharacter = [] (char c) { return ((unsigned char) c & 0xc0) == 0x80; };

    if (name.size() + addition <= longestName)
        return name;
    auto size = longestName - std::min (addition, longestName);
    while (size > 0 && isInsideCharacter (name[size]))
        --size;
    return name.substr (0, size);
}

fs::path ZTHiddenFile::nameOf (const Path& file, const std::string& purpose, const std::string& tag)
{
    const auto end = endOf (purpose, tag);
    return file.parent_path() / ("." + shortened (file.filename().string(), end.size() + 1) + end);
}

bool ZTHiddenFile::hasRoomFor (const Path& file, const std::string& purpose, const std::string& tag)
{
    return 1 + file.filename().string().size() + endOf (purpose, tag).size() <= longestName;
}

std::optional<ZTHiddenFile> ZTHiddenFile::parse (const Path& path)
{
    static const std::regex pattern ("\\.(.+)\\.([a-z]+)([0-9]*)-([0-9]+-[0-9]+)");
    const auto name = path.filename().string();
    std::smatch parts;
    if (name[0] != '.' || ! std::regex_match (name, parts, pattern))
        return {};
    return ZTHiddenFile{ path, path.parent_path() / parts[1].str(), parts[2],
                         std::strtoull (parts[3].str().c_str(), nullptr, 10), parts[4] };
}

std::vector<ZTHiddenFile> ZTHiddenFile::findOf (const Path& file)
{
    auto found = collect<fs::directory_iterator> (file.parent_path());
    found.erase (std::remove_if (found.begin(), found.end(),
                                 [&] (const ZTHiddenFile& hidden) { return hidden.file != file; }),
                 found.end());
    return found;
}

std::vector<ZTHiddenFile> ZTHiddenFile::findBelow (const Path& folder)
{
    return collect<fs::recursive_directory_iterator> (folder);
}

std::chrono::seconds ZTHiddenFile::timeOf (const std::string& tag)
{
    const std::chrono::nanoseconds time (std::atoll (tag.c_str() + tag.find ('-') + 1));
    return std::chrono::duration_cast<std::chrono::seconds> (time);
}
