/*
 * Loads a VST2 shared object, wraps its effect record as a JUCE plug-in instance and carries calls
 * both ways. Calls to the plug-in go through Dispatch() or the function pointers in the record;
 * calls from it enter at HostCallback(), which finds the instance in resvd1. Whatever ends at
 * listeners passes through Report(), which moves it to the message thread and drops it once the
 * instance has left the table of living ones. Audio is processed between prepareToPlay() and
 * releaseResources(), and the destructor retires the instance before it closes the effect.
 */
#include "shared/ZTPlugInInstance.h"

#include "shared/ZTAudioPluginInstanceRegistry.h"
#include "shared/ZTPlugInEditor.h"
#include "shared/ZTPresetFile.h"

#include <atomic>
#include <dlfcn.h>
#include <map>

namespace
{
// The first letter lands in the highest byte: C, H, C, C give 0x43484343.
constexpr int fourLetters (char a, char b, char c, char d) { return (a << 24) + (b << 16) + (c << 8) + d; }

constexpr int chainChangedRequest = fourLetters ('C', 'H', 'C', 'C');
constexpr int neighborsRequest = fourLetters ('C', 'H', 'G', 'N');
constexpr int mixerInfoRequest = fourLetters ('C', 'H', 'G', 'M');
constexpr int supportsPreampRequest = fourLetters ('C', 'H', 'S', 'P');
constexpr int preampInterfaceRequest = fourLetters ('C', 'H', 'P', 'I');

/** The maker's plug-ins know the console by it, as vendor and as product. */
constexpr const char* hostName = "Vidurev";

/** What is turned in an editor within so long belongs together. */
constexpr int togetherMs = 500;

constexpr int textSize = 512; // plug-ins are known to write more than the interface allows them

// No lock guards this table. That is why Report() looks a number up on the message thread, after
// the call has been passed on, and not on the plug-in's own thread.
std::map<std::uint64_t, ZTPlugInInstance*>& livingInstances()
{
    static std::map<std::uint64_t, ZTPlugInInstance*> instances;
    return instances;
}

juce::String textOf (const char* buffer) { return juce::String::fromUTF8 (buffer).trim(); }

std::intptr_t copyText (void* destination, const char* text)
{
    if (destination == nullptr)
        return 0;
    std::strcpy (static_cast<char*> (destination), text);
    return 1;
}

// Ability names must match to the letter; an unknown question and a null one both get 0.
std::intptr_t canDo (const char* question)
{
    static constexpr const char* abilities[] = { "ChainPluginAPI",  "sendVstEvents",    "sendVstMidiEvent",
                                                 "sendVstTimeInfo", "receiveVstEvents", "receiveVstMidiEvent",
                                                 "supplyIdle",      "sizeWindow" };
    if (question != nullptr)
        for (auto* ability : abilities)
            if (std::strcmp (question, ability) == 0)
                return 1;
    return 0;
}

/** What a plug-in may ask before there is an instance of it. */
std::intptr_t answerAnyPlugIn (int opcode, void* pointer)
{
    // A plug-in usually asks for the version while VSTPluginMain still runs, before any instance
    // exists, and many give up when they hear 0. 2400 stands for VST 2.4. HandleCallback() also
    // ends here for opcodes it does not treat itself.
    switch (opcode)
    {
        case ZTVst2::audioMasterVersion:
            return 2400;
        case ZTVst2::audioMasterGetVendorString:
        case ZTVst2::audioMasterGetProductString:
            return copyText (pointer, hostName);
        case ZTVst2::audioMasterGetVendorVersion:
            return 1;
        case ZTVst2::audioMasterCanDo:
            return canDo (static_cast<const char*> (pointer));
        default:
            return 0;
    }
}

/** The short MIDI messages of a buffer in the form that plug-ins take. */
class MidiEvents
{
public:
    explicit MidiEvents (const juce::MidiBuffer& midi)
    {
        for (const auto message : midi)
        {
            // A short event has no room for longer messages such as system exclusive ones, so they
            // are left out.
            if (message.numBytes > 3)
                continue;
            ZTVst2::VstMidiEvent event{};
            event.type = ZTVst2::kVstMidiType;
            event.byteSize = sizeof (event);
            event.deltaFrames = message.samplePosition;
            std::copy_n (message.data, message.numBytes, event.midiData);
            events.push_back (event);
        }
        // The list ends in an array of pointers whose length varies, hence the raw block. It is
        // filled after the loop because push_back may move the events, and pointers taken earlier
        // would then dangle. Both vectors must live as long as the plug-in reads the list.
        block.resize (sizeof (ZTVst2::VstEvents) + events.size() * sizeof (void*));
        auto& list = *reinterpret_cast<ZTVst2::VstEvents*> (block.data());
        list.numEvents = (int) events.size();
        for (size_t i = 0; i < events.size(); ++i)
            list.events[i] = reinterpret_cast<ZTVst2::VstEvent*> (&events[i]);
    }

    bool isEmpty() const { return events.empty(); }
    void* get() { return block.data(); }

private:
    std::vector<ZTVst2::VstMidiEvent> events;
    std::vector<char> block;
};
} // namespace

//======================================================================================================================
class ZTPlugInInstance::Parameter : public juce::HostedAudioProcessorParameter
{
public:
    // The initial value is read through plugIn and index, so these two must stay declared before
    // it. VST2 has no question for a default, and the value found at creation takes its place.
    Parameter (ZTPlugInInstance& p, int i) : plugIn (p), index (i), initialValue (getValue()) {}

    float getValue() const override { return plugIn.m_effect->getParameter (plugIn.m_effect, index); }
    void setValue (float value) override
    {
        // Setting a parameter to the value it already has still counts as having been set.
        plugIn.m_set.insert (index);
        plugIn.m_effect->setParameter (plugIn.m_effect, index, value);
    }
    float getDefaultValue() const override { return initialValue; }
    float getValueForText (const juce::String& text) const override { return text.getFloatValue(); }
    juce::String getText (float value, int length) const override
    {
        // The plug-in can put only its current value into words, so any other value is shown as a
        // plain number: 0.256 becomes "0.26".
        return juce::String (value, 2).substring (0, length);
    }
    juce::String getCurrentValueAsText() const override { return ask (ZTVst2::effGetParamDisplay); }
    juce::String getName (int length) const override
    {
        return ask (ZTVst2::effGetParamName).substring (0, length);
    }
    juce::String getLabel() const override { return ask (ZTVst2::effGetParamLabel); }
    juce::String getParameterID() const override { return juce::String (index); }

private:
    juce::String ask (int opcode) const
    {
        // Filled with zeros, so that a plug-in that writes nothing yields an empty text.
        char text[textSize] = {};
        plugIn.Dispatch (opcode, index, 0, text);
        return textOf (text);
    }

    ZTPlugInInstance& plugIn;
    const int index;
    const float initialValue;
};

//======================================================================================================================
std::unique_ptr<ZTPlugInInstance> ZTPlugInInstance::Create (const juce::File& file, double sampleRate,
                                                            int blockSize, juce::String& error)
{
    auto library = std::make_unique<juce::DynamicLibrary>();
    if (! library->open (file.getFullPathName()))
    {
        // dlerror() tells of the latest failure and forgets it when read, so it is asked before
        // anything else is loaded.
        const auto* reason = ::dlerror();
        error = "The plug-in file " + file.getFullPathName() + " could not be loaded"
                + (reason != nullptr ? " (" + juce::String::fromUTF8 (reason) + ")." : ".");
        return nullptr;
    }

    auto plugInMain = reinterpret_cast<ZTVst2::PluginMain> (library->getFunction ("VSTPluginMain"));
    // The plug-in may already call HostCallback() from in here, with a null effect or one that has
    // no instance yet.
    auto* effect = plugInMain != nullptr ? plugInMain (HostCallback) : nullptr;
    // A missing entry point ends here too, as a null effect. On return the library is unloaded,
    // since nobody has taken it over.
    if (effect == nullptr || effect->magic != ZTVst2::kEffectMagic || effect->dispatcher == nullptr)
    {
        error = "The file " + file.getFullPathName() + " gave no plug-in.";
        return nullptr;
    }
    return std::unique_ptr<ZTPlugInInstance> (
        new ZTPlugInInstance (file, std::move (library), effect, sampleRate, blockSize));
}

ZTPlugInInstance::ZTPlugInInstance (const juce::File& file, std::unique_ptr<juce::DynamicLibrary> library,
                                    ZTVst2::AEffect* effect, double sampleRate, int blockSize)
    : AudioPluginInstance (
        BusesProperties()
            .withInput ("In", juce::AudioChannelSet::canonicalChannelSet (effect->numInputs))
            .withOutput ("Out", juce::AudioChannelSet::canonicalChannelSet (effect->numOutputs))),
      m_file (file), m_library (std::move (library)), m_effect (effect)
{
    // Counting starts at 1, which keeps 0 free to mean no instance.
    static std::uint64_t lastNumber = 0;
    m_number = ++lastNumber;
    // The instance must be in the table and in resvd1 before effOpen: a plug-in may call back
    // while it opens, and Report() drops what comes from a number it does not find.
    livingInstances()[m_number] = this;

    m_effect->resvd1 = reinterpret_cast<std::intptr_t> (this);
    m_time.sampleRate = sampleRate;
    m_time.tempo = 120;
    setRateAndBufferSizeDetails (sampleRate, blockSize);

    Dispatch (ZTVst2::effOpen);
    Dispatch (ZTVst2::effSetSampleRate, 0, 0, nullptr, (float) sampleRate);
    Dispatch (ZTVst2::effSetBlockSize, 0, blockSize);
    m_acceptsMidi = Dispatch (ZTVst2::effCanDo, 0, 0, const_cast<char*> ("receiveVstMidiEvent")) > 0;

    // Added in the plug-in's own order, so that its parameter index is also the index into
    // getParameters(), on which ParameterCallback() and the edits rely.
    for (int i = 0; i < m_effect->numParams; ++i)
        addHostedParameter (std::make_unique<Parameter> (*this, i));

    ZTAudioPluginInstanceRegistry::get().registerInstance (this);
}

ZTPlugInInstance::~ZTPlugInInstance()
{
    // Retired first, so that nothing the plug-in reports while it shuts down reaches a listener.
    // Then it is switched off, and with resvd1 at 0 its calls during effClose get the general
    // answers. The library is a member and is unloaded after this body, when no plug-in code runs
    // any more.
    Retire();
    releaseResources();
    m_effect->resvd1 = 0;
    Dispatch (ZTVst2::effClose);
}

ZTPlugInInstance* ZTPlugInInstance::FromNumber (std::uint64_t number)
{
    const auto found = livingInstances().find (number);
    return found != livingInstances().end() ? found->second : nullptr;
}

ZTPlugInInstance* ZTPlugInInstance::FromPointer (const void* address)
{
    for (const auto& [number, instance] : livingInstances())
        if (instance == address)
            return instance;
    return nullptr;
}

void ZTPlugInInstance::Retire()
{
    stopTimer();
    livingInstances().erase (m_number);
    // Waits for a request that another thread has under way, so the host is no longer in use by it
    // afterwards.
    SetHost (nullptr);
    ZTAudioPluginInstanceRegistry::get().unregisterInstance (this);
}

//======================================================================================================================
std::intptr_t ZTPlugInInstance::Dispatch (int opcode, int index, std::intptr_t value, void* pointer,
                                          float option) const
{
    return m_effect->dispatcher (m_effect, opcode, index, value, pointer, option);
}

std::intptr_t ZTPlugInInstance::vendorSpecific (int opcode, std::intptr_t value, void* pointer, float option)
{
    // The maker's request number travels as the index of effVendorSpecific, which moves the other
    // arguments along by one.
    return Dispatch (ZTVst2::effVendorSpecific, opcode, value, pointer, option);
}

void ZTPlugInInstance::chainChanged (int transaction)
{
    vendorSpecific (chainChangedRequest, transaction, nullptr);
}

void ZTPlugInInstance::SetHost (ZTPlugInHost* host)
{
    // PluginRequest() is called under the same lock. Once this returns, no other thread is still
    // inside the old host.
    const juce::ScopedLock lock (m_hostLock);
    m_host = host;
}

bool ZTPlugInInstance::ConnectPreamp (PreampCallbacks callbacks)
{
    std::int64_t kind = 0;
    // The plug-in must both answer and write a kind of 1 or 2; kind starts at 0, so an answer
    // without a record counts as no.
    if (vendorSpecific (supportsPreampRequest, 0, &kind) == 0 || (kind != 1 && kind != 2))
        return false;
    // The address is that of this method's own parameter and holds only during the call.
    vendorSpecific (preampInterfaceRequest, 0, &callbacks);
    return true;
}

ZTVst2::VstIntPtr ZTPlugInInstance::HostCallback (ZTVst2::AEffect* effect, int opcode, int index,
                                                  ZTVst2::VstIntPtr value, void* const pointer, float option)
{
    // While resvd1 is 0, before the constructor has set it and after the destructor has cleared
    // it, there is nobody to hand the call to.
    auto* instance = effect != nullptr ? reinterpret_cast<ZTPlugInInstance*> (effect->resvd1) : nullptr;
    return instance != nullptr ? instance->HandleCallback (opcode, index, value, pointer, option)
                               : answerAnyPlugIn (opcode, pointer);
}

std::intptr_t ZTPlugInInstance::HandleCallback (int opcode, int index, std::intptr_t value, void* pointer,
                                                float option)
{
    switch (opcode)
    {
        case ZTVst2::audioMasterAutomate:
        case ZTVst2::audioMasterBeginEdit:
        case ZTVst2::audioMasterEndEdit:
            // The arguments are captured by value because the work may run long after this
            // callback has returned.
            Report ([this, opcode, index, option] { ParameterCallback (opcode, index, option); });
            return 0;
        case ZTVst2::kHostPinConnected:
            // In this question 0 means connected and 1 means not. With one channel, pin 0 gets 0
            // and pin 1 gets 1.
            return index < m_channels ? 0 : 1;
        case ZTVst2::kHostIOChanged:
            Report ([this] { setLatencySamples (m_effect->initialDelay); });
            return 1;
        case ZTVst2::kHostUpdateDisplay:
            Report (
                [this] {
                    updateHostDisplay (
                        juce::AudioProcessorListener::ChangeDetails().withProgramChanged (true));
                });
            return 1;
        case ZTVst2::audioMasterGetTime:
            // The plug-in reads the instance's own record, so the address stays valid as long as
            // the instance does.
            return reinterpret_cast<std::intptr_t> (&m_time);
        case ZTVst2::audioMasterGetSampleRate:
            return (std::intptr_t) getSampleRate();
        case ZTVst2::audioMasterGetBlockSize:
            return getBlockSize();
        case ZTVst2::audioMasterSizeWindow:
            // Width comes as the index and height as the value.
            Report ([this, index, value] { ZTPlugInEditor::resize (*this, index, (int) value); });
            return 1;
        case ZTVst2::kHostVendorSpecific:
            return HandleVendorCallback (index, value, pointer);
        default:
            return answerAnyPlugIn (opcode, pointer);
    }
}

void ZTPlugInInstance::Report (std::function<void()> work)
{
    // The number is captured beside the work because the instance may be deleted before the
    // message thread gets to it. An address could by then belong to a new instance; a number is
    // never given out twice. The test also holds for the direct call, so a retired instance is
    // silent on every thread.
    const auto workWhileLiving = [number = m_number, work = std::move (work)]
    {
        if (FromNumber (number) != nullptr)
            work();
    };
    if (juce::MessageManager::existsAndIsCurrentThread())
        workWhileLiving();
    else
        juce::MessageManager::callAsync (workWhileLiving);
}

void ZTPlugInInstance::ParameterCallback (int opcode, int index, float value)
{
    // JUCE arrays return null for an index out of range, so a wrong index from the plug-in ends
    // here.
    auto* parameter = getParameters()[index];
    if (parameter == nullptr)
        return;
    m_set.insert (index);
    if (opcode == ZTVst2::audioMasterBeginEdit)
        return BeginEdit (index);
    if (opcode == ZTVst2::audioMasterEndEdit)
        return EndOrPauseEdit (index);

    // Each move renews the time, so a long drag does not look like an edit that was forgotten.
    // Begun 3 seconds ago but moved 100 ms ago, it stays open when another parameter begins.
    if (m_edits.count (index) != 0)
        m_lastEditTime = juce::Time::getMillisecondCounter();
    // Tells the listeners without calling setValue(), since the plug-in already has the value.
    parameter->sendValueChangedMessageToListeners (value);
}

/** A field for two parameters begins both at once. What began long before was never ended. */
void ZTPlugInInstance::BeginEdit (int index)
{
    // A paused parameter that begins again is the next notch of the same wheel, and its gesture
    // simply goes on. Any other parameter means that the paused runs are over.
    if (m_paused.erase (index) == 0)
        EndPausedEdits();
    const auto now = juce::Time::getMillisecondCounter();
    // Last touched at 1000 and now 1600 gives 600, more than togetherMs, so everything open is
    // ended. The unsigned difference stays right when the counter wraps around.
    if (now - std::exchange (m_lastEditTime, now) > (juce::uint32) togetherMs)
        EndEdits();

    // For an edit still open, the start and the value before are renewed, so that each notch is
    // measured by itself. The gesture begins only when the entry is new, which keeps begins and
    // ends in pairs.
    if (m_edits.insert_or_assign (index, Edit{ now, getParameters()[index]->getValue() }).second)
        getParameters()[index]->beginChangeGesture();
}

/** A wheel begins and ends with each notch, and its whole run is one edit. Two clicks on a switch are two. */
void ZTPlugInInstance::EndOrPauseEdit (int index)
{
    constexpr juce::uint32 longestNotchMs = 20;
    constexpr float largestNotch = 0.1f;
    const auto edit = m_edits.find (index);
    const auto isNotch = [this, index] (const Edit& e)
    {
        // Both limits must hold. A step of 0.02 within 5 ms is a notch; a switch that goes from 0
        // to 1 just as fast is not, and its edit ends at once.
        return juce::Time::getMillisecondCounter() - e.begin <= longestNotchMs
               && std::abs (getParameters()[index]->getValue() - e.valueBefore) <= largestNotch;
    };
    // For a parameter that has no open edit, EndEdit() tells nobody.
    if (edit == m_edits.end() || ! isNotch (edit->second))
        return EndEdit (index);

    m_paused.insert (index);
    // Starting again resets the countdown, so the gesture ends half a second after the last notch
    // of the run.
    startTimer (togetherMs);
}

void ZTPlugInInstance::EndEdit (int index)
{
    m_paused.erase (index);
    // The entry goes before the listeners are told, and its removal decides whether they are:
    // however often an edit is ended, the gesture ends once.
    if (m_edits.erase (index) != 0)
        getParameters()[index]->endChangeGesture();
}

void ZTPlugInInstance::EndPausedEdits()
{
    stopTimer();
    // EndEdit() removes the entry it is given, so the loop takes the first one anew each time
    // instead of stepping an iterator that would become invalid. The index is passed by value and
    // outlives its entry.
    while (! m_paused.empty())
        EndEdit (*m_paused.begin());
}

void ZTPlugInInstance::EndEdits()
{
    // Paused parameters have their entry in m_edits too, so this ends them as well.
    while (! m_edits.empty())
        EndEdit (m_edits.begin()->first);
}

std::intptr_t ZTPlugInInstance::HandleVendorCallback (int index, std::intptr_t value, void* pointer)
{
    if (pointer == nullptr)
        return 0;

    if (index != neighborsRequest && index != mixerInfoRequest)
    {
        // Held during the whole request, so that SetHost() cannot take the host away meanwhile.
        // For the same reason a request that waited for the message thread could lock up both.
        const juce::ScopedLock lock (m_hostLock);
        return m_host != nullptr ? m_host->PluginRequest (index, value, pointer) : 0;
    }

    // These two are answered on the message thread alone. As only that thread changes the host,
    // the calls go out without the lock.
    if (m_host == nullptr || ! juce::MessageManager::existsAndIsCurrentThread())
        return 0;
    return index == neighborsRequest ? m_host->PluginGetNeighbors (*this, pointer)
                                     : m_host->PluginGetMixerInfo (*this, pointer);
}

//======================================================================================================================
const juce::String ZTPlugInInstance::getName() const { return m_file.getFileNameWithoutExtension(); }

void ZTPlugInInstance::fillInPluginDescription (juce::PluginDescription& description) const
{
    char vendor[textSize] = {};
    Dispatch (ZTVst2::effGetVendorString, 0, 0, vendor);

    description.name = description.descriptiveName = getName();
    description.pluginFormatName = "VST";
    description.manufacturerName = textOf (vendor);
    description.version = juce::String (m_effect->version);
    description.fileOrIdentifier = m_file.getFullPathName();
    description.lastFileModTime = m_file.getLastModificationTime();
    description.lastInfoUpdateTime = juce::Time::getCurrentTime();
    description.uniqueId = description.deprecatedUid = m_effect->uniqueID;
    description.numInputChannels = m_effect->numInputs;
    description.numOutputChannels = m_effect->numOutputs;
}

void ZTPlugInInstance::SendChannelCount()
{
    constexpr int speakersOfAnyPlugIn = 8; // some read the whole record, however many channels it names
    struct Arrangement
    {
        int type;
        int channels;
        ZTVst2::VstSpeakerProperties speakers[speakersOfAnyPlugIn];
    } arrangement{};

    // Any count other than 2 is announced as mono.
    const bool stereo = m_channels == 2;
    arrangement.type = stereo ? ZTVst2::kSpeakerArrStereo : ZTVst2::kSpeakerArrMono;
    arrangement.channels = m_channels;
    if (stereo)
    {
        arrangement.speakers[0].type = ZTVst2::kSpeakerL;
        arrangement.speakers[1].type = ZTVst2::kSpeakerR;
    }
    // The input arrangement goes in as the value and the output arrangement as the pointer; both
    // are the same record here.
    Dispatch (ZTVst2::effSetSpeakerArrangement, 0, reinterpret_cast<std::intptr_t> (&arrangement),
              &arrangement);
}

void ZTPlugInInstance::prepareToPlay (double sampleRate, int blockSize)
{
    // Switches a running plug-in off first, since VST2 wants rate, block size and speakers set
    // while it is suspended.
    releaseResources();
    setRateAndBufferSizeDetails (sampleRate, blockSize);
    m_time.sampleRate = sampleRate;
    // The plug-in gets a pointer for each of its pins, however few channels the mixer has. With 2
    // inputs and 6 outputs there are 6 channels.
    m_scratch.setSize (juce::jmax (m_effect->numInputs, m_effect->numOutputs, 1), blockSize);

    Dispatch (ZTVst2::effSetSampleRate, 0, 0, nullptr, (float) sampleRate);
    Dispatch (ZTVst2::effSetBlockSize, 0, blockSize);
    SendChannelCount();
    Dispatch (ZTVst2::effMainsChanged, 0, 1);
    m_running = true;
    // Read after the start, because a plug-in may work out its delay only when it is switched on.
    setLatencySamples (m_effect->initialDelay);
}

void ZTPlugInInstance::releaseResources()
{
    // The flag is cleared as it is read, so repeated calls, as from prepareToPlay() and the
    // destructor, switch the plug-in off just once.
    if (std::exchange (m_running, false))
        Dispatch (ZTVst2::effMainsChanged, 0, 0);
}

void ZTPlugInInstance::processBlock (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi)
{
    // Never more samples than the scratch buffer was prepared for. Where there is nothing to run,
    // the audio stays as it came.
    const int samples = juce::jmin (audio.getNumSamples(), m_scratch.getNumSamples());
    if (! m_running || samples == 0 || m_effect->processReplacing == nullptr)
        return;

    // Tested twice: a buffer that holds nothing but long messages is not empty, yet gives no
    // events.
    if (m_acceptsMidi && ! midi.isEmpty())
        if (MidiEvents events (midi); ! events.isEmpty())
            Dispatch (ZTVst2::effProcessEvents, 0, 0, events.get());

    // Inputs without a channel of their own must hear silence and not the last block. A mono
    // signal in a plug-in with two inputs leaves the second one at zero.
    m_scratch.clear();
    const int channels = juce::jmin (audio.getNumChannels(), m_scratch.getNumChannels());
    for (int i = 0; i < channels; ++i)
        m_scratch.copyFrom (i, 0, audio, i, 0, samples);
    auto* const* data = const_cast<float**> (m_scratch.getArrayOfWritePointers());
    // Input and output are the same memory, so the plug-in works in place on the scratch buffer.
    m_effect->processReplacing (m_effect, const_cast<float**> (data), const_cast<float**> (data), samples);
    for (int i = 0; i < channels; ++i)
        audio.copyFrom (i, 0, m_scratch, i, 0, samples);
}

double ZTPlugInInstance::getTailLengthSeconds() const
{
    const auto samples = Dispatch (ZTVst2::kEffectGetTailSize);
    // 24000 samples at 48000 Hz are 0.5 seconds; without a tail or a rate it is 0.
    return samples > 0 && getSampleRate() > 0 ? (double) samples / getSampleRate() : 0.0;
}

bool ZTPlugInInstance::hasEditor() const { return (m_effect->flags & ZTVst2::effFlagsHasEditor) != 0; }

juce::AudioProcessorEditor* ZTPlugInInstance::createEditor()
{
    return hasEditor() ? new ZTPlugInEditor (*this) : nullptr;
}

//======================================================================================================================
int ZTPlugInInstance::getNumPrograms() { return juce::jmax (1, m_effect->numPrograms); }
int ZTPlugInInstance::getCurrentProgram() { return (int) Dispatch (ZTVst2::effGetProgram); }

void ZTPlugInInstance::setCurrentProgram (int index)
{
    // Compared with the plug-in's own count, not with getNumPrograms(), which says at least 1. A
    // plug-in without programs is thus never asked to change to program 0.
    if (index < 0 || index >= m_effect->numPrograms)
        return;
    // A program brings values for all parameters, so all count as set.
    SettingsHaveBeenSet();
    Dispatch (ZTVst2::effSetProgram, 0, index);
}

const juce::String ZTPlugInInstance::getProgramName (int index)
{
    char name[textSize] = {};
    // The current name has an opcode of its own; the indexed one, with -1 for no category, serves
    // the others.
    if (index == getCurrentProgram())
        Dispatch (ZTVst2::effGetProgramName, 0, 0, name);
    else
        Dispatch (ZTVst2::effGetProgramNameIndexed, index, -1, name);
    return textOf (name);
}

void ZTPlugInInstance::changeProgramName (int index, const juce::String& name)
{
    // effSetProgramName takes no index and names the current program, so other programs keep their
    // names. 24 characters are what VST2 allows.
    if (index == getCurrentProgram())
        Dispatch (ZTVst2::effSetProgramName, 0, 0, const_cast<char*> (name.substring (0, 24).toRawUTF8()));
}

void ZTPlugInInstance::getStateInformation (juce::MemoryBlock& state)
{
    ZTPresetFile::SaveState (*this, state);
}

void ZTPlugInInstance::setStateInformation (const void* data, int size)
{
    // Also keeps a negative size from becoming a huge one in the cast.
    if (size > 0)
        LoadPreset (data, (size_t) size);
}

bool ZTPlugInInstance::LoadPreset (const void* data, size_t size)
{
    // All parameters count as set from here on, even when the data is then refused.
    SettingsHaveBeenSet();
    return ZTPresetFile::Load (*this, data, size);
}

void ZTPlugInInstance::SettingsHaveBeenSet()
{
    for (int i = 0; i < m_effect->numParams; ++i)
        m_set.insert (i);
}
