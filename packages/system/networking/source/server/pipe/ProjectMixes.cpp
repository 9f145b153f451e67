#include "server/pipe/ProjectMixes.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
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
/** Hosts give the copies of an effect their states one right after the other. */
constexpr auto aMoment = 5s;

/** So much lies between the states of two songs when one person opens them. */
constexpr auto betweenFiles = 1s;

/** The states of one file were handed out that close to each other. */
constexpr juce::int64 oneSaveMs = 3000;

/** Hosts take plug-ins out and in again, and close one song to open the next. */
constexpr auto betweenSongs = 2s;

/** After a start: programs that live have greeted by then, and frozen ones after the second. */
constexpr auto greetingTime = 5s, returnTime = 60s;

constexpr int lookAgainMs = 100;

juce::Range<juce::int64> around (juce::Range<juce::int64> times)
{
    return times.getEnd() != 0 ? times.expanded (oneSaveMs) : juce::Range<juce::int64> (0, 1);
}

juce::Range<juce::int64> with (juce::Range<juce::int64> times, juce::int64 time)
{
    return times.getEnd() != 0 && time != 0 ? times.getUnionWith (time) : times;
}

bool isChanged()
{
    auto* root = DMixer::GetRoot();
    return root != nullptr && root->GetBool (kPropDirty);
}

template <typename PlugIns, typename Condition>
bool hasPlugIn (const ProjectSongPtr& song, const PlugIns& plugIns, Condition&& isMeant)
{
    return std::any_of (plugIns.begin(), plugIns.end(),
                        [&] (const auto& entry)
                        { return entry.second.song == song && isMeant (entry.second); });
}
} // namespace

ProjectMixes::~ProjectMixes()
{
    if (mustWrite)
        write();
}

void ProjectMixes::begin()
{
    if (std::exchange (hasBegun, true))
        return;
    songs = SongShelf::read (away);
    const auto name = SessionFileManager::GetProject();
    const auto found =
        std::find_if (songs.begin(), songs.end(), [&] (const auto& song) { return song->name == name; });
    if (found != songs.end())
        front = *found;
    else if (StateOrigin::isName (name))
    {
        front = songs.emplace_back (std::make_shared<ProjectSong>());
        front->name = name;
    }
    if (front != nullptr)
        dropMix (*front); // the last run ended while it lost the mixer

    greetingEnds = Clock::now() + greetingTime;
    for (const auto& [plugIn, lastSeen] : away)
    {
        lastSeen.song->endsAt = greetingEnds;
        lastSeen.song->awaitedUntil = Clock::now() + returnTime;
    }
    for (const auto& song : songs)
        lastTime = std::max ({ lastTime, song->turn, song->heardAt });
    startTimer (lookAgainMs);
}

/** Never twice the same, and never earlier than before, whatever somebody does to the clock. */
juce::int64 ProjectMixes::now()
{
    return lastTime = std::max (lastTime + 1, juce::Time::currentTimeMillis());
}

//======================================================================================================================
bool ProjectMixes::hasTrack (const SongPtr& song, const juce::String& track) const
{
    return hasPlugIn (song, plugIns, [&] (const auto& plugIn) { return plugIn.track == track; });
}

/** Nobody sees the second and third copy of an effect on a track. They do as the one does that is asked. */
bool ProjectMixes::hasSync (const ProjectPlugIn& plugIn) const
{
    if (! plugIn.decides())
        for (const auto& [name, other] : plugIns)
            if (other.decides() && other.song == plugIn.song && other.track == plugIn.track)
                return other.hasSync;
    return plugIn.hasSync;
}

/** Right after a start, also one that was when the last run ended. */
bool ProjectMixes::isOpen (const SongPtr& song) const
{
    const auto isLit = [this] (const auto& plugIn) { return hasSync (plugIn); };
    return hasPlugIn (song, plugIns, isLit) || (isGreeting() && hasPlugIn (song, away, isLit));
}

bool ProjectMixes::lives (const SongPtr& song) const
{
    return hasPlugIn (song, plugIns, [] (const auto&) { return true; });
}

ProjectMixes::Place ProjectMixes::findPlace (const Program& program, const PlugInNote& note) const
{
    const auto& words = note.words;
    Place place{ Place::elsewhere,
                 {},
                 words.instance.isNotEmpty() ? words.instance : StateOrigin::newName() };
    if (words.save.isEmpty())
        return place;
    if (const auto own = plugIns.find (note.plugIn); own != plugIns.end() && own->second.hasHad (words))
        return { Place::own, own->second.song, own->second.track };
    if (note.hasWoken) // its host has unfrozen the track, with a state of before
        for (const auto& song : songs)
            if (song->name == words.project && hasTrack (song, words.instance))
                return { Place::again, song, words.instance };
    for (const auto& [name, other] : plugIns)
        if (name != note.plugIn && other.brought == words.save && Clock::now() - other.broughtAt < aMoment)
            return { Place::again, other.song, other.track };
    for (const auto& [name, other] : plugIns)
        if (name != note.plugIn && other.state == words.save && other.isAsked)
            return { Place::copied, other.song, StateOrigin::newName() };

    const bool hasNoTime =
        StateWord::handedOutAt (words.save) == 0; // all tracks of such a file may look like one
    for (const auto& song : songs)
    {
        if (! lives (song))
            continue;
        for (const auto& [track, last] : song->removed)
            if (last == words.save && (! hasTrack (song, track) || hasNoTime))
                return { Place::returned, song, track };
        const bool isOfSameSave = around (song->handedOut).contains (StateWord::handedOutAt (words.save));
        if (lacks (song, words) && (isOfSameSave || isBeingOpened (program, song))
            && (place.song == nullptr || song->openedAt > place.song->openedAt))
            place = { Place::missing, song, words.instance };
    }
    return place;
}

/** Whether the track may still come: it isn't there, and nobody has removed it since the song was opened. */
bool ProjectMixes::lacks (const SongPtr& song, const StateOrigin& words) const
{
    const bool wasRemoved =
        song->removed.count (words.instance) != 0 && Clock::now() - song->openedAt >= aMoment;
    return ! wasRemoved && ! hasTrack (song, words.instance) && song->owns (words.project);
}

/** Hosts bring a song's states one right after the other, however long they took to save them. */
bool ProjectMixes::isBeingOpened (const Program& program, const SongPtr& song) const
{
    return opening.program == &program && opening.songs.count (song) != 0
           && Clock::now() - opening.last < betweenFiles;
}

/** Also one that this engine hasn't heard of yet: a new one, one whose mixer isn't recalled, or one from before a restart. Null
    for one that is owed something. */
ProjectMixes::PlugIn* ProjectMixes::find (Program& program, const PlugInNote& note)
{
    if (const auto known = plugIns.find (note.plugIn); known != plugIns.end())
        return &known->second;
    if (note.isOwed)
        return nullptr;

    songsHaveChanged();
    if (const auto back = away.find (note.plugIn); back != away.end())
    {
        greetingEnds = std::max (greetingEnds, Clock::now() + betweenSongs); // who was late isn't alone
        auto& plugIn = plugIns[note.plugIn] = { back->second, &program };
        away.erase (back);
        return &plugIn;
    }

    const auto& words = note.words;
    const bool isNew = words.save.isEmpty();
    auto place = findPlace (program, note);
    if (isNew)
        place.song = findSongOf (program);
    if (place.song == nullptr)
    {
        place.song = openSong (words);
        place.song->turn = note.hasSync && ! isNew ? 1 : 0;
    }
    auto& plugIn = settleIn (program, note, place);
    plugIn.hasSync = note.hasSync;
    plugIn.isNew = isNew;
    return &plugIn;
}

/** The one that had the mixer last, if the program has several. */
ProjectMixes::SongPtr ProjectMixes::findSongOf (const Program& program) const
{
    SongPtr found;
    for (const auto& [name, plugIn] : plugIns)
        if (plugIn.program == &program && (found == nullptr || plugIn.song->turn > found->turn))
            found = plugIn.song;
    return found;
}

/** Who gets the mixer when the song in front is closed. */
ProjectMixes::SongPtr ProjectMixes::findNext() const
{
    SongPtr next;
    for (const auto& song : songs)
        if (song != front && song->mix.isNotEmpty() && isOpen (song)
            && (next == nullptr || song->turn > next->turn))
            next = song;
    return next;
}

ProjectMixes::SongPtr ProjectMixes::openSong (const StateOrigin& words)
{
    const auto handedOut = StateWord::handedOutAt (words.save);
    const auto song = songs.emplace_back (std::make_shared<ProjectSong>());
    song->name = StateOrigin::newName();
    if (words.project.isNotEmpty())
        song->origins.add (words.project);
    song->handedOut = { handedOut, handedOut };
    song->openedAt = Clock::now();
    return song;
}

//======================================================================================================================
/** Whether the state comes from what is being opened. The tracks of one song may come however late: others take their time. */
bool ProjectMixes::isOfOpening (const Program& program, const PlugInNote& note, const Place& place) const
{
    if (opening.plugIns.count (note.plugIn) != 0 || opening.songs.count (front) == 0 || ! isFrontOpen())
        return false;
    const auto handedOut = StateWord::handedOutAt (note.words.save);
    const bool isOfSameSave = around (opening.handedOut).contains (handedOut);
    const auto pause = Clock::now() - opening.last;
    if (place.kind == Place::elsewhere) // two songs in one file
        return isOfSameSave && handedOut != 0 && pause < betweenFiles && ! isChanged();
    return opening.songs.count (place.song) != 0 && (isOfSameSave || isBeingOpened (program, place.song))
           && (place.kind == Place::own ? pause < aMoment
                                        : place.kind == Place::again || place.kind == Place::missing);
}

/** The session to build for a state; empty when the mixer has the right one. */
juce::String ProjectMixes::chooseMix (const PlugInNote& note, const Place& place, bool isPart,
                                      const juce::String& session) const
{
    if (note.hasWoken && place.song != nullptr) // its track was frozen
        return {};
    if (isPart)
    {
        const bool isNewer =
            StateWord::heardAt (note.words.save) > opening.heardAt && session != opening.session;
        return isNewer && (place.kind != Place::missing || ! isChanged()) ? session : juce::String();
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

    auto place = findPlace (program, note);
    const bool isOwn = place.kind == Place::own, isNew = place.song == nullptr;
    if (isOwn && note.hasWoken)
        return DMixer::kStatusOk;

    const bool isPart = isOfOpening (program, note, place), opensSong = place.opensSong();
    const auto mix = chooseMix (note, place, isPart, session);
    if (const auto own = plugIns.find (note.plugIn); own != plugIns.end() && ! isOwn)
        leave (own);
    if (isNew)
        place.song = openSong (note.words);
    if (mix.isNotEmpty())
    {
        if (const auto status = bringToFront (place.song, mix); status != DMixer::kStatusOk)
        {
            if (const auto own = plugIns.find (note.plugIn); own != plugIns.end())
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

    if (! isPart)
        opening = {};
    if (isPart || opensSong)
        noteOpening (program, note, place.song, isPart ? mix : session);
    opening.plugIns.insert (note.plugIn);
    settleIn (program, note, place).hasSync = true;
    return DMixer::kStatusOk;
}

/** The plug-in lives in that song from now on, with the state that it was brought. */
ProjectMixes::PlugIn& ProjectMixes::settleIn (Program& program, const PlugInNote& note, const Place& place)
{
    const auto& words = note.words;
    place.song->removed.erase (place.track);
    songsHaveChanged();
    return plugIns[note.plugIn] = {
        { place.song, place.track, words.save, words.instance }, &program, words.save, Clock::now()
    };
}

void ProjectMixes::noteOpening (const Program& program, const PlugInNote& note, const SongPtr& song,
                                const juce::String& built)
{
    const auto handedOut = StateWord::handedOutAt (note.words.save);
    if (opening.songs.empty())
    {
        opening.handedOut = song->handedOut = { handedOut, handedOut };
        song->openedAt = Clock::now();
    }
    if (built.isNotEmpty())
    {
        opening.heardAt = StateWord::heardAt (note.words.save);
        opening.session = built;
    }
    opening.program = &program;
    opening.songs.insert (song);
    opening.handedOut = with (opening.handedOut, handedOut);
    song->handedOut = with (song->handedOut, handedOut);
    opening.last = Clock::now();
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

    const auto known = plugIns.find (name);
    const auto song = known != plugIns.end() ? known->second.song : openSong ({});
    song->name = name;
    const auto status = bringToFront (song, session);
    if (status == DMixer::kStatusOk)
        plugIns[name] = { { song, name, {}, {}, true }, &program };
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
    if (! plugIn->isAsked && hasPlugIn (song, plugIns, isAskedFor))
        plugIn->track = StateOrigin::newName(); // it is on one of its own after all
    const auto time = now();
    plugIn->isAsked = true;
    plugIn->isNew = false;
    plugIn->state = StateWord::make (isPresent ? time : song->heardAt, time);
    songsHaveChanged();
    return isPresent ? PipeSession::save() : song->mix;
}

StateOrigin ProjectMixes::getWords (const PlugInNote& note) const
{
    const auto found = plugIns.find (note.plugIn);
    return found != plugIns.end()
               ? StateOrigin{ found->second.song->name, found->second.track, found->second.state }
               : StateOrigin();
}

//======================================================================================================================
void ProjectMixes::hear (Program& program, const PlugInNote& note)
{
    begin();
    auto known = plugIns.find (note.plugIn);
    if (note.verb == PlugInNote::Verb::goes)
    {
        if (known != plugIns.end())
            leave (known);
        return;
    }
    const auto& words = note.words;
    if (known != plugIns.end() && words.isKnown() && ! known->second.song->owns (words.project))
        leave (known); // it was brought another song's state, which isn't recalled
    auto* plugIn = find (program, note);
    if (plugIn == nullptr)
        return;
    if (words.save.isNotEmpty() && words.save != plugIn->state)
    {
        plugIn->state = plugIn->brought = words.save;
        plugIn->broughtAt = Clock::now();
        plugIn->isAsked = plugIn->isClicked = false;
    }
    else if (plugIn->hasSync != note.hasSync)
        plugIn->isClicked = true;
    if (note.verb == PlugInNote::Verb::takes)
        take (*plugIn);
    plugIn->hasSync = note.hasSync;
    mayHaveEnded (plugIn->song);
}

/** "Sync" was clicked. */
void ProjectMixes::take (PlugIn& plugIn)
{
    plugIn.hasSync = false;
    if (std::exchange (plugIn.isNew, false) && isOpen (plugIn.song))
        plugIn.song = openSong ({});
    plugIn.hasSync = plugIn.isClicked = true;
    if (plugIn.song != front && bringToFront (plugIn.song, plugIn.song->mix) != DMixer::kStatusOk)
        bringToFront (plugIn.song, {});
}

void ProjectMixes::programHasGone (Program& program)
{
    for (auto next = plugIns.begin(); next != plugIns.end();)
    {
        const auto plugIn = next++;
        if (plugIn->second.program != &program)
            continue;
        away[plugIn->first] = plugIn->second; // it may only have lost its link
        const auto song = plugIn->second.song;
        leave (plugIn);
        song->awaitedUntil = Clock::now() + betweenSongs;
    }
}

void ProjectMixes::leave (PlugIns::iterator entry)
{
    const auto plugIn = entry->second;
    plugIns.erase (entry);
    if (auto& last = plugIn.song->removed[plugIn.track]; plugIn.isAsked || last.isEmpty())
        last = plugIn.state;
    if (! lives (plugIn.song))
        plugIn.song->awaitedUntil = {};
    mayHaveEnded (plugIn.song);
    songsHaveChanged();
}

void ProjectMixes::mayHaveEnded (const SongPtr& song)
{
    if (song == front ? isOpen (song) : lives (song))
        return;
    const auto next = song == front ? findNext() : nullptr;
    const bool soundsTheSame = next != nullptr && next->mix == PipeSession::save(); // it was begun as it was
    song->endsAt = Clock::now() + (soundsTheSame ? 0s : betweenSongs);
    startTimer (lookAgainMs);

    // Somebody may touch it until it goes.
    if (auto* sessions = getSessionFileManager();
        sessions != nullptr && next != nullptr && ! lives (song) && isChanged())
    {
        sessions->SaveModifiedSession();
        DMixer::MixerTreeHasBeenModified (false);
    }
}

//======================================================================================================================
DMixer::Status ProjectMixes::bringToFront (const SongPtr& song, juce::String session)
{
    const auto loser = front;
    const bool isKept = loser != nullptr && loser != song && (lives (loser) || loser->isAwaited()),
               wasInFile = ! isChanged(), isOwnMix = session.isNotEmpty() && session == song->mix;
    const auto present = isKept ? PipeSession::save() : juce::String();
    if (session.isNotEmpty())
        if (const auto status = PipeSession::load (session, isKept); status != DMixer::kStatusOk)
            return status;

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

/** To the modified sessions, once. */
void ProjectMixes::copyUnsavedMix (ProjectSong& song)
{
    if (song.mix.isEmpty() || std::exchange (song.isMixInFile, true))
        return;
    if (auto* sessions = getSessionFileManager())
        sessions->KeepProjectMix (song.mix);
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
    if (front != nullptr && (isOpen (front) || Clock::now() < front->endsAt))
        return;
    while (const auto next = findNext())
    {
        if (! lives (next) || bringToFront (next, next->mix) == DMixer::kStatusOk)
            return;
        dropMix (*next);
    }
    if (front != nullptr && ! lives (front) && ! front->isAwaited())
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
    { return song != front && ! lives (song) && time >= song->endsAt; };
    const auto isGone = [&] (const SongPtr& song) { return isClosed (song) && time >= song->awaitedUntil; };
    for (const auto& song : songs)
        if (isGone (song))
            dropMix (*song);
        else if (isClosed (song))
            copyUnsavedMix (*song); // it may still come back
    for (auto plugIn = away.begin(); plugIn != away.end();)
        plugIn = plugIn->second.song->isAwaited() ? std::next (plugIn) : away.erase (plugIn);
    songs.erase (std::remove_if (songs.begin(), songs.end(), isGone), songs.end());

    if (mustWrite)
        write();
    tellAll();
    const auto mayEnd = [&] (const SongPtr& song)
    { return ! lives (song) || (song == front && ! isOpen (song) && time < song->endsAt); };
    if (! isGreeting() && std::none_of (songs.begin(), songs.end(), mayEnd))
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
    auto all = away;
    all.insert (plugIns.begin(), plugIns.end());
    SongShelf::write (songs, all);
}

void ProjectMixes::tellAll()
{
    for (auto& [name, plugIn] : plugIns)
    {
        const bool lacksMixer = front != nullptr && front != plugIn.song;
        if (plugIn.lacksMixer != lacksMixer)
            plugIn.program->tell ({ lacksMixer ? PlugInNote::Verb::lacks : PlugInNote::Verb::has, name });
        plugIn.lacksMixer = lacksMixer;
    }
}
