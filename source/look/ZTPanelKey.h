#pragma once

#include "ZTToolkit.h"

/** A key of the panel. A long word is squeezed, not cut. */
class ZTPanelKey : public juce::Button
{
public:
    ZTPanelKey (const juce::String& text, bool isBright);

    /** What a text needs that would be squeezed too much. */
    int getIdealWidth() const;

    void paintButton (juce::Graphics&, bool isMouseOver, bool isButtonDown) override;

private:
    const bool isBright;
};
