#include "server/pipe/ProjectMixes.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/session/DiskLine.h"
#include "engine/session/SessionFileManager.h"
#include "server/mixer/TreeChanges.h"
#include "server/pipe/PipeSession.h"
#include "server/pipe/SongShelf.h"
#include "server/pipe/StateWord.h"
#include "vocabulary/PipeRecord.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace
{
/** Hosts take plug-ins out and in again, and close one song to open the next. */
constexpr auto betweenSongs = 2s;

/** After a start: programs that live have greeted by then, and frozen ones after the second. */
constexpr auto greetingTime = 5s, returnTime = 60s;

constexpr int lookAgainMs = 100;

bool isChanged()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr && root->GetBool (kPropDirty);
}

/** A mixer that changes hands hasn't been mixed for those that were opened without "Sync". */
class StUntouched
{
public:
    explicit StUntouched (const std::vector<ProjectSongPtr>& songs)
    {
        std::copy_if (songs.begin(), songs.end(), std::back_inserter (waiting),
                      [] (const auto& song) { return song->turn == 0 && song->found != 0; });
        const auto present = waiting.empty() ? 0 : PipeSession::getPrint();
        waiting.erase (std::remove_if (waiting.begin(), waiting.end(),
                                       [&] (const auto& song) { return song->found != present; }),
                       waiting.end());
    }
    ~StUntouched()
    {
        const auto present = waiting.empty() ? 0 : PipeSession::getPrint();
        for (const auto& song : waiting)
            song->found = present;
    }

private:
    std::vector<ProjectSongPtr> waiting;

    JUCE_DECLARE_NON_COPYABLE (StUntouched)
};
} // namespace

ProjectMixes::~ProjectMixes() { finish(); }

void ProjectMixes::finish()
{
    if (mustWrite)
        write();
    SongShelf::finish();
}

void ProjectMixes::begin()
{
    if (std::exchange (hasBegun, true))
        return;
    open.songs = SongShelf::read (open.away);
    const auto name = SessionFileManager::GetProject();
    const auto found = std::find_if (open.songs.begin(), open.songs.end(),
                                     [&] (const auto& song) { return song->name == name; });
    if (found != open.songs.end())
        front = *found;
    else if (StateOrigin::isName (name))
    {
        front = open.songs.emplace_back (std::make_shared<ProjectSong>());
        front->name = name;
    }
    if (front != nullptr)
        dropMix (*front); // the last run ended while it lost the mixer

    greetingEnds = Clock::now() + greetingTime;
    for (const auto& [plugIn, lastSeen] : open.away)
    {
        lastSeen.song->endsAt = greetingEnds;
        lastSeen.song->awaitedUntil = Clock::now() + returnTime;
    }
    for (const auto& song : open.songs)
        lastTime = std::max ({ lastTime, song->turn, song->heardAt });
    startTimer (lookAgainMs);
}

/** Never twice the same, and never earlier than before, whatever somebody does to the clock. */
juce::int64 ProjectMixes::now()
{
    return lastTime = std::max (lastTime + 1, juce::Time::currentTimeMillis());
}

//======================================================================================================================
/** Right after a start, also one that was when the last run ended. */
bool ProjectMixes::isOpen (const SongPtr& song) const { return open.hasSync (song, isGreeting()); }

/** Also one that this engine hasn't heard of yet: a new one, one whose mixer isn't recalled, or one from before a restart. Null
    for one that is owed something. */
ProjectMixes::PlugIn* ProjectMixes::find (Program& program, const PlugInNote& note)
{
    if (const auto known = open.plugIns.find (note.plugIn); known != open.plugIns.end())
        return &known->second;
    if (note.isOwed)
        return nullptr;

    songsHaveChanged();
    if (const auto back = open.away.find (note.plugIn); back != open.away.end())
    {
        greetingEnds = std::max (greetingEnds, Clock::now() + betweenSongs); // who was late isn't alone
        auto& plugIn = open.plugIns[note.plugIn] = { back->second, &program };
        plugIn.song->isAlone = note.hasOneSong;
        open.away.erase (back);
        return &plugIn;
    }

    const auto& words = note.words;
    const bool isNew = words.save.isEmpty();
    auto place = finder.findPlace (program, note);
    if (isNew)
        place.song = finder.findSongOf (program, note.plugIn);
    if (place.song == nullptr)
    {
        place.song = open.add (words);
        place.song->turn = note.hasSync && ! isNew ? 1 : 0;
        place.song->mayBeOthers = ! note.hasSync;
        mayMixFor (place.song, false);
        if (note.session.isNotEmpty())
            place.song->found = PipeSession::getPrint();
    }
    if (place.kind != Place::taken)
        takeOpenedMix (*place.song, note, note.session);
    auto& plugIn = settleIn (program, note, place);
    plugIn.hasSync = note.hasSync;
    plugIn.isNew = isNew;
    return &plugIn;
}

/** What waits for a song that was opened without "Sync" is the newest mix of its tracks. */
void ProjectMixes::takeOpenedMix (ProjectSong& song, const PlugInNote& note, const juce::String& session)
{
    const auto heardAt = StateWord::heardAt (note.words.save);
    if (session.isEmpty() || song.turn != 0 || (song.mix.isNotEmpty() && heardAt <= song.heardAt))
        return;
    keep (song, session, heardAt, true);
    setOpened (song, session, heardAt);
}

/** Who gets the mixer when the song in front is closed. */
ProjectMixes::SongPtr ProjectMixes::findNext() const
{
    SongPtr next;
    for (const auto& song : open.songs)
        if (song != front && song->mix.isNotEmpty() && isOpen (song)
            && (next == nullptr || song->turn > next->turn))
            next = song;
    return next;
}

//======================================================================================================================
/** The session to build for a state; empty when the mixer has the right one. */
juce::String ProjectMixes::chooseMix (const PlugInNote& note, const Place& place, bool isPart,
                                      const juce::String& session) const
{
    if (note.hasWoken && place.song != nullptr) // its track was frozen
        return {};
    if (isPart)
    {
        const bool isWanted = place.kind != Place::missing || ! isChanged();
        return isWanted && finder.isNewest (note, session) ? session : juce::String();
    }
    if (place.kind == Place::own && place.song == front && PipeSession::isHeard (session))
        return {};
    if (place.opensSong())
        return session;
    if (place.song == front)
        return {};
    return place.song->mix.isNotEmpty() ? place.song->mix : session;
}

DMixer::Status ProjectMixes::load (Program& program, const PlugInNote& note, const juce::String& session)
{
    begin();
    if (note.verb != PlugInNote::Verb::speaks)
        return loadForOlder (program, session);
    if (session.isEmpty())
        return DMixer::kStatusBadXml;

    auto place = finder.findPlace (program, note);
    const bool isOwn = place.kind == Place::own, isNew = place.song == nullptr;
    if (isOwn && note.hasWoken)
        return DMixer::kStatusOk;

    if (place.kind == Place::opened || place.kind == Place::taken)
        return join (program, note, place, session);

    const bool isPart = ! note.hasOneSong && isFrontOpen() && finder.isOfOpening (front)
                        && finder.isOfOpening (program, note, place, isChanged()),
               opensSong = place.opensSong();
    const auto mix = chooseMix (note, place, isPart, session);
    if (const auto own = open.plugIns.find (note.plugIn); own != open.plugIns.end() && ! isOwn)
        leave (own);
    if (isNew)
    {
        place.song = open.add (note.words);
        mayMixFor (place.song, true);
    }
    else if (! isOwn)
        place.song->mayBeOthers = true; // it is a guess that they are one
    if (mix.isNotEmpty())
    {
        if (const auto status = bringToFront (place.song, mix); status != DMixer::kStatusOk)
        {
            if (const auto own = open.plugIns.find (note.plugIn); own != open.plugIns.end())
                leave (own);
            mayHaveEnded (place.song);
            return status;
        }
    }
    else if (isNew)
    {
        // Of two songs in one file, this one has the older mix.
        keep (*place.song, session, StateWord::heardAt (note.words.save), true);
        place.song->turn = front->turn - 1;
    }

    if (isOwn)
        replaceSaved (*place.song, session, now());
    else if (mix == session || isNew)
        setOpened (*place.song, session, StateWord::heardAt (note.words.save));

    if (! note.hasOneSong)
    {
        if (! isPart)
            finder.endOpening();
        if (isPart || opensSong)
            finder.noteOpening (program, note, place.song, isPart ? mix : session);
        finder.noteBrought (note);
    }
    settleIn (program, note, place).hasSync = true;
    return DMixer::kStatusOk;
}

/** The program's only song gets one more track. The mixer stays as it is, unless it is one that the song was saved with. */
DMixer::Status ProjectMixes::join (Program& program, const PlugInNote& note, const Place& place,
                                   const juce::String& session)
{
    const auto song = place.song;
    const auto heardAt = StateWord::heardAt (note.words.save);
    const bool isOpened = place.kind == Place::opened,
               isFirst = song->turn == 0 && ! isOpen (song), // the others have "Sync" out
        isUntouched = ! isFirst && ! isMixed (song), isNewest = isUntouched && heardAt > song->savedAt;
    if (isNewest && isOpened && song == front)
        if (const auto status = bringToFront (song, session); status != DMixer::kStatusOk)
            return status;
    if (isUntouched && ! song->owns (note.words.project)
        && PipeSession::getPrint (session) != PipeSession::getPrint (song->saved))
        keepCopy (session, false); // older software has saved such songs with two mixes

    settleIn (program, note, place).hasSync = true;
    if (isOpened && (isFirst || isNewest))
    {
        if (song != front)
            keep (*song, session, heardAt, true);
        setOpened (*song, session, heardAt);
    }
    if (isFirst && isOpened)
        giveMixer (song);
    else if (isFirst && ! isFrontOpen())
        bringToFront (song, {});
    return DMixer::kStatusOk;
}

/** Whether somebody has changed what the song was brought, or has handed out. */
bool ProjectMixes::isMixed (const SongPtr& song) const
{
    if (song == front ? ! isChanged() : song->isMixInFile)
        return false;
    return (song == front ? PipeSession::getPrint() : PipeSession::getPrint (song->mix))
           != PipeSession::getPrint (song->saved);
}

/** The plug-in lives in that song from now on, with the state that it was brought. */
ProjectMixes::PlugIn& ProjectMixes::settleIn (Program& program, const PlugInNote& note, const Place& place)
{
    const auto& words = note.words;
    place.song->removed.erase (place.track);
    songsHaveChanged();
    place.song->isAlone = note.hasOneSong;
    auto& plugIn = open.plugIns[note.plugIn] = {
        { place.song, place.track, words.save, words.instance }, &program, words.save, Clock::now()
    };
    plugIn.isOpened = words.save.isNotEmpty();
    return plugIn;
}

/** Older plug-ins name their projects themselves, and never say that they go. Other programs just load a session. */
DMixer::Status ProjectMixes::loadForOlder (Program& program, const juce::String& session)
{
    const auto head =
        session.fromFirstOccurrenceOf ("<mixer_tree", false, false).upToFirstOccurrenceOf (">", false, false);
    const auto name =
        head.fromFirstOccurrenceOf (juce::String (" ") + pipeProjectAttribute + "=\"", false, false)
            .upToFirstOccurrenceOf ("\"", false, false);
    if (! StateOrigin::isName (name))
        return PipeSession::load (session);

    const auto known = open.plugIns.find (name);
    const auto song = known != open.plugIns.end() ? known->second.song : open.add ({});
    song->name = name;
    const auto status = bringToFront (song, session);
    if (status == DMixer::kStatusOk)
        open.plugIns[name] = { { song, name, {}, {}, true }, &program };
    else
        mayHaveEnded (song);
    return status;
}

juce::String ProjectMixes::save (Program& program, const PlugInNote& note)
{
    begin();
    const auto nameIn = [] (const juce::String& session, const juce::String& name)
    {
        return session.replaceFirstOccurrenceOf (
            "<mixer_tree", juce::String ("<mixer_tree ") + pipeProjectAttribute + "=\"" + name + "\"");
    };
    if (note.verb != PlugInNote::Verb::speaks)
        return front != nullptr ? nameIn (PipeSession::save(), front->name) : PipeSession::save();

    auto* plugIn = find (program, note);
    if (plugIn == nullptr)
        return {};
    const auto song = plugIn->song;
    const bool wantsMixer = isOpen (song);
    if (wantsMixer && song != front && song->mix.isEmpty() && (song->turn == 0 || ! isFrontOpen()))
        bringToFront (song, {});
    const bool isPresent = ! wantsMixer || song == front;
    if (! isPresent && song->mix.isEmpty())
        return {};

    const auto isAskedFor = [&] (const auto& other) { return other.isAsked && other.track == plugIn->track; };
    if (! plugIn->isAsked && OpenSongs::hasPlugIn (song, open.plugIns, isAskedFor))
        plugIn->track = StateOrigin::newName(); // it is on one of its own after all
    const auto time = now();
    const bool mayBeBrought = std::exchange (plugIn->isNew, false), // hosts ask some new ones first
        isNewMix = isPresent ? isChanged() : ! song->isMixInFile;
    plugIn->isAsked = true;
    plugIn->state = StateWord::make (isPresent ? time : song->heardAt, time);
    const auto mix = isPresent ? PipeSession::handOut() : song->mix;
    if (! mayBeBrought || song->saved.isEmpty())
    {
        replaceSaved (*song, mix, isNewMix ? time : song->savedAt);
        mayMixFor (song, true);
    }
    songsHaveChanged();
    return mix;
}

StateOrigin ProjectMixes::getWords (const PlugInNote& note) const
{
    const auto found = open.plugIns.find (note.plugIn);
    return found != open.plugIns.end()
               ? StateOrigin{ found->second.song->name, found->second.track, found->second.state }
               : StateOrigin();
}

//======================================================================================================================
void ProjectMixes::hear (Program& program, const PlugInNote& note)
{
    begin();
    auto known = open.plugIns.find (note.plugIn);
    if (note.verb == PlugInNote::Verb::goes)
    {
        if (known != open.plugIns.end())
            leave (known);
        return;
    }
    const auto& words = note.words;
    if (known != open.plugIns.end() && words.save.isNotEmpty() && words.save != known->second.state
        && (note.hasOneSong ? ! known->second.isSettled()
                            : words.isKnown() && ! known->second.song->owns (words.project)))
        leave (known); // it was brought another song's state, which isn't recalled
    auto* plugIn = find (program, note);
    if (plugIn == nullptr)
        return;
    const bool wasOpen = isOpen (plugIn->song);
    if (words.save.isNotEmpty() && words.save != plugIn->state)
    {
        plugIn->state = plugIn->brought = words.save;
        plugIn->broughtAt = Clock::now();
        plugIn->isOpened = true;
        if (note.session.isNotEmpty() && plugIn->song->turn == 0)
        {
            const auto heardAt = StateWord::heardAt (words.save);
            keep (*plugIn->song, note.session, heardAt, true);
            replaceSaved (*plugIn->song, note.session, heardAt);
            plugIn->song->mayBeOthers = true;
        }
        plugIn->isAsked = plugIn->isClicked = false;
    }
    else if (plugIn->hasSync != note.hasSync)
        plugIn->isClicked = true;
    if (note.verb == PlugInNote::Verb::takes)
        take (*plugIn);
    plugIn->hasSync = note.hasSync;
    if (wasOpen && ! isOpen (plugIn->song))
        plugIn->song->mayBeOthers = true; // it stores whatever is heard
    mayHaveEnded (plugIn->song);
}

/** "Sync" was clicked. */
void ProjectMixes::take (PlugIn& plugIn)
{
    plugIn.hasSync = false;
    if (std::exchange (plugIn.isNew, false) && isOpen (plugIn.song) && ! plugIn.song->isAlone)
    {
        plugIn.song = open.add ({});
        mayMixFor (plugIn.song, false);
    }
    plugIn.hasSync = plugIn.isClicked = true;
    if (plugIn.song != front)
        giveMixer (plugIn.song);
}

/** It gets its own mix. If it was opened without "Sync", and somebody has mixed since while no other song had the mixer, that was
    for this one. */
void ProjectMixes::giveMixer (const SongPtr& song)
{
    const bool isFirst = song->turn == 0 && song->mix.isNotEmpty(),
               hasOther = front != nullptr && front != song && open.hasSync (front, false),
               mayBeMixed = isFirst && song->found != 0 && ! hasOther;
    if (mayBeMixed && PipeSession::getPrint() != song->found)
        song->isMixInFile = false; // its next save replaces it there
    else if (bringToFront (song, song->mix) == DMixer::kStatusOk)
    {
        song->mayBeOthers = song->mayBeOthers && ! isFirst;
        return;
    }
    bringToFront (song, {});
}

void ProjectMixes::programHasGone (Program& program)
{
    for (auto next = open.plugIns.begin(); next != open.plugIns.end();)
    {
        const auto plugIn = next++;
        if (plugIn->second.program != &program)
            continue;
        open.away[plugIn->first] = plugIn->second; // it may only have lost its link
        const auto song = plugIn->second.song;
        leave (plugIn);
        song->awaitedUntil = Clock::now() + betweenSongs;
    }
}

void ProjectMixes::leave (PlugIns::iterator entry)
{
    const auto plugIn = entry->second;
    open.plugIns.erase (entry);
    if (auto& last = plugIn.song->removed[plugIn.track]; plugIn.isAsked || last.isEmpty())
        last = plugIn.state;
    if (! open.lives (plugIn.song))
        plugIn.song->awaitedUntil = {};
    mayHaveEnded (plugIn.song);
    songsHaveChanged();
}

void ProjectMixes::mayHaveEnded (const SongPtr& song)
{
    if (song == front ? isOpen (song) : open.lives (song))
        return;
    const auto next = song == front ? findNext() : nullptr;
    const bool soundsTheSame = next != nullptr && PipeSession::isHeard (next->mix); // it was begun as it was
    song->endsAt = Clock::now() + (soundsTheSame ? 0s : betweenSongs);
    startTimer (lookAgainMs);

    // Somebody may touch it until it goes.
    if (auto* sessions = getSessionFileManager();
        sessions != nullptr && next != nullptr && ! open.lives (song) && isChanged())
    {
        sessions->SaveModifiedSession();
        DMixer::MixerTreeHasBeenModified (false);
    }
}

//======================================================================================================================
DMixer::Status ProjectMixes::bringToFront (const SongPtr& song, juce::String session)
{
    const auto loser = front;
    const bool isKept = loser != nullptr && loser != song && (open.lives (loser) || loser->isAwaited()),
               wasInFile = ! isChanged(), isOwnMix = session.isNotEmpty() && session == song->mix;
    const auto present = isKept ? PipeSession::save() : juce::String();
    if (session.isNotEmpty())
    {
        const StUntouched untouched (open.songs);
        if (const auto status = PipeSession::load (session, isKept); status != DMixer::kStatusOk)
            return status;
    }

    if (isKept)
        keep (*loser, present, now(), wasInFile);
    const bool hasUnsavedMix = isOwnMix && ! song->isMixInFile;
    song->isMixInFile = song->isMixInFile || isOwnMix;
    dropMix (*song);
    front = song;
    front->turn = now();
    SessionFileManager::SetProject (front->name);
    write();
    songsHaveChanged();
    if (hasUnsavedMix)
        DMixer::MixerTreeHasBeenModified (true);
    return DMixer::kStatusOk;
}

void ProjectMixes::keep (ProjectSong& song, const juce::String& mix, juce::int64 heardAt, bool isInFile)
{
    song.mix = mix;
    song.heardAt = heardAt;
    song.isMixInFile = isInFile;
    SongShelf::keepMix (song);
}

/** What is heard from now on may be meant for that song, if it hasn't the mixer. Those without "Sync" store whatever is heard. */
void ProjectMixes::mayMixFor (const SongPtr& song, bool hasMixer)
{
    for (const auto& other : open.songs)
        if (other != song && (! hasMixer || ! isOpen (other)))
            other->mayBeOthers = true;
}

/** The song stores that mix in the place of the last one, which may be nowhere else. Nor may be what it was opened with: hosts ask
    for their safety copies as for a save, and so the last one may be what was mixed for another song. */
void ProjectMixes::replaceSaved (ProjectSong& song, const juce::String& mix, juce::int64 heardAt)
{
    const auto isLost = [&] (const juce::String& old)
    {
        return song.mayBeOthers && old.isNotEmpty()
               && PipeSession::getPrint (old) != PipeSession::getPrint (mix);
    };
    if (song.opened != song.saved && isLost (song.opened))
    {
        keepCopy (song.opened, false);
        forgetOpened (song);
    }
    if (song.saved == mix)
        return;
    if (isLost (song.saved))
    {
        keepCopy (song.saved, false);
        forgetOpened (song);
        song.mayBeOthers = false;
    }
    else if (song.opened == song.saved)
        SongShelf::keepOpened (song);
    setSaved (song, mix, heardAt);
}

void ProjectMixes::setSaved (ProjectSong& song, const juce::String& mix, juce::int64 heardAt)
{
    song.isSavedKept = false;
    song.saved = mix;
    song.savedAt = heardAt;
}

void ProjectMixes::setOpened (ProjectSong& song, const juce::String& mix, juce::int64 heardAt)
{
    setSaved (song, mix, heardAt);
    song.opened = mix;
}

void ProjectMixes::forgetOpened (ProjectSong& song)
{
    if (std::exchange (song.opened, {}).isNotEmpty())
        SongShelf::keepOpened (song);
}

void ProjectMixes::keepCopy (const juce::String& mix, bool isInSong)
{
    if (auto* sessions = getSessionFileManager())
        sessions->KeepProjectMix (mix, isInSong);
}

/** To the modified sessions, once. */
void ProjectMixes::copyUnsavedMix (ProjectSong& song)
{
    if (song.mix.isEmpty() || std::exchange (song.isMixInFile, true))
        return;
    keepCopy (song.mix, song.mix == song.saved);
    songsHaveChanged();
}

void ProjectMixes::dropMix (ProjectSong& song)
{
    if (song.mix.isEmpty())
        return;
    copyUnsavedMix (song);
    song.mix = {};
    SongShelf::keepMix (song);
}

void ProjectMixes::forget (ProjectSong& song)
{
    dropMix (song);
    setSaved (song, {}, 0);
    SongShelf::keepSaved (song);
    forgetOpened (song);
}

//======================================================================================================================
void ProjectMixes::timerCallback()
{
    if (! TreeChanges::arePutOff())
        TreeChanges::run ([this] { settle(); });
}

/** Once the song in front is closed. After a start its next one may have yet to greet, and a frozen one comes when nobody is in
    front any more. */
void ProjectMixes::passOn()
{
    const bool isOver = front == nullptr || (! isOpen (front) && Clock::now() >= front->endsAt);
    if (! isOver || isPassingOn)
        return;
    if (findNext() == nullptr)
        return passOnNow();

    isPassingOn = true; // its plug-ins may lie on a disk that gives no answer
    const auto inTurn = [self = juce::WeakReference<ProjectMixes> (this)]
    {
        TreeChanges::run (
            [self]
            {
                if (self == nullptr)
                    return;
                self->isPassingOn = false;
                if (self->front == nullptr || ! self->isOpen (self->front))
                    self->passOnNow();
            });
    };
    DiskLine::join ({ inTurn, {}, {}, true });
}

void ProjectMixes::passOnNow()
{
    while (const auto next = findNext())
    {
        if (! open.lives (next) || bringToFront (next, next->mix) == DMixer::kStatusOk)
            return;
        dropMix (*next);
    }
    if (front != nullptr && ! open.lives (front) && ! front->isAwaited())
    {
        front = nullptr; // the mixer stays as it is
        SessionFileManager::SetProject ({});
    }
}

void ProjectMixes::settle()
{
    passOn();

    const auto time = Clock::now();
    const auto isClosed = [&] (const SongPtr& song)
    { return song != front && ! open.lives (song) && time >= song->endsAt; };
    const auto isGone = [&] (const SongPtr& song) { return isClosed (song) && time >= song->awaitedUntil; };
    for (const auto& song : open.songs)
        if (isGone (song))
            forget (*song);
        else if (isClosed (song))
            copyUnsavedMix (*song); // it may still come back
    for (auto plugIn = open.away.begin(); plugIn != open.away.end();)
        plugIn = plugIn->second.song->isAwaited() ? std::next (plugIn) : open.away.erase (plugIn);
    open.songs.erase (std::remove_if (open.songs.begin(), open.songs.end(), isGone), open.songs.end());

    if (mustWrite)
        write();
    tellAll();
    const auto mayEnd = [&] (const SongPtr& song)
    { return ! open.lives (song) || (song == front && ! isOpen (song) && time < song->endsAt); };
    if (! isGreeting() && std::none_of (open.songs.begin(), open.songs.end(), mayEnd))
        stopTimer();
}

void ProjectMixes::songsHaveChanged()
{
    mustWrite = true;
    if (! isTimerRunning())
        startTimer (lookAgainMs);
}

void ProjectMixes::write()
{
    mustWrite = false;
    auto all = open.away;
    all.insert (open.plugIns.begin(), open.plugIns.end());
    SongShelf::write (open.songs, all);
    for (const auto& song : open.songs)
        if (! std::exchange (song->isSavedKept, true))
            SongShelf::keepSaved (*song);
}

void ProjectMixes::tellAll()
{
    for (auto& [name, plugIn] : open.plugIns)
    {
        const bool lacksMixer = front != nullptr && front != plugIn.song;
        if (plugIn.lacksMixer != lacksMixer)
            plugIn.program->tell ({ lacksMixer ? PlugInNote::Verb::lacks : PlugInNote::Verb::has, name });
        plugIn.lacksMixer = lacksMixer;
    }
}
