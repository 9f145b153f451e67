// The commands that clients post to the root, and MIDI input.

#include "engine/root/CMxRoot.h"

#include "engine/commands/CMxPostCommand.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"
#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"
#include "shared/ZTMIDIManager.h"
#include "shared/ZTPlugInInstance.h"

void CMxRoot::InitializeCommands()
{
    for (auto& command : CreatePostCommands())
        InsertCommand (std::move (command));
}

//======================================================================================================================
void CMxRoot::InitializeMidi()
{
    const auto device = DMixer::GetGlobalSettings()->GetMidiInputDevice();
    if (device.isNotEmpty())
        setupMidiInputDevice (device);

    ZTMIDIManager::get().AddMIDIInputCallback (&midiCollector);
}

void CMxRoot::setupMidiInputDevice (const juce::String& deviceName)
{
    midiInputDevice = deviceName;
    DMixer::GetGlobalSettings()->SetMidiInputDevice (deviceName);
    midiCollector.reset (sampleRate);
    ZTMIDIManager::get().SetMIDIDevice (deviceName);
}

void CMxRoot::TakeMidiBlock()
{
    constexpr std::int64_t kKeptMs = 500;

    midiBlock.clear();
    midiCollector.removeNextBlockOfMessages (midiBlock, std::numeric_limits<int>::max());

    const std::int64_t now = juce::Time::currentTimeMillis();
    recentMidi.erase (recentMidi.begin(), recentMidi.upper_bound (now - kKeptMs));
    if (! midiBlock.isEmpty())
        recentMidi[now] = midiBlock;
}

//======================================================================================================================
void CMxRoot::DumpChains (const juce::String& fileName)
{
    constexpr int kDumpChains = 524;

    // The name comes from a client: it may choose a file among the dumps and nothing else.
    const auto folder = juce::File (ZTFolders::logs()).getChildFile ("Dumps");
    const auto name =
        fileName.replaceCharacter ('\\', '/').fromLastOccurrenceOf ("/", false, false).toStdString();
    auto* plugIn = DMixer::GetDummyPlugin();
    if (plugIn == nullptr || ! ZTSafeName::isSafePart (name) || folder.createDirectory().failed())
        return;

    auto path = ZTSafeName::resolve (folder.getFullPathName().toStdString(), name);
    if (! path.empty())
        plugIn->vendorSpecific (kDumpChains, 0, path.data());
}
