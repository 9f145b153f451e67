#pragma once

#include "ZTToolkit.h"

/** A combo box with a button each for the next and the previous item. While its text can't be edited, they are the only
    way to change it.

    A step down from the first item selects nothing.
*/
class ZTKSpinner : public juce::ComboBox
{
public:
    explicit ZTKSpinner (const juce::String& name);

    void lookAndFeelChanged() override;
    void resized() override;
    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void prepare (juce::ImageButton&, const char* picture);
    int buttonsLeft() const { return getWidth() - getHeight() + 4; }

    juce::ImageButton upButton{ "Spinner Up" }, downButton{ "Spinner Down" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKSpinner)
};
