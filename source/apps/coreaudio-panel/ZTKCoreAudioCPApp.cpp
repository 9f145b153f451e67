#include "ZTKCoreAudioCPApp.h"

#include "platform/ZTFolders.h"
#include "platform/ZTPrograms.h"
#include "platform/ZTTurn.h"
#include "remote/DMixerRemote.h"
#include "shared/AppCommand.h"
#include "shared/ApplicationCommands.h"

void ZTKCoreAudioCPApp::initialise (const juce::String&)
{
    // Whoever presses twice while the engine starts gets the settings once.
    const ZTTurn turn (ZTFolders::caches(), "audio-settings.lock");
    if ((turn.isOurs() || ! turn.isPossible()) && ! showSettings())
    {
        std::fprintf (stderr, "The mixer engine can't be reached, so there are no audio settings to show.\n");
        setApplicationReturnValue (1);
    }
    quit();
}

void ZTKCoreAudioCPApp::shutdown() { DMixerRemote::Cleanup(); }

bool ZTKCoreAudioCPApp::showSettings()
{
    constexpr int patienceMs = 120000;
    constexpr auto command = AppCommand::Make (AppCommand::kCoreAudioPanel, AppCommand::kMixerEngine,
                                               ApplicationCommands::kShowSettings);

    for (int type = 0; type < DMixer::kObjectTypeCount; ++type)
        DMixerRemote::ExcludeObjectType ((DMixer::ObjectType) type); // the root is enough

    if (! DMixerRemote::Initialize (patienceMs))
        return false;
    const auto status = DMixer::GetRoot()->SetInt64 (DMixer::kPropAppCommand, command);

    // Without a display of its own, the engine tells whoever asks it for a window in its own name.
    return status == DMixer::kStatusOk
           || (status == DMixer::kStatusRefused
               && ZTPrograms::start (ZTPrograms::find (ZTPrograms::mixerEngine), { "-config" }));
}
