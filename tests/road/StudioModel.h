#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <vector>

/** Who has which mix, as a studio expects it, whatever units come and go and which sessions are loaded.

    Each unit has one microphone. A mix says whether it wants phantom power, but only who was given it by hand has it.

    Where several mixes are free for a stranger it may take any of them, so there can be several worlds.
*/
namespace StudioModel
{
using Units = std::set<std::string>;

struct Mix
{
    int id;                                     ///< stays the same as long as the mixer does
    std::string unit;                           ///< whose it is; empty when it never had any
    std::map<std::string, std::string> content; ///< an empty value is the unit's own affair
    bool wantsPhantomPower = false;

    bool operator== (const Mix& other) const
    {
        return std::tie (id, unit, content, wantsPhantomPower)
               == std::tie (other.id, other.unit, other.content, other.wantsPhantomPower);
    }
};

struct Session
{
    std::vector<Mix> mixes;
    std::vector<Mix> asides; ///< with the identifier of the mixer that each had
    Units given;             ///< whose microphones somebody has given phantom power; no part of what is saved

    bool operator== (const Session& other) const
    {
        return std::tie (mixes, asides, given) == std::tie (other.mixes, other.asides, other.given);
    }
};
using Worlds = std::vector<Session>;

template <typename Mixes>
auto find (Mixes& mixes, const std::string& unit)
{
    return std::find_if (mixes.begin(), mixes.end(), [&] (auto& mix) { return mix.unit == unit; });
}

/** A unit that returns has the phantom power of its own mix. */
inline Session give (Session session, int id, const std::string& unit)
{
    auto& mix =
        *std::find_if (session.mixes.begin(), session.mixes.end(), [id] (auto& m) { return m.id == id; });
    const auto before = mix;
    mix.unit = unit;
    if (const auto own = find (session.asides, unit); own != session.asides.end())
    {
        mix.wantsPhantomPower = own->wantsPhantomPower;
        session.asides.erase (own);
    }
    if (! before.unit.empty())
        session.asides.push_back (before);
    return session;
}

/** Nobody has been given any more what no mix wants. */
inline Session keepWanted (Session session)
{
    Units wanted;
    for (const auto* mixes : { &session.mixes, &session.asides })
        for (const auto& mix : *mixes)
            if (mix.wantsPhantomPower && session.given.count (mix.unit) != 0)
                wanted.insert (mix.unit);
    session.given = wanted;
    return session;
}

/** A unit comes, while these are there. */
inline Worlds come (Session session, const std::string& unit, const Units& there, Mix newMix)
{
    const auto isFree = [&] (const Mix& mix) { return there.count (mix.unit) == 0; };
    newMix.unit = unit;
    if (find (session.mixes, unit) != session.mixes.end())
        return { session };

    if (const auto own = find (session.asides, unit); own != session.asides.end())
    {
        for (const auto& mix : session.mixes)
            if (mix.id == own->id && isFree (mix))
                return { give (session, mix.id, unit) };
        session.mixes.push_back (*own);
        session.mixes.back().id = newMix.id;
        session.asides.erase (own);
        return { session };
    }

    Worlds worlds;
    const bool isOnePrepared = find (session.mixes, {}) != session.mixes.end();
    for (const auto& mix : session.mixes)
        if (isFree (mix) && mix.unit.empty() == isOnePrepared)
            worlds.push_back (give (session, mix.id, unit));
    if (worlds.empty())
    {
        newMix.wantsPhantomPower = session.given.count (unit) != 0; // it says nothing of what hangs there
        session.mixes.push_back (newMix);
        worlds.push_back (session);
    }
    return worlds;
}

/** Several units come at once, and are seen at one look or one after the other. */
inline Worlds come (const Session& session, const Units& coming, const Units& there, const Mix& newMix,
                    bool atOneLook)
{
    if (coming.empty())
        return { session };

    Worlds worlds;
    for (const auto& first : coming)
    {
        auto all = there, others = coming;
        all.insert (first);
        others.erase (first);
        if (atOneLook)
            all.insert (others.begin(), others.end());
        auto next = newMix;
        ++next.id;
        for (const auto& world : come (session, first, all, newMix))
            for (auto& end : come (world, others, all, next, atOneLook))
                worlds.push_back (std::move (end));
    }
    return worlds;
}

/** The units that are there choose among the mixes of a session. */
inline Worlds load (Session session, const Units& there, const Session& before, const Mix& newMix)
{
    session.given = before.given;
    auto worlds = come (session, there, there, newMix, true);
    for (auto& world : worlds)
        world = keepWanted (world);
    return worlds;
}
} // namespace StudioModel
