#pragma once

#include <algorithm>
#include <array>
#include <map>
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

    void change (size_t value, int to) { heard[value] = to; }

    /** The song is opened, or reverted. */
    void load (int song, const Mix& mix)
    {
        if (front == song || front == nobody)
            drop (mix);
        else
            songs[front].mix = heard;
        front = song;
        songs[song] = { mix, ++numTurns, true };
        heard = mix;
        late = false;
    }

    /** "Sync" is clicked, or one more of the song's plug-ins has it lit. Who has the mixer, or never had it, takes it as it
        is. */
    void take (int song)
    {
        if (! hasMixer (song))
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
            passOn();
        }
    }

    void close (int song)
    {
        if (hasMixer (song))
        {
            songs.erase (song);
            front = nobody;
            if (hasNext())
            {
                drop (getNext()->second.mix);
                passOn();
            }
        }
        else if (const auto own = songs.find (song); own != songs.end())
        {
            dropped.push_back (own->second.mix);
            songs.erase (own);
        }
    }

    /** Mixes that neither the mixer nor a song had any more at some time. */
    std::vector<Mix> dropped;

private:
    struct Song
    {
        Mix mix; ///< when it lost the mixer
        int turn;
        bool isSynced;
    };
    using Songs = std::map<int, Song>;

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

    void drop (const Mix& forThis)
    {
        if (heard != forThis)
            dropped.push_back (heard);
    }

    static constexpr int nobody = -1;

    Mix heard{};
    bool late = false;
    Songs songs;
    int front = nobody, numTurns = 0;
};
