#include "SnapshotJuceFilter.h"

#include "editor/SnapshotEditorComponent.h"
#include "look/ZTKLookAndFeel.h"
#include "platform/app/ZTDialogs.h"
#include "platform/ZTHostProcess.h"

using namespace DMixer;

namespace
{
constexpr int saveLimitMs = 10000, recallLimitMs = 30000;
constexpr float dirtyStep = 0.01f;

/** Who was switched off for longer than the first gets back its old state within the second. */
constexpr juce::uint32 sleepMs = 1000, wakingMs = 3000;

/** A host whose projects have a sample rate that the mixer has to know before its session. */
bool isLogic10Running() { return ZTHostProcess::get().identifier == "com.apple.logic10"; }

/** This instance exists to write parameter values as texts, and gets the sessions of the real one. */
constexpr auto textHost = "ZTKAAXSecondaryPlugin";
constexpr int getProductText = 33;

constexpr auto notRecalledTitle = "Corvane Vidurev Session Not Recalled";
constexpr auto notRecalledText = "The active Vidurev session was not updated because the data in the Vidurev "
                                 "Tessary plug-in is incompatible with "
                                 "the active Corvane software.";
constexpr auto noAnswerText = "The active Vidurev session was not updated because the mixer engine did not "
                              "answer. The project keeps the mixer that it was saved with until \"Sync\" is "
                              "clicked.";

/** How the toolkit's windows look from the first message on. The editor is drawn with pictures of its own. */
class ProductLook : private juce::DeletedAtShutdown
{
public:
    static void need()
    {
        juce::Desktop::getInstance(); // keeps the default look, and so has to go after this
        if (instance == nullptr)
            instance = new ProductLook;
    }

private:
    ProductLook() { look.install(); }
    ~ProductLook() override
    {
        juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
        instance = nullptr;
    }

    static inline ProductLook* instance = nullptr;
    ZTKLookAndFeel look;
};

/** Once, however many instances have the same to say. Any thread. */
void tellNotRecalled (const char* text)
{
    juce::MessageManager::callAsync (
        [text]
        {
            static ZTOpenDialog shown;
            if (shown.isOpen())
                return;
            if (ZTDialogs::canAsk())
                ProductLook::need();
            shown = ZTDialogs::tell (notRecalledTitle, text);
        });
}

/** The proxies that an editor needs; the rest of the tree would only take time to read. */
void mirrorMonitorOnly()
{
    static const bool once = []
    {
        for (int type = 0; type < DMixer::kObjectTypeCount; ++type)
            if (type != kMixer && type != kOutput)
                DMixerRemote::ExcludeObjectType ((ObjectType) type);
        return true;
    }();
    juce::ignoreUnused (once);
}

bool isMessageThread() { return juce::MessageManager::existsAndIsLockedByCurrentThread(); }
} // namespace

//======================================================================================================================
/** Its changes tell hosts that the project is modified. */
class SnapshotJuceFilter::SessionState : public juce::AudioProcessorParameter
{
public:
    float getValue() const override { return value; }
    void setValue (float newValue) override { value = newValue; }
    float getDefaultValue() const override { return 0; }
    juce::String getName (int length) const override
    {
        return juce::String ("Session State").substring (0, length);
    }
    juce::String getLabel() const override { return {}; }
    juce::String getText (float v, int) const override { return juce::String (v, 4); }
    float getValueForText (const juce::String& text) const override { return text.getFloatValue(); }

private:
    std::atomic<float> value{ 0 };
};

/** While a state is applied the host hears of no change. */
struct SnapshotJuceFilter::StLoadingSession
{
    explicit StLoadingSession (SnapshotJuceFilter& f) : filter (f) { filter.isApplyingState = true; }
    ~StLoadingSession() { filter.isApplyingState = false; }
    SnapshotJuceFilter& filter;
};

//======================================================================================================================
SnapshotJuceFilter::SnapshotJuceFilter()
    : AudioProcessor (BusesProperties()
                          .withInput ("Input", juce::AudioChannelSet::stereo())
                          .withOutput ("Output", juce::AudioChannelSet::stereo())),
      sessionState (*new SessionState), self (this)
{
    addParameter (&sessionState);
    mirrorMonitorOnly();
}

SnapshotJuceFilter::~SnapshotJuceFilter()
{
    voice.leave();
    DMixerRemote::RemoveTreeListener (*this);
    if (hasLinkReference)
        DMixerRemote::
            Cleanup(); // first: with the link the engine forgets the last one's registrations by itself
    RemovePropertyChangeListeners();
}

bool SnapshotJuceFilter::initializeRemoteMixerInterfaceIfNeeded (int limitMs)
{
    if (onlyFormatsTexts)
        return false;
    joinMixer();
    return DMixerRemote::WaitForMixer (limitMs);
}

void SnapshotJuceFilter::joinMixer()
{
    if (hasLinkReference.exchange (true))
        return;
    DMixerRemote::Join();
    if (isMessageThread())
        followMixer();
    else
        juce::MessageManager::callAsync (
            [weak = self]
            {
                if (weak != nullptr)
                    weak->followMixer();
            });
}

void SnapshotJuceFilter::handleVstHostCallbackAvailable (std::function<VstHostCallbackType>&& host)
{
    char name[512] = {}; // hosts are known to write more than the interface allows them
    host (getProductText, 0, 0, name, 0);
    onlyFormatsTexts = std::strcmp (name, textHost) == 0;
}

//======================================================================================================================
bool SnapshotJuceFilter::isBusesLayoutSupported (const BusesLayout& layout) const
{
    return layout.getMainInputChannelSet() == juce::AudioChannelSet::stereo()
           && layout.getMainOutputChannelSet() == juce::AudioChannelSet::stereo();
}

void SnapshotJuceFilter::prepareToPlay (double, int) { wokeAt = juce::Time::getMillisecondCounter(); }
void SnapshotJuceFilter::releaseResources() { sleptAt = juce::Time::getMillisecondCounter(); }

bool SnapshotJuceFilter::hasWoken() const
{
    return sleptAt != 0 && wokeAt - sleptAt > sleepMs
           && juce::Time::getMillisecondCounter() - wokeAt < wakingMs;
}

void SnapshotJuceFilter::processBlock (juce::AudioBuffer<float>& audio, juce::MidiBuffer&)
{
    for (int channel = getTotalNumInputChannels(); channel < getTotalNumOutputChannels(); ++channel)
        audio.clear (channel, 0, audio.getNumSamples());
}

juce::AudioProcessorEditor* SnapshotJuceFilter::createEditor()
{
    initializeRemoteMixerInterfaceIfNeeded (0);
    voice.greet();
    return new SnapshotEditorComponent (*this);
}

//======================================================================================================================
void SnapshotJuceFilter::getStateInformation (juce::MemoryBlock& block)
{
    const juce::ScopedLock guard (stateCalls);
    project.setLoadsMixer (synchroniseOnLoad);
    if (onlyFormatsTexts)
    {
        block = project.write ({}, {});
        return;
    }
    if (hasDecided.exchange (false))
        project.decide();
    PresentMixer present;
    if (initializeRemoteMixerInterfaceIfNeeded (saveLimitMs))
        present = voice.ask();
    const auto untouched = project.getUntouched();
    block = present.isEmpty() && voice.isOwed() && ! untouched.isEmpty()
                ? untouched
                : project.write (voice.getWords(), present.session);
}

void SnapshotJuceFilter::setStateInformation (const void* data, int size)
{
    const juce::ScopedLock guard (stateCalls);
    const StLoadingSession loading (*this);

    const auto result = project.read (data, (size_t) size);
    if (result == ProjectState::Result::damaged)
        return;
    hasDecided = false;
    const bool isTooNew = result == ProjectState::Result::tooNew;
    if (isTooNew)
        tellNotRecalled (notRecalledText);
    else
        synchroniseOnLoad = project.getLoadsMixer();
    if (onlyFormatsTexts)
        return;
    const bool isNew =
        synchroniseOnLoad && result == ProjectState::Result::notRecalled; // there is no mix in it
    if (result == ProjectState::Result::recalled && ZTHostProcess::get().asksForStates())
        recall();
    else
    {
        const auto unrecalled = project.takeUnrecalled();
        voice.bring (isNew ? StateOrigin() : project.getOrigin(), isNew, isTooNew,
                     hasWoken() ? juce::String() : unrecalled); // an unfrozen track is still the same song's
        if (! synchroniseOnLoad)
            joinMixer(); // or nobody knows what is mixed for its song
    }

    sendChangeMessage();
}

void SnapshotJuceFilter::recall()
{
    const bool isAwake = hasWoken(); // by now, however long the mixer takes
    const bool hasLink = initializeRemoteMixerInterfaceIfNeeded (recallLimitMs);
    if (hasLink && isLogic10Running())
        DMixerRemote::SetRootProperty (kPropSampleRate, PropValue::FromInt ((int) getSampleRate()));
    const auto status = voice.recall (project, hasLink, isAwake);
    if (status != kStatusOk)
        tellNotRecalled (status == PipeClient::noAnswer ? noAnswerText : notRecalledText);
}

void SnapshotJuceFilter::SetSynchVidurevOnLoad (bool shouldLoad)
{
    synchroniseOnLoad = shouldLoad;
    hasDecided = true;
    voice.click (shouldLoad);
}

//======================================================================================================================
void SnapshotJuceFilter::incDirtyState()
{
    if (isApplyingState)
        return;
    const auto next = sessionState.getValue() + dirtyStep;
    sessionState.setValueNotifyingHost (next > 1.0f ? 0.0f : next);
}

void SnapshotJuceFilter::followMixer()
{
    DMixerRemote::AddTreeListener (*this);
    if (GetDefaultObject() != nullptr || DMixer::GetRoot() == nullptr)
        return;
    SetDefaultObject (DMixer::GetRoot());
    AddPropertyChangedCallbacks();
}

void SnapshotJuceFilter::AddPropertyChangedCallbacks()
{
    AddPropertyChangedCallback (kPropMixerState);
    AddPropertyChangedCallback (kPropDirty);
    AddPropertyChangedCallback (
        kPropSessionFile); // a session for the same units leaves the mixer's state alone
}

void SnapshotJuceFilter::mixerTreeHasCome (bool engineWasRestarted)
{
    followMixer();
    if (engineWasRestarted && synchroniseOnLoad)
        incDirtyState();
}

void SnapshotJuceFilter::noteHasCome (const PlugInNote& note)
{
    const bool isElsewhere = note.verb == PlugInNote::Verb::lacks;
    if (voice.isMeant (note) && isMixerElsewhere.exchange (isElsewhere) != isElsewhere)
        sendChangeMessage();
}

/** The mixer differs from the one in the project, unless it was the project that has just loaded it. */
void SnapshotJuceFilter::PropertyChangedCallback (Property property, const PropValue& value, void*)
{
    const bool isNews = property == kPropSessionFile || value.GetInt() == 1;
    if (isNews && synchroniseOnLoad && ! DMixerRemote::IsFromOwnLoad())
        incDirtyState();
}
