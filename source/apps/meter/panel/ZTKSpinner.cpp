#include "meter/panel/ZTKSpinner.h"

#include "look/ZTKPictures.h"

ZTKSpinner::ZTKSpinner (const juce::String& name) : juce::ComboBox (name)
{
    lookAndFeelChanged();
    prepare (upButton, "spinner_up");
    prepare (downButton, "spinner_down");

    upButton.onClick = [this]
    {
        const int next = getSelectedItemIndex() + 1;
        if (getItemId (next) > 0)
            setSelectedItemIndex (next, juce::sendNotificationSync);
    };
    downButton.onClick = [this]
    { setSelectedItemIndex (getSelectedItemIndex() - 1, juce::sendNotificationSync); };
}

void ZTKSpinner::prepare (juce::ImageButton& button, const char* picture)
{
    constexpr int repeatMs = 200;
    button.setImages (true, false, true, ZTKPictures::image (picture, ZTKPictures::normal), 1.0f, {},
                      ZTKPictures::image (picture, ZTKPictures::hover), 1.0f, {},
                      ZTKPictures::image (picture, ZTKPictures::clicked), 1.0f, {});
    button.setRepeatSpeed (repeatMs, repeatMs);
    addAndMakeVisible (button);
}

void ZTKSpinner::lookAndFeelChanged()
{
    juce::ComboBox::lookAndFeelChanged(); // makes the text's label anew

    for (auto* child : getChildren())
        if (auto* text = dynamic_cast<juce::Label*> (child))
            text->onEditorShow = [text]
            { text->getCurrentTextEditor()->setJustification (juce::Justification::centred); };
}

void ZTKSpinner::resized()
{
    juce::ComboBox::resized();
    upButton.setTopLeftPosition (buttonsLeft(), 0);
    downButton.setTopLeftPosition (buttonsLeft(), upButton.getBottom() + 1);
}

void ZTKSpinner::paint (juce::Graphics& g)
{
    juce::ComboBox::paint (g);

    // The mark of a list would show around the two buttons.
    g.setTiledImageFill (ZTKPictures::image ("controlpanel_bg_tile_512x512"), 0, 0, 1.0f);
    g.fillRect (buttonsLeft(), 0, getHeight() - 4, getHeight());
}

void ZTKSpinner::mouseDown (const juce::MouseEvent& e)
{
    if (isTextEditable())
        juce::ComboBox::mouseDown (e);
}

void ZTKSpinner::mouseDrag (const juce::MouseEvent& e)
{
    if (isTextEditable())
        juce::ComboBox::mouseDrag (e);
}

bool ZTKSpinner::keyPressed (const juce::KeyPress& key)
{
    return isTextEditable() && juce::ComboBox::keyPressed (key);
}
