#include "look/ZTFileRow.h"

#include "look/ZTPanel.h"
#include "look/ZTReadingOrder.h"
#include "paint/ZTPaint.h"

using ZTPalette::colour;

void ZTFileRow::paint (juce::Graphics& g, juce::Rectangle<int> area, const juce::String& name, Mark mark,
                       bool leadsOn)
{
    constexpr float quietness = 0.55f;
    const auto chosen = colour (ZTRole::chosen);
    if (mark == Mark::none)
        ZTPaint::grooveAcross (g, area.toFloat().removeFromBottom (2).reduced (8, 0));
    else
        ZTPaint::plate (g, area.toFloat().reduced (1),
                        mark == Mark::chosen ? chosen : ZTPalette::dimmed (chosen, quietness),
                        ZTPaint::wellCorner, ZTPaint::Height::raised);

    const auto text = colour (mark == Mark::none ? ZTRole::text : ZTRole::value);
    if (leadsOn)
        ZTPaint::sign (g, ZTSign::chevronRight,
                       area.toFloat().removeFromRight (height).withSizeKeepingCentre (20, 20), text);

    const auto font = ZTPanel::getFont (15);
    const auto place = area.withTrimmedLeft (10).withTrimmedRight (leadsOn ? height : 10);
    g.setColour (text);
    g.setFont (font);
    g.drawText (ZTReadingOrder::cutToFit (name, font, (float) place.getWidth()), place,
                juce::Justification::centredLeft);
}
