#pragma once

#include "paint/Rack_FontInfo.h"

/** The slot of an insert: a picture for each of its states, and the font of the plug-in's name. */
class Rack_InsertInfo : public Rack_FontInfo
{
public:
    using Rack_FontInfo::Rack_FontInfo;

    void Load (juce::var record) override;
    void CopyParent (Rack_LookAndFeelInfo*) override;

    /** Null when the record names no picture, or one that isn't there. */
    juce::Image* GetEmtpyImg() const;
    juce::Image* GetBypassedImg() const;
    juce::Image* GetDisabledImg() const;
    juce::Image* GetRemoveImg() const;
    juce::Image* GetAssignImg() const;
    juce::Image* GetPowerImg() const;
    juce::Image* GetPlusImg() const;

    juce::String imgEmpty, imgBypassed, imgDisabled, imgRemove, imgAssign, imgPower, imgPlus;
    juce::Rectangle<int> boundsContent;
};
