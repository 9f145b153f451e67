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

namespace
{
constexpr size_t mostCopies = 50;
constexpr auto extension = SessionFileManager::extension;

juce::File fileOf (const juce::String& name)
{
    return ModifiedSessions::getFolder().getChildFile (name + extension);
}

constexpr const char *printAttribute = "mixPrint", *alsoAttribute = "mixIsAlso";
} // namespace

juce::File ModifiedSessions::getFolder()
{
    return juce::File (ZTFolders::preferences()).getChildFile ("Modified");
}

void ModifiedSessions::keep (std::unique_ptr<juce::XmlElement> session, const juce::String& name, Also also)
{
    const auto* mix = name == ofProject ? session->getChildByName ("mixer_tree") : nullptr;
    const auto print = mix != nullptr ? getMixPrint (*mix) : 0;
    writeInTurn (std::move (session), { print, also },
                 [this, name, print]
                 {
                     const auto same = print != 0 ? findSame (print) : juce::File();
                     return same != juce::File() ? same : findUnused (name);
                 });
}

void ModifiedSessions::replace (std::unique_ptr<juce::XmlElement> session, const juce::String& name)
{
    writeInTurn (std::move (session), { 0, Also::inFile }, [name] { return fileOf (name); });
}

void ModifiedSessions::writeInTurn (std::unique_ptr<juce::XmlElement> session, const Facts& own,
                                    std::function<juce::File()> find)
{
    if (auto* settings = SessionDocument::getSettings (*session))
    {
        settings->setAttribute (printAttribute, juce::String (own.print));
        settings->setAttribute (alsoAttribute, int (own.also));
    }
    const ZTSrv_Client::StRequest nobodys (nullptr);
    DiskLine::join ({ [self = juce::WeakReference<ModifiedSessions> (this), find = std::move (find),
                       kept = std::make_shared<std::unique_ptr<juce::XmlElement>> (std::move (session))]
                      {
                          if (self != nullptr)
                              self->write (std::move (*kept), find());
                      } });
}

void ModifiedSessions::write (std::unique_ptr<juce::XmlElement> session, const juce::File& copy)
{
    held.erase (copy.getFullPathName());
    if (const auto* settings = SessionDocument::getSettings (*session))
        facts[copy.getFullPathName()] = { settings->getStringAttribute (printAttribute).getLargeIntValue(),
                                          Also (settings->getIntAttribute (alsoAttribute)) };
    dateEarlierOnes();
    if (! SessionDocument::write (*session, copy))
    {
        std::fprintf (
            stderr,
            "The session with unsaved changes can't be written to %s. It stays in the list of modified "
            "sessions, and is written as soon as that is possible.\n",
            copy.getFullPathName().toRawUTF8());
        held[copy.getFullPathName()] = { std::move (session), juce::Time::getCurrentTime() };
    }

    // The file now holds another session than the one being opened from it.
    if (copy == opened)
        opened = juce::File();

    reduce();
    DMixer::GetRoot()->SetModifiedSession (copy.getFileNameWithoutExtension());
}

bool ModifiedSessions::isThere (const juce::File& copy) const
{
    return held.count (copy.getFullPathName()) != 0 || copy.exists();
}

juce::File ModifiedSessions::findUnused (const juce::String& name) const
{
    auto copy = fileOf (name);
    for (int number = 2; isThere (copy) || copy == fileOf (ofProject); ++number)
        copy = fileOf (name + " (" + juce::String (number) + ")");
    return copy;
}

/** Those of older software say nothing, and count as the only ones. */
const ModifiedSessions::Facts& ModifiedSessions::getFacts (const juce::File& copy)
{
    const auto [found, isNew] = facts.try_emplace (copy.getFullPathName());
    if (! isNew)
        return found->second;

    constexpr int startBytes = 2000; // the settings come first, and their element may have a path
    juce::MemoryBlock start;
    if (juce::FileInputStream file (copy); file.openedOk())
        file.readIntoMemoryBlock (start, startBytes);
    const auto text = start.toString();
    const auto read = [&] (const char* attribute) {
        return text.fromFirstOccurrenceOf (juce::String (attribute) + "=\"", false, false).getLargeIntValue();
    };
    if (text.contains (alsoAttribute))
        found->second = { read (printAttribute),
                          Also (juce::jlimit<juce::int64> (0, 2, read (alsoAttribute))) };
    return found->second;
}

juce::File ModifiedSessions::findSame (juce::int64 print)
{
    for (const auto& copy : list())
        if (getFacts (copy).print == print)
            return copy;
    return {};
}

/** Where somebody has set the clock back, they would count as newer than the one that comes now, which then had to go. */
void ModifiedSessions::dateEarlierOnes() const
{
    auto next = juce::Time::getCurrentTime();
    for (const auto& copy : list())
    {
        next -= juce::RelativeTime::seconds (1);
        if (copy.getLastModificationTime() > next)
            copy.setLastModificationTime (next);
    }
}

void ModifiedSessions::reduce()
{
    auto copies = list();
    copies.erase (std::remove (copies.begin(), copies.end(), opened), copies.end());
    if (copies.size() > mostCopies)
        std::stable_sort (copies.begin() + 1, copies.end(),
                          [this] (const auto& a, const auto& b)
                          { return getFacts (a).also > getFacts (b).also; });
    for (size_t i = mostCopies; i < copies.size(); ++i)
        remove (copies[i]);
}

void ModifiedSessions::remove (const juce::File& copy)
{
    held.erase (copy.getFullPathName());
    facts.erase (copy.getFullPathName());
    copy.deleteFile();
}

void ModifiedSessions::writeHeld()
{
    for (auto copy = held.begin(); copy != held.end();)
        copy = SessionDocument::write (*copy->second.session, juce::File (copy->first)) ? held.erase (copy)
                                                                                        : std::next (copy);
}

std::vector<juce::File> ModifiedSessions::list() const
{
    std::vector<juce::File> copies;
    for (const auto& file :
         getFolder().findChildFiles (juce::File::findFiles, false, "*" + juce::String (extension)))
        copies.push_back (file);
    for (const auto& [path, copy] : held)
        if (! juce::File (path).existsAsFile())
            copies.emplace_back (path);

    const auto age = [this] (const juce::File& file)
    { return std::make_pair (-getTime (file).toMilliseconds(), file.getFileName()); };
    std::sort (copies.begin(), copies.end(),
               [&] (const auto& a, const auto& b) { return age (a) < age (b); });
    return copies;
}

juce::Time ModifiedSessions::getTime (const juce::File& copy) const
{
    const auto found = held.find (copy.getFullPathName());
    return found != held.end() ? found->second.time : copy.getLastModificationTime();
}

juce::File ModifiedSessions::find (const juce::String& name) const
{
    const auto copy = FindNamedFile (getFolder(), name, extension);
    return copy.existsAsFile() || held.count (copy.getFullPathName()) != 0 ? copy : juce::File();
}

std::unique_ptr<juce::XmlElement> ModifiedSessions::readHeld (const juce::File& copy) const
{
    const auto found = held.find (copy.getFullPathName());
    return found != held.end() ? std::make_unique<juce::XmlElement> (*found->second.session) : nullptr;
}

//======================================================================================================================
ModifiedSessions::StOpening::StOpening (ModifiedSessions& sessions, const juce::File& f)
    : file (f), present (sessions.opened), opening (sessions.opened, f)
{
}

bool ModifiedSessions::StOpening::isOfCopy() const
{
    return present == file && file.getParentDirectory() == getFolder();
}
