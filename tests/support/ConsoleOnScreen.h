/*
 * Sets up a full console window on a hidden display for each test and takes it down again, or
 * skips the test when there is no such display. SetUp() is final, so derived fixtures add their
 * own components in prepare(), when the window and the hand already exist.
 */
#pragma once

#include "look/ZTKLookAndFeel.h"
#include "support/ConsoleFixture.h"
#include "support/Hand.h"
#include "support/Picture.h"
#include "support/ToolkitLoop.h"

/** The same console on a display that nobody sees, where a hand reaches it. */
class ConsoleOnScreen : public ConsoleFixture
{
protected:
    /** Puts on the screen what the tests work on. */
    virtual void prepare() {}

    void SetUp() final
    {
        if (! HiddenDisplay::get().isRunning())
            GTEST_SKIP() << "no display here";

        look = std::make_unique<ZTKLookAndFeel>(); // knows the typefaces
        look->install();
        console.InitialiseRack (false);
        window = std::make_unique<Rack_Window> (console);
        hand = std::make_unique<Hand>();
        prepare();
    }

    // GoogleTest calls this after a skipped SetUp() as well, with the pointers still null. The
    // window goes before the console shuts down, and the look after it is no longer the default.
    void TearDown() override
    {
        hand = nullptr;
        window = nullptr;
        console.ShutdownRack();
        juce::LookAndFeel::setDefaultLookAndFeel (nullptr);
        look = nullptr;
    }

    static void show (juce::Component& component, juce::Rectangle<int> bounds)
    {
        component.setBounds (bounds);
        component.addToDesktop (juce::ComponentPeer::windowIsTemporary);
        component.setVisible (true);
        component.toFront (true);
        // Lets the message loop run, so that the window can appear before the test goes on.
        runFor (100);
    }
    static void show (juce::Component& component, int width, int height)
    {
        show (component, { 200, 200, width, height });
    }

    std::unique_ptr<ZTKLookAndFeel> look;
    std::unique_ptr<Rack_Window> window;
    std::unique_ptr<Hand> hand;
};
