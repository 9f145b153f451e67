#pragma once

#include "paint/Rack_BackgroundInfo.h"

/** A component that is a plate of the skin. It deletes its children with itself.

    A temporary one serves to paint a plate into a rectangle.
*/
class Rack_Background : public juce::Component
{
public:
    /** Without a record it paints nothing. */
    explicit Rack_Background (const juce::String& recordId = {});
    ~Rack_Background() override;

    void SetBackgroundInfoID (const juce::String&);

    /** Null for an empty identifier and for a record that the skin doesn't have. */
    Rack_BackgroundInfo* GetBackgroundInfo() const;

    /** The record's outline, over the children. */
    void SetShowOutline (bool);

    void PaintBackground (juce::Graphics&, juce::Rectangle<int> area, float opacity);
    void PaintOutline (juce::Graphics&, juce::Rectangle<int> area);
    void FillOutline (juce::Graphics&, juce::Rectangle<int> area, juce::Colour);

    /** Values of the record: 0, null or transparent without one. */
    int GetInfoWidth() const;
    int GetInfoHeight() const;
    juce::Image* GetImage() const;
    juce::Colour GetOutlineColor() const;
    juce::BorderSize<int> GetBackgroundInset() const;
    juce::BorderSize<int> GetOutlineInset() const;
    float GetOutlineCorner() const;
    float GetOutlineThickness() const;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

private:
    juce::String infoId;
    mutable Rack_BackgroundInfo* info = nullptr;
    bool showOutline = false;

    JUCE_DECLARE_NON_COPYABLE (Rack_Background)
};
