#pragma once

#include "widgets/Rack_Dialog.h"
#include "widgets/Rack_ListOwner.h"
#include "window/Rack_Refs.h"

class Rack_ListBox;

/** Has the user choose a type of unit. */
class Rack_AddDeviceDialog : public Rack_Dialog,
                             public Rack_ListOwner,
                             public juce::Button::Listener,
                             public Rack_Refs
{
public:
    /** The name of the type, empty when it was cancelled. Types are excluded by their numbers; preselected is that of the
        first unit. */
    static juce::String get (Rack_Window&, const std::set<int>& excluded, const juce::String& title,
                             const juce::String& confirmText, bool preselect);

    Rack_AddDeviceDialog (Rack_Window&, const std::set<int>& excluded, const juce::String& title,
                          const juce::String& confirmText, bool preselect);

    /** Empty without a choice. */
    juce::String getDeviceType() const;

    void createViews() override;
    void resized() override;
    using Rack_ListOwner::focusGained;
    void focusGained (FocusChangeType) override;
    bool keyPressed (const juce::KeyPress&) override;
    void buttonClicked (juce::Button*) override;

    bool listKeyPressed (Rack_ListBox*, const juce::KeyPress&) override;
    void listBoxItemDoubleClicked (Rack_ListBox*, int row) override;
    bool getRowImage (Rack_ListBox*, int row, bool selected, juce::Image*&) override;

private:
    const juce::String confirmText;
    const bool preselect;
    std::vector<int> types;
    std::vector<juce::String> names;
    Rack_ListBox* list = nullptr;
    Rack_TextButton *cancelButton = nullptr, *confirmButton = nullptr;
};
