#pragma once

#include "widgets/Rack_ListBox.h"
#include "window/Rack_Refs.h"

/** The languages of the console, each by its English and by its own name. */
class Rack_LanguageListBox : private Rack_ListOwner, public Rack_ListBox, public Rack_ApplicationRef
{
public:
    explicit Rack_LanguageListBox (Rack_Window&);

    void UpdateGUI();

    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool selected) override;

private:
    using Rack_ListBox::selectedRowsChanged;
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void selectedRowTaken (Rack_ListBox* list) override { selectedRowsChanged (list, false); }

    std::vector<juce::String> names;
};
