#pragma once

#include "client/ZTClnt_PathListener.h"
#include "plugins/Rack_RemoteInstance.h"
#include "plugins/Rack_RemoteVariables.h"
#include "plugins/Rack_TandorProxy.h"
#include "shared/ZTPlugInInstance.h"
#include "window/Rack_MixerListener.h"

#include <unordered_map>

class MxClnt_StRecordUndo;

/** A plug-in of an engine elsewhere, shown by the same plug-in that runs here: the mirror.

    The mirror takes over the other's settings. From then on what is turned in one turns in the other; before that
    nothing is sent, so looking at a plug-in changes nothing in it.
*/
class Rack_ProxyInstance final : public Rack_RemoteInstance,
                                 public ZTClnt_PathListener,
                                 public Rack_MixerListener,
                                 private juce::AudioProcessorListener,
                                 private juce::MultiTimer,
                                 private ZTPlugInHost
{
public:
    Rack_ProxyInstance (Rack_Window&, const juce::String& plugIn, std::unique_ptr<ZTPlugInInstance> mirror,
                        EChannelArea, int channel, int insert);
    ~Rack_ProxyInstance() override;

    ZTPlugInInstance& GetMirror() const { return *mirror; }
    EChannelArea GetArea() const { return area; }
    int GetChannel() const { return channel; }

    /** What the mirror turns while this lives follows the mixer, and isn't sent there. */
    [[nodiscard]] juce::ScopedValueSetter<bool> ReportFromMixer()
    {
        return juce::ScopedValueSetter<bool> (isReportingFromMixer, true);
    }

    void resetPaths() override;
    void updatePath (const juce::String& path, const juce::var& value, const juce::var& parameters) override;

    void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kSampleRateChanged); }
    void SampleRateChanged() override;

    void fillInPluginDescription (juce::PluginDescription& d) const override
    {
        mirror->fillInPluginDescription (d);
    }
    juce::AudioProcessorEditor* createEditor() override { return mirror->createEditorIfNeeded(); }
    bool hasEditor() const override { return mirror->hasEditor(); }
    bool acceptsMidi() const override { return mirror->acceptsMidi(); }
    bool producesMidi() const override { return mirror->producesMidi(); }
    int getNumPrograms() override { return mirror->getNumPrograms(); }
    int getCurrentProgram() override { return mirror->getCurrentProgram(); }
    void setCurrentProgram (int index) override { mirror->setCurrentProgram (index); }
    const juce::String getProgramName (int index) override { return mirror->getProgramName (index); }
    void changeProgramName (int index, const juce::String& n) override
    {
        mirror->changeProgramName (index, n);
    }
    void getStateInformation (juce::MemoryBlock& state) override { mirror->getStateInformation (state); }
    void setStateInformation (const void* data, int size) override
    {
        mirror->setStateInformation (data, size);
    }

private:
    enum TimerID
    {
        kProcess,
        kPoll
    };

    void RequestChunkData();
    void UpdateChunkData (const juce::String& xml);
    void StartPlugin();
    void UpdateParameter (int index, float value);
    void UpdateMidiBuffers (const juce::var& blocks);
    void timerCallback (int id) override;

    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value) override;
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override;
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override;
    void audioProcessorChanged (juce::AudioProcessor*,
                                const juce::AudioProcessorListener::ChangeDetails&) override;

    int PluginGetNeighbors (ZTPlugInInstance&, void*) override { return 0; }
    int PluginGetMixerInfo (ZTPlugInInstance&, void*) override { return 0; }
    std::intptr_t PluginRequest (int request, std::intptr_t value, void* pointer) override
    {
        return variables.Answer (request, (int) value, pointer);
    }

    const EChannelArea area;
    const int channel, insert;

    juce::int64 requestID = 0; ///< of the question for the settings
    bool hasSettings = false;  ///< the mirror has those of the other plug-in
    bool isRunning = false;
    bool isReportingFromMixer = false;
    int parameterBeingUpdated = -1;
    int touches = 0; ///< parameters that a hand holds
    std::unique_ptr<MxClnt_StRecordUndo> oneStep;

    std::unordered_map<juce::String, int> parameterPaths;
    juce::String variablesPath;
    std::vector<float> values; ///< of the other plug-in's parameters, as far as known

    juce::AudioBuffer<float> scratch;
    juce::MidiBuffer midi;
    juce::int64 lastMidiTime = 0;

    Rack_RemoteVariables variables;
    Rack_TandorProxy preamp{ *this };
    std::unique_ptr<ZTPlugInInstance> mirror;
};
