#pragma once

#include "look/ZTKTextButton.h"
#include "meter/panel/ZTKControlGroup.h"
#include "meter/panel/ZTKSettingsTabbedComponent.h"

/** A button that opens a web page or a folder. */
class URLButton : public ZTKTextButton
{
public:
    URLButton (const juce::String& text, const juce::String& pageOrFolder);

    void clicked() override;

private:
    const juce::String address;
};

/** The folder with the manuals. */
juce::String GetManualURL();

/** The page with the ways to the maker's support. */
class ZTKHelpAndSupportPanel : public ZTKSettingsPanelBase
{
public:
    bool Initialize() override;
    void resized() override;

private:
    ZTKControlGroup bezel{ "HELP & SUPPORT RESOURCES" };
};
