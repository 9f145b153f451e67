#include "platform/ZTVolumes.h"

#include "platform/ZTFolders.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace
{
/** Blanks and the like stand as a backslash and three octal digits. */
std::string unescaped (const std::string& text)
{
    std::string out;
    for (size_t i = 0; i < text.size(); ++i)
    {
        if (text[i] != '\\' || i + 3 >= text.size())
        {
            out += text[i];
            continue;
        }
        out += (char) std::stoi (text.substr (i + 1, 3), nullptr, 8);
        i += 3;
    }
    return out;
}

/** Disks on USB often claim not to be removable, so the way to the disk counts too. */
bool isRemovable (const std::string& device)
{
    std::error_code error;
    const auto node = fs::canonical ("/sys/dev/block/" + device, error);
    if (error)
        return false;
    if (node.string().find ("/usb") != std::string::npos)
        return true;

    const auto disk = fs::exists (node / "partition", error) ? node.parent_path() : node;
    std::ifstream flag (disk / "removable");
    return flag.get() == '1';
}

bool isForUsers (const std::string& path)
{
    return path.compare (0, 7, "/media/") == 0 || path.compare (0, 11, "/run/media/") == 0;
}

/** "server:/folder" or "//server/folder". A server that is away holds up whoever looks at its share. */
bool isNetworkShare (const std::string& source)
{
    return source.compare (0, 2, "//") == 0
           || (source.compare (0, 5, "/dev/") != 0 && source.find (':') != std::string::npos);
}

void add (std::vector<ZTVolumes::Volume>& volumes, std::string name, const std::string& path, bool removable)
{
    const auto plain = name;
    const auto isTaken = [&]
    { return std::any_of (volumes.begin(), volumes.end(), [&] (const auto& v) { return v.name == name; }); };
    for (int n = 2; isTaken(); ++n)
        name = plain + " " + std::to_string (n);
    volumes.push_back ({ name, path, removable });
}
} // namespace

namespace ZTVolumes
{
std::vector<Volume> fromMountInfo (const std::string& text)
{
    std::vector<Volume> volumes;
    std::istringstream lines (text);
    for (std::string line; std::getline (lines, line);)
    {
        std::istringstream fields (line);
        std::string id, parent, device, root, mountPoint;
        fields >> id >> parent >> device >> root >> mountPoint;

        std::string fileSystem, source;
        if (const auto end = line.find (" - "); end != std::string::npos)
            std::istringstream (line.substr (end + 3)) >> fileSystem >> source;

        const auto path = unescaped (mountPoint);
        if (isForUsers (path) && ! isNetworkShare (source))
            add (volumes, fs::path (path).filename().string(), path, isRemovable (device));
    }
    return volumes;
}

std::vector<Volume> list()
{
    std::vector<Volume> volumes{ { "Computer", ZTFolders::documents(), false } };

    std::ifstream mounts ("/proc/self/mountinfo");
    const std::string text{ std::istreambuf_iterator<char> (mounts), {} };
    for (const auto& volume : fromMountInfo (text))
        add (volumes, volume.name, volume.path, volume.removable);
    return volumes;
}

bool onSameDisk (const std::string& a, const std::string& b)
{
    struct stat infoA, infoB;
    return ::stat (a.c_str(), &infoA) == 0 && ::stat (b.c_str(), &infoB) == 0 && infoA.st_dev == infoB.st_dev;
}
} // namespace ZTVolumes
