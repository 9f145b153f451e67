#pragma once

#include "server/pipe/SongFinder.h"
#include "vocabulary/CMxObject.h"

/** Whose mix the mixer has.

    The mixer has the mix of the song in front. Every other open one has what the mixer had when it lost it, also after a
    restart; when the one in front is closed, the one before it gets its own mix back. No mix that is in no song's file is dropped
    without a copy among the modified sessions. Message thread only.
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

private:
    using Clock = ProjectSong::Clock;
    using SongPtr = ProjectSongPtr;

    using PlugIn = OpenSongs::PlugIn;
    using PlugIns = OpenSongs::PlugIns;
    using Place = SongFinder::Place;

    DMixer::Status loadForOlder (Program&, const juce::String& session);

    PlugIn* find (Program&, const PlugInNote&);
    PlugIn& settleIn (Program&, const PlugInNote&, const Place&);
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
    void copyUnsavedMix (ProjectSong&);
    void dropMix (ProjectSong&);

    void timerCallback() override;
    void passOn();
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
    bool mustWrite = false;

    JUCE_DECLARE_NON_COPYABLE (ProjectMixes)
};
