/*
 * Loads a button's pictures, bounds and insets from one skin record, which also fills its font and
 * its background, and finds the pictures by name in Rack_Images when asked.
 */
#include "paint/Rack_ButtonInfo.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_RecordReader.h"

Rack_ButtonInfo::Rack_ButtonInfo (juce::String recordName)
    : Rack_LookAndFeelInfo (recordName), font (recordName), background (recordName)
{
}

void Rack_ButtonInfo::Load (juce::var record)
{
    // Both members read the same record, so a key such as "img" or "inset-background" also lands
    // in background.
    font.Load (record);
    background.Load (record);

    const Rack_RecordReader reader (record);
    reader.read ("disabled-opacity", disabledOpacity);
    // Keys go from general to particular, and a later one overwrites: with "img" and
    // "img-off-down" both given, imgOffDown comes from the second and the other three from the
    // first.
    reader.read ("img", imgOn, imgOff, imgOnDown, imgOffDown);
    reader.read ("img-on", imgOn, imgOnDown);
    reader.read ("img-off", imgOff, imgOffDown);
    reader.read ("img-on-down", imgOnDown);
    reader.read ("img-off-down", imgOffDown);
    reader.read ("img-overlay", imgOverlay);
    reader.read ("bounds-content", boundsContent);
    reader.read ("bounds-background", boundsBackground);
    reader.read ("bounds-overlay", boundsOverlay);
    reader.read ("inset-background", insetBackground);
    reader.read ("inset-overlay", insetOverlay);
    reader.read ("inset-text", insetText);
    reader.read ("inset-text-edit", insetTextEdit);
}

void Rack_ButtonInfo::CopyParent (Rack_LookAndFeelInfo* parent) { copyFields (*this, parent); }

juce::Image* Rack_ButtonInfo::GetImgOn() const { return Rack_Images::GetNamedImage (imgOn, 1.0f); }
juce::Image* Rack_ButtonInfo::GetImgOff() const { return Rack_Images::GetNamedImage (imgOff, 1.0f); }
juce::Image* Rack_ButtonInfo::GetImgOverlay() const { return Rack_Images::GetNamedImage (imgOverlay, 1.0f); }
