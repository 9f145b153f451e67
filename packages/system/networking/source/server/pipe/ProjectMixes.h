#pragma once

#include "server/pipe/ProjectSong.h"
#include "vocabulary/CMxObject.h"
#include "vocabulary/PlugInNote.h"

#include <optional>
#include <set>
#include <vector>

/** Whose mix the mixer has.

    Here are all plug-ins that keep the mixer in recording projects, whatever program they live in, and the songs that they belong
    to. The mixer has the mix of the song in front. Every other open one has what the mixer had when it lost it, also after a
    restart; when the one in front is closed, the one before it gets its own mix back. No mix that is in no song's file is dropped
    without a copy among the modified sessions. Message thread only.
*/
class ProjectMixes : private juce::Timer
{
public:
    /** A program's link. */
    class Program
    {
    public:
        virtual ~Program() = default;
        virtual void tell (const PlugInNote&) = 0;
    };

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

    struct PlugIn : ProjectPlugIn
    {
        Program* program = nullptr;
        juce::String brought{}; ///< the last state's word that it didn't hand out itself
        Clock::time_point broughtAt{};
        std::optional<bool> lacksMixer{}; ///< as it was told
    };
    using PlugIns = std::map<juce::String, PlugIn>;

    /** How a state fits to the songs that are open. */
    struct Place
    {
        enum Kind
        {
            elsewhere, ///< it is another song's, or another version's
            own,       ///< the plug-in lives in that song, and has had it or one like it
            again,     ///< another plug-in was brought the same one a moment ago
            copied,    ///< it is what another plug-in has handed out last
            returned,  ///< it is the last one of a track that was removed
            missing    ///< it is that of a track which the song was saved with, and lacks
        };
        Kind kind = elsewhere;
        SongPtr song{};
        juce::String track{};

        /** For the first time, or anew. One that no plug-in with "Sync" lives in isn't open yet. */
        bool opensSong() const
        {
            return kind == own || song == nullptr || (kind == missing && song->turn == 0);
        }
    };

    DMixer::Status loadForOlder (Program&, const juce::String& session);

    Place findPlace (const Program&, const PlugInNote&) const;
    bool lacks (const SongPtr&, const StateOrigin&) const;
    bool isBeingOpened (const Program&, const SongPtr&) const;
    PlugIn* find (Program&, const PlugInNote&);
    PlugIn& settleIn (Program&, const PlugInNote&, const Place&);
    SongPtr findSongOf (const Program&) const;
    SongPtr findNext() const;
    SongPtr openSong (const StateOrigin&);
    void take (PlugIn&);
    void leave (PlugIns::iterator);
    void mayHaveEnded (const SongPtr&);

    bool hasTrack (const SongPtr&, const juce::String& track) const;
    bool hasSync (const ProjectPlugIn&) const;
    bool isOpen (const SongPtr&) const;
    bool lives (const SongPtr&) const;
    bool isGreeting() const { return Clock::now() < greetingEnds; }
    bool isFrontOpen() const { return front != nullptr && isOpen (front); }

    bool isOfOpening (const Program&, const PlugInNote&, const Place&) const;
    juce::String chooseMix (const PlugInNote&, const Place&, bool isPart, const juce::String& session) const;
    void noteOpening (const Program&, const PlugInNote&, const SongPtr&, const juce::String& built);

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
    std::vector<SongPtr> songs;
    PlugIns plugIns;     ///< by their names for life
    ProjectPlugIns away; ///< they may live, but have no link
    Clock::time_point greetingEnds{};
    SongPtr front; ///< null when the mix is nobody's
    juce::int64 lastTime = 0;
    bool mustWrite = false;

    /** What a program is opening, with one plug-in after the other: of all that it brings, the newest mix counts. */
    struct
    {
        const Program* program = nullptr; ///< the last one that brought something; it may have gone
        std::set<SongPtr> songs;
        std::set<juce::String> plugIns;
        juce::Range<juce::int64> handedOut;
        juce::int64 heardAt = 0;
        juce::String session;
        Clock::time_point last{};
    } opening;

    JUCE_DECLARE_NON_COPYABLE (ProjectMixes)
};
