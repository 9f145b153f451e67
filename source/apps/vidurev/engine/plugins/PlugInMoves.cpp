#include "engine/plugins/PlugInMoves.h"

#include "engine/mixer/CMxMixer.h"
#include "engine/mixer/Mixers.h"
#include "engine/plugins/CMxPluginHelper.h"

#include <algorithm>

void PlugInMoves::add (const PlugInMoves& others)
{
    channels.insert (others.channels.begin(), others.channels.end());
    numPlugIns += others.numPlugIns;
    areLinks |= others.areLinks;
}

PlugInsThen::Rows PlugInsThen::readRows()
{
    Rows rows;
    for (auto* mixer : Mixers::all())
        mixer->ForEachPluginRow (
            [&rows] (CMxPluginHelper& row)
            {
                auto plugIns = row.GetPluginSettings();
                std::sort (plugIns.begin(), plugIns.end()); // those that only change places sound alike
                rows[{ row.GetHwId(), row.PluginGetHardwareChannel() }] = { row.PluginGetChannels(),
                                                                            std::move (plugIns) };
            });
    return rows;
}

/** A link gives its plug-ins to another microphone, too, so all of them count. */
int PlugInsThen::countOthers (const Row& row, const Row& known)
{
    if (row.numChannels != known.numChannels)
        return static_cast<int> (row.plugIns.size());
    std::vector<std::vector<double>> others;
    std::set_difference (row.plugIns.begin(), row.plugIns.end(), known.plugIns.begin(), known.plugIns.end(),
                         std::back_inserter (others));
    return static_cast<int> (others.size());
}

PlugInMoves PlugInsThen::findMoves() const
{
    PlugInMoves moves;
    for (const auto& [channel, now] : readRows())
    {
        const auto found = rows.find (channel);
        const auto then = found != rows.end() ? found->second : Row{ now.numChannels, {} };
        const bool isLink = then.numChannels != now.numChannels;
        const int numPlugIns = std::max (countOthers (then, now), countOthers (now, then));
        if (! isLink && numPlugIns == 0)
            continue;

        moves.numPlugIns += numPlugIns;
        moves.areLinks |= isLink;
        moves.channels.insert (channel);
        if (now.numChannels > 1)
            moves.channels.insert ({ channel.first, channel.second | 1 });
    }
    return moves;
}
