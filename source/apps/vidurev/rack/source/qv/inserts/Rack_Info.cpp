#include "inserts/Rack_Info.h"

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "widgets/Rack_ComboBox.h"
#include "window/AddOwned.h"

namespace
{
constexpr int kNameX = 6, kNameWidth = 34;
constexpr ERackColor kLit = 5;
} // namespace

Rack_Info::Rack_Info (Rack_Window& window)
    : Rack_Section (window), marker (AddOwned<Rack_Background> (*this, "Info-Bridge-Popup"))
{
    marker.setInterceptsMouseClicks (false, false);
}

void Rack_Info::resized()
{
    const int width = marker.GetInfoWidth(), height = marker.GetInfoHeight();
    marker.setBounds (getWidth() - width - 4, getHeight() - height - 2, width, height);
}

void Rack_Info::setMenuOpen (bool isOpen)
{
    menuOpen = isOpen;
    repaint();
}

void Rack_Info::showMenu (juce::PopupMenu& menu)
{
    setMenuOpen (true);
    menu.setLookAndFeel (&getLookAndFeel());
    menu.showMenuAsync (juce::PopupMenu::Options()
                            .withTargetComponent (this)
                            .withMinimumWidth (getWidth())
                            .withMaximumNumColumns (1)
                            .withStandardItemHeight (juce::jlimit (12, 24, getHeight())),
                        juce::ModalCallbackFunction::forComponent (popupMenuFinishedCallback, this));
}

void Rack_Info::popupMenuFinishedCallback (int result, Rack_Info* cell)
{
    if (cell == nullptr)
        return;
    cell->setMenuOpen (false);
    if (result != 0)
        cell->MenuItemSelected (result);
}

void Rack_Info::paintOverChildren (juce::Graphics& g)
{
    Rack_Section::paintOverChildren (g);
    if (menuOpen)
        Rack_Background ("Info-Focus").PaintOutline (g, getLocalBounds());
}

void Rack_Info::paintLit (juce::Graphics& g)
{
    Rack_Background ("Info-Focus").FillOutline (g, getLocalBounds(), GetRackLookAndFeel()->getColor (kLit));
}

void Rack_Info::paintValue (juce::Graphics& g, const juce::String& name, const juce::String& value,
                            bool dimmed)
{
    auto* look = GetRackLookAndFeel();
    auto* records = Rack_LookAndFeelMgr::Get();
    auto area = getLocalBounds();

    if (const auto* label = records->GetFontInfo ("Info-Bridge-Label"))
    {
        g.setFont (label->GetFont());
        g.setColour (label->colorOn);
        look->drawText (g, name, kNameX, 0, kNameWidth, getHeight(), juce::Justification::centredLeft, 1);
        area.removeFromLeft (kNameX + kNameWidth);
    }
    if (const auto* font = records->GetFontInfo ("Info-Bridge-Value"))
    {
        g.setFont (font->GetFont());
        g.setColour (dimmed ? font->colorOff : font->colorOn);
    }
    area = Rack_ComboBox::FindTextArea (area, getWidth() - marker.getX(), g.getCurrentFont(), value);
    look->drawText (g, value, area.getX(), area.getY(), area.getWidth(), area.getHeight(),
                    juce::Justification::centred, 1);
}
