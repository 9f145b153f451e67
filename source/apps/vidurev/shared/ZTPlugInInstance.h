#pragma once

#include "platform/app/ZTVst2.h"
#include "vocabulary/PreampCallbacks.h"
#include "ZTToolkit.h"

#include <cstdint>
#include <map>
#include <memory>
#include <set>

class ZTPlugInInstance;

/** What a hosted plug-in may ask of the channel around it. All answer 0 when they wrote nothing. */
class ZTPlugInHost
{
public:
    virtual ~ZTPlugInHost() = default;

    virtual int PluginGetNeighbors (ZTPlugInInstance& asking, void* record) = 0;
    virtual int PluginGetMixerInfo (ZTPlugInInstance& asking, void* record) = 0;
    /** Any other request in the maker's own numbers, on whatever thread the plug-in is. It may wait for nobody. */
    virtual std::intptr_t PluginRequest (int request, std::intptr_t value, void* pointer) { return 0; }
};

/** One running VST2 plug-in, with the vendor-specific calls in both directions.

    Every instance is in a table of living instances from its creation until it is retired or deleted. Outside
    the process an instance is only known by its number in that table, which is never given to another one.

    Message thread only. What a plug-in reports from another thread is passed on to the message thread.
*/
class ZTPlugInInstance : public juce::AudioPluginInstance, private juce::Timer
{
public:
    /** Loads the shared object and starts an instance of its plug-in, or returns null and tells why. */
    static std::unique_ptr<ZTPlugInInstance> Create (const juce::File& file, double sampleRate, int blockSize,
                                                     juce::String& error);
    ~ZTPlugInInstance() override;

    /** The number of this instance for everybody outside the process; never 0. */
    std::uint64_t GetNumber() const { return m_number; }
    /** The living instance with that number, or null. */
    static ZTPlugInInstance* FromNumber (std::uint64_t number);
    /** The living instance at an address that may be anything, or null. Never looks at the address itself. */
    static ZTPlugInInstance* FromPointer (const void* address);
    /** Takes the instance out of the table: it waits for its deletion and nobody may start to use it. */
    void Retire();

    /** A request in the maker's own vocabulary. The answer is the plug-in's, 0 when it does not know the
        opcode. */
    std::intptr_t vendorSpecific (int opcode, std::intptr_t value, void* pointer, float option = 0.0f);
    /** Tells the plug-in that the plug-ins around it have changed. */
    void chainChanged (int transaction);
    /** Who answers the plug-in's questions about its surroundings; null when it is in no channel. */
    void SetHost (ZTPlugInHost* host);
    /** Shows a plug-in that models a preamp the way to its input. False for all others. */
    bool ConnectPreamp (PreampCallbacks);

    /** One channel for a mono place in the mixer, two for a stereo one. Takes effect when the plug-in
        starts next. */
    void SetChannelCount (int channels) { m_channels = channels; }

    /** The plug-in's own record. */
    ZTVst2::AEffect* getEffect() const { return m_effect; }
    /** The time the plug-in is told when it asks for it. */
    ZTVst2::VstTimeInfo* getHostTimeInfo() { return &m_time; }
    /** The delay in samples that the plug-in states for itself. */
    int GetInitialDelay() const { return m_effect->initialDelay; }

    /** Ends the gestures in the plug-in's editor that the plug-in itself has not ended. */
    void EndEdits();

    /** Whether somebody has ever set a parameter, be it with all others. What nobody has set moves by itself, as a meter does. */
    bool HasBeenSet (int parameter) const { return m_set.count (parameter) != 0; }
    /** For whoever changes settings by a request of the maker's. */
    void SettingsHaveBeenSet();

    /** Takes a preset or bank file over. False when the data is no such file or does not hold what it
        says. */
    bool LoadPreset (const void* data, size_t size);

    /** The name of the plug-in's file without its extension, by which the plug-in is found again. */
    const juce::String getName() const override;
    void fillInPluginDescription (juce::PluginDescription&) const override;
    void prepareToPlay (double sampleRate, int blockSize) override;
    void releaseResources() override;
    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override;
    using AudioPluginInstance::processBlock;
    double getTailLengthSeconds() const override;
    bool acceptsMidi() const override { return m_acceptsMidi; }
    bool producesMidi() const override { return false; }
    bool hasEditor() const override;
    juce::AudioProcessorEditor* createEditor() override;
    int getNumPrograms() override;
    int getCurrentProgram() override;
    void setCurrentProgram (int index) override;
    const juce::String getProgramName (int index) override;
    void changeProgramName (int index, const juce::String& name) override;
    void getStateInformation (juce::MemoryBlock&) override;
    void setStateInformation (const void* data, int size) override;

    std::intptr_t Dispatch (int opcode, int index = 0, std::intptr_t value = 0, void* pointer = nullptr,
                            float option = 0.0f) const;

private:
    class Parameter;

    ZTPlugInInstance (const juce::File&, std::unique_ptr<juce::DynamicLibrary>, ZTVst2::AEffect*,
                      double sampleRate, int blockSize);

    static ZTVst2::VstIntPtr HostCallback (ZTVst2::AEffect*, int opcode, int index, ZTVst2::VstIntPtr value,
                                           void* const pointer, float option);
    std::intptr_t HandleCallback (int opcode, int index, std::intptr_t value, void* pointer, float option);
    /** Passes something on to the listeners: later when the plug-in calls from another thread, and never
        once it is retired, since whoever listened to it may be gone. */
    void Report (std::function<void()> work);
    void ParameterCallback (int opcode, int index, float value);
    void BeginEdit (int index);
    void EndOrPauseEdit (int index);
    void EndEdit (int index);
    void EndPausedEdits();
    void timerCallback() override { EndPausedEdits(); }
    std::intptr_t HandleVendorCallback (int index, std::intptr_t value, void* pointer);
    void SendChannelCount();

    juce::File m_file;
    std::unique_ptr<juce::DynamicLibrary> m_library;
    ZTVst2::AEffect* m_effect;
    ZTPlugInHost* m_host = nullptr;
    juce::CriticalSection m_hostLock; ///< against other threads; the message thread alone changes the host
    ZTVst2::VstTimeInfo m_time{};
    std::uint64_t m_number;
    bool m_acceptsMidi = false;
    bool m_running = false;
    int m_channels = 1;
    std::set<int> m_set; ///< parameters that somebody has set
    struct Edit
    {
        juce::uint32 begin;
        float valueBefore;
    };
    std::map<int, Edit> m_edits; ///< by parameter, as long as it is being turned in its editor
    std::set<int> m_paused;      ///< of these, those whose next notch may follow
    juce::uint32 m_lastEditTime = 0;
    juce::AudioBuffer<float> m_scratch;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTPlugInInstance)
};
