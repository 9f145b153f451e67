#pragma once

#include "window/Rack_DeckListener.h"
#include "window/Rack_MixerListener.h"
#include "window/Rack_Section.h"

class Rack_ComboBox;
class Rack_SilkScreen;
class Rack_StaticText;
class Rack_TextButton;

/** What all tabs of the settings are made with. The section owns what it creates. */
class Rack_SettingsBase : public Rack_Section,
                          public Rack_MixerListener,
                          public Rack_DeckListener,
                          public juce::Button::Listener,
                          public juce::ComboBox::Listener
{
public:
    explicit Rack_SettingsBase (Rack_Window&);

    /** Without a parent it goes into the section itself. */
    Rack_StaticText* CreateStaticText (const juce::String& text, juce::Justification,
                                       juce::Component* parent);
    Rack_SilkScreen* CreateSilkScreen (const juce::String& text);
    Rack_ComboBox* CreateComboBox();
    Rack_TextButton* CreateButton (const juce::String& text);

    void ResizeLabelAndView (Rack_StaticText* label, juce::Component* view, int x, int y, bool visible);
    void ResizeSilkScreenAndView (Rack_SilkScreen*, juce::Component* view, int x, int y, bool visible);
    /** Does nothing when either is missing. */
    void ResizeLabelAndText (Rack_StaticText* label, juce::Component* view, int x, int y, bool visible);

    /** Fills the list with the items, numbered from 1, and chooses the current one. Notifies nobody. */
    static void UpdateStringComboBox (juce::ComboBox*, const juce::String& current,
                                      const std::vector<juce::String>& items);

    void buttonClicked (juce::Button*) override {}
};
