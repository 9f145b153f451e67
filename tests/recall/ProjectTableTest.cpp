/*
 * Checks which plug-ins a ProjectTable puts together as one song, judging by the states that a
 * host hands them. Each test plays a host: it opens states, saves to get new ones, removes tracks
 * and brings them back. Then it compares the groups as text, so "ab cd" means two songs with two
 * tracks each. The order of saves decides most cases, since a state from an earlier save stands
 * for an older version of the song.
 */
#include "state/ProjectTable.h"

#include <gtest/gtest.h>

namespace
{
/** Plug-ins by letters, and who shares a project, as in "ab c". */
class Songs : public testing::Test
{
protected:
    // The table knows a plug-in by the address of its map entry. Entries of a std::map don't move,
    // so a letter stays the same plug-in when it is removed and opened again.
    void open (char plugIn, const StateOrigin& state) { table.bring (&plugIns[plugIn], state); }
    StateOrigin save (char plugIn)
    {
        // The plug-in's song is settled before the state is handed out, as in projects() before
        // the songs are compared.
        table.settle (&plugIns[plugIn]);
        return table.handOut (&plugIns[plugIn]);
    }
    void give (char plugIn, const char* mixer, int number)
    {
        // The letter has to be in the table, as the result of find isn't checked.
        table.find (&plugIns[plugIn])->mixer = { ProjectTable::Mixer::Claim::own, mixer, {}, number };
    }
    void remove (char plugIn) { table.remove (&plugIns[plugIn]); }

    std::string projects()
    {
        std::map<ProjectTable::ProjectPtr, std::string> letters;
        for (auto& [letter, plugIn] : plugIns)
            if (table.find (&plugIn) != nullptr)
                letters[table.settle (&plugIn)] += letter;
        // The first map is ordered by pointers, which differ from run to run. Sorting the members'
        // letters makes the text comparable.
        std::set<std::string> sorted;
        for (const auto& [project, members] : letters)
            sorted.insert (members);
        std::string all;
        for (const auto& members : sorted)
            all += (all.empty() ? "" : " ") + members;
        return all;
    }

    /** A song with two tracks, saved in an earlier life. */
    const StateOrigin one{ "1", "a", "00000000000000001" }, two{ "1", "b", "00000000000000002" };

    ProjectTable table;
    std::map<char, int> plugIns;
};
} // namespace

TEST_F (Songs, ATemplateThatIsOpenedTwiceIsTwoSongs)
{
    open ('a', one);
    open ('b', two);
    // Track "a" has this state already, so a second one with it starts another song, and "d"
    // follows it there.
    open ('c', one);
    open ('d', two);
    EXPECT_EQ (projects(), "ab cd");
}

TEST_F (Songs, ACopyOfWhatWasJustHandedOutStaysInTheSong)
{
    open ('a', one);
    open ('b', two);
    open ('c', save ('a'));
    EXPECT_EQ (projects(), "abc");
    open ('d', save ('c'));
    open ('c', one); // the host undoes what it did to the copy
    EXPECT_EQ (projects(), "abcd");
}

TEST_F (Songs, TheSongBeforeSaveAsIsAnotherOne)
{
    open ('a', one);
    open ('b', two);
    const auto first = save ('a'), second = save ('b');
    // The second round of saves makes the first states outdated, so what is opened from them is no
    // copy within the song.
    save ('a');
    save ('b');
    open ('c', first);
    open ('d', second);
    EXPECT_EQ (projects(), "ab cd");
}

/** Its first track could also be a removed one that comes back. */
TEST_F (Songs, AnOlderVersionIsAnotherSongWhicheverTrackComesFirst)
{
    open ('a', one);
    open ('b', two);
    const auto first = save ('a'), second = save ('b');
    remove ('b');
    save ('a');
    // On its own this could be "b" coming back. The next state is an outdated one of "a", which
    // shows that both come from the older version.
    open ('c', second);
    open ('d', first);
    EXPECT_EQ (projects(), "a cd");
}

TEST_F (Songs, ARemovedTrackComesBackToItsSong)
{
    open ('a', one);
    open ('b', two);
    open ('c', one);
    const auto second = save ('b');
    remove ('b');
    // The song of "c" came from the same template, but "b" was saved in the song of "a" and has to
    // return there.
    open ('b', second);
    EXPECT_EQ (projects(), "ab c");
}

TEST_F (Songs, ARemovedTrackStaysWithItsSongWhenAnOlderVersionIsOpenedNext)
{
    open ('a', one);
    open ('b', two);
    const auto first = save ('a');
    save ('b');
    save ('a');
    const auto second = save ('b');
    remove ('b');
    open ('b', second);
    // An older state of "a" arrives after "b" has come back. It must not draw "b" along into its
    // own song.
    open ('c', first);
    EXPECT_EQ (projects(), "ab c");
}

/** Nor does the older version's first track join the one that came back. */
TEST_F (Songs, AnOlderVersionIsKeptApartFromATrackThatCameBack)
{
    open ('a', one);
    open ('b', two);
    open ('c', save ('a'));
    const auto first = save ('a'), second = save ('b');
    save ('c');
    remove ('a');
    save ('b');
    const auto third = save ('c');
    remove ('c');
    open ('c', third);
    open ('d', first);
    open ('e', second);
    EXPECT_EQ (projects(), "bc de");
}

TEST_F (Songs, NoTwoTracksHaveOneName)
{
    open ('a', one);
    open ('b', two);
    const auto second = save ('b');
    remove ('b');
    open ('b', second);
    // The returned track and its copy come from one state, so one of them needs a new name to be
    // told apart at the next save.
    open ('c', second); // a copy of what the host still has
    EXPECT_EQ (projects(), "abc");
    EXPECT_NE (save ('b').instance, save ('c').instance);
}

TEST_F (Songs, ARemovedTrackBringsItsMixerBack)
{
    open ('a', one);
    open ('b', two);
    const auto second = save ('b');
    remove ('b');
    give ('a', "x", 1);
    open ('b', second);
    give ('b', "y", 2);
    remove ('b');
    // The mixer that "b" took counts for the whole song, so "a" has it too, even after "b" is
    // gone.
    EXPECT_EQ (table.settle (&plugIns['a'])->mixer.name, "y") << "also when it is removed again";
    open ('b', second);
    give ('b', "z", 3);
    EXPECT_EQ (table.settle (&plugIns['b'])->mixer.name, "z");
    EXPECT_EQ (projects(), "ab");
}

TEST_F (Songs, NewTracksBelongToTheMixerThatTheyTake)
{
    open ('a', one);
    give ('a', "x", 1);
    // The name "x" leads to the song that has this mixer. No song has "y" yet, so "c" starts one
    // and "d" joins it.
    table.begin (&plugIns['b'], "x");
    table.begin (&plugIns['c'], "y");
    table.begin (&plugIns['d'], "y");
    EXPECT_EQ (projects(), "ab cd");
}
