#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

/** What changes places in the channels of all units, each at a pace of its own. */
struct PlugInMoves
{
    using Channels = std::set<std::pair<std::uint64_t, unsigned>>; ///< a unit and a channel there

    Channels channels;
    int numPlugIns = 0;
    bool areLinks = false; ///< these move at the same time
    Channels turned;       ///< where only the same plug-in gets other settings; these move side by side

    bool areNone() const { return channels.empty() && turned.empty(); }
    bool arePlugIns() const { return numPlugIns > 0 || ! turned.empty(); }
    /** Who is still on his way when others start no longer moves at the same time. */
    void add (const PlugInMoves& later);
};

/** The plug-ins of all channels as they are when this is made. */
class PlugInsThen
{
public:
    PlugInsThen() : rows (readRows()) {}

    /** What sounds different now. */
    PlugInMoves findMoves() const;

private:
    using PlugIns = std::vector<std::vector<double>>; ///< which one each of them is, and what it is set to
    struct Row
    {
        int numChannels;
        PlugIns plugIns;
    };
    using Rows = std::map<std::pair<std::uint64_t, unsigned>, Row>;

    static Rows readRows();
    static PlugIns findOthers (const Row&, const Row& known);

    const Rows rows;
};
