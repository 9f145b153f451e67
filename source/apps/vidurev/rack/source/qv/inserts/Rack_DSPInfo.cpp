#include "inserts/Rack_DSPInfo.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"

namespace
{
constexpr int kNameWidth = 29, kPercentWidth = 29;
const juce::Colour kEmpty (13, 13, 13), kFilled (20, 99, 146);
} // namespace

Rack_DSPInfo::Rack_DSPInfo (Rack_Window& window) : Rack_Section (window), Rack_MixerListener (window) {}

void Rack_DSPInfo::paint (juce::Graphics& g)
{
    const auto* font = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Info-Bridge-Gas-Label");
    if (font == nullptr)
        return;

    const int height = (getHeight() - 1) / 3;
    int y = 1;
    for (const auto& [name, area] :
         { std::pair ("DSP", kLoadDSP), std::pair ("PGM", kLoadProgram), std::pair ("MEM", kLoadMemory) })
    {
        g.setFont (font->GetFont());
        g.setColour (font->colorOn);
        GetRackLookAndFeel()->drawText (g, name, 0, y, kNameWidth, height, juce::Justification::centredRight,
                                        1);
        PaintSysMeter (g, kNameWidth + 1, y, height, GetMixer()->totalLoad.Get (area));
        y += height;
    }
}

void Rack_DSPInfo::PaintSysMeter (juce::Graphics& g, int x, int y, int height, float percent)
{
    const auto full = juce::Rectangle<int> (x, y, getWidth() - x - kPercentWidth - 1, height - 1).toFloat();
    g.setColour (kEmpty);
    g.fillRect (full);
    g.setColour (kFilled);
    g.fillRect (full.withWidth (juce::jlimit (0.0f, 1.0f, percent / 100.0f) * full.getWidth()));

    if (const auto* font = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Info-Bridge-Gas-Label"))
    {
        g.setColour (font->colorOn);
        GetRackLookAndFeel()->drawText (g, juce::String (static_cast<int> (percent + 0.5f)) + "%",
                                        static_cast<int> (full.getRight()) + 1, y, kPercentWidth, height,
                                        juce::Justification::centredLeft, 1);
    }
}

void Rack_DSPInfo::RegisterMixerCallbackMethods() { RegisterMixerCallback (kTotalLoadChanged); }

void Rack_DSPInfo::VerifyMixerCallbacks() { [[maybe_unused]] static const int mistakes = TestCallbacks(); }

void Rack_DSPInfo::TotalLoadChanged (ELoadArea) { repaint(); }
