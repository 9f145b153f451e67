// How the console draws windows: their title bars, buttons and borders, and call-out boxes.

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "paint/Rack_Painter.h"

namespace
{
constexpr int smallTitleBar = 22;
} // namespace

void Rack_LookAndFeel::drawDocumentWindowTitleBar (juce::DocumentWindow& window, juce::Graphics& g, int width,
                                                   int height, int titleSpaceX, int titleSpaceWidth,
                                                   const juce::Image* icon, bool drawTitleTextOnLeft)
{
    if (const auto* record = Rack_LookAndFeelMgr::Get()->GetBackgroundInfo ("Title-Bar"))
    {
        if (auto* image = record->GetImage (1.0f))
            Rack_Painter::Get().Draw9SliceImage (g, record->img.toStdString(), *image, 0, 0, width, height,
                                                 record->retna);
    }
    else
    {
        g.fillAll (getColor (14));
    }

    const auto title = window.getName();
    const auto font = getFont (height == smallTitleBar ? 4 : 5, 1);
    int textWidth = juce::jmin (titleSpaceWidth, title.isEmpty() ? 0 : font.getStringWidth (title));
    int x = drawTitleTextOnLeft ? titleSpaceX : juce::jmax (titleSpaceX, (width - textWidth) / 2);
    if (x + textWidth > titleSpaceX + titleSpaceWidth)
        x = titleSpaceX + titleSpaceWidth - textWidth;

    if (title.isEmpty())
        return;

    g.setFont (font);
    g.setColour (getColor (38));
    g.drawText (title, x, 0, textWidth, height, juce::Justification::centredLeft, true);
}

juce::Button* Rack_LookAndFeel::createDocumentWindowButton (int buttonType)
{
    return juce::LookAndFeel_V3::createDocumentWindowButton (buttonType);
}

void Rack_LookAndFeel::positionDocumentWindowButtons (juce::DocumentWindow& window, int titleBarX,
                                                      int titleBarY, int titleBarWidth, int titleBarHeight,
                                                      juce::Button* minimise, juce::Button* maximise,
                                                      juce::Button* close, bool onLeft)
{
    juce::LookAndFeel_V3::positionDocumentWindowButtons (window, titleBarX, titleBarY, titleBarWidth,
                                                         titleBarHeight, minimise, maximise, close, onLeft);
}

void Rack_LookAndFeel::drawCornerResizer (juce::Graphics&, int, int, bool, bool) {}
void Rack_LookAndFeel::fillResizableWindowBackground (juce::Graphics&, int, int, const juce::BorderSize<int>&,
                                                      juce::ResizableWindow&)
{
}
void Rack_LookAndFeel::drawResizableWindowBorder (juce::Graphics&, int, int, const juce::BorderSize<int>&,
                                                  juce::ResizableWindow&)
{
}

void Rack_LookAndFeel::drawCallOutBoxBackground (juce::CallOutBox& box, juce::Graphics& g, const juce::Path&,
                                                 juce::Image&)
{
    const auto area = box.getLocalBounds().reduced (16).toFloat();
    g.setColour (juce::Colour::greyLevel (0.23f).withAlpha (0.9f));
    g.fillRoundedRectangle (area, 8.0f);
    g.setColour (juce::Colours::white.withAlpha (0.8f));
    g.drawRoundedRectangle (area, 8.0f, 2.0f);
}
