/*
 * Gives each category of the mixer's catalogue one row, and holds the choice as text, so that it
 * is found again when the rows are rebuilt.
 */
#include "plugins/Rack_CategoryListBox.h"

#include "client/MxClnt_Mixer.h"

Rack_CategoryListBox::Rack_CategoryListBox (Rack_Window& window, Rack_ListOwner& popoverToTell,
                                            EChannelArea a)
    : Rack_ChoiceListBox (window, popoverToTell, a, -1, -1), category (a == kAreaPreamp ? "Preamp" : "All")
{
    UpdateGUI();
}

void Rack_CategoryListBox::SetCategory (const juce::String& newCategory)
{
    category = newCategory;
    UpdateGUI();
}

void Rack_CategoryListBox::UpdateGUI()
{
    MxClnt_Mixer::PlugInCatalogue plugIns;
    GetMixer()->GetPossiblePlugIns (area == kAreaPreamp, plugIns);

    std::vector<juce::String> categories;
    int selected = -1;
    // The entries are sorted by category, and upper_bound() skips the rest of the same one: three
    // entries under one category and one under another make two rows.
    for (auto entry = plugIns.begin(); entry != plugIns.end(); entry = plugIns.upper_bound (entry->first))
    {
        if (entry->first.equalsIgnoreCase (category))
            selected = static_cast<int> (categories.size());
        categories.push_back (entry->first);
    }
    showTexts (std::move (categories), selected);
}

void Rack_CategoryListBox::rowChosen (bool byKeyboard)
{
    // Set before the popover is told, so that GetCategory() already gives the new choice there.
    SetCategory (getSelectedString());
    popover.selectedRowsChanged (this, byKeyboard);
}

void Rack_CategoryListBox::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kPlugInCategoriesChanged);
}

void Rack_CategoryListBox::VerifyMixerCallbacks()
{
    // Being static, it runs the test once for all lists.
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_CategoryListBox::PlugInCategoriesChanged (juce::String) { UpdateGUI(); }
