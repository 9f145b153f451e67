/*
 * Fills a meter's record from the skin and finds its pictures by name at each call. When a record
 * has a parent, the manager calls CopyParent before Load, so the record's own values win.
 */
#include "paint/Rack_MeterInfo.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_RecordReader.h"

void Rack_MeterInfo::Load (juce::var record)
{
    Rack_FontInfo::Load (record);

    const Rack_RecordReader reader (record);
    reader.read ("retna", retna);
    reader.read ("width", width);
    reader.read ("height", height);
    reader.read ("frame-height", frameHeight);
    reader.read ("peak-height", peakHeight);
    reader.read ("bounds-content", boundsContent);
    reader.read ("bounds-clip", boundsClip);
    reader.read ("img-background", imgBackground);
    reader.read ("img-content", imgContent);
    reader.read ("img-film", imgFilm);
    reader.read ("img-clip", imgClip);
    reader.read ("inset-9-slice-content", inset9SliceContent);
    reader.read ("inset-9-slice-clip", inset9SliceClip);
    reader.read ("inset-9-slice-background", inset9SliceBackground);
}

void Rack_MeterInfo::CopyParent (Rack_LookAndFeelInfo* parent)
{
    copyFields (*this, parent);
    // The child may have another film or frame height, so a count already worked out for the
    // parent must not be kept.
    numFrames = -1;
}

juce::Image* Rack_MeterInfo::GetBackgroundImage() const
{
    return Rack_Images::GetNamedImage (imgBackground, 1.0f);
}
juce::Image* Rack_MeterInfo::GetContentImage() const { return Rack_Images::GetNamedImage (imgContent, 1.0f); }
juce::Image* Rack_MeterInfo::GetFilmImage() const { return Rack_Images::GetNamedImage (imgFilm, 1.0f); }
juce::Image* Rack_MeterInfo::GetClipImage() const { return Rack_Images::GetNamedImage (imgClip, 1.0f); }

int Rack_MeterInfo::GetNumFrames() const
{
    // Counts once and keeps the result: a film 640 high with frames of 64 gives 10. Without a film
    // it stays -1, and the next call looks again.
    if (numFrames == -1 && frameHeight > 0)
        if (const auto* film = GetFilmImage())
            numFrames = film->getHeight() / frameHeight;

    return numFrames;
}
