#include "meter/panel/ZTKComboBox.h"

#include "meter/panel/ZTKInfoGroup.h"

ZTKComboBox::ZTKComboBox (const juce::String& name, const juce::String& captionText, ZTKInfoGroup* info,
                          const juce::String& helpText)
    : juce::ComboBox (name), caption (captionText, captionText, *this)
{
    setJustificationType (juce::Justification::centred);
    if (info == nullptr)
        return;

    info->SetInfoTextForControl (*this, helpText);
    info->SetInfoTextForControl (caption, helpText);
}
