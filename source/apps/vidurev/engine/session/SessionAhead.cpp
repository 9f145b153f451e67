#include "engine/session/SessionAhead.h"

#include "engine/session/ModifiedSessions.h"
#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTSafeParser.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTSessionFolder.h"
#include "shared/ZTSnapshotUtils.h"

namespace
{
SessionAhead* opening = nullptr;

juce::File findSnapshots() { return ZTSnapshotUtils::getSnapshotsFolder (false); }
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
        return { std::move (set), {}, {}, true };
    return open ([=] { return FindNamedFile (folder(), name, SessionFileManager::extension); },
                 std::move (set));
}

std::optional<std::unique_ptr<juce::XmlElement>> SessionAhead::take (const juce::File& file)
{
    if (opening == nullptr || opening->file != file)
        return std::nullopt;
    return std::move (std::exchange (opening, nullptr)->document);
}
