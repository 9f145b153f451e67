/*
 * Offers three pages as tabs and switches the window to the one chosen. The base class finds the
 * entry under the mouse and calls selectItem, which sets the window's page; isSelectedItem reads
 * the page back, so no selection is stored here.
 */
#include "inserts/Rack_PageNavigator.h"

#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "window/Rack_Window.h"

Rack_PageNavigator::Rack_PageNavigator (Rack_Window& window) : Rack_NavigatorBase (window) {}

void Rack_PageNavigator::createEntries()
{
    // Runs at each resize and sound check change, so without clearing the tabs would pile up.
    entries.clear();
    addItem (kPageVidurev, "VIDUREV", Rack_Images::getDrawable (Rack_Resources::icon_insert_white_svg));
    addItem (kPagePlugIn, "PLUGIN", Rack_Images::getDrawable (Rack_Resources::icon_channel_white_svg));
    addItem (kPageSettings, "SETTINGS", Rack_Images::getDrawable (Rack_Resources::gear_settings_icon_svg));
    repaint();
}

bool Rack_PageNavigator::isSelectedItem (int page) { return page == GetPage(); }
void Rack_PageNavigator::selectItem (int page) { GetWindow()->SetPage (static_cast<EPage> (page)); }

void Rack_PageNavigator::paint (juce::Graphics& g)
{
    // The two backgrounds go first because the base class then paints the tabs over them.
    background.PaintBackground (g, getLocalBounds(), 1.0f);
    panel.PaintBackground (g, getLocalBounds().reduced (2), 1.0f);
    Rack_NavigatorBase::paint (g);
}

void Rack_PageNavigator::PaintItem (juce::Graphics& g, float x, float y, float width, float height,
                                    const CEntry& entry, bool selected)
{
    // Font, colours and both pictures come from this entry, so without it a tab stays blank. If
    // just the picture is missing, the text is still drawn.
    const auto* info = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("Display-Select");
    if (info == nullptr)
        return;

    const juce::Rectangle<float> area (x, y, width, height);
    if (auto* image = selected ? info->GetImgOn() : info->GetImgOff())
        g.drawImage (*image, area.translated (0, 9));

    g.setFont (info->font.GetFont());
    g.setColour (selected ? info->font.colorOn : info->font.colorOff);
    // The text moves down by 4 and the picture by 9, each from the tab's own top.
    const auto text = area.translated (0, 4).toNearestInt();
    GetRackLookAndFeel()->drawText (g, entry.name, text.getX(), text.getY(), text.getWidth(),
                                    text.getHeight(), juce::Justification::centred, 1);
}

void Rack_PageNavigator::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kHasSoundCheckChanged);
    RegisterMixerCallback (kChannelNameChanged);
}

void Rack_PageNavigator::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PageNavigator::ChannelNameChanged (EChannelArea, int) { GetWindow()->UpdateTitle(); }
