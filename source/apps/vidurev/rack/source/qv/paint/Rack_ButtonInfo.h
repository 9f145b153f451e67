#pragma once

#include "paint/Rack_BackgroundInfo.h"
#include "paint/Rack_FontInfo.h"

/** A button: its pictures and text in each state. */
class Rack_ButtonInfo : public Rack_LookAndFeelInfo
{
public:
    explicit Rack_ButtonInfo (juce::String recordName);

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    /** Null when the record names no picture, or one that isn't there. */
    juce::Image* GetImgOn() const;
    juce::Image* GetImgOff() const;
    juce::Image* GetImgOverlay() const;

    Rack_FontInfo font;
    Rack_BackgroundInfo background; ///< size, outline, and how the pictures are drawn

    float disabledOpacity = 0.2f;
    juce::String imgOn, imgOff, imgOnDown, imgOffDown, imgOverlay;
    juce::Rectangle<int> boundsBackground, boundsContent, boundsOverlay;
    juce::BorderSize<int> insetBackground, insetOverlay, insetText, insetTextEdit;
};
