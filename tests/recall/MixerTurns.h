#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <utility>
#include <vector>

/** Whose mix the mixer has, and what each song keeps meanwhile: the rule alone, for who judges the engine by it. */
class MixerTurns
{
public:
    /** Two values, each told from all others by a number of its own. */
    using Mix = std::array<int, 2>;

    /** What is heard, or will be within seconds when the mixer is about to change hands. */
    const Mix& getHeard() const { return heard; }
    bool isLate() const { return late; }
    void hasCome() { late = false; }

    bool hasMixer (int song) const { return front == song; }
    bool isSynced (int song) const { return songs.count (song) != 0 && songs.at (song).isSynced; }

    /** Whether it was opened without "Sync", and nobody has lit that yet. */
    bool isResting (int song) const { return resting.count (song) != 0; }

    /** What the song's next save has to hold. */
    const Mix& getMix (int song) const
    {
        return isSynced (song) && ! hasMixer (song) ? songs.at (song).mix : heard;
    }

    /** Whether an open song has the mix. */
    bool has (const Mix& mix) const
    {
        return mix == heard
               || std::any_of (songs.begin(), songs.end(),
                               [&] (const auto& entry)
                               { return entry.first != front && entry.second.mix == mix; });
    }

    void change (size_t value, int to)
    {
        heard[value] = to;
        ++numTouches;
        if (front != nobody)
            songs[front].isTouched = true;
    }

    //==================================================================================================================
    /** The song is opened, or reverted. */
    void open (int song, const Mix& mix)
    {
        if (given.count (song) == 0)
            othersMayHaveCome (song, false);
        resting.erase (song);
        load (song, mix);
        given[song] = { mix, false };
    }

    /** One more of its tracks comes, with a newer mix. */
    void openFurther (int song, const Mix& mix)
    {
        if (songs[song].isTouched)
            return;
        (hasMixer (song) ? heard : songs[song].mix) = mix;
        given[song].mix = mix;
    }

    /** The song is opened or reverted without "Sync": the mixer stays as it is. */
    void openWithoutSync (int song, const Mix& mix)
    {
        leave (song);
        if (given.count (song) == 0)
            othersMayHaveCome (song, true);
        resting[song] = { mix, numTouches };
        given[song] = { mix, true };
    }

    /** A new song gets its first plug-in. Nobody can tell for whom the mixer was mixed since the others were saved. */
    void begin (int song) { othersMayHaveCome (song, true); }

    /** "Sync" is clicked, or one more of the song's plug-ins has it lit. Who has the mixer, or never had it, takes it as it
        is. One that was opened without "Sync" gets its mix, unless somebody has mixed for it since. */
    void take (int song)
    {
        if (const auto own = resting.find (song); own != resting.end())
        {
            const auto [mix, touches] = own->second;
            resting.erase (own);
            if (isSynced (front) || touches == numTouches)
            {
                load (song, mix);
                given[song] = { mix, false };
            }
            else
            {
                if (mix != heard)
                    replaced.insert (mix);
                load (song, heard);
            }
        }
        else if (! hasMixer (song))
            load (song, songs.count (song) != 0 ? songs[song].mix : heard);
        songs[song].isSynced = true;
    }

    /** "Sync" is put out in all of the song. What it had comes back with the next click. */
    void leave (int song)
    {
        if (! isSynced (song))
            return;
        songs[song].isSynced = false;
        if (hasMixer (song) && hasNext())
        {
            songs[song].mix = heard;
            if (const auto last = given.find (song); last != given.end())
                last->second.mayBeOthers = true;
            passOn();
        }
    }

    void close (int song)
    {
        resting.erase (song);
        given.erase (song);
        if (hasMixer (song))
        {
            songs.erase (song);
            front = nobody;
            if (hasNext())
            {
                drop (heard, getNext()->second.mix);
                passOn();
            }
        }
        else if (const auto own = songs.find (song); own != songs.end())
        {
            dropped.push_back (own->second.mix);
            songs.erase (own);
        }
    }

    /** Whether the song's host has a state of it. */
    bool wasGiven (int song) const { return given.count (song) != 0; }

    /** The song's host is given a state with this mix. */
    void give (int song, const Mix& mix)
    {
        if (const auto last = given.find (song); last != given.end() && last->second.mix != mix)
            (last->second.mayBeOthers ? replaced : outgrown).insert (last->second.mix);
        given[song] = { mix, false };
        othersMayHaveCome (song, false);
    }

    //==================================================================================================================
    /** Mixes that neither the mixer nor a song had any more at some time. */
    std::vector<Mix> dropped;

    /** What a song's host had, before it was given a mix that may have been made for another song. */
    std::set<Mix> replaced;

    /** What a song's host had, and what that song itself was mixed on from. */
    std::set<Mix> outgrown;

private:
    struct Song
    {
        Mix mix; ///< when it lost the mixer
        int turn;
        bool isSynced;
        bool isTouched = false; ///< since it was opened
    };
    using Songs = std::map<int, Song>;

    struct Resting
    {
        Mix mix;
        int numTouches; ///< at its opening
    };

    struct Given
    {
        Mix mix;
        bool mayBeOthers; ///< what is heard since then
    };

    void load (int song, const Mix& mix)
    {
        if (front == song || front == nobody)
            drop (heard, mix);
        else
            songs[front].mix = heard;
        if (const auto own = songs.find (song); own != songs.end() && front != song)
            drop (own->second.mix, mix);
        front = song;
        songs[song] = { mix, ++numTurns, true };
        heard = mix;
        late = false;
    }

    /** Songs without "Sync" store whatever is heard; who has the mixer may have it mixed for one that lies beside it. */
    void othersMayHaveCome (int song, bool isBesideFront)
    {
        for (auto& [name, last] : given)
            if (name != song && (! isSynced (name) || (isBesideFront && hasMixer (name))))
                last.mayBeOthers = true;
    }

    /** Who had the mixer last, of those that would have it again. */
    Songs::iterator getNext()
    {
        return std::max_element (songs.begin(), songs.end(),
                                 [] (const auto& a, const auto& b)
                                 {
                                     return std::make_pair (a.second.isSynced, a.second.turn)
                                            < std::make_pair (b.second.isSynced, b.second.turn);
                                 });
    }
    bool hasNext() { return ! songs.empty() && getNext()->second.isSynced; }

    void passOn()
    {
        const auto next = getNext();
        front = next->first;
        heard = next->second.mix;
        late = true;
    }

    void drop (const Mix& mix, const Mix& forThis)
    {
        if (mix != forThis)
            dropped.push_back (mix);
    }

    static constexpr int nobody = -1;

    Mix heard{};
    bool late = false;
    Songs songs;
    std::map<int, Resting> resting;
    std::map<int, Given> given;
    int front = nobody, numTurns = 0, numTouches = 0;
};
