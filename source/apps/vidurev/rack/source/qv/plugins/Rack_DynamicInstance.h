#pragma once

#include "plugins/Rack_RemoteInstance.h"

/** A plug-in whose editor is the grid of all its parameters. */
class Rack_DynamicInstance final : public Rack_RemoteInstance
{
public:
    Rack_DynamicInstance (Rack_Window&, const juce::String& plugIn, EChannelArea, int channel, int insert);
    ~Rack_DynamicInstance() override;

    bool supportsScaling() const override { return false; }
    void fillInPluginDescription (juce::PluginDescription&) const override;
    juce::AudioProcessorEditor* createEditor() override;

private:
    const EChannelArea area;
    const int channel, insert;
};
