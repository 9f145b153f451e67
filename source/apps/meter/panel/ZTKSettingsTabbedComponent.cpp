/*
 * Keeps a row of buttons and one page for each, with the current page visible below the row. Tabs
 * are known by their index, which is given out by AddPanel and stays valid because tabs are hidden
 * but not removed. Clicks, callers and the hiding of the current tab all switch pages through
 * SetCurrentTabIndex, and each change to the row ends in resized.
 */
#include "meter/panel/ZTKSettingsTabbedComponent.h"

#include "look/ZTKPictures.h"
#include "meter/panel/ZTKPanelPainting.h"

namespace
{
constexpr int buttonMargin = 10;
constexpr int buttonTop = 8;
constexpr int buttonHeight = 34;
constexpr int panelTop = buttonTop + buttonHeight;
constexpr int smallestButton = 50;

void Light (juce::Button& button, bool on) { button.setToggleState (on, juce::dontSendNotification); }
} // namespace

ZTKSettingsTabbedComponent::ZTKSettingsTabbedComponent() : juce::Component ("Settings Tabs") {}

int ZTKSettingsTabbedComponent::AddPanel (const juce::String& title,
                                          std::unique_ptr<ZTKSettingsPanelBase> panel)
{
    const int index = (int) tabs.size();
    auto button = std::make_unique<ZTKTextButton> (title);
    button->setClickingTogglesState (true);
    button->onClick = [this, index] { SetCurrentTabIndex (index); };
    addAndMakeVisible (*button);

    // Added invisible; only the first page is shown straight away.
    addChildComponent (*panel);
    panel->setLookAndFeel (&getLookAndFeel());
    // Must precede setBounds, which triggers resized, where pages use the controls that Initialize
    // makes.
    panel->Initialize();
    panel->setBounds (getLocalBounds().withTrimmedTop (panelTop));

    if (index == 0)
    {
        Light (*button, true);
        panel->setVisible (true);
    }
    tabs.push_back ({ std::move (button), std::move (panel) });
    resized();
    return index;
}

void ZTKSettingsTabbedComponent::SetCurrentTabIndex (int index)
{
    // Also turns away the -1 that stands for no tab.
    if (! juce::isPositiveAndBelow (index, (int) tabs.size()))
        return;
    if (index != currentTab)
    {
        Light (*tabs[(size_t) currentTab].button, false);
        tabs[(size_t) currentTab].panel->setVisible (false);
        tabs[(size_t) index].panel->setVisible (true);
        currentTab = index;
    }
    // Done even when the tab stays the same: a click on the current button has just toggled it
    // off.
    Light (*tabs[(size_t) index].button, true);
}

ZTKSettingsPanelBase* ZTKSettingsTabbedComponent::GetCurrentContentComponent() const
{
    return juce::isPositiveAndBelow (currentTab, (int) tabs.size()) ? tabs[(size_t) currentTab].panel.get()
                                                                    : nullptr;
}

// Picks the page to show when the one at index is hidden. It looks left first: hiding 3 gives 2,
// or 1 if 2 is hidden, and falls back to 0. Only for index 0 does it look right, for the first
// visible tab.
int ZTKSettingsTabbedComponent::FindNeighbour (int index) const
{
    const auto isVisible = [this] (int tab) { return tabs[(size_t) tab].button->isVisible(); };
    for (int before = index - 1; before > 0; --before)
        if (isVisible (before))
            return before;
    for (int after = 1; index == 0 && after < (int) tabs.size(); ++after)
        if (isVisible (after))
            return after;
    return 0;
}

void ZTKSettingsTabbedComponent::SetPanelVisible (int index, bool visible)
{
    if (! juce::isPositiveAndBelow (index, (int) tabs.size()))
        return;
    tabs[(size_t) index].button->setVisible (visible);
    if (index == currentTab && ! visible)
        SetCurrentTabIndex (FindNeighbour (index));
    resized();
}

void ZTKSettingsTabbedComponent::CreateAreaToLeftOfButtons (int width)
{
    areaToLeft = width;
    resized();
}

void ZTKSettingsTabbedComponent::paint (juce::Graphics& g)
{
    ZTKPictures::tile (g, ZTKPictures::image ("controlpanel_bg_tile_512x512"), getLocalBounds());
    ZTKPanelPainting::drawBevel (g, *this, getLocalBounds(), 1);
}

void ZTKSettingsTabbedComponent::resized()
{
    juce::StretchableLayoutManager layout;
    std::vector<juce::Component*> buttons;
    for (auto& tab : tabs)
    {
        // Hidden tabs leave no hole in the row. Their pages miss this resize but get their bounds
        // when SetPanelVisible shows them again.
        if (! tab.button->isVisible())
            continue;
        // The layout's items are numbered by visible button, not by tab. The preferred width
        // counts hidden tabs too: 522 across 4 tabs is 130.5.
        layout.setItemLayout ((int) buttons.size(), smallestButton, getWidth(),
                              getWidth() / (double) tabs.size());
        buttons.push_back (tab.button.get());
        tab.panel->setBounds (getLocalBounds().withTrimmedTop (panelTop));
    }
    // The area at the left shifts the row and shortens it by the same amount: with 100 reserved in
    // a width of 522, it starts at 110 and is 402 wide.
    layout.layOutComponents (buttons.data(), (int) buttons.size(), buttonMargin + areaToLeft, buttonTop,
                             getWidth() - 2 * buttonMargin - areaToLeft, buttonHeight, false, true);
}
