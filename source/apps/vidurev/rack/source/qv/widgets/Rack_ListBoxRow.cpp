#include "widgets/Rack_ListBoxRow.h"

#include "widgets/Rack_Button.h"
#include "widgets/Rack_ListBox.h"

Rack_ListBoxRow::Rack_ListBoxRow (Rack_ListBox& l, int r, bool isSelected)
    : list (l), row (r), selected (isSelected)
{
    setRepaintsOnMouseActivity (true);
}

void Rack_ListBoxRow::update (int newRow, bool isSelected)
{
    if (row == newRow && selected == isSelected)
        return;

    row = newRow;
    selected = isSelected;
    repaint();
}

/** The toolkit paints the text behind this component. */
void Rack_ListBoxRow::paint (juce::Graphics& g)
{
    if (isMouseOver() && ! selected && ! Rack_Button::TouchMode())
        g.fillAll (juce::Colours::white.withAlpha (0.05f));
}

void Rack_ListBoxRow::mouseDown (const juce::MouseEvent& e)
{
    dragged = false;
    mouseAtPress = e.getScreenPosition();
    viewAtPress = list.getViewport()->getViewPosition();
}

void Rack_ListBoxRow::mouseDrag (const juce::MouseEvent& e)
{
    const int distance = mouseAtPress.y - e.getScreenPosition().y;
    dragged = dragged || std::abs (distance) > list.getRowHeight() / 2;
    if (dragged)
        list.getViewport()->setViewPosition (viewAtPress.translated (0, distance));
}

void Rack_ListBoxRow::mouseUp (const juce::MouseEvent& e)
{
    if (! isEnabled() || dragged)
        return;

    const SafePointer<Rack_ListBoxRow> self (this);
    const bool wasSelected = selected;
    const int clicked = row;

    list.selectRowsBasedOnModifierKeys (clicked, e.mods, true);
    if (self != nullptr)
        list.listBoxItemClicked (clicked, e);
    if (self != nullptr && wasSelected)
        list.listBoxItemClickedWhenSelected (clicked);
}

void Rack_ListBoxRow::mouseDoubleClick (const juce::MouseEvent& e)
{
    if (isEnabled())
        list.listBoxItemDoubleClicked (row, e);
}
