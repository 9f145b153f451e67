#include "server/pipe/SongShelf.h"

#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "vocabulary/StateOrigin.h"

namespace
{
juce::File folder() { return juce::File (ZTFolders::preferences()).getChildFile ("Songs"); }
juce::File list() { return folder().getChildFile ("Songs.xml"); }
juce::File mixOf (const juce::String& song) { return folder().getChildFile (song + ".xml"); }
juce::File savedOf (const juce::String& song) { return folder().getChildFile (song + " saved.xml"); }

bool writeText (const juce::File& file, const juce::String& text)
{
    return ZTFileOps::writeWhole (file.getFullPathName().toStdString(), text.toStdString());
}

/** A file without a mix goes. */
void keep (const juce::File& file, const juce::String& mix)
{
    if (mix.isEmpty())
        file.deleteFile();
    else if (! writeText (file, mix))
        std::fprintf (
            stderr,
            "The mix of a song that waits for the mixer can't be written to %s. It is kept until the "
            "mixer engine ends.\n",
            folder().getFullPathName().toRawUTF8());
}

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
    writeText (list(), rows.toString());
}

void SongShelf::keepMix (const ProjectSong& song) { keep (mixOf (song.name), song.mix); }
void SongShelf::keepSaved (const ProjectSong& song) { keep (savedOf (song.name), song.saved); }
