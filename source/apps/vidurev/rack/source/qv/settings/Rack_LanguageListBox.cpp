/*
 * Lists the languages and switches the console to the one the user picks. A row's number is its
 * ZTLanguage value, so rows and languages are cast into each other without a lookup. UpdateGUI
 * rebuilds the names and selects the current language; a new selection goes to the window manager.
 */
#include "settings/Rack_LanguageListBox.h"

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "window/Rack_WindowManager.h"

Rack_LanguageListBox::Rack_LanguageListBox (Rack_Window& window)
    : Rack_ListBox (window, *this, names), Rack_ApplicationRef (window)
{
    UpdateGUI();
}

void Rack_LanguageListBox::UpdateGUI()
{
    names.clear();
    for (int language = 0; language < kNumLanguages; ++language)
        names.push_back (ZTLocalizationMgr::GetLanguageSelectionString (ZTLanguage (language)));

    // The list has to learn the new number of rows first, as juce won't select a row it doesn't
    // know of.
    updateContent();
    selectRow (GetLocalizationMgr()->GetLanguage());
}

void Rack_LanguageListBox::selectedRowsChanged (Rack_ListBox*, bool byKeyboard)
{
    const auto row = getSelectedRow();
    // Moving by keyboard doesn't switch the language; selectedRowTaken passes false and so does.
    // The row is -1 when nothing is selected, and the last test stops UpdateGUI's own selection
    // from setting the language again.
    if (! byKeyboard && row >= 0 && row < kNumLanguages && row != GetLocalizationMgr()->GetLanguage())
        GetWindowMgr()->SetLanguage (ZTLanguage (row));
}

void Rack_LanguageListBox::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    auto* look = dynamic_cast<Rack_LookAndFeel*> (&getLookAndFeel());
    const auto* record = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("List-Language-Name");
    const auto language = ZTLanguage (row);

    if (selected && look != nullptr)
    {
        g.setColour (look->getColor (32));
        g.fillRect (3, 3, width - 6, height - 6);
    }

    const auto line = findColour (juce::ListBox::outlineColourId);
    if (look != nullptr && record != nullptr)
    {
        const auto& inset = record->insetText;
        const auto textHeight = height - inset.getTopAndBottom();

        g.setColour (selected ? record->font.colorOn : record->font.colorOff);
        g.setFont (record->font.GetFont (kEnglish));
        look->drawText (g, ZTLocalizationMgr::GetLanguageSelectionEnglishString (language),
                        inset.getLeft() + 10, inset.getTop(), 120, textHeight,
                        juce::Justification::centredLeft, 1);
        // The own name needs the font of its language, while the English name above uses the
        // English one.
        g.setFont (record->font.GetFont (language));
        look->drawText (g, ZTLocalizationMgr::GetLanguageSelectionString (language), inset.getLeft() + 140,
                        inset.getTop(), width - inset.getLeftAndRight() - 130, textHeight,
                        juce::Justification::centredLeft, 1);
        g.setColour (line);
        // Parts the two columns: with a left inset of 10, the English name fills 20 to 140, the
        // line is at 140 and the own name starts at 150.
        g.drawLine ((float) inset.getLeft() + 130.0f, 0.0f, (float) inset.getLeft() + 130.0f, (float) height,
                    2.0f);
    }
    g.setColour (line);
    g.drawLine (0.0f, (float) height, (float) width, (float) height, 2.0f);
}
