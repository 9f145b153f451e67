#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

/** What the users' files hold, as they expect it: requests have their turn in the order in which they came, and each saves the mix
    of its moment, however long the disk gives no answer.

    A mix that is read from a file comes when it has been read, and lets others pass meanwhile. Nor does anybody know whether it
    is there already when the disk has answered. So there can be several worlds.
*/
namespace SavedModel
{
struct Mix
{
    std::string name; ///< of a channel that somebody renames all the time
    std::string file; ///< that it was opened from or saved to last; empty for a new one

    bool operator== (const Mix& other) const { return name == other.name && file == other.file; }
};

/** Another mix that a client has asked for, and that may not be there yet. */
struct Opening
{
    int client;
    Mix mix;
    bool isRead;          ///< from a file
    bool mayCome = false; ///< since the disk has answered meanwhile

    bool operator== (const Opening& other) const { return client == other.client && mix == other.mix; }
};

struct World
{
    Mix heard;
    std::vector<Opening> openings{};
    std::map<std::string, std::string> files{}; ///< the channel's name in each

    /** Who saves behind his own opening means the mix that he has asked for. Everybody else saves what he hears. */
    Mix& mixOf (int client)
    {
        const auto own = std::find_if (openings.rbegin(), openings.rend(),
                                       [client] (auto& opening) { return opening.client == client; });
        return own != openings.rend() ? own->mix : heard;
    }

    void savePreset (int client, const std::string& file) { files[file] = mixOf (client).name; }
    void saveSong (int client, const std::string& file)
    {
        savePreset (client, file);
        mixOf (client).file = file;
    }

    void open (int client, const std::string& file)
    {
        openings.push_back ({ client, { files[file], file }, true });
    }
    void begin (int client, const std::string& name = {})
    {
        openings.push_back ({ client, { name, {} }, false });
    }

    void rename (const std::string& from, const std::string& to)
    {
        files[to] = files[from];
        files.erase (from);
        const auto follow = [&] (Mix& mix) { mix.file = mix.file == from ? to : mix.file; };
        follow (heard);
        for (auto& opening : openings)
            follow (opening.mix);
    }

    /** Behind all before it, but for those that wait for a file: their own, or one that the same client has asked for. */
    bool mayCome (size_t number) const
    {
        const auto& one = openings[number];
        std::set<int> readers;
        for (size_t i = 0; i < number; ++i)
        {
            const auto& earlier = openings[i];
            if (earlier.isRead)
                readers.insert (earlier.client);
            if (earlier.client == one.client || (earlier.isRead && one.isRead)
                || readers.count (earlier.client) == 0)
                return false;
        }
        return one.mayCome;
    }
    void come (size_t number)
    {
        heard = openings[number].mix;
        openings.erase (openings.begin() + std::ptrdiff_t (number));
    }

    bool operator== (const World& other) const
    {
        return heard == other.heard && openings == other.openings && files == other.files;
    }
};
using Worlds = std::vector<World>;

/** These, and those in which some of the openings have come that may. */
inline Worlds withOpenings (Worlds worlds)
{
    for (size_t i = 0; i < worlds.size(); ++i)
        for (size_t opening = 0; opening < worlds[i].openings.size(); ++opening)
            if (worlds[i].mayCome (opening))
            {
                auto next = worlds[i];
                next.come (opening);
                if (std::find (worlds.begin(), worlds.end(), next) == worlds.end())
                    worlds.push_back (std::move (next));
            }
    return worlds;
}
} // namespace SavedModel
