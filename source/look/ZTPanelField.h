#pragma once

#include "ZTToolkit.h"

/** A field to be typed in, with the keyboard's frame while it has that. Return and Escape belong to the panel round it. */
class ZTPanelField : public juce::TextEditor
{
public:
    static constexpr int height = 40;

    /** @param hint  what can be typed, for as long as nothing is there */
    explicit ZTPanelField (const juce::String& text, juce::String hint = {});

    void paintOverChildren (juce::Graphics&) override;
    void focusLost (FocusChangeType) override;

private:
    const juce::String hint;
};
