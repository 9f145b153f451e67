/*
 * Reads a knob's measures and picture names from a skin record and works out which frame of the
 * film belongs to a value.
 */
#include "paint/Rack_KnobInfo.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_RecordReader.h"

void Rack_KnobInfo::Load (juce::var record)
{
    const Rack_RecordReader reader (record);
    reader.read ("width", width);
    reader.read ("height", height);
    reader.read ("frame-height", frameHeight);
    reader.read ("overlap-horizontal", overlapHorizontal);
    reader.read ("overlap-vertical", overlapVertical);
    reader.read ("text-above", textAbove);
    reader.read ("text-below", textBelow);
    reader.read ("img-film", imgFilm);
    reader.read ("img-background", imgBackground);
}

void Rack_KnobInfo::CopyParent (Rack_LookAndFeelInfo* parent) { copyFields (*this, parent); }

juce::Image* Rack_KnobInfo::GetBackgroundImage() const
{
    return Rack_Images::GetNamedImage (imgBackground, 1.0f);
}
juce::Image* Rack_KnobInfo::GetFilmImage() const { return Rack_Images::GetNamedImage (imgFilm, 1.0f); }

int Rack_KnobInfo::GetNumFrames() const
{
    // The height is tested first because it is the divisor below. The division drops an incomplete
    // last frame: 1000 rows at 64 each give 15.
    const auto* film = frameHeight > 0 ? GetFilmImage() : nullptr;
    return film != nullptr ? film->getHeight() / frameHeight : 0;
}

// With 64 frames, 0.5 gives 31.5 and so frame 31, and 1 gives 63.5 and so 63; values beyond 0 to 1
// end at the nearest frame.
int Rack_KnobInfo::GetFrameIndex (float value) const
{
    const int frames = GetNumFrames();
    const int index = static_cast<int> (static_cast<float> (frames) * value - 0.5f);
    return juce::jmin (juce::jmax (index, 0), frames - 1);
}
