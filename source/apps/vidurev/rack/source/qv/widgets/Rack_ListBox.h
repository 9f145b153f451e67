#pragma once

#include "paint/Rack_Background.h"
#include "widgets/Rack_ListOwner.h"
#include "window/Rack_RefObject.h"
#include "window/Rack_WindowRef.h"

/** A list of texts that belong to the caller. After a change of them call ShowRows() or updateContent(). */
class Rack_ListBox : public juce::ListBox,
                     public juce::ListBoxModel,
                     public Rack_RefObject,
                     public Rack_WindowRef
{
public:
    Rack_ListBox (Rack_Window&, Rack_ListOwner&, std::vector<juce::String>& items);
    ~Rack_ListBox() override;

    /** After a change of the texts: shows them with that row selected, or with none for -1. That is nobody's choice, so
        the owner isn't told. */
    void ShowRows (int selected);

    /** Shows the texts in capitals. */
    void SetUpperCase (bool);
    /** Stands there as long as there is no row; nothing does by itself. */
    void SetTextWhenEmpty (const juce::String&);
    /** The skin's record behind the rows. */
    void SetListBackgroundID (const juce::String&);

    /** Empty when no row is selected. */
    juce::String getSelectedString() const;
    juce::String GetDisplayedText (int row);

    //==================================================================================================================
    int getNumRows() override;
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool selected) override;
    juce::Component* refreshComponentForRow (int row, bool selected, juce::Component* existing) override;
    void selectedRowsChanged (int lastRowSelected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override;
    void listBoxItemClickedWhenSelected (int row);

    /** Those that move through the rows. */
    static const std::array<int, 6>& getCursorKeys();
    static bool isCursorKey (const juce::KeyPress&);

    bool keyPressed (const juce::KeyPress&) override;
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override;
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

private:
    juce::String getItem (int row) const;
    /** Answers the text's colour when the owner has chosen one, else none. */
    juce::Colour paintRowBackground (int row, juce::Graphics&, int width, int height, bool selected);
    /** Answers where the text begins. */
    int paintRowPictures (int row, juce::Graphics&, int height, bool selected);
    void paintRowText (int row, juce::Graphics&, juce::Rectangle<int>, bool selected, juce::Colour override);

    Rack_ListOwner& owner;
    std::vector<juce::String>& items;
    bool upperCase = false, selectingByKeyboard = false, isShowingRows = false;
    juce::String textWhenEmpty;
    Rack_Background background, reveal;
};
