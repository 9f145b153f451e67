#pragma once

#include "client/MxClnt_Types.h"
#include "client/ZTBroadcaster.h"
#include "paint/Rack_FastPaintComponent.h"
#include "shared/ZTQVTaper.h"
#include "strips/ZTSmoother.h"
#include "window/Rack_Refs.h"

class Rack_MeterInfo;

/** Level, held peak and clip light of one signal: an upright bar from 0 dB down to -60 dB.

    It asks for its levels on each meter pulse, and each time the bar goes a part of its way to them. Between two pulses it looks
    the same, whichever part of it is painted. Its listeners are Rack_MeterListeners.
*/
class Rack_Meter : public Rack_FastPaintComponent,
                   public Rack_Refs,
                   public ZTBroadcaster,
                   public juce::SettableTooltipClient
{
public:
    /** A meter that takes clicks clears its channel's clip light with one, and all of them with Alt. */
    Rack_Meter (Rack_Window&, const juce::String& meterInfoId, bool takesClicks);
    ~Rack_Meter() override;

    virtual void SetMeterInfoID (const juce::String&);
    /** Null for a record that the skin doesn't have. */
    Rack_MeterInfo* GetMeterInfo() const;

    /** Sub-channel 0 is the left or only signal, 1 the right one; a monitor output may have more. */
    void SetChannelInfo (EChannelArea, int channel, int subChannel);

    int GetInfoWidth() const;
    /** Where the 0 dB line lies, if the meter is as large as its record says. */
    int GetTopOfMeter() const;
    juce::Font GetMarkFont() const;
    juce::Colour GetMarkColor() const;
    /** From decibels to pixels below the top of the bar. */
    const ZTQVTaper& GetTaper() const { return taper; }

    bool CacheFastPaintData() override;
    void FastPaint (juce::Graphics&) override;
    void RepaintChange() override;
    /** Takes new levels, and has what changed painted again with the window. */
    virtual void FastRepaint();
    virtual void UpdateMeterTaper();

    void mouseDown (const juce::MouseEvent&) override;
    bool hitTest (int x, int y) override;
    void paint (juce::Graphics&) override;
    void resized() override;

protected:
    static constexpr int unset = std::numeric_limits<int>::min();

    struct Levels
    {
        float level = -70, peak = -70;
        bool clip = false;
    };
    Levels readLevels (int subChannel);

    /** What is shown, as positions in the taper. */
    struct Shown
    {
        int level = unset, peak = unset;
        bool clip = false;

        bool operator== (const Shown& other) const
        {
            return level == other.level && peak == other.peak && clip == other.clip;
        }
    };
    /** Goes one step towards a level. */
    void follow (float level);
    /** False when nothing has changed. */
    bool show (const Shown&);

    /** What is shown belongs to something else: the next picture asks for levels. */
    void forgetLevels();
    /** Only when there are none: a part that is painted has to fit the rest. */
    void findLevels();

    EChannelArea channelArea = kAreaInput;
    int channelIndex = -1, subChannelIndex = 0;
    ZTSmoother<float> smoother{ -70, -70, 0.6f };
    Shown shown, previous;
    ZTQVTaper taper;

private:
    struct Picture
    {
        juce::Image* image = nullptr;
        std::string name;
        juce::BorderSize<int> borders;
    };

    void PaintLevelAndPeak (juce::Graphics&);
    void PaintMeterDelta (juce::Graphics&);
    void PaintClip (juce::Graphics&, bool isFast);
    void PaintBackground (juce::Graphics&, juce::Rectangle<int> area);
    void PaintContent (juce::Graphics&, juce::Rectangle<int> area);
    /** The picture fills its bounds, and shows where it is visible. */
    void paintPicture (juce::Graphics&, Picture&, juce::Rectangle<int> bounds, juce::Rectangle<int> visible,
                       unsigned batch);

    juce::Rectangle<int> inContent (int top, int bottom) const;
    /** The parts that differ from the last picture. */
    juce::Rectangle<int> darkened() const;
    juce::Rectangle<int> lit() const;
    juce::Rectangle<int> peakLine() const;

    const bool takesClicks;
    juce::String infoId;
    mutable Rack_MeterInfo* info = nullptr;
    Picture background, content, clip;
    juce::Rectangle<int> contentBounds, clipBounds;
    float peakLevel = -70;
    int taperHeight = 0;
    bool isRetina = false;
    bool isFullPaintPending = true;

    JUCE_DECLARE_NON_COPYABLE (Rack_Meter)
};
