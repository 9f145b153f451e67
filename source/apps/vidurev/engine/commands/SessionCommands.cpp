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
    explicit SessionCommand (const juce::String& name, Disk disk = Disk::needed)
        : CMxPostCommand (name, {}, disk)
    {
    }

    DMixer::Status execute (juce::var& in, juce::var&) final
    {
        auto* sessions = getSessionFileManager();
        return sessions != nullptr ? run (*sessions, in) : DMixer::kStatusNotFound;
    }

protected:
    virtual DMixer::Status run (SessionFileManager&, const juce::var& in) = 0;
};

class CMxSaveSession : public CMxDiskCommand
{
public:
    CMxSaveSession() : CMxDiskCommand ("SaveSession", {}) {}

protected:
    Rest take (const juce::var&) override
    {
        auto* sessions = getSessionFileManager();
        return sessions != nullptr ? sessions->BeginSave() : refusal();
    }
};

class CMxSaveSessionAs : public CMxDiskCommand
{
public:
    CMxSaveSessionAs() : CMxDiskCommand ("SaveSessionAs", { { "name", "<name>" } }) {}

protected:
    Rest take (const juce::var& in) override
    {
        auto* sessions = getSessionFileManager();
        const auto name = in["name"].isString() ? in["name"].toString() : juce::String();
        if (sessions == nullptr || (name.isNotEmpty() && ! ZTSafeName::isSafe (name.toStdString())))
            return refusal();
        return name.isNotEmpty() ? sessions->BeginSaveAs (name) : Rest{ askForFile };
    }

private:
    static DMixer::Status askForFile (juce::var&)
    {
        return getSessionFileManager()->SaveAs() ? DMixer::kStatusOk : DMixer::kStatusBadXml;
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
    CMxNewSession() : SessionCommand ("NewSession", Disk::changesMix) {}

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

class CMxSaveLastUsedSession : public CMxDiskCommand
{
public:
    CMxSaveLastUsedSession() : CMxDiskCommand ("SaveLastUsedSession", {}) {}

protected:
    Rest take (const juce::var&) override
    {
        auto* sessions = getSessionFileManager();
        return sessions != nullptr ? sessions->BeginSaveLastUsedSession() : refusal();
    }
};
} // namespace

void PostCommands::addSessionCommands (List& list)
{
    add<CMxSaveSession, CMxSaveSessionAs, CMxOpenSession, CMxNewSession, CMxSaveLastUsedSession> (list);
}
