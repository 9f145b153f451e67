/*
 * Shows the level, peak and clip light of one channel. CacheFastPaintData() reads the mixer,
 * smooths the level and turns decibels into rows; show() keeps these as the shown state and the
 * one before as previous. FastRepaint() marks only the difference between the two as dirty, and
 * FastPaint() draws only that difference unless a full paint came before. Whatever makes the rows
 * invalid, such as another channel or height, must go through forgetLevels().
 */
#include "strips/Rack_Meter.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "strips/MeterScale.h"
#include "strips/Rack_MeterListener.h"
#include "strips/Rack_MeterManager.h"
#include "window/ZTKeys.h"

namespace
{
/** The layers of the painter: all grounds are drawn first, then all levels, then all lights. */
enum Batch : unsigned
{
    backgroundBatch = 3,
    levelBatch = 4,
    clipBatch = 5
};

// At or below this no peak line is drawn.
constexpr auto lowestPeak = -60.0f;
} // namespace

Rack_Meter::Rack_Meter (Rack_Window& window, const juce::String& meterInfoId, bool clicksClear)
    : Rack_Refs (window), takesClicks (clicksClear)
{
    Rack_Meter::SetMeterInfoID (meterInfoId);
    GetMeterMgr()->Add (this);
}

// The constructor has given the manager a bare pointer, which must not outlive the meter.
Rack_Meter::~Rack_Meter() { GetMeterMgr()->Remove (this); }

void Rack_Meter::SetMeterInfoID (const juce::String& newId)
{
    // Owners may set the same id at every layout without loading the pictures again.
    if (newId == infoId)
        return;

    infoId = newId;
    // Cleared first, or GetMeterInfo() would return the record of the old id. The pictures are
    // emptied so that an id without a record leaves none behind.
    info = nullptr;
    background = content = clip = {};
    isRetina = false;

    if (const auto* record = GetMeterInfo())
    {
        isRetina = record->retna;
        background = { record->GetBackgroundImage(), record->imgBackground.toStdString(),
                       record->inset9SliceBackground };
        content = { record->GetContentImage(), record->imgContent.toStdString(), record->inset9SliceContent };
        clip = { record->GetClipImage(), record->imgClip.toStdString(), record->inset9SliceClip };
    }
    // An opaque component must cover all its pixels, which only the ground picture can do here.
    setOpaque (background.image != nullptr);
    UpdateMeterTaper();
    repaint();
}

Rack_MeterInfo* Rack_Meter::GetMeterInfo() const
{
    // Looked up at the first need. A record that wasn't found is asked for again the next time.
    if (info == nullptr && infoId.isNotEmpty())
        info = Rack_LookAndFeelMgr::Get()->GetMeterInfo (infoId);
    return info;
}

void Rack_Meter::SetChannelInfo (EChannelArea area, int channel, int subChannel)
{
    if (area == channelArea && channel == channelIndex && subChannel == subChannelIndex)
        return;
    channelArea = area;
    channelIndex = channel;
    subChannelIndex = subChannel;
    forgetLevels();
}

// The call fills info, which is why it can be read directly after the test.
int Rack_Meter::GetInfoWidth() const { return GetMeterInfo() != nullptr ? info->width : 0; }

int Rack_Meter::GetTopOfMeter() const
{
    // Pictures for retina screens have two pixels to a point: row 12 in the record is row 6 here.
    return GetMeterInfo() != nullptr ? info->boundsContent.getY() / (info->retna ? 2 : 1) : 0;
}

juce::Font Rack_Meter::GetMarkFont() const
{
    return GetMeterInfo() != nullptr ? info->GetFont() : juce::Font();
}
juce::Colour Rack_Meter::GetMarkColor() const
{
    return GetMeterInfo() != nullptr ? info->colorOff : juce::Colour();
}

//======================================================================================================================

void Rack_Meter::resized()
{
    const auto* record = GetMeterInfo();
    if (getWidth() == 0 || getHeight() == 0 || record == nullptr)
        return;

    // The record's rectangles belong to its own size and count the pixels of its pictures.
    const auto scale = record->retna ? 2 : 1;
    // What the meter has beyond the record's size, in picture pixels. With two pixels to a point,
    // a meter 50 higher than its record adds 100, so a content of 180 pixels becomes (180 + 100) /
    // 2 = 140 high.
    const auto wider = (getWidth() - record->width) * scale, higher = (getHeight() - record->height) * scale;
    const auto fit = [&] (juce::Rectangle<int> r, int moreHeight)
    {
        return juce::Rectangle<int> (r.getX() / scale, r.getY() / scale, (r.getWidth() + wider) / scale,
                                     (r.getHeight() + moreHeight) / scale);
    };
    contentBounds = fit (record->boundsContent, higher);
    // The light grows in width only, as the added height belongs to the bar.
    clipBounds = fit (record->boundsClip, 0);
    UpdateMeterTaper();
}

void Rack_Meter::UpdateMeterTaper()
{
    const auto height = contentBounds.getHeight();
    // The same height keeps the taper and the levels shown.
    if (height == taperHeight)
        return;

    // Kept even when it is zero, so that the next real height differs from it and fills the taper.
    taperHeight = height;
    forgetLevels(); // they lie elsewhere
    if (height <= 0)
        return;

    MeterScale::fillBar (taper, height);
    // Told only now, when the taper already holds the new rows.
    notify<Rack_MeterListener> ([] (Rack_MeterListener& listener) { listener.TaperUpdated(); });
}

//======================================================================================================================

Rack_Meter::Levels Rack_Meter::readLevels (int subChannel)
{
    Levels levels;
    GetMixer()->GetMeterInfo (channelArea, channelIndex, subChannel, levels.level, levels.peak, levels.clip);
    return levels;
}

void Rack_Meter::follow (float level)
{
    // What is no number would stay in the smoother for ever.
    if (std::isfinite (level))
        smoother.target = level;
    // Done after a useless reading too: the bar goes on towards the last good target.
    smoother.Smooth();
}

bool Rack_Meter::show (const Shown& now)
{
    // While the level is unset every reading counts as new.
    if (shown.level != unset && now == shown)
        return false;

    // The state before is kept because the partial painting works from the difference of the two.
    previous = std::exchange (shown, now);
    GetMeterMgr()->MeterMoved();
    return true;
}

// Returns true only if something visible has changed. Levels that round to the same rows cause no
// repaint.
bool Rack_Meter::CacheFastPaintData()
{
    if (channelIndex < 0 || contentBounds.getHeight() < 1)
        return false;

    const auto levels = readLevels (subChannelIndex);
    follow (levels.level);
    // Otherwise the last usable peak stays.
    if (std::isfinite (levels.peak))
        peakLevel = levels.peak;

    const auto hasPeakLine = GetMeterInfo() != nullptr && info->peakHeight > 0;
    // Rows count from the top of the content, so a louder level has a smaller one. A peak of -1
    // means that the record has no peak line.
    return show ({ MeterScale::round (taper.Get (smoother.current)),
                   hasPeakLine ? MeterScale::round (taper.Get (peakLevel)) : -1, levels.clip });
}

void Rack_Meter::forgetLevels()
{
    // With the next reading this unset state becomes previous, and from that RepaintChange() sees
    // that it must repaint the whole meter.
    shown = {};
    repaint();
}

void Rack_Meter::findLevels()
{
    if (shown.level == unset)
        CacheFastPaintData();
}

void Rack_Meter::paint (juce::Graphics& g)
{
    findLevels();
    PaintLevelAndPeak (g);
    // The ground has just been painted under the light, so an unlit one needs nothing more.
    PaintClip (g, false);
    // Makes the next FastPaint() draw everything once, and not merely a difference.
    isFullPaintPending = true;
}

void Rack_Meter::FastPaint (juce::Graphics& g)
{
    const auto isWhole = std::exchange (isFullPaintPending, false);
    if (isWhole)
        PaintLevelAndPeak (g);
    else
        PaintMeterDelta (g);

    if (isWhole || shown.clip != previous.clip)
        PaintClip (g, true);
}

void Rack_Meter::FastRepaint()
{
    if (CacheFastPaintData())
        RepaintChange();
}

void Rack_Meter::RepaintChange()
{
    // Nothing was painted so far.
    if (previous.level == unset)
        return repaint();

    const auto [top, bottom] = std::minmax (previous.level, shown.level);
    // From 30 to 42 or back, only rows 30 to 41 are touched.
    repaint (inContent (top, bottom));
    if (shown.peak != previous.peak && GetMeterInfo() != nullptr)
        for (const auto peak : { previous.peak, shown.peak })
            repaint (inContent (peak, peak + info->peakHeight));
    if (shown.clip != previous.clip)
        repaint (clipBounds);
}

//======================================================================================================================

juce::Rectangle<int> Rack_Meter::inContent (int top, int bottom) const
{
    return { contentBounds.getX(), contentBounds.getY() + top, contentBounds.getWidth(), bottom - top };
}

// The rows to be covered by the ground: what a falling level leaves, and the places of the old and
// new peak line above the bar. With the level going from 30 to 42 and the peak from 10 to 12 these
// are rows 10 to 41.
juce::Rectangle<int> Rack_Meter::darkened() const
{
    // Unset positions lie far above the meter.
    const auto highest = std::max (-1, std::min ({ previous.level, shown.peak, previous.peak }));
    return inContent (highest, std::max (highest, shown.level));
}

// What a rising level adds: from 42 to 30 it is rows 30 to 41. Empty when the level falls.
juce::Rectangle<int> Rack_Meter::lit() const
{
    return inContent (shown.level, std::max (shown.level, previous.level));
}

juce::Rectangle<int> Rack_Meter::peakLine() const
{
    if (shown.peak < 0 || peakLevel <= lowestPeak || GetMeterInfo() == nullptr)
        return {};
    return inContent (shown.peak, shown.peak + info->peakHeight);
}

void Rack_Meter::PaintLevelAndPeak (juce::Graphics& g)
{
    PaintBackground (g, getLocalBounds());
    if (shown.level == unset || channelIndex < 0)
        return;

    // The bar reaches from the level's row down to the lower end.
    PaintContent (g, inContent (shown.level, contentBounds.getHeight()));
    PaintContent (g, peakLine());
}

void Rack_Meter::PaintMeterDelta (juce::Graphics& g)
{
    if (contentBounds.getHeight() < 1)
        return;

    // The ground comes first, because it may cover the rows of the peak line, which is then drawn
    // anew on top.
    PaintBackground (g, darkened());
    PaintContent (g, lit());
    PaintContent (g, peakLine());
}

void Rack_Meter::PaintClip (juce::Graphics& g, bool isFast)
{
    if (shown.clip)
        paintPicture (g, clip, clipBounds, clipBounds, clipBatch);
    else if (isFast)
        PaintBackground (g, clipBounds);
}

void Rack_Meter::PaintBackground (juce::Graphics& g, juce::Rectangle<int> area)
{
    paintPicture (g, background, getLocalBounds(), area, backgroundBatch);
}

void Rack_Meter::PaintContent (juce::Graphics& g, juce::Rectangle<int> area)
{
    paintPicture (g, content, contentBounds, area, levelBatch);
}

void Rack_Meter::paintPicture (juce::Graphics& g, Picture& picture, juce::Rectangle<int> bounds,
                               juce::Rectangle<int> visible, unsigned batch)
{
    if (picture.image == nullptr || visible.isEmpty())
        return;

    // The picture is always drawn at its full bounds and clipped to the visible part. Fitted into
    // that part alone, its borders and stretched middle would not line up with what is already
    // there.
    const juce::Graphics::ScopedSaveState state (g);
    if (g.reduceClipRegion (visible))
        Rack_Painter::Get().Draw9SliceImage (g, picture.name, *picture.image, bounds.getX(), bounds.getY(),
                                             bounds.getWidth(), bounds.getHeight(), isRetina, 1.0f,
                                             &picture.borders, false, batch);
}

//======================================================================================================================

void Rack_Meter::mouseDown (const juce::MouseEvent& event)
{
    // The light is not put out here: it goes out when a later reading comes without the clip flag.
    GetMixer()->ClearClips (channelArea, channelIndex, subChannelIndex, ZTKeys::hasOption (event.mods));
}

// When false, clicks go through to what lies behind the meter.
bool Rack_Meter::hitTest (int, int) { return takesClicks; }
