#pragma once

#include "engine/buses/ZTKMeterValue.h"
#include "engine/model/CMxBase.h"

/** The node of one metering point: its level, peak and clip indicator. Not saved.

    What listeners were told last is what a read answers; only Update and ClearClips change it.
*/
class CMxMeter : public CMxBase
{
public:
    /** The properties under which another object announces this meter's values as its own. */
    struct Forward
    {
        CMxBase* target = nullptr;
        DMixer::Property level = DMixer::kPropertyCount;
        DMixer::Property peak = DMixer::kPropertyCount;
        DMixer::Property clip = DMixer::kPropertyCount;
    };

    explicit CMxMeter (const juce::String& name);
    CMxMeter (const juce::String& name, const Forward&);

    /** One meter tick. Holds are in milliseconds, -1 until cleared. */
    void Update (float level, std::uint32_t now, bool clipping, int peakHold, int clipHold);

    /** What "kPropClearPeak" or "kPropClearClip" asks for, also when a channel's second meter is meant. */
    void Clear (DMixer::Property);

    /** Clears peak and clip; with `all` everything drops to silence at once. */
    void ClearClips (bool all);

    std::unique_ptr<juce::XmlElement> ToXml() override { return nullptr; }
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&) override;

protected:
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, unsigned flags) override;

private:
    void AnnounceLevel (DMixer::Property, float& announced, float value);
    void AnnounceClip (bool);

    ZTKMeterValue m_level;
    ZTKMeterValue m_peak;
    ZTKMeterValue m_clip;
    float m_announcedLevel = ZTKMeterValue::floor;
    float m_announcedPeak = ZTKMeterValue::floor;
    bool m_announcedClip = false;
    const Forward m_forward;
};
