/*
 * Turns the raw level of one metering point into a decaying level, a held peak and a clip flag,
 * and tells listeners when one of them changes. Update feeds each tick to three ZTKMeterValue
 * objects, and the announce methods compare the results with the values last announced before they
 * call anyone. CallPropertyChangeCallbacks then repeats the news under the property names of the
 * forward target, so that another node can show this meter as its own.
 */
#include "engine/buses/CMxMeter.h"

#include "engine/mixer/UnitMeters.h"
#include "engine/root/DMixer.h"
#include "engine/settings/GlobalSettings.h"

namespace
{
constexpr std::uint32_t decayInterval = 16; // one tick of the engine's clock
// The value fed to m_clip while the signal clips. Update compares the held result with it exactly,
// so both places must use this same constant.
constexpr float clipped = 0.0f;
constexpr float sameLevel = 1e-8f;
} // namespace

CMxMeter::CMxMeter (const juce::String& meterName) : CMxMeter (meterName, Forward{}) {}

CMxMeter::CMxMeter (const juce::String& meterName, const Forward& forward)
    : CMxBase (kMeter, meterName), m_level (decayInterval), m_peak (decayInterval), m_clip (0),
      m_forward (forward)
{
}

void CMxMeter::Update (float level, std::uint32_t now, bool clipping, int peakHold, int clipHold)
{
    const float decay = DMixer::GetGlobalSettings()->GetMeterDecayCoefficient();
    // The hold times go in before the values, so a changed setting already counts in this tick.
    m_peak.SetHoldTime (peakHold);
    m_clip.SetHoldTime (clipHold);
    AnnounceLevel (kPropMeterLevel, m_announcedLevel, m_level.Update (level, now, decay));
    AnnounceLevel (kPropMeterPeakLevel, m_announcedPeak, m_peak.Update (level, now, decay));
    AnnounceClip (m_clip.Update (clipping ? clipped : ZTKMeterValue::floor, now, decay) == clipped);
}

// Anything but the two peak properties clears the clip. The announced values stay as they are, so
// listeners hear of it with a later Update.
void CMxMeter::Clear (DMixer::Property property)
{
    const bool isPeak = property == kPropClearPeak || property == kPropClearPeak2;
    (isPeak ? m_peak : m_clip).Clear();
}

void CMxMeter::ClearClips (bool all)
{
    SetBool (kPropClearPeak, true);
    SetBool (kPropClearClip, true);
    if (! all)
        return;
    m_level.Clear();
    AnnounceLevel (kPropMeterLevel, m_announcedLevel, ZTKMeterValue::floor);
    AnnounceLevel (kPropMeterPeakLevel, m_announcedPeak, ZTKMeterValue::floor);
    AnnounceClip (false);
}

void CMxMeter::AnnounceLevel (DMixer::Property property, float& announced, float value)
{
    const auto& range = g_PropertyDescriptions[(size_t) property];
    // Clamping comes before the comparison, so a level that moves about beyond the range is
    // announced once: with a maximum of 0, 3 and then 5 both become 0.
    value = juce::jlimit (range.minimum, range.maximum, value);
    if (std::abs (value - announced) <= sameLevel)
        return;
    // Stored before the call, so a listener that reads the property back gets the new value.
    announced = value;
    CallPropertyChangeCallbacks (property, DMixer::PropValue::FromFloat (value));
}

void CMxMeter::AnnounceClip (bool clipping)
{
    if (std::exchange (m_announcedClip, clipping) != clipping)
        CallPropertyChangeCallbacks (kPropMeterClip, DMixer::PropValue::FromBool (clipping));
}

void CMxMeter::CallPropertyChangeCallbacks (DMixer::Property property, const DMixer::PropValue& value)
{
    CMxBase::CallPropertyChangeCallbacks (property, value);

    const auto forwarded = property == kPropMeterLevel       ? m_forward.level
                           : property == kPropMeterPeakLevel ? m_forward.peak
                           : property == kPropMeterClip      ? m_forward.clip
                                                             : DMixer::kPropertyCount;
    // kPropertyCount means that the target has no property for this value.
    if (m_forward.target != nullptr && forwarded != DMixer::kPropertyCount)
        m_forward.target->CallPropertyChangeCallbacks (forwarded, value);
}

DMixer::Status CMxMeter::GetProperty (DMixer::Property property, DMixer::PropValue& value)
{
    switch (property)
    {
        case kPropMeterLevel:
            UnitMeters::CatchUp();
            value.SetFloat (m_announcedLevel);
            return DMixer::kStatusOk;
        case kPropMeterPeakLevel:
            UnitMeters::CatchUp();
            value.SetFloat (m_announcedPeak);
            return DMixer::kStatusOk;
        case kPropMeterClip:
            UnitMeters::CatchUp();
            value.SetBool (m_announcedClip);
            return DMixer::kStatusOk;
        case kPropClearPeak:
        case kPropClearClip:
            value.SetBool (false);
            return DMixer::kStatusOk;
        default:
            return CMxBase::GetProperty (property, value);
    }
}

DMixer::Status CMxMeter::SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                      unsigned flags)
{
    switch (property)
    {
        case kPropMeterLevel:
        case kPropMeterPeakLevel:
        case kPropMeterClip:
            return DMixer::kStatusOk;
        // The value is not looked at: writing false clears as well.
        case kPropClearPeak:
        case kPropClearClip:
            Clear (property);
            return DMixer::kStatusOk;
        default:
            return CMxBase::SetProperty (property, value, flags);
    }
}
