#include "engine/session/SessionAhead.h"

#include "engine/session/SessionFileManager.h"
#include "platform/app/ZTSafeParser.h"
#include "shared/ZTNamedFile.h"
#include "shared/ZTSessionFolder.h"
#include "shared/ZTSnapshotUtils.h"

namespace
{
std::shared_future<void> lastRead;
std::shared_ptr<SessionAhead> opening;

juce::File findSnapshots() { return ZTSnapshotUtils::getSnapshotsFolder (false); }
} // namespace

SessionAhead::SessionAhead (FindFolder f, const juce::String& n)
    : findFolder (f), name (n), before (std::exchange (lastRead, isRead))
{
}

std::shared_ptr<SessionAhead> SessionAhead::of (DMixer::Property property, const juce::String& name)
{
    const auto folder = property == kPropSnapshot      ? findSnapshots
                        : property == kPropSessionFile ? GetSessionsFolder
                                                       : nullptr;
    return std::shared_ptr<SessionAhead> (folder != nullptr ? new SessionAhead (folder, name) : nullptr);
}

void SessionAhead::read()
{
    if (before.valid())
        before.wait();
    file = FindNamedFile (findFolder(), name, SessionFileManager::extension);
    if (file != juce::File())
        document = ZTSafeParser::parseXmlFile (file);
    promise.set_value();
}

SessionAhead::StOpening::StOpening (std::shared_ptr<SessionAhead> file) : present (opening, std::move (file))
{
}

std::optional<std::unique_ptr<juce::XmlElement>> SessionAhead::take (const juce::File& file)
{
    const auto read =
        opening != nullptr && opening->file == file ? std::exchange (opening, nullptr) : nullptr;
    return read != nullptr ? std::make_optional (std::move (read->document)) : std::nullopt;
}
