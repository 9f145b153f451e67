#pragma once

#include "ZTToolkit.h"

class ZTPlugInInstance;

/** A plug-in's own editor, in a window of its own inside this component. */
class ZTPlugInEditor : public juce::AudioProcessorEditor, private juce::Timer
{
public:
    explicit ZTPlugInEditor (ZTPlugInInstance& plugIn);
    ~ZTPlugInEditor() override;

    /** What the plug-in asks for. Does nothing while its editor is not open. */
    static void resize (ZTPlugInInstance& plugIn, int width, int height);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void timerCallback() override;

    ZTPlugInInstance& m_plugIn;
    juce::XEmbedComponent m_window;
};
