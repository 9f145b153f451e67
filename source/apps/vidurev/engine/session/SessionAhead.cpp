#include "engine/session/SessionAhead.h"

#include "engine/commands/CMxSaveIOMapPreset.h"
#include "engine/session/ModifiedSessions.h"
#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/ZTFileOps.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTPlugInFiles.h"
#include "shared/ZTSessionFolder.h"
#include "shared/ZTSnapshotUtils.h"

namespace
{
SessionAhead* opening = nullptr;

juce::File findSnapshots() { return ZTSnapshotUtils::getSnapshotsFolder (false); }

/** A disk that has slept takes its time for a preset. What has just been read here, the message thread has at once. */
void wakeDiskFor (DMixer::Property property, const juce::String& name)
{
    juce::Array<juce::File> files;
    if (property == kPropIOMapPreset)
        files.add (CMxSaveIOMapPreset::getPresetFile (name));
    else if (property == kPropPreset)
        for (const auto& plugIn :
             ZTPlugInFiles::Presets().findChildFiles (juce::File::findDirectories, false))
            for (const auto* ending : { ".fxp", ".ztkchannel" })
                files.add (FindNamedFile (plugIn, name, ending));

    constexpr size_t moreThanPresetsTake = 256 << 20;
    std::string ignored;
    for (const auto& file : files)
        if (file != juce::File())
            ZTFileOps::readWhole (file.getFullPathName().toStdString(), moreThanPresetsTake, ignored);
}
} // namespace

DiskLine::Request SessionAhead::open (FindFile find, DiskLine::Work work)
{
    const auto session = std::make_shared<SessionAhead>();
    const auto read = [=]
    {
        session->file = find();
        if (session->file != juce::File())
            session->document = ZTSafeParser::parseXmlFile (session->file);
    };
    const auto open = [=]
    {
        const juce::ScopedValueSetter<SessionAhead*> present (opening, session.get());
        work();
    };
    return { open, {}, read, true };
}

DiskLine::Request SessionAhead::open (const juce::File& file, DiskLine::Work work)
{
    return open ([file] { return file; }, std::move (work));
}

DiskLine::Request SessionAhead::open (DMixer::Property property, const juce::String& name, DiskLine::Work set)
{
    const auto folder = property == kPropSnapshot           ? findSnapshots
                        : property == kPropSessionFile      ? GetSessionsFolder
                        : property == kPropModifiedSessions ? ModifiedSessions::getFolder
                                                            : nullptr;
    if (folder == nullptr)
        return { std::move (set), [=] { return [=] { wakeDiskFor (property, name); }; }, {}, true };
    return open ([=] { return FindNamedFile (folder(), name, SessionFileManager::extension); },
                 std::move (set));
}

std::optional<std::unique_ptr<juce::XmlElement>> SessionAhead::take (const juce::File& file)
{
    if (opening == nullptr || opening->file != file)
        return std::nullopt;
    return std::move (std::exchange (opening, nullptr)->document);
}
