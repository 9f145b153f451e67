/*
 * Draws a level meter from pictures and clears its peak and clip lights on a click. SetLevel and
 * SetPeakLevel pass a dB value through the warper, which places it on an uneven scale, and store
 * the result as a fraction of the height. paint turns that fraction into a row of the lit strip
 * and copies rows from there over the dark background. A repaint is requested only when the
 * picture may differ.
 */
#include "editor/ZTKRackStyleMeter.h"

#include "editor/EditorImages.h"

namespace
{
// Must rise from left to right, since WarpLevel stops at the first mark above the level. Twelve
// marks bound eleven segments.
constexpr float marks[] = { -53, -46, -36, -27, -21, -18, -15, -12, -9, -6, -3, 0 };
constexpr int numSegments = (int) std::size (marks) - 1;

// Where strip and light stand in the background.
constexpr int stripX = 3, stripY = 7, lightY = 3;
} // namespace

float ZTKRackStyleAudioMeterLevelWarper::WarpLevel (float x) const
{
    if (x < marks[0])
        return marks[0];
    // Finds the segment and interpolates within it. With a range from -53 to 0, -24 lies halfway
    // between -27 and -21 in segment 3: 3.5 / 11 * 53 - 53 is about -36.1. A level exactly on a
    // mark starts the segment above it.
    for (int j = 0; j < numSegments; ++j)
        if (marks[j + 1] > x)
            return ((x - marks[j]) / (marks[j + 1] - marks[j]) + (float) j) / numSegments * range + minimum;
    // Levels of 0 dB and more have no mark above them and end here, at the top.
    return 0;
}

//======================================================================================================================
ZTKAudioMeterCompBase::ZTKAudioMeterCompBase (const juce::String& name, DMixer::CMxObject* mixerObject,
                                              float minimumLevel, float maximumLevel,
                                              std::unique_ptr<ZTKAudioMeterLevelWarperNone> levelWarper)
    : Component (name), object (mixerObject), level{ maximumLevel, maximumLevel, 1 }, peak (level),
      minimum (minimumLevel), range (maximumLevel - minimumLevel), warper (std::move (levelWarper))
{
}

void ZTKAudioMeterCompBase::set (Level& shown, float dB)
{
    if (shown.dB == dB)
        return;
    shown.dB = dB;
    const float warped = warper->WarpLevel (dB);
    // Different levels can share a place: -60 and -70 both warp to -53, so going from one to the
    // other needs no repaint.
    if (shown.warped == warped)
        return;
    shown.warped = warped;
    shown.fraction = (warped - minimum) / range;
    repaint();
}

void ZTKAudioMeterCompBase::SetClipped (bool clipped)
{
    if (std::exchange (isClipped, clipped) != clipped)
        repaint();
}

void ZTKAudioMeterCompBase::mouseDown (const juce::MouseEvent&)
{
    if (object == nullptr)
        return;
    object->SetBool (kPropClearClip, true);
    object->SetBool (kPropClearClip2, true);
}

//======================================================================================================================
ZTKRackStyleMeter::ZTKRackStyleMeter (const juce::String& name, DMixer::CMxObject* mixerObject, float minimum,
                                      float maximum)
    : ZTKAudioMeterCompBase (name, mixerObject, minimum, maximum,
                             std::make_unique<ZTKRackStyleAudioMeterLevelWarper> (minimum, maximum)),
      background (EditorImages::get ("recall_monitor_bg_png")),
      litStrip (EditorImages::get ("recall_monitor_on_png")),
      clipLight (EditorImages::get ("recall_monitor_clip_png"))
{
}

// Rows count from the top, so a full level gives row 0. On a strip of 77 rows a fraction of 3/11
// gives row 56; without the small addition, a product just under 56 would be cut to 55.
int ZTKRackStyleMeter::firstLitRow (const Level& shown) const
{
    constexpr float rounding = 0.001f; // the marks of the scale lie between two rows
    const float dark = 1 - juce::jlimit (0.0f, 1.0f, shown.fraction);
    return (int) ((float) litStrip.getHeight() * dark + rounding);
}

void ZTKRackStyleMeter::paint (juce::Graphics& g)
{
    // Source and target use the same row offset, so the lit part lies exactly over its dark
    // counterpart.
    const auto drawRows = [&] (int first, int count)
    {
        const int width = litStrip.getWidth();
        g.drawImage (litStrip, stripX, stripY + first, width, count, 0, first, width, count);
    };

    g.drawImageAt (background, 0, 0);
    if (isShown (level))
        drawRows (firstLitRow (level), litStrip.getHeight() - firstLitRow (level));
    // The peak is a single row, drawn after the level; at the minimum it is left out, as its row
    // would be below the strip.
    if (isShown (peak))
        drawRows (firstLitRow (peak), 1);
    if (isClipped)
        g.drawImageAt (clipLight, stripX, lightY);
}

void ZTKRackStyleMeter::mouseDown (const juce::MouseEvent& e)
{
    if (object != nullptr)
        for (const auto property : { kPropClearPeak, kPropClearPeak2 })
            object->SetBool (property, true);
    ZTKAudioMeterCompBase::mouseDown (e);
}
