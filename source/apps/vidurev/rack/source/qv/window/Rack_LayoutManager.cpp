#include "window/Rack_LayoutManager.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "look/ZTFrame.h"
#include "widgets/Rack_Popover.h"
#include "widgets/Rack_TextButton.h"
#include "window/Rack_Application.h"
#include "window/Rack_Content.h"
#include "window/Rack_Page.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr int navigatorHeight = 40;

struct Emulation
{
    EDisplayEmulation display;
    int width, height;
};

constexpr Emulation emulations[] = { { kDisplayEmulationIPadPortrait, 768, 1024 },
                                     { kDisplayEmulationIPadLandscape, 1024, 768 },
                                     { kDisplayEmulationMacBookAir11, 1366, 768 },
                                     { kDisplayEmulationMacBookAir13, 1440, 900 },
                                     { kDisplayEmulation1024x768, 1024, 768 } };

bool isTablet (EDisplayEmulation display)
{
    return display == kDisplayEmulationIPadPortrait || display == kDisplayEmulationIPadLandscape;
}
} // namespace

Rack_LayoutManager::Rack_LayoutManager (Rack_Window& window, Rack_Content& c)
    : Rack_Refs (window), content (c)
{
}
Rack_LayoutManager::~Rack_LayoutManager() { deleteAllChildren(); }

void Rack_LayoutManager::createViews()
{
    main = std::make_unique<juce::Component> ("Main");
    main->setComponentID ("Main");
    content.addAndMakeVisible (*main);

    rotateButton = std::make_unique<Rack_TextButton> ("Rotate", nullptr);
    rotateButton->addListener (this);
    content.addChildComponent (*rotateButton);

    auto cover = std::make_unique<Rack_TextButton> ("Loading...", nullptr);
    cover->SetButtonInfoID ("Loading-Message");
    cover->setEnabled (false);
    cover->setInterceptsMouseClicks (false, false); // or each move of the mouse would paint the whole window
    loadingCover = std::move (cover);
    content.addChildComponent (*loadingCover);

    navigator = Rack_Page::CreateNavigator (*GetWindow());
    if (navigator != nullptr)
        main->addAndMakeVisible (*navigator);

    content.sendLookAndFeelChange();
}

void Rack_LayoutManager::deleteAllChildren()
{
    for (auto& page : pages)
        page.reset();

    navigator.reset();
}

//======================================================================================================================
juce::Component* Rack_LayoutManager::CreatePageComponent (EPage number)
{
    if (number < 0 || number >= kPageLast)
        return nullptr;

    auto& page = pages[(size_t) number];
    if (page == nullptr)
    {
        page = Rack_Page::Create (number, *GetWindow());
        if (page == nullptr)
            return nullptr;

        main->addAndMakeVisible (*page);
        if (auto* p = getPage (number))
            p->createViews();
    }
    return page.get();
}

juce::Component* Rack_LayoutManager::GetPageComponent (EPage number) const
{
    return number >= 0 && number < kPageLast ? pages[(size_t) number].get() : nullptr;
}

Rack_Page* Rack_LayoutManager::getPage (EPage number) const
{
    return dynamic_cast<Rack_Page*> (GetPageComponent (number));
}

void Rack_LayoutManager::resized()
{
    if (main == nullptr || ! hasStarted)
        return;

    GetWindow()->UpdateTitle();
    AdjustTitleBar();
    ResizeMain();

    auto area = main->getLocalBounds();
    if (navigator != nullptr)
    {
        navigator->setVisible (GetWindow()->UseSingleWindow());
        if (navigator->isVisible())
            navigator->setBounds (area.removeFromTop (navigatorHeight));
    }

    const auto number = GetPage();
    if (auto* page = CreatePageComponent (number))
        page->setBounds (area);
    for (int i = 0; i < kPageLast; ++i)
        if (auto* page = pages[(size_t) i].get())
            page->setVisible (i == number);

    ShowLoadingCover();
    ShowReachOfMixer();
    ShowRotate();
    GetWindow()->UpdateResizeCorner();
}

void Rack_LayoutManager::ResizeMain()
{
    auto area = content.getLocalBounds();
    for (const auto& emulation : emulations)
        if (emulation.display == GetPreferences()->GetDisplayEmulation())
            area = { (area.getWidth() - emulation.width) / 2, (area.getHeight() - emulation.height) / 2,
                     emulation.width, emulation.height };

    main->setBounds (area);
    loadingCover->setBounds (content.getLocalBounds());
}

void Rack_LayoutManager::ShowLoadingCover()
{
    // Without a connection the console keeps its last picture, and says so in its information section.
    auto& client = *GetMixerClient();
    const auto isConnected = client.IsConnected();
    const auto isLoading =
        ! GetWindowMgr()->IsClientLoaded() && (isConnected || ! GetWindowMgr()->WasClientLoaded());
    const auto isCovered = isLoading && GetPage() != kPageSettings;

    const auto& server = client.getServerInfo();
    const auto& host = server.mHostName.isEmpty() ? server.mIPAddress : server.mHostName;
    loadingCover->setButtonText (isConnected                         ? "Loading..."
                                 : host.isEmpty() || host == "LOCAL" ? "Connecting..."
                                                                     : "Connecting to " + host + "...");
    loadingCover->setVisible (isCovered);
    main->setVisible (! isCovered);
}

void Rack_LayoutManager::ShowReachOfMixer()
{
    // The settings are where another mixer is chosen.
    const bool isLost = GetWindowMgr()->IsMixerLost() && GetPage() != kPageSettings;
    if (isLost == IsDimmed())
        return;

    shade.reset();
    auto* const page = getPage (GetPage());
    const auto bright = page != nullptr ? page->ReachOfMixerChanged() : std::vector<juce::Component*>();
    if (! isLost)
        return;

    Rack_Popover::CloseAll (GetWindow());
    juce::Component::unfocusAllComponents();
    shade = std::make_unique<ZTShade> (content);
    shade->setInterceptsMouseClicks (true, true);
    shade->leaveOut (bright);
}

void Rack_LayoutManager::ShowRotate()
{
    rotateButton->setVisible (isTablet (GetPreferences()->GetDisplayEmulation()));
    rotateButton->setBounds (content.getWidth() - 80, 0, 80, 40);
}

void Rack_LayoutManager::buttonClicked (juce::Button* button)
{
    const auto display = GetPreferences()->GetDisplayEmulation();
    if (button != rotateButton.get() || ! isTablet (display))
        return;

    GetPreferences()->SetDisplayEmulation (display == kDisplayEmulationIPadPortrait
                                               ? kDisplayEmulationIPadLandscape
                                               : kDisplayEmulationIPadPortrait);
    resized();
}

void Rack_LayoutManager::AdjustTitleBar()
{
    if (GetApplication().SupportsMultipleWindows())
        GetWindow()->setTitleBarHeight (GetWindow()->IsDevoted() ? 22 : 26);
}

//======================================================================================================================
void Rack_LayoutManager::ClientConnected()
{
    ShowLoadingCover();
    if (GetPage() == kPageSettings)
        if (auto* settings = getPage (kPageSettings))
            settings->ClientConnected();
}

void Rack_LayoutManager::ClientLoaded()
{
    ShowLoadingCover();
    if (auto* settings = getPage (kPageSettings))
        settings->ClientLoaded();
}

int Rack_LayoutManager::GetChannelsPerGroup()
{
    auto* console = getPage (kPageVidurev);
    return console != nullptr ? console->GetChannelsPerGroup() : 1;
}

bool Rack_LayoutManager::ShowInsertOperations()
{
    auto* console = getPage (kPageVidurev);
    return console != nullptr && console->ShowInsertOperations();
}

void Rack_LayoutManager::RemovePlugInViews()
{
    if (auto* page = getPage (kPagePlugIn))
        page->RemovePlugInViews();
}

void Rack_LayoutManager::CapturePlugInImage()
{
    if (auto* page = getPage (kPagePlugIn))
        page->CapturePlugInImage();
}

void Rack_LayoutManager::AdjustToFitPlugIns()
{
    auto* page = getPage (kPagePlugIn);
    auto& window = *GetWindow();
    if (page == nullptr || ! window.IsDevoted())
        return;

    int width = 0, height = 0;
    page->GetPlugInDimmensions (width, height);
    if (width <= 0)
        return;

    constexpr int headerHeight = 40;
    width += 2 * ZTFrame::width;
    height += window.getTitleBarHeight() + headerHeight + ZTFrame::width;

    // A bar would cover what it stands beside, so the window has room for it.
    const auto isStrip = window.GetSelection()->ChannelStripDisplayed();
    const auto monitor = window.getParentMonitorArea();
    const auto scrollBar = content.getLookAndFeel().getDefaultScrollbarWidth();
    const bool isTooWide = width > monitor.getWidth(), isTooHigh = height > monitor.getHeight();
    const bool mayShrink = isStrip || isTooWide || isTooHigh;
    width += isStrip || isTooHigh ? scrollBar : 0;
    height += isStrip || isTooWide ? scrollBar : 0;

    // The old limits would stand in the way of the new size.
    window.SetMinSize (0, 0);
    window.SetMaxSize (0, 0);

    auto fittingWidth = width, fittingHeight = height;
    if (mayShrink)
        window.FitIntoMonitor (fittingWidth, fittingHeight);

    window.SetSizeInPlace (fittingWidth, fittingHeight);
    window.SetMaxSize (width, height);
    window.SetMinSize (mayShrink ? juce::jmin (width, 200) : width,
                       mayShrink ? juce::jmin (height, 200) : height);
    window.AdjustConstraints();
}

void Rack_LayoutManager::AdjustToFitChannel()
{
    if (getPage (kPageChannel) == nullptr)
        return;

    constexpr int stripWidth = 96, height = 360;

    auto& window = *GetWindow();
    const auto area = GetChannelArea();
    const auto hasPreamp =
        area != kAreaAux && GetMixer()->GetInputConfiguration (GetChannel()) != kInputUnknown;
    const auto width = stripWidth * (2 + GetMixer()->GetNumSends (area, GetChannel()) + (hasPreamp ? 1 : 0));

    window.SetMinSize (0, 0);
    window.SetMaxSize (0, 0);
    window.setSize (width, window.getTitleBarHeight() + height);
    window.SetMinSize (width, height);
    window.SetMaxSize (width, 0);
    window.AdjustConstraints();
}
