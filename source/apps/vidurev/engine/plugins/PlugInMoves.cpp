/*
 * Compares the plug-ins of each channel at two moments and sorts the differences by how they move.
 * PlugInsThen reads the rows when it is made; findMoves reads them again and matches them by unit
 * and channel. Channels where a single plug-in only got other settings are grouped by that
 * plug-in, and the largest group becomes turned. The rest goes to channels, and add joins a later
 * change to one that is still under way.
 */
#include "engine/plugins/PlugInMoves.h"

#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/plugins/CMxPluginHelper.h"

#include <algorithm>

void PlugInMoves::add (const PlugInMoves& later)
{
    if (later.areNone())
        return;
    // What was turned is under way already and no longer moves side by side with the later ones.
    // It joins the others, and each of its channels counts as a plug-in: two of them and a later
    // count of 1 add 3.
    channels.insert (turned.begin(), turned.end());
    channels.insert (later.channels.begin(), later.channels.end());
    numPlugIns += static_cast<int> (turned.size()) + later.numPlugIns;
    areLinks |= later.areLinks;
    turned = later.turned;
}

PlugInsThen::Rows PlugInsThen::readRows()
{
    Rows rows;
    for (auto* mixer : Mixers::all())
        mixer->ForEachPluginRow (
            [&rows] (CMxPluginHelper& row)
            {
                if (row.GetHwId() == 0)
                    return; // its unit is away, and nobody hears it
                auto plugIns = row.GetPluginSettings();
                std::sort (plugIns.begin(), plugIns.end()); // those that only change places sound alike
                rows[{ row.GetHwId(), row.PluginGetHardwareChannel() }] = { row.PluginGetChannels(),
                                                                            std::move (plugIns) };
            });
    return rows;
}

/** A link gives its plug-ins to another microphone, too, so all of them count. */
PlugInsThen::PlugIns PlugInsThen::findOthers (const Row& row, const Row& known)
{
    if (row.numChannels != known.numChannels)
        return row.plugIns;
    PlugIns others;
    // Needs both lists sorted, as readRows leaves them. Duplicates count: two equal plug-ins
    // against one known leave one.
    std::set_difference (row.plugIns.begin(), row.plugIns.end(), known.plugIns.begin(), known.plugIns.end(),
                         std::back_inserter (others));
    return others;
}

PlugInMoves PlugInsThen::findMoves() const
{
    PlugInMoves moves;
    std::map<double, PlugInMoves::Channels> turned; // by plug-in: another one takes longer, or less
    for (const auto& [channel, now] : readRows())
    {
        const auto found = rows.find (channel);
        // A channel without a row before counts as an empty one of the same width, so that it
        // isn't taken for a link.
        const auto then = found != rows.end() ? found->second : Row{ now.numChannels, {} };
        const bool isLink = then.numChannels != now.numChannels;
        const auto before = findOthers (then, now), after = findOthers (now, then);
        if (! isLink && before.empty() && after.empty())
            continue;

        const bool isTurned =
            ! isLink && before.size() == 1 && after.size() == 1 && before[0][0] == after[0][0];
        auto& channels = isTurned ? turned[after[0][0]] : moves.channels;
        channels.insert (channel);
        // A wider row brings in the odd channel of its pair, too: 4 adds 5.
        if (now.numChannels > 1)
            channels.insert ({ channel.first, channel.second | 1 });
        // A replaced plug-in is in both lists but counts once: two gone and three new make 3.
        moves.numPlugIns += isTurned ? 0 : static_cast<int> (std::max (before.size(), after.size()));
        moves.areLinks |= isLink;
    }
    for (auto& [plugIn, channels] : turned)
    {
        // Keeps the largest group in moves.turned and hands the smaller one back for
        // moves.channels. With groups of 2 and then 5 channels, the first swap leaves an empty set
        // that counts for nothing; the second gives back the 2, which count as one plug-in.
        if (channels.size() > moves.turned.size())
            std::swap (channels, moves.turned);
        moves.numPlugIns += channels.empty() ? 0 : 1;
        moves.channels.insert (channels.begin(), channels.end());
    }
    return moves;
}
