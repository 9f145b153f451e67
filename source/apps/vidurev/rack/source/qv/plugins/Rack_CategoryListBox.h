/*
 * Offers a choice by area alone, starting with channel and slot at -1, and keeps it for others to
 * ask for.
 */
#pragma once

#include "plugins/Rack_ChoiceListBox.h"

/** The categories of the plug-ins that an insert can take. */
class Rack_CategoryListBox : public Rack_ChoiceListBox
{
public:
    Rack_CategoryListBox (Rack_Window&, Rack_ListOwner& popover, EChannelArea);

    void SetCategory (const juce::String&);
    const juce::String& GetCategory() const { return category; }

    void UpdateGUI() override;
    bool shouldShowRevealIcon (Rack_ListBox*, int row) override { return true; }

    void RegisterMixerCallbackMethods() override;
    void VerifyMixerCallbacks() override;
    void PlugInCategoriesChanged (juce::String plugIn) override;

private:
    void rowChosen (bool byKeyboard) override;

    /* Compared without regard to case, and kept when the catalogue has no such category. */
    juce::String category;
};
