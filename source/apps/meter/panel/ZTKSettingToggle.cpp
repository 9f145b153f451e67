#include "meter/panel/ZTKSettingToggle.h"

ZTKSettingToggle::ZTKSettingToggle (const juce::String& name, const juce::String& text,
                                    std::function<bool()> read, std::function<void (bool)> write)
    : readSetting (std::move (read)), writeSetting (std::move (write))
{
    constexpr int height = 24;
    setName (name);
    setButtonText (text);
    setSize (1, height);
    changeWidthToFitText();
    refresh();
}

void ZTKSettingToggle::refresh() { setToggleState (readSetting(), juce::dontSendNotification); }

void ZTKSettingToggle::clicked()
{
    // Writing may show a message; the page can be another one when it is closed.
    const juce::Component::SafePointer<ZTKSettingToggle> self (this);
    const auto write = writeSetting;
    write (getToggleState());
    if (self != nullptr)
        self->refresh();
}
