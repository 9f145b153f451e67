/*
 * Fills the help page from a table of resources, one button per row in table order. Each button
 * gets its full address when Initialize makes it and hands that to the system on a click. The page
 * keeps no pointers to the buttons: resized finds them as the children of the bezel and spreads
 * them evenly.
 */
#include "meter/panel/ZTKHelpAndSupportPanel.h"

#include "meter/ZTKCloud.h"
#include "platform/app/ZTOutside.h"
#include "shared/ZTKFilePaths.h"

namespace
{
constexpr auto kStrKnowledgeBase = "/support";
constexpr auto kStrSupportVideos = "/support/videos";
constexpr auto kStrSupportAnnouncements = "/support/announcements";
constexpr auto kStrWebStoreAssistance = "/support/store";
constexpr auto kStrContactZTSupport = "/support/contact";
constexpr auto kStrMyAccount = "/my/account";
constexpr auto kStrDownload = "/download";
constexpr const char* manuals = nullptr; // on this computer, not on the web

struct Resource
{
    const char *text, *path;
};
constexpr Resource resources[] = {
    { "Knowledge Base", kStrKnowledgeBase },
    { "Support Videos", kStrSupportVideos },
    { "Support Announcements", kStrSupportAnnouncements },
    { "Product Manuals", manuals },
    { "Web Store Assistance", kStrWebStoreAssistance },
    { "My ZT Account", kStrMyAccount },
    { "Latest ZTK Software", kStrDownload },
    { "Contact ZT Support", kStrContactZTSupport },
};

constexpr int buttonWidth = 250, buttonHeight = 34, headHeight = 14;
} // namespace

juce::String GetManualURL() { return GetZTKFilePath (kPathDocumentation); }

URLButton::URLButton (const juce::String& text, const juce::String& pageOrFolder)
    : ZTKTextButton (text), address (pageOrFolder)
{
    // The size is fixed here because the page's resized only moves the buttons.
    setSize (buttonWidth, buttonHeight);
}

void URLButton::clicked() { ZTOutside::open (address); }

bool ZTKHelpAndSupportPanel::Initialize()
{
    addAndMakeVisible (bezel);
    bezel.setTextLabelPosition (juce::Justification::centred);

    const auto base = "https://www." + GetZentraDomain();
    for (const auto& resource : resources)
        bezel.add<URLButton> (resource.text,
                              resource.path == manuals ? GetManualURL() : base + resource.path);
    return true;
}

void ZTKHelpAndSupportPanel::resized()
{
    bezel.setBounds (0, 8, getWidth(), getHeight() - 8);

    const int count = bezel.getNumChildComponents();
    // One gap goes above each button and one below the last. A bezel 524 high with 8 buttons gives
    // (524 - 272 - 14) / 9 = 26, so the first button is at 40 and the next at 100.
    const int gap = (bezel.getHeight() - buttonHeight * count - headHeight) / (count + 1);
    int y = gap + headHeight;
    for (auto* button : bezel.getChildren())
    {
        button->setTopLeftPosition ((getWidth() - button->getWidth()) / 2, y);
        y += gap + button->getHeight();
    }
}
