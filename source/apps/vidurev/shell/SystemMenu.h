#pragma once

#include "ZTToolkit.h"

/** The program's menu in the desktop's status area. Choosing an item runs the application command of its
    number. */
class SystemMenu : private juce::SystemTrayIconComponent
{
public:
    explicit SystemMenu (bool hasQuitItem);

private:
    void mouseDown (const juce::MouseEvent&) override;

    bool hasQuitItem;
};
