/*
 * Shows a row of tabs in one of three forms, depending on the width: all of them, a part of them
 * between two arrows, or a single popup when fewer than two would fit between the arrows. allFit()
 * and numShownWithArrows() decide this afresh each time, and painting, layout and mouse all ask
 * them, so that they agree. firstVisible is the index of the leftmost tab shown, and
 * UpdateButtons() keeps it in range. Which tab is selected is not stored here but asked through
 * IsSelectedTab(), and a choice is passed on through SelectedTab().
 */
#include "widgets/Rack_Tabs.h"

#include "paint/Rack_LookAndFeel.h"
#include "widgets/Rack_ComboBox.h"

namespace
{
constexpr int arrowSize = 40, tabTop = 10, plainTabWidth = 75, plainTabAdvance = 80;
constexpr float lineThickness = 1.75f;
constexpr ERackColor lineColour = 46;

void drawBottomLine (juce::Graphics& g, int height, int from, int to)
{
    // Rounded down to a whole pixel: a height of 50 gives 49.125 and so 49.
    const auto y = (float) (int) ((float) height - lineThickness / 2);
    g.setColour (GetRackLookAndFeel()->getColor (lineColour));
    g.drawLine ((float) from, y, (float) to, y, lineThickness);
}
} // namespace

Rack_Tabs::Rack_Tabs (Rack_Window& window)
    : Rack_Section (window), leftArrow ({}, nullptr), rightArrow ({}, nullptr)
{
    leftArrow.SetButtonInfoID ("Popover-Left");
    rightArrow.SetButtonInfoID ("Popover-Right");
    for (auto* arrow : { &leftArrow, &rightArrow })
    {
        arrow->addListener (this);
        addChildComponent (arrow);
    }
}

void Rack_Tabs::AddTab (int id, const juce::String& name)
{
    tabs.push_back ({ id, name });
    UpdateButtons();
}

void Rack_Tabs::ClearTabs() { tabs.clear(); }

juce::String Rack_Tabs::GetSelectedTabString()
{
    for (const auto& tab : tabs)
        if (IsSelectedTab (tab.id))
            return tab.name;
    return {};
}

int Rack_Tabs::GetTabsRight() { return leftOffset + GetTabWidth() * (int) tabs.size(); }

//======================================================================================================================
bool Rack_Tabs::allFit()
{
    // Without an offset one pixel is kept free at the left, and the comparison is strict: five
    // tabs of 80 need a width of at least 402.
    return (leftOffset != 0 ? leftOffset : 1) + (int) tabs.size() * GetTabWidth() < getWidth();
}

int Rack_Tabs::numShownWithArrows()
{
    const int start = leftOffset != 0 ? leftOffset + 2 * arrowSize : 1,
              tabWidth = std::max (1, GetTabWidth());
    // With an offset of 10, tabs of 80 and a width of 300, the start is 90 and (300 - 90 - 1) / 80
    // leaves room for 2 tabs. The tab width is held at 1 or more, or the division could be by
    // zero.
    return juce::jlimit (0, (int) tabs.size(), (getWidth() - start - 1) / tabWidth);
}

bool Rack_Tabs::areTabsShown() { return allFit() || numShownWithArrows() >= 2; }

void Rack_Tabs::UpdateButtons()
{
    const int last = (int) tabs.size() - numShownWithArrows();
    // With 7 tabs of which 3 are shown, last is 4: a firstVisible of 6 goes back to 4, so that the
    // row stays full, and the right arrow is disabled there.
    firstVisible = allFit() ? 0 : juce::jlimit (0, std::max (0, last), firstVisible);
    leftArrow.setEnabled (firstVisible > 0);
    rightArrow.setEnabled (firstVisible < last);
}

void Rack_Tabs::resized()
{
    const int y = (getHeight() - arrowSize) / 2;
    const bool showArrows = ! allFit() && areTabsShown();
    leftArrow.setBounds (0, y, arrowSize, arrowSize);
    rightArrow.setBounds (getWidth() - arrowSize, y, arrowSize, arrowSize);
    leftArrow.setVisible (showArrows);
    rightArrow.setVisible (showArrows);
    UpdateButtons();
}

void Rack_Tabs::buttonClicked (juce::Button* button)
{
    // Turns by a whole page and leaves the limits to UpdateButtons(). With 7 tabs and 3 shown, the
    // right arrow leads from 0 to 3 and then to 4 instead of 6.
    firstVisible += button == &leftArrow ? -numShownWithArrows() : numShownWithArrows();
    UpdateButtons();
    repaint();
}

//======================================================================================================================
void Rack_Tabs::mouseDown (const juce::MouseEvent& e)
{
    if (areTabsShown())
        selectTabAt (e.x);
    else
        showMenu();
}

void Rack_Tabs::mouseDrag (const juce::MouseEvent& e)
{
    // Dragging along the row selects each tab that it reaches. The popup form is left out, or
    // every movement would open the menu again.
    if (areTabsShown())
        selectTabAt (e.x);
}

void Rack_Tabs::selectTabAt (int x)
{
    const int start = leftOffset + (allFit() ? 0 : arrowSize);
    // Anything left of the first tab counts as that tab. With arrows, no offset, tabs of 80 and
    // firstVisible at 2, an x of 215 gives 2 + 175 / 80 = 4.
    const auto index = (size_t) (firstVisible + std::max (0, x - start) / std::max (1, GetTabWidth()));
    const auto end = allFit() ? tabs.size() : (size_t) (firstVisible + numShownWithArrows());
    if (index >= end || IsSelectedTab (tabs[index].id))
        return;

    // SelectedTab() may lead to the deletion of this component, so it is repainted only if it is
    // still there.
    const SafePointer<Rack_Tabs> self (this);
    SelectedTab (tabs[index].id);
    if (self != nullptr)
        repaint();
}

void Rack_Tabs::showMenu()
{
    juce::PopupMenu menu;
    menu.setLookAndFeel (GetRackLookAndFeel());
    for (const auto& tab : tabs)
        menu.addItem (tab.id + 1, tab.name, true, IsSelectedTab (tab.id));

    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withMinimumWidth (getWidth()),
                        [self = SafePointer<Rack_Tabs> (this)] (int item)
                        {
                            // The menu answers later: by then the component may have gone, or the
                            // tab may have been selected in another way.
                            if (self == nullptr || item == 0 || self->IsSelectedTab (item - 1))
                                return;

                            self->SelectedTab (item - 1);
                            if (self != nullptr)
                                self->repaint();
                        });
}

//======================================================================================================================
void Rack_Tabs::paint (juce::Graphics& g)
{
    if (! areTabsShown())
    {
        PaintPopup (g);
        return;
    }

    const int side = allFit() ? 0 : arrowSize;
    const int end = allFit() ? (int) tabs.size() : firstVisible + numShownWithArrows();
    PaintTabsBackground (g, getLocalBounds().reduced (side, 0));

    int x = std::max (1, leftOffset + side);
    for (int i = firstVisible; i < end; ++i)
        x += PaintTab (g, x, tabs[(size_t) i].name, IsSelectedTab (tabs[(size_t) i].id));
    PaintRemainingTab (g, x);
}

void Rack_Tabs::PaintTabsBackground (juce::Graphics& g, juce::Rectangle<int> area)
{
    g.setColour (GetRackLookAndFeel()->getColor (43));
    g.fillRect (area);
    drawBottomLine (g, getHeight(), 0, 5);
}

void Rack_Tabs::PaintRemainingTab (juce::Graphics& g, int x)
{
    drawBottomLine (g, getHeight(), x, getWidth());
}

int Rack_Tabs::PaintTab (juce::Graphics& g, int x, const juce::String& name, bool selected)
{
    auto* look = GetRackLookAndFeel();
    const juce::Rectangle<int> area (x, tabTop, plainTabWidth, getHeight() - tabTop);

    g.setColour (look->getColor (selected ? selectedColour : 45));
    g.fillRect (area);
    g.setColour (look->getColor (RackColor::value));
    g.setFont (look->getFont (4, selected ? juce::Font::bold : juce::Font::plain));
    look->drawText (g, name, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
                    juce::Justification::centred, 1);

    const auto frame = area.toFloat();
    g.setColour (look->getColor (lineColour));
    g.drawLine (frame.getX(), frame.getY(), frame.getRight(), frame.getY(), lineThickness);
    g.drawLine (frame.getX(), frame.getY() - 1, frame.getX(), frame.getBottom(), lineThickness);
    g.drawLine (frame.getRight(), frame.getY() - 1, frame.getRight(), frame.getBottom(), lineThickness);
    // The selected tab gets the line only in the gap of 5 pixels behind it, from x + 75 to x + 80,
    // and so stays open to the content below. The others are underlined over the full 80.
    drawBottomLine (g, getHeight(), selected ? x + plainTabWidth : x, x + plainTabAdvance);
    return plainTabAdvance;
}

void Rack_Tabs::PaintPopup (juce::Graphics& g)
{
    // A combo box that lives only for this call and is never added to a parent: it lends its
    // looks, and the clicks still go to mouseDown().
    Rack_ComboBox box;
    box.setBounds (getLocalBounds());
    box.setTextWhenNothingSelected (GetSelectedTabString());
    box.paint (g);
}
