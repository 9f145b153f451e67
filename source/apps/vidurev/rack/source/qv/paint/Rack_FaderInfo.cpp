/*
 * Loads a fader's cap, slot and margins from a skin record, on top of the font that the base class
 * reads, and finds both pictures by name in Rack_Images.
 */
#include "paint/Rack_FaderInfo.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_RecordReader.h"

void Rack_FaderInfo::Load (juce::var record)
{
    // The font keys stand in the same record; without this call the scale's typeface, sizes and
    // colours would not be read.
    Rack_FontInfo::Load (record);

    const Rack_RecordReader reader (record);
    reader.read ("width-margin", widthMargin);
    reader.read ("height-margin", heightMargin);
    reader.read ("width-cap", widthCap);
    reader.read ("height-cap", heightCap);
    reader.read ("overlap-cap", overlapCap);
    reader.read ("img-cap", imgCap);
    reader.read ("width-slot", widthSlot);
    reader.read ("height-slot", heightSlot);
    reader.read ("retna-slot", retnaSlot);
    reader.read ("img-slot", imgSlot);
}

void Rack_FaderInfo::CopyParent (Rack_LookAndFeelInfo* parent) { copyFields (*this, parent); }

juce::Image* Rack_FaderInfo::GetCapImage() const { return Rack_Images::GetNamedImage (imgCap, 1.0f); }
juce::Image* Rack_FaderInfo::GetSlotImage() const { return Rack_Images::GetNamedImage (imgSlot, 1.0f); }
