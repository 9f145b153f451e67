#include "settings/Rack_DebugSettings.h"

#include "settings/ShowChoices.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_StaticText.h"
#include "window/Rack_Preferences.h"

namespace
{
constexpr int numFonts = 14;
constexpr const char* sizeNames[] = { "Mini", "Small", "Medium", "Large", "Extra Large", "Extremely Large" };

const std::vector<Choice> emulations{ { "OFF", kDisplayEmulationOff },
                                      { "iPad (Portrait)", kDisplayEmulationIPadPortrait },
                                      { "iPad (Landscape)", kDisplayEmulationIPadLandscape },
                                      { "MacBook Air 11\" (1366x768)", kDisplayEmulationMacBookAir11 },
                                      { "MacBook Air 13\" (1440x900)", kDisplayEmulationMacBookAir13 },
                                      { "1024 X 768", kDisplayEmulation1024x768 } };
} // namespace

Rack_DebugSettings::Rack_DebugSettings (Rack_Window& window)
    : Rack_SettingsBase (window),
      emulationLabel (*CreateStaticText ("DISPLAY EMULATION", juce::Justification::centredLeft, nullptr)),
      fontLabel (*CreateStaticText ("FONT", juce::Justification::centredLeft, nullptr)),
      sizeLabel (*CreateStaticText ("TEST SIZE", juce::Justification::centredRight, nullptr)),
      offsetLabel (*CreateStaticText ("FONT OFFSET: 0", juce::Justification::centredRight, nullptr)),
      emulation (*CreateComboBox()), typeface (*CreateComboBox()), size (*CreateComboBox()),
      lower (*CreateButton ("-")), higher (*CreateButton ("+"))
{
    typeface.setLookAndFeel (&fontLook);
    UpdateDisplayEmulation();
    UpdateFontSelector();
    UpdateFontSize();
}

Rack_DebugSettings::~Rack_DebugSettings() { typeface.setLookAndFeel (nullptr); }

void Rack_DebugSettings::UpdateDisplayEmulation()
{
    ShowChoices (emulation, emulations, GetPreferences()->GetDisplayEmulation());
}

void Rack_DebugSettings::UpdateFontSelector()
{
    std::vector<Choice> choices;
    int current = 0;
    for (const auto& name : juce::Font::findAllTypefaceNames())
    {
        choices.push_back ({ name, (int) choices.size() + 1 });
        if (name == GetRackLookAndFeel()->getTypefaceName())
            current = choices.back().id;
    }
    ShowChoices (typeface, choices, current);
}

void Rack_DebugSettings::UpdateFontSize()
{
    std::vector<Choice> choices;
    for (int i = 0; i < numFonts; ++i)
    {
        const juce::String name = i < (int) std::size (sizeNames) ? sizeNames[i] : "";
        choices.push_back (
            { name + " (" + juce::String (GetRackLookAndFeel()->getFontSize (i), 1) + ")", i + 1 });
    }
    ShowChoices (size, choices, sizeIndex + 1);
}

void Rack_DebugSettings::UpdateFontOffsetGUI()
{
    offsetLabel.SetButtonText ("FONT OFFSET: " + juce::String (offset));
    repaint();
}

void Rack_DebugSettings::comboBoxChanged (juce::ComboBox* box)
{
    if (box == &emulation)
    {
        GetPreferences()->SetDisplayEmulation (EDisplayEmulation (box->getSelectedId()));
        juce::Component* above = this;
        for (int level = 0; level < 3 && above != nullptr; ++level)
            above = above->getParentComponent();
        if (above != nullptr)
            above->resized();
    }
    else if (box == &typeface && box->getText().isNotEmpty())
    {
        GetRackLookAndFeel()->setTypefaceName (box->getText());
        getTopLevelComponent()->repaint();
    }
    else if (box == &size)
    {
        sizeIndex = box->getSelectedId() - 1;
        repaint();
    }
}

void Rack_DebugSettings::buttonClicked (juce::Button* button)
{
    offset += button == &lower ? -1 : 1;
    UpdateFontOffsetGUI();
}

void Rack_DebugSettings::resized()
{
    int y = 10;
    for (const auto& [label, box] :
         { std::pair{ &emulationLabel, &emulation }, { &fontLabel, &typeface }, { &sizeLabel, &size } })
    {
        label->setBounds (10, y, 200, 40);
        box->setBounds (210, y, 160, 40);
        y += 40;
    }
    offsetLabel.setBounds (10, y, 160, 40);
    lower.setBounds (170, y + 2, 36, 16);
    higher.setBounds (170, y + 22, 36, 16);
}

void Rack_DebugSettings::paint (juce::Graphics& g)
{
    Rack_SettingsBase::paint (g);

    const juce::Rectangle<int> sample (size.getX(), size.getY() + 40, size.getWidth(), 148);
    g.setColour (GetRackLookAndFeel()->getColor (37));
    g.setFont (GetRackLookAndFeel()->getFont (sizeIndex, 0));
    g.drawRect (sample, 1);
    g.drawHorizontalLine (sample.getY() + 74, (float) sample.getX(), (float) sample.getRight());
    g.drawText ("Testing", sample.translated (0, offset), juce::Justification::centred, true);
}
