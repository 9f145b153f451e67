/*
 * Draws a fixed strip with the processor's name; its own type lets a viewport recognise a
 * placeholder by a cast.
 */
#pragma once

#include "platform/app/ZTCapitals.h"
#include "ZTToolkit.h"

/** Stands for an editor that is open elsewhere. */
class BlankAudioProcessorEditor : public juce::AudioProcessorEditor
{
public:
    explicit BlankAudioProcessorEditor (juce::AudioProcessor& plugIn) : AudioProcessorEditor (plugIn)
    {
        setSize (500, 30);
    }

    void paint (juce::Graphics& g) override
    {
        /* Drops "ZTK " wherever it occurs in the name, not just in front. */
        const auto name = getAudioProcessor()->getName().replace ("ZTK ", "");
        g.fillAll (juce::Colours::black);
        g.setColour (juce::Colours::red);
        g.drawRect (getLocalBounds(), 2);
        g.setColour (juce::Colours::white);
        g.drawText (ZTCapitals (name.quoted() + " is open in another editor."), getLocalBounds(),
                    juce::Justification::centred);
    }
};
