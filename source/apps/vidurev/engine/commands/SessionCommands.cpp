#include "engine/commands/MixerTypeArgument.h"
#include "engine/commands/PostCommandFamilies.h"
#include "engine/session/SessionFileManager.h"
#include "interface/ZTK2Models.h"
#include "platform/ZTSafeName.h"

namespace
{
/** A command for the session manager, which is there as long as the application object. */
class SessionCommand : public CMxPostCommand
{
public:
    using CMxPostCommand::CMxPostCommand;

    DMixer::Status execute (juce::var& in, juce::var&) final
    {
        auto* sessions = getSessionFileManager();
        return sessions != nullptr ? run (*sessions, in) : DMixer::kStatusNotFound;
    }

protected:
    virtual DMixer::Status run (SessionFileManager&, const juce::var& in) = 0;

    /** A user who changed their mind is no failure. */
    static DMixer::Status toStatus (SessionFileManager::SaveResult result)
    {
        return result == SessionFileManager::SaveResult::failed ? DMixer::kStatusBadXml : DMixer::kStatusOk;
    }
};

class CMxSaveSession : public SessionCommand
{
public:
    CMxSaveSession() : SessionCommand ("SaveSession") {}

    DMixer::Status run (SessionFileManager& sessions, const juce::var&) override
    {
        return toStatus (sessions.TrySave());
    }
};

class CMxSaveSessionAs : public SessionCommand
{
public:
    CMxSaveSessionAs() : SessionCommand ("SaveSessionAs", { { "name", "<name>" } }) {}

    DMixer::Status run (SessionFileManager& sessions, const juce::var& in) override
    {
        const auto name = in["name"].isString() ? in["name"].toString() : juce::String();
        if (name.isNotEmpty() && ! ZTSafeName::isSafe (name.toStdString()))
            return DMixer::kStatusNotFound;
        return toStatus (sessions.TrySaveAs (name));
    }
};

class CMxOpenSession : public SessionCommand
{
public:
    CMxOpenSession() : SessionCommand ("OpenSession") {}

    DMixer::Status run (SessionFileManager& sessions, const juce::var&) override
    {
        sessions.Open();
        return DMixer::kStatusOk;
    }
};

class CMxNewSession : public SessionCommand
{
public:
    CMxNewSession() : SessionCommand ("NewSession") {}

    void getCommandInfo (juce::var& info) const override
    {
        info.getDynamicObject()->setProperty ("type", MixerTypeArgument::description());
    }

    DMixer::Status run (SessionFileManager& sessions, const juce::var& in) override
    {
        sessions.New (MixerTypeArgument::read (in["type"], kMixerTypeNone));
        return DMixer::kStatusOk;
    }
};

class CMxSaveLastUsedSession : public SessionCommand
{
public:
    CMxSaveLastUsedSession() : SessionCommand ("SaveLastUsedSession") {}

    DMixer::Status run (SessionFileManager& sessions, const juce::var&) override
    {
        return sessions.SaveLastUsedSession() ? DMixer::kStatusOk : DMixer::kStatusBadXml;
    }
};
} // namespace

void PostCommands::addSessionCommands (List& list)
{
    add<CMxSaveSession, CMxSaveSessionAs, CMxOpenSession, CMxNewSession, CMxSaveLastUsedSession> (list);
}
