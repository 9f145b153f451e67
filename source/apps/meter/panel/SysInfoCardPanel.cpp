#include "meter/panel/SysInfoCardPanel.h"

#include "look/ZTKPictures.h"
#include "meter/DeviceModels.h"
#include "meter/panel/ZTKPanelPainting.h"

SysInfoCardPanel::SysInfoCardPanel (std::shared_ptr<SysInfoRowData> data) { Update (std::move (data)); }

void SysInfoCardPanel::Update (std::shared_ptr<SysInfoRowData> data)
{
    row = std::move (data);
    if (row->kind != SysInfoRowData::unitRow)
    {
        powerButton.reset();
        return;
    }

    if (powerButton == nullptr)
    {
        powerButton = std::make_unique<juce::ImageButton> ("DeviceEnable");
        powerButton->setClickingTogglesState (true);
        powerButton->onClick = [this] { switchUnit(); };
        addAndMakeVisible (*powerButton);
    }
    powerButton->setToggleState (row->enabled, juce::dontSendNotification);
    const juce::String picture = row->enabled ? "powerbtn_active" : "powerbtn_passive";
    powerButton->setImages (true, false, true, ZTKPictures::image (picture, ZTKPictures::normal), 1.0f, {},
                            ZTKPictures::image (picture, ZTKPictures::hover), 1.0f, {},
                            ZTKPictures::image (picture, ZTKPictures::clicked), 1.0f, {});
    resized();
}

void SysInfoCardPanel::switchUnit()
{
    const ZTK2InfoRef info;
    info->SetEnabled (row->unit, powerButton->getToggleState());
    row->enabled = info->Enabled (row->unit);
    Update (row);
}

void SysInfoCardPanel::resized()
{
    if (powerButton != nullptr)
        powerButton->setTopLeftPosition (12, (getHeight() - powerButton->getHeight()) / 2);
}

void SysInfoCardPanel::paintUnit (juce::Graphics& g)
{
    const auto& look = *ZTKLookAndFeel::getDefaultLookAndFeel();
    juce::String name ("Unknown Device");
    juce::Image picture;
    if (GetDeviceModelName (row->cardType).isNotEmpty())
        GetNameAndImageForZTK2Device (row->cardType, name, picture);

    g.setFont (look.getLogoFont (0));
    g.setColour (findColour (ZTKLookAndFeel::accentColourId));
    g.drawSingleLineText (name, 49, 20);

    if (picture.isValid())
    {
        const bool isLarge = picture.getWidth() > 115 || picture.getHeight() > 50;
        if (isLarge)
            picture = picture.rescaled ((int) (picture.getWidth() * 0.7), (int) (picture.getHeight() * 0.7));
        const int x = isLarge ? 177 - picture.getWidth() / 2 : 120 + (100 - picture.getWidth()) / 2;
        ZTKPictures::draw (g, picture, { x, (getHeight() - picture.getHeight()) / 2 }, picture.getBounds());
    }

    const std::pair<const char*, juce::String> lines[] = { { "Device: ", juce::String (row->unit + 1) },
                                                           { "Status: ", row->status },
                                                           { "Plug-ins: ", juce::String (row->plugins) } };
    g.setColour (findColour (juce::ListBox::textColourId));
    float baseline = 35;
    for (const auto& [label, value] : lines)
    {
        ZTKPanelPainting::drawLabelledValue (g, look.getBoldFont (0), label, look.getDefaultFont (0), value,
                                             49, baseline);
        baseline += 15;
    }
}

void SysInfoCardPanel::paint (juce::Graphics& g)
{
    const auto* look = ZTKLookAndFeel::getDefaultLookAndFeel();
    if (row->kind == SysInfoRowData::filler || look == nullptr)
        return;
    if (row->kind == SysInfoRowData::unitRow)
        paintUnit (g);

    g.setColour (findColour (juce::ListBox::textColourId));
    g.setFont (look->getBoldFont (0));
    int y = 25;
    for (const auto* label : { "DSP", "PGM", "MEM", "PLG" })
    {
        g.drawText (label, 0, y, getWidth() - 5, getHeight(), juce::Justification::topRight, false);
        y += 15;
    }

    // The edge between the two rows of a unit lies outside both.
    auto frame = getLocalBounds();
    if (row->kind == SysInfoRowData::continuation)
        frame.setTop (-1);
    if (row->continuesBelow())
        frame.setBottom (getHeight() + 1);
    ZTKPanelPainting::drawBevel (g, *this, frame, 1);
}
