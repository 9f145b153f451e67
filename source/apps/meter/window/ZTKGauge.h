#pragma once

#include "ZTToolkit.h"

/** A bar from 0 to 100 % that is cut out of pictures and shows its value as text. It takes no clicks.

    With both marks set it has three colours: one up to the second mark, the next up to the first, the last up to the
    value. Whoever changes a mark repaints it.
*/
class ZTKGauge : public juce::Slider
{
public:
    ZTKGauge (const juce::String& name, const juce::Image& background, const juce::Image& active,
              const juce::Image& green, const juce::Image& orange);
    ~ZTKGauge() override;

    void paint (juce::Graphics&) override;

    static constexpr double noMark = -1;
    double markA = noMark, markB = noMark;

private:
    class ZTKGaugeLookAndFeel;

    std::unique_ptr<ZTKGaugeLookAndFeel> gaugeLookAndFeel;

    JUCE_DECLARE_NON_COPYABLE (ZTKGauge)
};

/** The gauge of all meters of this program. */
class ZTKGaugeMeter : public ZTKGauge
{
public:
    explicit ZTKGaugeMeter (const juce::String& name);

    static constexpr int width = 253, height = 13;
};
