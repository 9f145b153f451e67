/*
 * Lays entries out as a row or a column, paints them and turns presses and drags into selectItem
 * calls. Painting and hit testing share getEntryBounds, so what is drawn is also what is hit.
 * Subclasses fill the list, draw an item and say which is selected.
 */
#include "inserts/Rack_NavigatorBase.h"

#include "window/Rack_Window.h"

namespace
{
constexpr int kEntryWidth = 96, kEntryHeight = 40;
}

Rack_NavigatorBase::Rack_NavigatorBase (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
    setComponentID ("Quick Navigator");
}

void Rack_NavigatorBase::addItem (int id, const juce::String& name, juce::Drawable* icon)
{
    entries.push_back ({ id, name, icon, kEntryHeight });
}

juce::Rectangle<int> Rack_NavigatorBase::getEntryBounds (size_t index) const
{
    // A square counts as a row. Row entries are 96 wide, so the third starts at 192; in a column,
    // heights of 40 and 60 put the third at 100.
    if (getWidth() >= getHeight())
        return { static_cast<int> (index) * kEntryWidth, 0, kEntryWidth, getHeight() };

    int y = 0;
    for (size_t above = 0; above < index; ++above)
        y += entries[above].height;
    return { 0, y, getWidth(), entries[index].height };
}

void Rack_NavigatorBase::paint (juce::Graphics& g)
{
    Rack_Section::paint (g);
    for (size_t i = 0; i < entries.size(); ++i)
    {
        const auto area = getEntryBounds (i).toFloat();
        PaintItem (g, area.getX(), area.getY(), area.getWidth(), area.getHeight(), entries[i],
                   isSelectedItem (entries[i].id));
    }
}

/** False beside the last entry. */
bool Rack_NavigatorBase::handleMouse (const juce::MouseEvent& event)
{
    const bool isRow = getWidth() >= getHeight();
    for (size_t i = 0; i < entries.size(); ++i)
    {
        const auto area = getEntryBounds (i);
        // Entries are tried in order, so the far edge is enough. A drag to before the first entry
        // still chooses the first.
        if (isRow ? event.x >= area.getRight() : event.y >= area.getBottom())
            continue;
        if (const int id = entries[i].id; ! isSelectedItem (id))
            selectItem (id);
        return true;
    }
    return false;
}

void Rack_NavigatorBase::mouseDown (const juce::MouseEvent& event)
{
    // Kept for the whole drag, so a drag that began outside goes on moving the window even when it
    // crosses an entry.
    pressedOutside = ! handleMouse (event);
    if (pressedOutside)
        static_cast<juce::Component*> (GetWindow())->mouseDown (event.getEventRelativeTo (GetWindow()));
}

void Rack_NavigatorBase::mouseDrag (const juce::MouseEvent& event)
{
    if (pressedOutside)
        static_cast<juce::Component*> (GetWindow())->mouseDrag (event.getEventRelativeTo (GetWindow()));
    else
        handleMouse (event);
}
