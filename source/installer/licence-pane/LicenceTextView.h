#pragma once

#include "licence-pane/LicenceText.h"

/** Shows a document as wide as it is, as high as it needs. */
class LicenceTextView : public juce::Component
{
public:
    void show (LicenceText);
    void setWidth (int);

    void paint (juce::Graphics&) override;

private:
    struct Part
    {
        juce::TextLayout layout;
        juce::Rectangle<float> area;
    };

    void layOut();

    LicenceText text;
    std::vector<Part> parts;
};
