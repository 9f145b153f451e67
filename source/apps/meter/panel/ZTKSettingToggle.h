#pragma once

#include "ZTToolkit.h"

/** A toggle for a setting that is kept elsewhere. It always shows what is kept, also after a change that wasn't taken.
*/
class ZTKSettingToggle : public juce::ToggleButton
{
public:
    ZTKSettingToggle (const juce::String& name, const juce::String& text, std::function<bool()> read,
                      std::function<void (bool)> write);

    void refresh();

    void clicked() override;

private:
    const std::function<bool()> readSetting;
    const std::function<void (bool)> writeSetting;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ZTKSettingToggle)
};
