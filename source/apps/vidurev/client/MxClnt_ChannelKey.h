#pragma once

#include "client/MxClnt_Types.h"
#include "ZTToolkit.h"

#include <tuple>

/** A channel whose number may change: numbers move when units come, go or are put into another order.

    Whoever remembers a channel for longer than a handler runs remembers its key. GetMixer()->GetChannelKey() makes it,
    and GetMixer()->FindChannel() tells its number of today.
*/
struct MxClnt_ChannelKey
{
    long long unit = 0;          ///< its hardware identifier, as it is while the unit is online
    EChannelArea kind = kNoArea; ///< kAreaInput, kAreaOutput or kAreaAux
    int place = -1;              ///< within the unit

    bool IsValid() const { return unit != 0 && kind != kNoArea && place >= 0; }

    /** As it is saved, together with other fields of the same object or alone. */
    void save (juce::DynamicObject&) const;
    /** Not valid when the object has none. */
    static MxClnt_ChannelKey load (const juce::var&);

    friend bool operator== (const MxClnt_ChannelKey& a, const MxClnt_ChannelKey& b)
    {
        return a.tie() == b.tie();
    }
    friend bool operator!= (const MxClnt_ChannelKey& a, const MxClnt_ChannelKey& b) { return ! (a == b); }
    friend bool operator<(const MxClnt_ChannelKey& a, const MxClnt_ChannelKey& b)
    {
        return a.tie() < b.tie();
    }

private:
    std::tuple<long long, EChannelArea, int> tie() const { return { unit, kind, place }; }
};
