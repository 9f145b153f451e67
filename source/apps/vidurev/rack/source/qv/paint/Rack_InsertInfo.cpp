/*
 * Fills the names of the slot's pictures and the bounds of its content from a skin record, and
 * turns a name into a picture only when a getter is called. The getters keep no pointer here: each
 * goes to Rack_Images at full opacity, so a name changed by another Load() or by CopyParent()
 * counts from the next call on.
 */
#include "paint/Rack_InsertInfo.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_RecordReader.h"

void Rack_InsertInfo::Load (juce::var record)
{
    // The base class gets the same record first, for the fields it reads itself.
    Rack_FontInfo::Load (record);

    const Rack_RecordReader reader (record);
    reader.read ("img-empty", imgEmpty);
    reader.read ("img-bypassed", imgBypassed);
    reader.read ("img-disabled", imgDisabled);
    reader.read ("img-remove", imgRemove);
    reader.read ("img-assign", imgAssign);
    reader.read ("img-power", imgPower);
    reader.read ("img-plus", imgPlus);
    reader.read ("bounds-content", boundsContent);
}

void Rack_InsertInfo::CopyParent (Rack_LookAndFeelInfo* parent) { copyFields (*this, parent); }

juce::Image* Rack_InsertInfo::GetEmtpyImg() const { return Rack_Images::GetNamedImage (imgEmpty, 1.0f); }
juce::Image* Rack_InsertInfo::GetBypassedImg() const
{
    return Rack_Images::GetNamedImage (imgBypassed, 1.0f);
}
juce::Image* Rack_InsertInfo::GetDisabledImg() const
{
    return Rack_Images::GetNamedImage (imgDisabled, 1.0f);
}
juce::Image* Rack_InsertInfo::GetRemoveImg() const { return Rack_Images::GetNamedImage (imgRemove, 1.0f); }
juce::Image* Rack_InsertInfo::GetAssignImg() const { return Rack_Images::GetNamedImage (imgAssign, 1.0f); }
juce::Image* Rack_InsertInfo::GetPowerImg() const { return Rack_Images::GetNamedImage (imgPower, 1.0f); }
juce::Image* Rack_InsertInfo::GetPlusImg() const { return Rack_Images::GetNamedImage (imgPlus, 1.0f); }
