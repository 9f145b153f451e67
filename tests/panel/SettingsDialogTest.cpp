#include "meter/panel/ZTKSettingsDialogBase.h"
#include "support/HiddenDisplay.h"

#include <gtest/gtest.h>

namespace
{
TEST (SettingsDialog, HidingTheCurrentTabSelectsANeighbour)
{
    ZTKSettingsTabbedComponent tabs;
    tabs.setSize (522, 574);
    for (auto* title : { "System Info", "Configuration", "FireWire", "Help" })
        tabs.AddPanel (title, std::make_unique<ZTKSettingsPanelBase>());

    const auto buttonLefts = [&]
    {
        std::vector<int> lefts;
        for (auto* child : tabs.getChildren())
            if (dynamic_cast<juce::Button*> (child) != nullptr && child->isVisible())
                lefts.push_back (child->getX());
        return lefts;
    };
    EXPECT_EQ (buttonLefts(), (std::vector<int>{ 10, 135, 260, 386 }));

    tabs.SetCurrentTabIndex (2);
    tabs.SetCurrentTabIndex (4);
    tabs.SetCurrentTabIndex (-1);
    EXPECT_EQ (tabs.GetCurrentTabIndex(), 2);
    tabs.SetPanelVisible (2, false);
    EXPECT_EQ (buttonLefts(), (std::vector<int>{ 10, 177, 344 }));
    EXPECT_EQ (tabs.GetCurrentTabIndex(), 1);
    EXPECT_TRUE (tabs.GetCurrentContentComponent()->isVisible());
    EXPECT_EQ (tabs.GetCurrentContentComponent()->getBounds(), juce::Rectangle<int> (0, 42, 522, 532));

    tabs.SetCurrentTabIndex (0);
    tabs.SetPanelVisible (1, false);
    tabs.SetPanelVisible (0, false);
    EXPECT_EQ (tabs.GetCurrentTabIndex(), 3);
}

TEST (SettingsDialog, ASettingsDialogKeepsItsPagesWhileItIsHidden)
{
    if (! HiddenDisplay::get().isRunning())
        GTEST_SKIP() << "no display here";

    ZTKSettingsDialogBase dialog ("Settings", 522, 574);
    EXPECT_EQ (dialog.AddPanel ("Help", std::make_unique<ZTKSettingsPanelBase>()), -1) << "no content yet";
    EXPECT_EQ (dialog.GetTabIndex(), 0);
    ASSERT_TRUE (dialog.Initialize());
    dialog.AddPanel ("Configuration", std::make_unique<ZTKSettingsPanelBase>());
    dialog.AddPanel ("Help", std::make_unique<ZTKSettingsPanelBase>());

    dialog.SetTabIndexAndShow (1);
    const auto* page = dialog.GetCurrentContentComponent();
    EXPECT_TRUE (page != nullptr && page->isShowing());
    EXPECT_TRUE (dialog.getPeer()->handleKeyPress (juce::KeyPress (juce::KeyPress::escapeKey)));
    EXPECT_FALSE (dialog.isVisible());
    dialog.SetTabIndexAndShow (1);
    EXPECT_TRUE (page->isShowing());
}
} // namespace
