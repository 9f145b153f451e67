#include "window/Rack_SettingsBase.h"

#include "paint/Rack_SilkScreen.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_StaticText.h"
#include "widgets/Rack_TextButton.h"

Rack_SettingsBase::Rack_SettingsBase (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
}

Rack_StaticText* Rack_SettingsBase::CreateStaticText (const juce::String& text,
                                                      juce::Justification justification,
                                                      juce::Component* parent)
{
    auto* view = new Rack_StaticText (text, 0.0f);
    (parent != nullptr ? parent : this)->addAndMakeVisible (view);
    view->SetJustification (justification);
    view->SetFontInfoID ("Settings-Static-Text");
    return view;
}

Rack_SilkScreen* Rack_SettingsBase::CreateSilkScreen (const juce::String& text)
{
    auto* view = new Rack_SilkScreen (text);
    addAndMakeVisible (view);
    view->SetJustification (juce::Justification::left);
    return view;
}

Rack_ComboBox* Rack_SettingsBase::CreateComboBox()
{
    auto* view = new Rack_ComboBox;
    addAndMakeVisible (view);
    view->setEditableText (false);
    view->setJustificationType (juce::Justification::centred);
    view->addListener (this);
    return view;
}

Rack_TextButton* Rack_SettingsBase::CreateButton (const juce::String& text)
{
    auto* view = new Rack_TextButton (text, nullptr);
    addAndMakeVisible (view);
    view->addListener (this);
    view->SetButtonInfoID ("Switch-Large");
    return view;
}

//======================================================================================================================
namespace
{
void place (juce::Component* view, juce::Rectangle<int> bounds, bool visible)
{
    if (view == nullptr)
        return;

    view->setBounds (bounds);
    view->setVisible (visible);
}
} // namespace

void Rack_SettingsBase::ResizeLabelAndView (Rack_StaticText* label, juce::Component* view, int x, int y,
                                            bool visible)
{
    if (label != nullptr)
    {
        label->SetJustification (juce::Justification::centredLeft);
        place (label, { x, y, 200, 16 }, visible);
        y += 16;
    }
    place (view, { x, y, 160, 40 }, visible);
}

void Rack_SettingsBase::ResizeSilkScreenAndView (Rack_SilkScreen* silk, juce::Component* view, int x, int y,
                                                 bool visible)
{
    place (silk, { x, y, 160, 60 }, visible);
    place (view, { x + 10, y + 16, 140, 40 }, visible);
}

void Rack_SettingsBase::ResizeLabelAndText (Rack_StaticText* label, juce::Component* view, int x, int y,
                                            bool visible)
{
    if (label != nullptr && view != nullptr)
        ResizeLabelAndView (label, view, x, y, visible);
}

void Rack_SettingsBase::UpdateStringComboBox (juce::ComboBox* box, const juce::String& current,
                                              const std::vector<juce::String>& items)
{
    if (box == nullptr)
        return;

    box->clear (juce::dontSendNotification);
    int id = 0, currentId = 0;
    for (const auto& item : items)
    {
        box->addItem (item, ++id);
        if (item == current)
            currentId = id;
    }
    box->setSelectedId (currentId, juce::dontSendNotification);
}
