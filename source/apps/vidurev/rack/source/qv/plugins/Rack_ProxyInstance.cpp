/*
 * Runs a local copy of a plug-in, the mirror, in step with the one in the engine elsewhere. The
 * constructor asks for the other's settings; when they arrive, UpdateChunkData restores them and
 * StartPlugin prepares the mirror, starts both timers and subscribes to the parameters. From then
 * on updatePath carries the mixer's changes into the mirror, and the listener callbacks carry the
 * mirror's changes back. The known values stand between the two directions, so that a change isn't
 * echoed.
 */
#include "plugins/Rack_ProxyInstance.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "client/ZTClnt_Client.h"
#include "platform/app/ZTSafeParser.h"
#include "shared/ZTAudioPluginInstanceRegistry.h"
#include "shared/ZTPlugInLoader.h"
#include "window/Rack_Application.h"

namespace
{
constexpr const char *settingsPath = "/ToXML", *midiPath = "/GetMidiBuffers";
constexpr int setRemoteRequest = 515; // the plug-in leaves the DSPs to the other one
constexpr int processSize = 1024, pollInterval = 20;

/** Twice as long as a block lasts. */
int getProcessInterval (int sampleRate) { return 2 * (1000 * processSize / sampleRate); }

/** Events as a MIDI buffer of the toolkit holds them: position, length and bytes of each. */
void addMidiEvents (const juce::MemoryBlock& block, juce::MidiBuffer& midi)
{
    juce::MemoryInputStream events (block, false);
    constexpr int headerSize = 6;
    // Four bytes of position and two of length precede the data, so six bytes or fewer can't hold
    // an event with data. A block of 9 bytes holds one event of 3 bytes.
    while (events.getNumBytesRemaining() > headerSize)
    {
        // The cast keeps a length of 32768 or more from turning negative.
        const int position = events.readInt(), length = (juce::uint16) events.readShort();
        // Without a usable length the next event can't be found, so the rest is dropped. Events
        // added before stay.
        if (length == 0 || length > events.getNumBytesRemaining())
            return;

        midi.addEvent (juce::addBytesToPointer (block.getData(), events.getPosition()), length,
                       juce::jlimit (0, processSize - 1, position));
        events.skipNextBytes (length);
    }
}
} // namespace

Rack_ProxyInstance::Rack_ProxyInstance (Rack_Window& window, const juce::String& plugIn,
                                        std::unique_ptr<ZTPlugInInstance> m, EChannelArea a, int c, int i)
    : Rack_RemoteInstance (window, plugIn), ZTClnt_PathListener (GetApplication()),
      Rack_MixerListener (window), area (a), channel (c), insert (i),
      variables ([this] (const juce::String& query) { getValue (variablesPath + "?" + query); }),
      mirror (std::move (m))
{
    mirror->addListener (this);
    mirror->SetHost (this);
    mirror->vendorSpecific (setRemoteRequest, 1, nullptr);
    // Needs the mirror in place, since it connects the preamp through GetMirror().
    preamp.Initialize();
    RequestChunkData();
    ZTAudioPluginInstanceRegistry::get().registerInstance (this);
}

Rack_ProxyInstance::~Rack_ProxyInstance()
{
    // Both timer callbacks lead to members that are about to go, and kProcess runs the mirror
    // itself.
    stopTimer (kPoll);
    stopTimer (kProcess);
    ZTAudioPluginInstanceRegistry::get().unregisterInstance (this); // closes its editor
    mirror->removeListener (this);
    mirror->releaseResources();
    mirror.reset(); // while all that it may still ask is there
}

//======================================================================================================================
void Rack_ProxyInstance::RequestChunkData()
{
    // Shared by all instances, so that their requests carry different IDs. A newer request of the
    // same instance makes the answer to its older one stale.
    static juce::int64 nextID = 0;
    requestID = nextID++;
    addPath (settingsPath, kDontSubscribe);

    const juce::var arguments (new juce::DynamicObject);
    arguments.getDynamicObject()->setProperty ("path",
                                               GetMixerPaths()->GetInsertPath (area, channel, insert));
    postCommand (settingsPath + ("?request_id=" + juce::String (requestID)), arguments);
}

void Rack_ProxyInstance::UpdateChunkData (const juce::String& xml)
{
    removePath (settingsPath);
    const auto document = ZTSafeParser::parseXml (xml);
    const auto* effect = document != nullptr ? document->getChildByName ("insert_effect") : nullptr;
    const auto* saved = effect != nullptr ? effect->getChildByName ("plugin_state") : nullptr;
    juce::MemoryBlock state;
    // On failure hasSettings stays false: the mirror isn't started, and the next resetPaths asks
    // again.
    if (saved == nullptr || ! ZTSafeParser::parseBytes (saved->getAllSubText().trim(), state))
        return;

    // isRunning is still false here, so parameter changes that the restoring causes aren't sent to
    // the mixer.
    if (ZTPlugInLoader::lent != nullptr)
        ZTPlugInLoader::lent->restoreState (*mirror, state);
    // Must come before StartPlugin, whose resetPaths would otherwise ask for the settings again.
    hasSettings = true;
    StartPlugin();
}

/** Without a sample rate it waits for one. */
void Rack_ProxyInstance::StartPlugin()
{
    const int rate = GetMixer()->sampleRate.Get();
    if (rate < 1)
        return;

    // On a restart this silences audioProcessorParameterChanged while the mirror is prepared and
    // the known values are refilled.
    isRunning = false;
    const int channels = GetMixer()->IsStereo (area, channel) ? 2 : 1;
    scratch.setSize (channels, processSize);
    mirror->SetChannelCount (channels);
    mirror->prepareToPlay (rate, processSize);

    values.clear();
    for (const auto* parameter : mirror->getParameters())
        values.push_back (parameter->getValue());
    isRunning = true;

    startTimer (kProcess, getProcessInterval (rate));
    startTimer (kPoll, pollInterval);
    resetPaths();
}

void Rack_ProxyInstance::SampleRateChanged()
{
    if (hasSettings)
        StartPlugin();
}

void Rack_ProxyInstance::timerCallback (int id)
{
    if (id == kPoll)
        return variables.Poll();

    // The block is processed in place, so the last output would otherwise become the next input.
    scratch.clear();
    mirror->processBlock (scratch, midi);
    midi.clear();
    // Asks for the events of the next block. The answer comes through updatePath and waits in the
    // buffer until this timer fires again.
    if (mirror->acceptsMidi())
        postCommand (midiPath, new juce::DynamicObject);
}

//======================================================================================================================
void Rack_ProxyInstance::resetPaths()
{
    removePaths();
    parameterPaths.clear();
    if (! hasSettings)
        return RequestChunkData(); // the question was lost with the connection

    const ZTClnt_SubscribeCache together (*getClient());
    for (int i = 0; i < mirror->getParameters().size(); ++i)
    {
        const auto path =
            GetMixerPaths()->GetParameterPropertyValuePath (area, channel, insert, i, "NormalizedValue");
        // Remembers the index behind each path, so that updatePath needn't take the path apart.
        // Both plug-ins must number their parameters alike.
        parameterPaths[path] = i;
        addPath (path, kSubscribe);
    }
    variablesPath = GetMixerPaths()->GetInsertPropertyValuePath (area, channel, insert, "VendorSpecific");
    addPath (variablesPath, kSubscribe);
    if (mirror->acceptsMidi())
        addPath (midiPath, kDontSubscribe);
}

void Rack_ProxyInstance::updatePath (const juce::String& path, const juce::var& value,
                                     const juce::var& parameters)
{
    if (const auto found = parameterPaths.find (path); found != parameterPaths.end())
        UpdateParameter (found->second, value);
    else if (path == settingsPath)
    {
        // A missing ID would read as 0, which is a real ID, that of the first request; hence the
        // check that it is there.
        if (parameters.hasProperty ("request_id") && (juce::int64) parameters["request_id"] == requestID)
            UpdateChunkData (value["xml"].toString());
    }
    else if (path == midiPath)
        UpdateMidiBuffers (value);
    else if (path == variablesPath)
        variables.Update (value, parameters);
}

void Rack_ProxyInstance::UpdateParameter (int index, float value)
{
    if (! std::isfinite (value) || ! juce::isPositiveAndBelow (index, (int) values.size()))
        return;

    // If the plug-in reports this parameter while it is being set, audioProcessorParameterChanged
    // ignores it. Others that move along with it are still sent.
    const juce::ScopedValueSetter<int> update (parameterBeingUpdated, index);
    auto* parameter = mirror->getParameters()[index];
    parameter->setValue (juce::jlimit (0.0f, 1.0f, value));
    // Keeps what the plug-in made of the value. If a stepped parameter turns 0.7 into 1.0, a later
    // report of 1.0 is then no change.
    values[(size_t) index] = parameter->getValue();
}

void Rack_ProxyInstance::UpdateMidiBuffers (const juce::var& blocks)
{
    if (const auto* list = blocks.getArray())
        for (const auto& block : *list)
        {
            const juce::int64 time = block["time_stamp"];
            juce::MemoryBlock events;
            // Answers may repeat blocks. After time stamp 40, a list of 30, 40 and 50 adds only
            // the events of 50.
            if (time <= lastMidiTime)
                continue;

            lastMidiTime = time;
            if (ZTSafeParser::parseBytes (block["midi_buffer"].toString(), events))
                addMidiEvents (events, midi);
        }
}

//======================================================================================================================
void Rack_ProxyInstance::audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value)
{
    if (! isRunning || index == parameterBeingUpdated
        || ! juce::isPositiveAndBelow (index, (int) values.size()) || ! std::isfinite (value))
        return;

    // The other plug-in hears of its input too, and will tell what it has made of that.
    const float known = std::exchange (values[(size_t) index], value);
    // The new value is already stored as known, even when it isn't sent, so a later sweep by
    // audioProcessorChanged won't send it either.
    if (! isReportingFromMixer && value != known)
        setValue (
            GetMixerPaths()->GetParameterPropertyValuePath (area, channel, insert, index, "NormalizedValue"),
            value, false);
}

/** The mixer knows of the hand on the other machine's plug-in only by this. */
void Rack_ProxyInstance::audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int)
{
    // The first touch opens the undo record and the last release closes it, so parameters held at
    // the same time share one.
    if (++touches == 1)
        oneStep = std::make_unique<MxClnt_StRecordUndo> (*GetMixer());
}

void Rack_ProxyInstance::audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int)
{
    if (touches > 0 && --touches == 0)
        oneStep.reset();
}

/** It may have loaded a preset. */
void Rack_ProxyInstance::audioProcessorChanged (juce::AudioProcessor* plugIn,
                                                const juce::AudioProcessorListener::ChangeDetails& details)
{
    // Offers all parameters, but only those that differ from the known values are sent. A change
    // of latency alone is ignored.
    if (details.programChanged || details.parameterInfoChanged || details.nonParameterStateChanged)
        for (const auto* parameter : mirror->getParameters())
            audioProcessorParameterChanged (plugIn, parameter->getParameterIndex(), parameter->getValue());
}
