#pragma once

#include "window/Rack_Refs.h"

/** Stands in the console for a plug-in that has no editor here: it processes nothing, and has the plug-in's name.

    Kinds enter the registry of plug-ins when they are made, and leave it as the first thing in their destructors: that
    closes their editors.
*/
class Rack_RemoteInstance : public juce::AudioPluginInstance, public Rack_Refs
{
public:
    Rack_RemoteInstance (Rack_Window& window, const juce::String& plugIn) : Rack_Refs (window), name (plugIn)
    {
    }

    /** It can't show the plug-in after all. Deletes this object, in a later turn of the message loop. */
    void GiveUp()
    {
        juce::MessageManager::callAsync (
            [self = juce::WeakReference<Rack_RemoteInstance> (this)]
            {
                if (const auto tell = self != nullptr ? self->onGivenUp : nullptr)
                    tell();
            });
    }
    /** For the owner, who shows something else instead. */
    std::function<void()> onGivenUp;

    /** Whether the viewport may zoom the editor. */
    virtual bool supportsScaling() const { return true; }

    const juce::String getName() const override { return name; }
    void prepareToPlay (double, int) override {}
    void releaseResources() override {}
    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override {}
    using AudioPluginInstance::processBlock;
    double getTailLengthSeconds() const override { return 0; }
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    bool hasEditor() const override { return true; }
    int getNumPrograms() override { return 0; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return {}; }
    void changeProgramName (int, const juce::String&) override {}
    void getStateInformation (juce::MemoryBlock&) override {}
    void setStateInformation (const void*, int) override {}

private:
    const juce::String name;

    JUCE_DECLARE_WEAK_REFERENCEABLE (Rack_RemoteInstance)
};
