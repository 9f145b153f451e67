#pragma once

#include "look/ZTKLookAndFeel.h"
#include "support/Hand.h"
#include "support/HiddenDisplay.h"
#include "support/Picture.h"
#include "support/ToolkitLoop.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"

#include <gtest/gtest.h>

/** A console without a mixer, on a display that nobody sees. */
class ConsoleFixture : public testing::Test
{
protected:
    void SetUp() override
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        look = std::make_unique<ZTKLookAndFeel>(); // knows the typefaces
        look->install();
        application = std::make_unique<Rack_Application>();
        application->InitialiseRack (false);
        window = std::make_unique<Rack_Window> (*application);
    }

    void TearDown() override
    {
        window = nullptr;
        if (application != nullptr)
            application->ShutdownRack();
        application = nullptr;
        juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
        look = nullptr;
    }

    /** Puts a component on the display, where hands reach it. */
    static void show (juce::Component& component, int width, int height)
    {
        component.setBounds (200, 200, width, height);
        component.addToDesktop (juce::ComponentPeer::windowIsTemporary);
        component.setVisible (true);
        component.toFront (true);
        runFor (100);
    }

    std::unique_ptr<ZTKLookAndFeel> look;
    std::unique_ptr<Rack_Application> application;
    std::unique_ptr<Rack_Window> window;
};
