#pragma once

#include "ZTToolkit.h"

/** The program's menu in the desktop's status area, which may come after the program and start again. Choosing
    an item runs the application command of its number. */
class SystemMenu : private juce::Timer
{
public:
    explicit SystemMenu (bool hasQuitItem);
    ~SystemMenu() override;

private:
    class Icon;

    void timerCallback() override;

    const bool hasQuitItem;
    unsigned long area = 0;
    std::unique_ptr<Icon> icon;
};
