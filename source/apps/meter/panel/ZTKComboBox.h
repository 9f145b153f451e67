#pragma once

#include "meter/panel/ZTKCaption.h"

class ZTKInfoGroup;

/** A box to choose from, with a caption on its left. The caption has the same help text. */
class ZTKComboBox : public juce::ComboBox
{
public:
    ZTKComboBox (const juce::String& name, const juce::String& captionText, ZTKInfoGroup*,
                 const juce::String& helpText);

private:
    ZTKCaption caption;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKComboBox)
};
