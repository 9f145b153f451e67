#pragma once

#include "paint/Rack_FontInfo.h"

/** A fader: its cap, its slot, and the font of its scale. */
class Rack_FaderInfo : public Rack_FontInfo
{
public:
    using Rack_FontInfo::Rack_FontInfo;

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    /** Null when the record names no picture, or one that isn't there. */
    juce::Image* GetCapImage() const;
    juce::Image* GetSlotImage() const;

    int widthMargin = 0;
    int heightMargin = 0; ///< above and below the travel
    int widthCap = 0, heightCap = 0;
    int overlapCap = 0; ///< how far the cap reaches past each end of the travel
    juce::String imgCap;
    int widthSlot = 0;
    int heightSlot = 0; ///< not 0: the slot spans the height without its margins
    bool retnaSlot = false;
    juce::String imgSlot;
};
