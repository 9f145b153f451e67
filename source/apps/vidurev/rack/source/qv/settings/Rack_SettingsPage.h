#pragma once

#include "window/Rack_Page.h"
#include "window/Rack_Section.h"

class Rack_HardwareSettings;
class Rack_SettingsHeader;

/** The settings: a row of tabs, and below it the view that the window's selection names. */
class Rack_SettingsPage : public Rack_Section, public Rack_Page
{
public:
    explicit Rack_SettingsPage (Rack_Window&);

    void ClientConnected() override;
    void ClientLoaded() override;
    void resized() override;
    void SelectionChanged() override;

private:
    struct View
    {
        ESettingsDisplay display;
        juce::Component* component;
    };

    template <typename T, typename... Args>
    T& addView (ESettingsDisplay, const char* componentID, Args&&...);

    Rack_SettingsHeader& header;
    std::vector<View> views;
    Rack_HardwareSettings* hardware = nullptr;
    ESettingsDisplay display;
};
