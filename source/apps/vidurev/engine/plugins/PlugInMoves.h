#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <utility>
#include <vector>

/** What changes places in the channels of all units, each at a pace of its own. */
struct PlugInMoves
{
    std::set<std::pair<std::uint64_t, unsigned>> channels; ///< a unit and a channel there
    int numPlugIns = 0;
    bool areLinks = false; ///< these move at the same time

    void add (const PlugInMoves&);
};

/** The plug-ins of all channels as they are when this is made. */
class PlugInsThen
{
public:
    PlugInsThen() : rows (readRows()) {}

    /** What sounds different now. */
    PlugInMoves findMoves() const;

private:
    struct Row
    {
        int numChannels;
        std::vector<std::vector<double>> plugIns; ///< which one each of them is, and what it is set to
    };
    using Rows = std::map<std::pair<std::uint64_t, unsigned>, Row>;

    static Rows readRows();
    static int countOthers (const Row&, const Row& known);

    const Rows rows;
};
