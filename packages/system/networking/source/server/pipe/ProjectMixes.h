#pragma once

#include "server/pipe/SongFinder.h"
#include "vocabulary/CMxObject.h"

/** Whose mix the mixer has.

    | in a program with one song at a time        | the mixer                                                                    |
    |---------------------------------------------|------------------------------------------------------------------------------|
    | a song is opened: its first state comes     | gets its mix. The song that had the mixer keeps its own                      |
    | the song's other tracks come, however late  | has the newest mix of them, until somebody touches it                        |
    | a track is pasted, taken over from another  | stays as it is                                                               |
    | song, deleted or undone                     |                                                                              |
    | a plug-in that had a state is brought       | gets that one                                                                |
    | another one: preset, revert                 |                                                                              |
    | the song is closed                          | goes back to the song before, after two seconds                              |
    | the song is saved                           | is what the song stores; while another song has the mixer, what it had when  |
    |                                             | it lost it                                                                   |

    In other programs the same is meant, as far as SongFinder can tell. All of it outlasts a restart.

    No mix is dropped that is nowhere else: it goes to the modified sessions. So does what a song's file had, before a save replaces
    it by a mix that may have been made for another song. Message thread only.
*/
class ProjectMixes : private juce::Timer
{
public:
    using Program = SongProgram;

    ProjectMixes() = default;
    ~ProjectMixes() override;

    /** The mixer stands, as the last run of the engine left it. Songs of then may still be open, or nobody comes back. */
    void begin();

    /** The plug-in is brought a session. It is built when it changes what the plug-in's song has. */
    DMixer::Status load (Program&, const PlugInNote& speaker, const juce::String& session);

    /** The session for the plug-in's next state. Empty when the mixer never took its song's. */
    juce::String save (Program&, const PlugInNote& speaker);

    /** The words for that state. */
    StateOrigin getWords (const PlugInNote& speaker) const;

    /** What a plug-in tells of itself. */
    void hear (Program&, const PlugInNote&);

    /** The program has died, or none of its plug-ins lives. */
    void programHasGone (Program&);

    /** Returns when the songs' files have all that is known. */
    void finish();

private:
    using Clock = ProjectSong::Clock;
    using SongPtr = ProjectSongPtr;

    using PlugIn = OpenSongs::PlugIn;
    using PlugIns = OpenSongs::PlugIns;
    using Place = SongFinder::Place;

    DMixer::Status loadForOlder (Program&, const juce::String& session);

    PlugIn* find (Program&, const PlugInNote&);
    PlugIn& settleIn (Program&, const PlugInNote&, const Place&);
    DMixer::Status join (Program&, const PlugInNote&, const Place&, const juce::String& session);
    void takeOpenedMix (ProjectSong&, const PlugInNote&, const juce::String& session);
    void giveMixer (const SongPtr&);
    bool isMixed (const SongPtr&) const;
    SongPtr findNext() const;
    void take (PlugIn&);
    void leave (PlugIns::iterator);
    void mayHaveEnded (const SongPtr&);

    bool isOpen (const SongPtr&) const;
    bool isGreeting() const { return Clock::now() < greetingEnds; }
    bool isFrontOpen() const { return front != nullptr && isOpen (front); }

    juce::String chooseMix (const PlugInNote&, const Place&, bool isPart, const juce::String& session) const;

    /** The song has the mixer from now on, with this session or else as it is. */
    DMixer::Status bringToFront (const SongPtr&, juce::String session);
    static void keep (ProjectSong&, const juce::String& mix, juce::int64 heardAt, bool isInFile);
    void mayMixFor (const SongPtr&, bool hasMixer);
    void replaceSaved (ProjectSong&, const juce::String& mix, juce::int64 heardAt);
    static void setSaved (ProjectSong&, const juce::String& mix, juce::int64 heardAt);
    static void setOpened (ProjectSong&, const juce::String& mix, juce::int64 heardAt);
    static void forgetOpened (ProjectSong&);
    static void keepCopy (const juce::String& mix, bool isInSong);
    void copyUnsavedMix (ProjectSong&);
    void dropMix (ProjectSong&);
    void forget (ProjectSong&);

    void timerCallback() override;
    void passOn();
    void passOnNow();
    void settle();
    void songsHaveChanged();
    void write();
    void tellAll();
    juce::int64 now();

    bool hasBegun = false;
    OpenSongs open;
    SongFinder finder{ open };
    Clock::time_point greetingEnds{};
    SongPtr front; ///< null when the mix is nobody's
    juce::int64 lastTime = 0;
    bool mustWrite = false, isPassingOn = false;

    JUCE_DECLARE_WEAK_REFERENCEABLE (ProjectMixes)
    JUCE_DECLARE_NON_COPYABLE (ProjectMixes)
};
