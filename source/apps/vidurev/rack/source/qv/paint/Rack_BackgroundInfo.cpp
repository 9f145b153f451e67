/*
 * Fills a plate's fields from a skin record and draws with them: Load takes the values by key, the
 * picture getters look the names up in Rack_Images, and the outline methods draw into the area
 * they are given. The record holds names and no pictures, so each getter call is a new lookup.
 */
#include "paint/Rack_BackgroundInfo.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_RecordReader.h"

void Rack_BackgroundInfo::Load (juce::var record)
{
    const Rack_RecordReader reader (record);
    reader.read ("width", width);
    reader.read ("height", height);
    reader.read ("stretch", stretch);
    reader.read ("retna", retna);
    reader.read ("img", img);
    reader.read ("inset-background", insetBackground);
    reader.read ("inset-outline", insetOutline);
    reader.read ("width-overlay", widthOverlay);
    reader.read ("height-overlay", heightOverlay);
    reader.read ("img-overlay", imgOverlay);
    reader.read ("color-outline", colorOutline);
    reader.read ("outline-corner", outlineCorner);
    reader.read ("outline-thickness", outlineThickness);
}

void Rack_BackgroundInfo::CopyParent (Rack_LookAndFeelInfo* parent) { copyFields (*this, parent); }

juce::Image* Rack_BackgroundInfo::GetImage (float opacity) const
{
    return Rack_Images::GetNamedImage (img, opacity);
}

juce::Image* Rack_BackgroundInfo::GetOverlayImage (float opacity) const
{
    return Rack_Images::GetNamedImage (imgOverlay, opacity);
}

void Rack_BackgroundInfo::PaintOutline (juce::Graphics& g, juce::Rectangle<int> area) const
{
    g.setColour (colorOutline);
    // The line follows what insetOutline leaves of the area: insets of 2 on each side turn 100 by
    // 40 into 96 by 36. FillOutline uses the same shape.
    g.drawRoundedRectangle (insetOutline.subtractedFrom (area).toFloat(), outlineCorner, outlineThickness);
}

void Rack_BackgroundInfo::FillOutline (juce::Graphics& g, juce::Rectangle<int> area,
                                       juce::Colour colour) const
{
    g.setColour (colour);
    g.fillRoundedRectangle (insetOutline.subtractedFrom (area).toFloat(), outlineCorner);
}
