/*
 * Draws a channel's level as one frame of a film strip, or as the clip image while it clips.
 * CacheFastPaintData() reads, merges and smooths the levels and turns them into a frame number,
 * and both paint paths then draw what is held in shown. A new meter record replaces film, name and
 * taper together.
 */
#include "strips/Rack_SignalPresent.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"
#include "strips/MeterScale.h"

Rack_SignalPresent::Rack_SignalPresent (Rack_Window& window, const juce::String& meterInfoId)
    : Rack_Meter (window, meterInfoId, true)
{
    setOpaque (false);
    updateFilm();
}

void Rack_SignalPresent::SetMeterInfoID (const juce::String& newId)
{
    Rack_Meter::SetMeterInfoID (newId);
    setOpaque (false);
    updateFilm();
}

void Rack_SignalPresent::updateFilm()
{
    const auto* record = GetMeterInfo();
    film = record != nullptr ? record->GetFilmImage() : nullptr;
    filmName = record != nullptr ? record->imgFilm : juce::String();
    UpdateMeterTaper();
    forgetLevels();
}

void Rack_SignalPresent::UpdateMeterTaper()
{
    // Frames count from 0, so a film of 31 gives a taper up to 30. With one frame or none there is
    // nothing to scale, and the taper stays as it is.
    const auto lastFrame = GetMeterInfo() != nullptr ? GetMeterInfo()->GetNumFrames() - 1 : 0;
    if (lastFrame > 0)
        MeterScale::fillLight (taper, lastFrame);
}

bool Rack_SignalPresent::CacheFastPaintData()
{
    if (channelIndex < 0)
        return false;

    auto levels = readLevels (0);
    if (GetMixer()->IsStereo (channelArea, channelIndex))
    {
        // Merged before the smoothing, so that one smoother serves both sides.
        const auto right = readLevels (1);
        levels.level = std::max (levels.level, right.level);
        levels.clip = levels.clip || right.clip;
    }
    follow (levels.level);
    return show ({ MeterScale::round (taper.Get (smoother.current)), -1, levels.clip });
}

void Rack_SignalPresent::paint (juce::Graphics& g)
{
    findLevels();
    PaintLevelAndClip (g);
}

void Rack_SignalPresent::FastPaint (juce::Graphics& g) { PaintLevelAndClip (g); }

void Rack_SignalPresent::PaintLevelAndClip (juce::Graphics& g)
{
    const auto* record = GetMeterInfo();
    if (record == nullptr)
        return;

    const auto width = record->width, height = record->height;
    // A record without a clip image falls through to the film, even while the channel clips.
    if (const auto* light = shown.clip ? record->GetClipImage() : nullptr)
        Rack_Painter::Get().DrawImage (g, g.getClipBounds(), record->imgClip.toStdString(), *light, 0, 0,
                                       width, height, 0, 0, light->getWidth(), light->getHeight(), 1.0f,
                                       false, 5);
    else if (const auto frames = record->GetNumFrames(); film != nullptr && frames > 0)
        Rack_Images::DrawFilmImage (g, filmName, film, true, juce::jlimit (0, frames - 1, shown.level),
                                    record->frameHeight, 0, 0, width, height, 4);
}
