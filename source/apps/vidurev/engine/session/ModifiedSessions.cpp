/*
 * Keeps copies of sessions with unsaved changes in a folder of their own, and in memory those that
 * can't be written there. Keeping, replacing and removing the opened copy go through the disk
 * line, and then the name of the copy concerned, or of the newest one left, is announced at the
 * root. The maps of facts and held sessions and the opened copy are shared under one lock. It
 * can't be taken twice by one thread, so let go of it before calling another method that takes it.
 */
#include "engine/session/ModifiedSessions.h"

#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"
#include "engine/session/DiskLine.h"
#include "engine/session/MixPrint.h"
#include "engine/session/SessionDocument.h"
#include "engine/session/SessionFileManager.h"
#include "platform/ZTFolders.h"
#include "server/tree/ZTSrv_Client.h"
#include "shared/ZTNamedFile.h"

#include <algorithm>
#include <set>

namespace
{
constexpr size_t mostCopies = 50;
constexpr auto extension = SessionFileManager::extension;

juce::File fileOf (const juce::String& name)
{
    return ModifiedSessions::getFolder().getChildFile (name + extension);
}

// write() puts these into the session's settings, and getFacts() finds them again by searching the
// text for their names.
constexpr const char *printAttribute = "mixPrint", *alsoAttribute = "mixIsAlso";
} // namespace

juce::File ModifiedSessions::getFolder()
{
    return juce::File (ZTFolders::preferences()).getChildFile ("Modified");
}

namespace
{
/** Has it done in its turn, for nobody in particular. */
void doInTurn (
    std::function<void()> work, std::function<void()> done = [] {})
{
    const ZTSrv_Client::StRequest nobodys (nullptr);
    DiskLine::join ({ std::move (done), [work = std::move (work)] { return work; } });
}

// An empty file gives an empty name, as when no copy is left.
void announce (const juce::File& copy)
{
    if (auto* root = DMixer::GetRoot())
        root->SetModifiedSession (copy.getFileNameWithoutExtension());
}

using Session = std::shared_ptr<std::unique_ptr<juce::XmlElement>>;
} // namespace

// The place is found only when the work runs, so both callbacks share a pointer to it: the work
// fills it in, and the announcement reads it. The session sits in a shared pointer because a
// std::function must be copyable, which a unique_ptr is not.
void ModifiedSessions::keep (std::unique_ptr<juce::XmlElement> session, const juce::String& name, Also also,
                             std::function<juce::int64()> printInFile)
{
    const auto copy = std::make_shared<juce::File>();
    const auto write = [=, self = shared_from_this(), kept = Session (new auto(std::move (session)))]
    {
        const auto* mix = (*kept)->getChildByName ("mixer_tree");
        Facts own{ mix != nullptr ? getMixPrint (*mix) : 0, also };
        // This has to be settled before findPlace(), which goes by it when it looks for a copy to
        // use again.
        if (printInFile != nullptr && printInFile() == own.print)
            own.also = Also::inFile;
        *copy = self->findPlace (name, own);
        self->write (std::move (*kept), own, *copy);
    };
    doInTurn (write, [copy] { announce (*copy); });
}

// Unlike keep(), this writes to the very file of that name, whatever is there, and looks for no
// other place.
void ModifiedSessions::replace (std::unique_ptr<juce::XmlElement> session, const juce::String& name)
{
    const auto copy = fileOf (name);
    const auto write = [=, self = shared_from_this(), kept = Session (new auto(std::move (session)))] {
        self->write (std::move (*kept), { 0, Also::inFile }, copy);
    };
    doInTurn (write, [copy] { announce (copy); });
}

void ModifiedSessions::write (std::unique_ptr<juce::XmlElement> session, const Facts& own,
                              const juce::File& copy)
{
    const auto path = copy.getFullPathName();
    // The facts go into the document before it is written, so that a later run can read them from
    // the file.
    if (auto* settings = SessionDocument::getSettings (*session))
    {
        settings->setAttribute (printAttribute, juce::String (own.print));
        settings->setAttribute (alsoAttribute, int (own.also));
    }
    dateEarlierOnes();
    const bool isWritten = SessionDocument::write (*session, copy);
    if (! isWritten)
        std::fprintf (
            stderr,
            "The session with unsaved changes can't be written to %s. It stays in the list of modified "
            "sessions, and is written as soon as that is possible.\n",
            path.toRawUTF8());
    {
        const std::lock_guard<std::mutex> guard (lock);
        facts[path] = own;
        // An earlier version in memory is dropped in any case. If writing failed, the new one
        // takes its place with the present time, as there may be no file to tell it.
        held.erase (path);
        if (! isWritten)
            held[path] = { std::move (session), juce::Time::getCurrentTime() };
        // The copy now has other content than what was opened, so removeOpened() must not delete
        // it.
        if (copy == opened)
            opened = juce::File();
    }
    reduce();
}

bool ModifiedSessions::isHeld (const juce::File& copy) const
{
    const std::lock_guard<std::mutex> guard (lock);
    return held.count (copy.getFullPathName()) != 0;
}

// With "Mix" and "Mix (2)" there already, the next is "Mix (3)". A copy that is only in memory
// takes up its name as well, and the project's own name is never given out here.
juce::File ModifiedSessions::findUnused (const juce::String& name) const
{
    auto copy = fileOf (name);
    for (int number = 2; copy.exists() || isHeld (copy) || copy == fileOf (ofProject); ++number)
        copy = fileOf (name + " (" + juce::String (number) + ")");
    return copy;
}

/** Those of older software say nothing, and count as the only ones. */
ModifiedSessions::Facts ModifiedSessions::getFacts (const juce::File& copy)
{
    const auto path = copy.getFullPathName();
    {
        const std::lock_guard<std::mutex> guard (lock);
        if (const auto found = facts.find (path); found != facts.end())
            return found->second;
    }

    // Only the start is read, as text, which spares parsing a whole session. The number ends at
    // the closing quote, and the second value is limited to 0 to 2, whatever the file says.
    constexpr int startBytes = 2000; // the settings come first, and their element may have a path
    juce::MemoryBlock start;
    if (juce::FileInputStream file (copy); file.openedOk())
        file.readIntoMemoryBlock (start, startBytes);
    const auto text = start.toString();
    const auto read = [&] (const char* attribute) {
        return text.fromFirstOccurrenceOf (juce::String (attribute) + "=\"", false, false).getLargeIntValue();
    };
    Facts found;
    if (text.contains (alsoAttribute))
        found = { read (printAttribute), Also (juce::jlimit<juce::int64> (0, 2, read (alsoAttribute))) };
    const std::lock_guard<std::mutex> guard (lock);
    return facts[path] = found;
}

/** The same mix may have been nowhere else before. */
juce::File ModifiedSessions::findPlace (const juce::String& name, Facts& own)
{
    // A copy is used again only if both mixes have the same print and both pass this test. The
    // higher of the two ranks is kept, so the copy doesn't become easier to remove by being
    // written again.
    const auto isOnlyOne = [] (const juce::String& copy, const Facts& its)
    { return its.also == Also::withUnit || copy.startsWith (ofProject) || copy.startsWith (unnamed); };
    if (isOnlyOne (name, own))
        for (const auto& copy : list())
            if (const auto there = getFacts (copy);
                there.print == own.print && isOnlyOne (copy.getFileName(), there))
            {
                own.also = std::max (own.also, there.also);
                return copy;
            }
    return findUnused (name);
}

/** Where somebody has set the clock back, they would count as newer than the one that comes now, which then had to go. */
void ModifiedSessions::dateEarlierOnes() const
{
    auto next = juce::Time::getCurrentTime();
    for (const auto& copy : list())
    {
        // The list begins with the newest. If it is 12:00:00 and two copies say 12:05 and 12:04,
        // they get 11:59:59 and 11:59:58, so their order stays; one from 11:00 is left alone.
        next -= juce::RelativeTime::seconds (1);
        if (copy.getLastModificationTime() > next)
            copy.setLastModificationTime (next);
    }
}

/** Removes some when there are too many, and never the newest one. */
void ModifiedSessions::reduce()
{
    auto copies = list();
    {
        const std::lock_guard<std::mutex> guard (lock);
        copies.erase (std::remove (copies.begin(), copies.end(), opened), copies.end());
    }
    // The newest stays in front, outside the sorting. The others go by rank, and among equals the
    // newer ones come first, so with 52 copies the two at the end are the oldest of the lowest
    // rank. The opened copy is neither counted nor removed.
    if (copies.size() > mostCopies)
        std::stable_sort (copies.begin() + 1, copies.end(),
                          [this] (const auto& a, const auto& b)
                          { return getFacts (a).also > getFacts (b).also; });
    for (size_t i = mostCopies; i < copies.size(); ++i)
        remove (copies[i]);
}

void ModifiedSessions::remove (const juce::File& copy)
{
    copy.deleteFile();
    // The facts go, too, or a later copy with this name would be judged by them.
    const std::lock_guard<std::mutex> guard (lock);
    held.erase (copy.getFullPathName());
    facts.erase (copy.getFullPathName());
}

void ModifiedSessions::writeHeld()
{
    const auto write = [self = shared_from_this()]
    {
        // Copies that aren't held give no session and are skipped. One that still can't be written
        // stays in memory for the next attempt.
        for (const auto& copy : self->list())
            if (const auto session = self->readHeld (copy);
                session != nullptr && SessionDocument::write (*session, copy))
            {
                const std::lock_guard<std::mutex> guard (self->lock);
                self->held.erase (copy.getFullPathName());
            }
    };
    const bool isAnyHeld = [this]
    {
        const std::lock_guard<std::mutex> guard (lock);
        return ! held.empty();
    }();
    if (isAnyHeld)
        doInTurn (write);
}

std::vector<juce::File> ModifiedSessions::list() const
{
    // A held copy may also have an older file under its name; the set lists it once.
    std::set<juce::File> files;
    for (const auto& file :
         getFolder().findChildFiles (juce::File::findFiles, false, "*" + juce::String (extension)))
        files.insert (file);
    {
        const std::lock_guard<std::mutex> guard (lock);
        for (const auto& copy : held)
            files.emplace (copy.first);
    }

    std::vector<std::tuple<juce::int64, juce::String, juce::File>> byAge;
    // The negated time puts the newest first, and the name decides between equal times.
    for (const auto& file : files)
        byAge.emplace_back (-getTime (file).toMilliseconds(), file.getFileName(), file);
    std::sort (byAge.begin(), byAge.end());
    std::vector<juce::File> copies;
    for (const auto& copy : byAge)
        copies.push_back (std::get<juce::File> (copy));
    return copies;
}

juce::Time ModifiedSessions::getTime (const juce::File& copy) const
{
    {
        // For a held copy the time in memory counts, even if an older file is there.
        const std::lock_guard<std::mutex> guard (lock);
        if (const auto found = held.find (copy.getFullPathName()); found != held.end())
            return found->second.time;
    }
    return copy.getLastModificationTime();
}

juce::File ModifiedSessions::find (const juce::String& name) const
{
    const auto copy = FindNamedFile (getFolder(), name, extension);
    return isHeld (copy) || copy.existsAsFile() ? copy : juce::File();
}

std::unique_ptr<juce::XmlElement> ModifiedSessions::readHeld (const juce::File& copy) const
{
    const std::lock_guard<std::mutex> guard (lock);
    const auto found = held.find (copy.getFullPathName());
    // The caller gets a copy of its own, since the held one may be dropped as soon as the lock is
    // released.
    return found != held.end() ? std::make_unique<juce::XmlElement> (*found->second.session) : nullptr;
}

void ModifiedSessions::open (const juce::File& file)
{
    const std::lock_guard<std::mutex> guard (lock);
    // From here on reduce() spares this copy, until it is written anew or removeOpened() takes the
    // mark away.
    opened = file;
}

void ModifiedSessions::removeOpened (std::function<bool()> isElsewhere)
{
    const auto newest = std::make_shared<juce::File>();
    doInTurn (
        [self = shared_from_this(), newest, isElsewhere = std::move (isElsewhere)]
        {
            const auto copy = [&]
            {
                const std::lock_guard<std::mutex> guard (self->lock);
                // The mark is cleared whether or not the copy goes. The copy is deleted only if
                // the caller confirms that its content is elsewhere, which is asked without
                // holding the lock.
                return std::exchange (self->opened, juce::File());
            }();
            if (copy != juce::File() && isElsewhere())
                self->remove (copy);
            if (const auto left = self->list(); ! left.empty())
                *newest = left.front();
        },
        [newest] { announce (*newest); });
}
