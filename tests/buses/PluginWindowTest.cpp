/*
 * Follows one window through its life: created for a plug-in, shared with a second one, closed by
 * its button or because its plug-in goes, and replaced when only one is allowed. The settings
 * decide whether a plug-in without an editor gets a window at all. Without a display no window can
 * be made, so those checks depend on there being one.
 */
#include "engine/services/PluginWindow.h"
#include "engine/services/MixerPluginManager.h"
#include "support/InstalledPlugIns.h"

#include <gtest/gtest.h>

TEST (PluginWindowTest, OneWindowForEachPlugInWhileItLives)
{
    const InstalledPlugIns installed ({ "ZTK Alpha", "ZTK Beta", "ZTK Editor" });
    juce::PropertiesFile properties (installed.folder().getChildFile ("program.ini"), {});
    PluginWindow::Initialize ({ &properties, nullptr, {} });

    auto& manager = MixerPluginManager::getInstance();
    auto* alpha = manager.CreatePluginFromName ("Alpha");
    auto* beta = manager.CreatePluginFromName ("Beta");
    // Starts as true to show that the call sets it even when it returns no window.
    bool alreadyOpen = true;
    EXPECT_EQ (PluginWindow::getWindowFor (*alpha, 10, 10, alreadyOpen), nullptr)
        << "it has no editor of its own";
    EXPECT_FALSE (alreadyOpen);

    properties.setValue ("EnablePluginControlsView", true);
    auto* window = PluginWindow::getWindowFor (*alpha, 100, 120, alreadyOpen);
    if (juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() == nullptr)
    {
        EXPECT_EQ (window, nullptr);
    }
    else
    {
        ASSERT_NE (window, nullptr);
        EXPECT_EQ (window->getPosition(), juce::Point<int> (100, 120));
        // Another position is asked for, but the open window is returned.
        EXPECT_EQ (PluginWindow::getWindowFor (*alpha, 0, 0, alreadyOpen), window);
        EXPECT_TRUE (alreadyOpen);
        // Beta now shares the window made for alpha, which is why destroying alpha further down
        // closes it for beta too.
        PluginWindow::addToWindow (*beta, *window);
        EXPECT_EQ (PluginWindow::getWindowIfAlreadyOpenFor (*beta), window);
        // A move is written to the settings at once.
        window->setTopLeftPosition (150, 160);
        EXPECT_EQ (properties.getIntValue ("PluginWindowXPosition"), 150);
    }

    // An editor of the plug-in's own draws in a window that it is given.
    auto* edited = manager.CreatePluginFromName ("Editor");
    if (auto* own = PluginWindow::getWindowFor (*edited, 0, 0, alreadyOpen))
    {
        EXPECT_TRUE (InstalledPlugIns::logOf (*edited).editorOpen);
        EXPECT_EQ (own->getContentComponent()->getBounds().getWidth(), 300);
        EXPECT_EQ (own->getContentComponent()->getBounds().getHeight(), 200);
        own->closeButtonPressed();
    }
    // Holds with or without a display: the editor was closed above or never opened.
    EXPECT_FALSE (InstalledPlugIns::logOf (*edited).editorOpen);
    manager.DestroyPlugin (edited);

    // Giving the plug-in back closes what shows it.
    manager.DestroyPlugin (alpha);
    EXPECT_EQ (PluginWindow::getWindowIfAlreadyOpenFor (*beta), nullptr);

    properties.setValue ("SinglePluginWindow", true);
    auto* gamma = manager.CreatePluginFromName ("Alpha");
    PluginWindow::getWindowFor (*beta, 0, 0, alreadyOpen);
    PluginWindow::getWindowFor (*gamma, 0, 0, alreadyOpen);
    EXPECT_EQ (PluginWindow::getWindowIfAlreadyOpenFor (*beta), nullptr) << "the next one took its place";
    // Comes before the plug-ins go and before the local properties, whose address Initialize was
    // given, are destroyed.
    PluginWindow::Cleanup();
    manager.DestroyPlugin (beta);
    manager.DestroyPlugin (gamma);
}
