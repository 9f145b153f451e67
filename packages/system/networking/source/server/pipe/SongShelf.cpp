#include "server/pipe/SongShelf.h"

#include "platform/app/ZTBackground.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "vocabulary/StateOrigin.h"

#include <condition_variable>
#include <list>
#include <mutex>

namespace
{
juce::File folder() { return juce::File (ZTFolders::preferences()).getChildFile ("Songs"); }
juce::File list() { return folder().getChildFile ("Songs.xml"); }
juce::File mixOf (const juce::String& song) { return folder().getChildFile (song + ".xml"); }
juce::File savedOf (const juce::String& song) { return folder().getChildFile (song + " saved.xml"); }
juce::File openedOf (const juce::String& song) { return folder().getChildFile (song + " opened.xml"); }

/** Writes texts one after the other. Of those of one file only the newest counts; an empty one removes it. */
class Writer
{
public:
    static Writer& get()
    {
        static auto& writer = *new Writer; // programs write late
        return writer;
    }

    void write (const juce::File& file, std::string text)
    {
        const std::lock_guard<std::mutex> guard (lock);
        const auto path = file.getFullPathName().toStdString();
        texts.remove_if ([&] (const auto& older) { return older.first == path; });
        texts.emplace_back (path, std::move (text));
        if (! std::exchange (isAtWork, true))
            ZTBackground::wait ([this] { writeAll(); });
    }

    void awaitAll()
    {
        std::unique_lock<std::mutex> guard (lock);
        isDone.wait (guard, [this] { return ! isAtWork; });
    }

private:
    void writeAll()
    {
        std::unique_lock<std::mutex> guard (lock);
        while (! texts.empty())
        {
            const auto [path, text] = std::move (texts.front());
            texts.pop_front();
            guard.unlock();
            writeNow (path, text);
            guard.lock();
        }
        isAtWork = false;
        isDone.notify_all();
    }

    static void writeNow (const std::string& path, const std::string& text)
    {
        if (text.empty())
            std::remove (path.c_str());
        else if (! ZTFileOps::writeWhole (path, text))
            std::fprintf (stderr,
                          "%s can't be written. What recording projects have of the mixer is kept until the "
                          "mixer engine ends.\n",
                          path.c_str());
    }

    std::mutex lock;
    std::list<std::pair<std::string, std::string>> texts; ///< by their files
    bool isAtWork = false;
    std::condition_variable isDone;
};

constexpr std::pair<const char*, bool ProjectPlugIn::*> flags[] = { { "sync", &ProjectPlugIn::hasSync },
                                                                    { "asked", &ProjectPlugIn::isAsked },
                                                                    { "clicked", &ProjectPlugIn::isClicked },
                                                                    { "new", &ProjectPlugIn::isNew },
                                                                    { "opened", &ProjectPlugIn::isOpened } };

juce::int64 numberIn (const juce::XmlElement& row, const char* name)
{
    return row.getStringAttribute (name).getLargeIntValue();
}

ProjectSongPtr readSong (const juce::XmlElement& row)
{
    auto song = std::make_shared<ProjectSong>();
    song->name = row.getStringAttribute ("name");
    song->origins.addTokens (row.getStringAttribute ("origins"), false);
    song->handedOut = { numberIn (row, "first"), numberIn (row, "last") };
    song->turn = numberIn (row, "turn");
    song->heardAt = numberIn (row, "heard");
    song->isMixInFile = row.getBoolAttribute ("in_file");
    song->savedAt = numberIn (row, "saved");
    song->mayBeOthers = row.getBoolAttribute ("others");
    song->found = numberIn (row, "found");
    for (const auto* gone : row.getChildWithTagNameIterator ("removed"))
        song->removed[gone->getStringAttribute ("track")] = gone->getStringAttribute ("state");
    return song;
}
} // namespace

std::vector<ProjectSongPtr> SongShelf::read (ProjectPlugIns& plugIns)
{
    finish();
    std::vector<ProjectSongPtr> songs;
    const auto rows = ZTSafeParser::parseXmlFile (list());
    if (rows == nullptr)
        return songs;
    for (const auto* row : rows->getChildIterator())
    {
        const auto song = readSong (*row);
        if (! StateOrigin::isName (song->name))
            continue;
        song->mix = mixOf (song->name).loadFileAsString();
        song->saved = savedOf (song->name).loadFileAsString();
        song->opened = openedOf (song->name).loadFileAsString();
        for (const auto* living : row->getChildWithTagNameIterator ("plug_in"))
        {
            auto& plugIn = plugIns[living->getStringAttribute ("name")];
            plugIn = { song, living->getStringAttribute ("track"), living->getStringAttribute ("state"),
                       living->getStringAttribute ("model") };
            for (const auto& [name, flag] : flags)
                plugIn.*flag = living->getBoolAttribute (name);
        }
        songs.push_back (song);
    }
    return songs;
}

void SongShelf::write (const std::vector<ProjectSongPtr>& songs, const ProjectPlugIns& plugIns)
{
    juce::XmlElement rows ("songs");
    for (const auto& song : songs)
    {
        auto* row = rows.createNewChildElement ("song");
        row->setAttribute ("name", song->name);
        row->setAttribute ("origins", song->origins.joinIntoString (" "));
        row->setAttribute ("first", juce::String (song->handedOut.getStart()));
        row->setAttribute ("last", juce::String (song->handedOut.getEnd()));
        row->setAttribute ("turn", juce::String (song->turn));
        row->setAttribute ("heard", juce::String (song->heardAt));
        row->setAttribute ("in_file", song->isMixInFile ? 1 : 0);
        row->setAttribute ("saved", juce::String (song->savedAt));
        row->setAttribute ("others", song->mayBeOthers ? 1 : 0);
        row->setAttribute ("found", juce::String (song->found));
        for (const auto& [track, state] : song->removed)
        {
            auto* gone = row->createNewChildElement ("removed");
            gone->setAttribute ("track", track);
            gone->setAttribute ("state", state);
        }
        for (const auto& [name, plugIn] : plugIns)
        {
            if (plugIn.song != song)
                continue;
            auto* living = row->createNewChildElement ("plug_in");
            living->setAttribute ("name", name);
            living->setAttribute ("track", plugIn.track);
            living->setAttribute ("state", plugIn.state);
            living->setAttribute ("model", plugIn.model);
            for (const auto& [attribute, flag] : flags)
                if (plugIn.*flag)
                    living->setAttribute (attribute, 1);
        }
    }
    Writer::get().write (list(), rows.toString().toStdString());
}

void SongShelf::keepMix (const ProjectSong& song)
{
    Writer::get().write (mixOf (song.name), song.mix.toStdString());
}

void SongShelf::keepSaved (const ProjectSong& song)
{
    Writer::get().write (savedOf (song.name), song.saved.toStdString());
}

void SongShelf::keepOpened (const ProjectSong& song)
{
    Writer::get().write (openedOf (song.name), song.opened.toStdString());
}

void SongShelf::finish() { Writer::get().awaitAll(); }
