#pragma once

#include <string>
#include <vector>

/** The disks a user can see: the one with the user's documents, then whatever is mounted for the user beside
    it, except shares of other computers. */
namespace ZTVolumes
{
struct Volume
{
    std::string name; ///< unique in the list, without any "/"
    std::string path;
    bool removable;
};

std::vector<Volume> list();

/** The disks beside the user's own in a text of the form of /proc/self/mountinfo. */
std::vector<Volume> fromMountInfo (const std::string& text);

/** Whether two paths, which must exist, lie on the same disk. */
bool onSameDisk (const std::string& a, const std::string& b);
} // namespace ZTVolumes
