#pragma once

#include "remote/DMixerRemote.h"
#include "shared/PropertyChangeListener.h"
#include "state/ProjectState.h"
#include "state/ProjectVoice.h"

/** The plug-in that keeps the console's mixer in a recording project. Sound passes through it untouched.

    Hosts save and load on any thread, and their own window thread may be waiting for just that. So the state calls do all
    their work where they are called; what concerns proxies and components is posted to the message thread.
*/
class SnapshotJuceFilter : public juce::AudioProcessor,
                           public juce::ChangeBroadcaster,
                           public juce::VSTCallbackHandler,
                           public PropertyChangeListener,
                           private DMixerRemote::TreeListener
{
public:
    SnapshotJuceFilter();
    ~SnapshotJuceFilter() override;

    /** Takes this instance's reference on the link when it has none yet, and waits until the mixer is there, for as long
        as given. */
    bool initializeRemoteMixerInterfaceIfNeeded (int limitMs);

    /** The same without waiting, and without starting an engine. */
    void joinMixer();

    /** Tells the host that the project has changed. */
    void incDirtyState();

    /** Whether opening the project loads the mixer that it holds. Who sets it wants the present one in it. */
    void SetSynchVidurevOnLoad (bool shouldLoad);
    bool GetSynchVidurevOnLoad() const { return synchroniseOnLoad; }

    /** Whether another song has the mixer now. This one keeps the mix that it had then. A change message tells of changes. */
    bool IsMixerElsewhere() const { return isMixerElsewhere; }

    //==================================================================================================================
    const juce::String getName() const override { return "Vidurev Tessary"; }
    bool isBusesLayoutSupported (const BusesLayout&) const override;
    void prepareToPlay (double, int) override;
    void releaseResources() override;
    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    using AudioProcessor::processBlock;
    double getTailLengthSeconds() const override { return 0; }
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    bool hasEditor() const override { return true; }
    juce::AudioProcessorEditor* createEditor() override;
    int getNumPrograms() override { return 0; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return {}; }
    void changeProgramName (int, const juce::String&) override {}
    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

    juce::pointer_sized_int handleVstPluginCanDo (juce::int32, juce::pointer_sized_int, void*, float) override
    {
        return 0;
    }
    juce::pointer_sized_int handleVstManufacturerSpecific (juce::int32, juce::pointer_sized_int, void*,
                                                           float) override
    {
        return 0;
    }
    void handleVstHostCallbackAvailable (std::function<VstHostCallbackType>&&) override;

private:
    class SessionState;
    struct StLoadingSession;

    void recall();
    void followMixer();
    void AddPropertyChangedCallbacks();
    void PropertyChangedCallback (DMixer::Property, const DMixer::PropValue&, void*) override;
    void mixerTreeHasCome (bool engineWasRestarted) override;
    void noteHasCome (const PlugInNote&) override;
    bool hasWoken() const;

    juce::AudioProcessorParameter& sessionState;

    juce::CriticalSection stateCalls; ///< held by a host's whole call
    ProjectState project;

    ProjectVoice voice;
    std::atomic<bool> synchroniseOnLoad{ false }, hasDecided{ false }, hasLinkReference{ false },
        isApplyingState{ false }, isMixerElsewhere{ false };

    std::atomic<juce::uint32> sleptAt{ 0 }, wokeAt{ 0 }; ///< by the host's wish; 0 for never
    bool onlyFormatsTexts = false;

    JUCE_DECLARE_WEAK_REFERENCEABLE (SnapshotJuceFilter)
    const juce::WeakReference<SnapshotJuceFilter> self;

    JUCE_DECLARE_NON_COPYABLE (SnapshotJuceFilter)
};
