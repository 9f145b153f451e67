#pragma once

#include "plugins/Rack_DynamicParameter.h"
#include "plugins/Rack_RemoteInstance.h"
#include "window/Rack_MixerListener.h"

/** All parameters of an insert's plug-in, as the engine describes them, below the plug-in's name. It takes the size that
    they need as soon as the engine has answered. */
class Rack_DynamicView : public juce::AudioProcessorEditor, public Rack_MixerListener, public Rack_Refs
{
public:
    Rack_DynamicView (Rack_RemoteInstance&, EChannelArea, int channel, int insert);
    ~Rack_DynamicView() override;

    void RegisterMixerCallbackMethods() override;
    void ParseInsertParameters (EChannelArea, int channel, int insert, const juce::var& description) override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    const EChannelArea area;
    const int channel, insert;
    std::vector<std::unique_ptr<Rack_DynamicParameter>> parameters;
};
