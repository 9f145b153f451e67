/*
 * Paints the record's picture over the whole component, then the text on top. The record is
 * fetched at each paint; without one, not even the text appears.
 */
#include "paint/Rack_SilkScreen.h"

#include "paint/Rack_ButtonInfo.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_Painter.h"

Rack_SilkScreen::Rack_SilkScreen (const juce::String& text) : Rack_StaticText (text)
{
    SetButtonInfoID ("Silk-Screen");
}

// Children have to be made with new and owned by nobody else, or they would be deleted twice.
Rack_SilkScreen::~Rack_SilkScreen() { deleteAllChildren(); }

void Rack_SilkScreen::paint (juce::Graphics& g)
{
    const auto* record = GetButtonInfo();
    if (record == nullptr)
        return;

    if (auto* plate = record->GetImgOn())
        Rack_Painter::Get().Draw9SliceImage (g, record->imgOn.toStdString(), *plate, 0, 0, getWidth(),
                                             getHeight(), record->background.retna);

    const auto text = getButtonText();
    if (text.isEmpty())
        return;

    const auto justification = GetJustification();
    // Text that is centred left gets the full height; other text sits in a strip 16 high from y 3.
    const bool wholeHeight = justification == juce::Justification::centredLeft;
    g.setFont (record->font.GetFont());
    g.setColour (record->font.colorOn);
    GetRackLookAndFeel()->drawText (g, text, 10, wholeHeight ? 1 : 3, getWidth() - 20,
                                    wholeHeight ? getHeight() : 16, justification, 1);
}
