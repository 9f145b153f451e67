#include "engine/commands/PostCommandFamilies.h"
#include "engine/model/EngineServers.h"
#include "engine/session/EngineQuestions.h"

namespace
{
const juce::String windowTypes = "Vidurev|Plug-In";

/** Windows live in the clients: each of them is told, and decides whether it is meant. */
class WindowCommand : public CMxPostCommand
{
public:
    using CMxPostCommand::CMxPostCommand;

    DMixer::Status execute (juce::var& in, juce::var&) final
    {
        if (! isObject (in))
            return DMixer::kStatusNotFound;

        if (auto* servers = EngineServers::Get())
            servers->TellAll ("/" + getName(), in);
        return DMixer::kStatusOk;
    }
};

class CMxOpenWindow : public WindowCommand
{
public:
    CMxOpenWindow() : WindowCommand ("OpenWindow", { { "type", windowTypes }, { "path", "<path>" } }) {}
};

class CMxCloseWindow : public WindowCommand
{
public:
    CMxCloseWindow()
        : WindowCommand ("CloseWindow", { { "type", windowTypes }, { "all", "true" }, { "path", "<path>" } })
    {
    }

protected:
    bool canRunBesideDialog() const override { return true; }
};

/** Cancels a question of the engine: the client's own, or else the one in front. */
class CMxCloseModalDialog : public CMxPostCommand
{
public:
    CMxCloseModalDialog() : CMxPostCommand ("CloseModalDialog") {}

    DMixer::Status execute (juce::var&, juce::var&) override
    {
        EngineQuestions::cancelOne();
        return DMixer::kStatusOk;
    }

protected:
    bool canRunBesideDialog() const override { return true; }
};
} // namespace

void PostCommands::addWindowCommands (List& list)
{
    add<CMxOpenWindow, CMxCloseWindow, CMxCloseModalDialog> (list);
}
