#include "window/Rack_Window.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "look/ZTFrame.h"
#include "look/ZTReadingOrder.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "platform/app/ZTWindowLayer.h"
#include "plugins/Rack_PlugInHeader.h"
#include "widgets/Rack_Popover.h"
#include "widgets/Rack_Question.h"
#include "window/Rack_Application.h"
#include "window/Rack_Content.h"
#include "window/Rack_Page.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_WindowManager.h"

namespace
{
/** Its border is the only thing to size a window by: the window manager gives ours none. */
class Rack_ResizableCorner : public juce::ResizableBorderComponent
{
public:
    Rack_ResizableCorner (juce::Component* component, juce::ComponentBoundsConstrainer* constrainer)
        : juce::ResizableBorderComponent (component, constrainer)
    {
        setBorderThickness (juce::BorderSize<int> (thickness));
    }

private:
    static constexpr int thickness = 6;
};

const void* getConnectionIcon (const MxClnt_Mixer& mixer)
{
    if (mixer.IsUsingTBDeviceConnectionMode())
        return Rack_Resources::window_icon_thunderbolt_png;
    if (mixer.IsUsingFWDeviceConnectionMode())
        return Rack_Resources::window_icon_firewire_png;
    return mixer.IsUsingUSBDeviceConnectionMode() ? Rack_Resources::window_icon_usb_png : nullptr;
}

/** As seen by the strips: what belongs to an input or an aux bus shows with it. */
EChannelArea getStripArea (EChannelArea area)
{
    const auto owner = GetOwnerArea (area);
    return owner == kNoArea ? area : owner;
}
} // namespace

Rack_WindowObjects::Rack_WindowObjects (Rack_Window& window)
    : Rack_Refs (window), selection (window), vidurevEditor (window), menuBarModel (window)
{
}

//======================================================================================================================
Rack_Window::Rack_Window (Rack_Application& application)
    : juce::DocumentWindow (application.getWindowName(), juce::Colours::black, allButtons, true),
      Rack_ApplicationRef (application), Rack_WindowRef (*this), Rack_MixerListener (application),
      constrainer (*this), objects (*this)
{
    setUsingNativeTitleBar (false);
    setResizable (true, false);
    setLookAndFeel (GetRackLookAndFeel());

    auto root = std::make_unique<Rack_ContentRoot>();
    objects.content = new Rack_Content (*this, GetRackLookAndFeel());
    root->addAndMakeVisible (objects.content);
    setContentOwned (root.release(), false);
    setComponentID ("Window");
    setConstrainer (&constrainer);

    edges = std::make_unique<Rack_ResizableCorner> (this, &constrainer);
    Component::addAndMakeVisible (*edges);

    objects.content->createViews();
}

Rack_Window::~Rack_Window()
{
    Rack_Popover::CloseAll (this);

    // Sections and fields reach for the window's objects until they are gone.
    clearContentComponent();
    objects.content = nullptr;
    edges.reset();
    setConstrainer (nullptr);
    setLookAndFeel (nullptr);
}

//======================================================================================================================
void Rack_Window::SetPage (EPage page)
{
    objects.content->SetPage (page);
    resized(); // its border belongs to the page
    GetWindowMgr()->PageChanged (this);
    UpdateAlwaysOnTop();
}

void Rack_Window::RefreshPage() { objects.content->SetPage (objects.selection.GetPage()); }
bool Rack_Window::IsPluginWindow() const { return objects.selection.GetPage() == kPagePlugIn; }

void Rack_Window::SetDevoted (bool isDevoted)
{
    devoted = isDevoted;
    UpdateAlwaysOnTop();
}

bool Rack_Window::UseSingleWindow() const
{
    return useSingleWindow || ! GetApplication().SupportsMultipleWindows();
}
bool Rack_Window::CreateNewWindow() const { return ! UseSingleWindow(); }

void Rack_Window::SetUseSingleWindow (bool useSingle)
{
    useSingleWindow = useSingle;
    RefreshPage();
}

Rack_Window* Rack_Window::DisplayInsert (EChannelArea area, int channel, int insert)
{
    if (CreateNewWindow())
        return GetWindowMgr()->OpenInsertWindow (area, channel, insert, false);

    SetChannelArea (area);
    SetChannel (channel);
    SetInsert (insert);
    objects.selection.SetChannelDisplay (GetWindowMgr()->GetDisplayOfInsert (area, channel, insert));
    SetPage (kPagePlugIn);
    return this;
}

void Rack_Window::DisplayChannel (EChannelArea area, int channel)
{
    if (CreateNewWindow())
    {
        GetWindowMgr()->OpenChannelWindow (area, channel);
        return;
    }

    SetChannelArea (area);
    SetChannel (channel);
    if (GetPage() != kPageChannel)
        objects.selection.SetChannelDisplay (
            GetMixer()->HasEffect (area, channel, -1) ? kChannelDisplayStrip : kChannelDisplayStripPresets);
    SetPage (kPageChannel);
}

/** The click may have waited in line since he has gone to another program. */
void Rack_Window::DisplaySettings()
{
    const ZTWindowLayer::StQuietly quietly (ZTWindowLayer::isUserElsewhere());
    if (UseSingleWindow())
        SetPage (kPageSettings);
    else
        GetWindowMgr()->OpenSettingsWindow();
}

void Rack_Window::ShowVidurevDisplay (EVidurevDisplay display)
{
    if (devoted)
    {
        GetWindowMgr()->ShowVidurevDisplay (display);
        return;
    }

    SetPage (kPageVidurev);
    objects.selection.SetVidurevDisplay (display);
}

void Rack_Window::ScrollChannelIntoView (int channel)
{
    if (channel < objects.selection.GetLeftDisplayChannel())
        objects.selection.SetLeftDisplayChannel (channel);
    else if (channel > objects.selection.GetRightDisplayChannel())
        objects.selection.SetRightDisplayChannel (channel);
}

void Rack_Window::SelectKeyboardFocus (EKeyboardFocus focus) { objects.keyboardFocus.Select (focus); }

//======================================================================================================================
bool Rack_Window::IsShowing (EChannelArea area, int channel)
{
    auto& mixer = *GetMixer();
    const auto stripArea = getStripArea (area);
    if (! mixer.IsActive (stripArea, channel))
        return false;

    if (stripArea == kAreaInput && ! GetPreferences()->GetShowOfflineDevices() && mixer.IsADeviceOnline()
        && ! mixer.IsDeviceOnline (GetMixerPaths()->GetDeviceForInput (channel)))
        return false;

    return objects.selection.GetVidurevOperation() == kVidurevOperationShowHideInputs
           || mixer.IsChannelShown (stripArea, channel);
}

int Rack_Window::GetTotalDisplayChannels()
{
    auto& mixer = *GetMixer();
    int total = 0;
    for (int i = 0; i < mixer.GetNumInputs(); ++i)
        total += IsShowing (kAreaInput, i) && ! mixer.GetTalkbackEnabled (i) ? 1 : 0;

    if (total > 0)
        return total;

    // A question may not change the session, least of all before its values are there; a console without any strip is
    // no use though.
    if (GetWindowMgr()->IsClientLoaded() && mixer.GetNumInputs() > 0
        && ! mixer.IsChannelShown (kAreaInput, 0))
        mixer.SetChannelIsShown (kAreaInput, 0, true);

    return 1;
}

int Rack_Window::GetShowingChannelIndex (EChannelArea area, int index)
{
    auto& mixer = *GetMixer();
    int place = 0;
    for (int i = 0; i < juce::jmin (index, mixer.GetNumChannels (area)); ++i)
        if (IsShowing (area, i) && ! IsTalkbackChannel (area, i))
            place += mixer.IsStereo (area, i) ? 2 : 1;

    return place;
}

int Rack_Window::GetChannelsPerGroup()
{
    return objects.content != nullptr ? objects.content->GetChannelsPerGroup() : 1;
}

bool Rack_Window::ShowInsertOperations()
{
    return objects.content != nullptr && objects.content->ShowInsertOperations();
}

void Rack_Window::CapturePlugInImage()
{
    if (objects.content != nullptr)
        objects.content->CapturePlugInImage();
}

void Rack_Window::AdjustToFitPlugIns()
{
    if (objects.content != nullptr)
        objects.content->AdjustToFitPlugIns();
}

void Rack_Window::AdjustToFitChannel()
{
    if (objects.content != nullptr)
        objects.content->AdjustToFitChannel();
}

void Rack_Window::ClientConnected() { objects.content->ClientConnected(); }

void Rack_Window::ClientLoaded()
{
    objects.selection.FollowChannels();
    objects.content->ClientLoaded();
    objects.selection.ClientLoaded();
    UpdateTitle();
    repaint();
}

//======================================================================================================================
void Rack_Window::NewSession() { GetMixer()->NewSession(); }
void Rack_Window::OpenSession() { GetMixer()->OpenSession(); }
void Rack_Window::SaveSession() { GetMixer()->SaveSession(); }
void Rack_Window::SaveSessionAs() { GetMixer()->SaveSessionAs(); }

void Rack_Window::SetSession (const juce::String& session)
{
    if (session.isNotEmpty())
        GetMixer()->SetSession (session);
}

void Rack_Window::SetMonitorSourceCue (int cue)
{
    auto& mixer = *GetMixer();
    if (! mixer.IsCueSetToMonitor (cue))
    {
        mixer.SetMixInSource (mixer.monitorOutputChannel.Get(), "cue" + juce::String (cue + 1));
        return;
    }

    const auto name = mixer.GetChannelName (kAreaOutput, mixer.CueToOutput (cue));
    const std::vector<juce::String> buttons{ "OK" };
    Rack_Question::ask (this, name + " INACTIVE",
                        "To enable " + name
                            + " as a monitor source, open the CUE OUTPUTS window and switch the " + name
                            + " SOURCE from MIX to " + name + ".",
                        &buttons, -1, -1);
}

void Rack_Window::BringAllPluginWindowsToFront() { GetWindowMgr()->BringAllPluginWindowsToFront(); }
void Rack_Window::CloseAllPluginWindows() { GetWindowMgr()->CloseAllPluginWindows(); }
bool Rack_Window::AreAnyPluginWindowsOpen() { return GetWindowMgr()->AreAnyPluginWindowsOpen(); }

//======================================================================================================================
void Rack_Window::UpdateTitle()
{
    auto& mixer = *GetMixer();
    const auto channelName = [&] { return mixer.GetChannelName (GetChannelArea(), GetChannel()); };

    auto title = GetApplication().getWindowName();
    if (const auto session = mixer.GetSessionName(); session.isNotEmpty())
        title << ": " << (session == "extAppSyncSession" ? "- Sync Session -" : session);
    if (mixer.dirty.Get())
        title << "*";

    if (GetPreferences()->GetShowDeviceConnectionMode())
        if (const auto* icon = Rack_Images::getImage (getConnectionIcon (mixer), 1.0f))
            setIcon (*icon);

    switch (GetPage())
    {
        case kPageVidurev:
            if (const auto other = mixer.overridingApp.Get(); other.isNotEmpty())
                title << " (" << other << ")";
            break;
        case kPagePlugIn:
            title = ZTReadingOrder::isolate (channelName());
            if (GetChannelArea() == kAreaPreamp)
                title << ", Tandor";
            else if (! objects.selection.ChannelStripDisplayed())
                title << ", Insert " << GetInsert() + 1;
            if (const auto why = Rack_PlugInHeader::GetStatus (*this);
                why.isNotEmpty() && ! Rack_PlugInHeader::HasRoomForStatus (*this))
                title << ": " << why;
            break;
        case kPageChannel:
            title = "Channel: " + channelName();
            break;
        case kPageControlRoom:
            title = "Control Room";
            break;
        case kPageSettings:
            title = "Vidurev Settings";
            break;
        case kPageSnapshots:
            title = "Snapshots";
            break;
        default:
            break;
    }

    setName (title);
}

void Rack_Window::UpdateAlwaysOnTop()
{
    ZTWindowLayer::setFloating (*this, devoted && IsPluginWindow()
                                           && GetWindowMgr()->GetAlwaysOnTop (false) == kAlwaysOnTopPlugIns);
}

void Rack_Window::AdjustSize (bool useMinimum, bool centre)
{
    AdjustConstraints();

    const auto sizeOf = [useMinimum] (int minimum, int maximum, int current)
    {
        const auto limit = useMinimum ? minimum : maximum;
        return limit > 0 ? limit : current;
    };
    auto width = sizeOf (constrainer.GetMinWidth(), constrainer.GetMaxWidth(), getWidth());
    auto height = sizeOf (constrainer.GetMinHeight(), constrainer.GetMaxHeight(), getHeight());

    if (centre)
    {
        centreWithSize (width, height);
        if (devoted && IsPluginWindow())
            setTopLeftPosition (getX(), 80);
    }
    else
    {
        if (IsPluginWindow())
            FitIntoMonitor (width, height);

        SetSizeInPlace (width, height);
    }
}

void Rack_Window::KeepPlace()
{
    keptPlace = getPosition();
    keptSince = juce::Time::getMillisecondCounter();
}

juce::Point<int> Rack_Window::getPlace() const
{
    constexpr juce::uint32 untilShownMs = 1000;
    return juce::Time::getMillisecondCounter() - keptSince < untilShownMs ? keptPlace : getPosition();
}

void Rack_Window::SetSizeInPlace (int width, int height)
{
    setBounds (juce::Rectangle<int> (width, height).withPosition (getPlace()));
}

void Rack_Window::FitIntoMonitor (int& width, int& height)
{
    const auto area = getParentMonitorArea();
    const auto place = getPlace();
    const auto fit = [] (int size, int minimum, int start, int areaStart, int areaEnd, int& newStart)
    {
        const auto fitting = juce::jmax (minimum, juce::jmin (size, areaEnd - start));
        newStart = juce::jmax (areaStart, juce::jmin (start, areaEnd - fitting));
        return fitting;
    };

    int x, y;
    width = fit (width, juce::jmin (width, juce::jmax (200, constrainer.GetMinWidth())), place.x, area.getX(),
                 area.getRight(), x);
    height = fit (height, juce::jmin (height, juce::jmax (200, constrainer.GetMinHeight())), place.y,
                  area.getY(), area.getBottom(), y);
    keptPlace = { x, y };
    setTopLeftPosition (keptPlace);
}

void Rack_Window::MaximiseWindow()
{
    const auto area = getParentMonitorArea();
    const auto oldBounds = getBounds();
    if (oldBounds != area)
    {
        setBoundsConstrained (area);
        if (getBounds() != oldBounds)
        {
            restoreBounds = oldBounds;
            return;
        }
    }

    if (restoreBounds.isEmpty())
        GetWindowMgr()->SetDefaultBounds (this);
    else
        setBounds (restoreBounds);
}

void Rack_Window::maximiseButtonPressed()
{
    if (CreateNewWindow() && GetPage() == kPagePlugIn)
        AdjustToFitPlugIns();
    else if (CreateNewWindow() && GetPage() == kPageChannel)
        AdjustToFitChannel();
    else
        MaximiseWindow();
}

void Rack_Window::UpdateResizeCorner()
{
    if (edges == nullptr)
        return;

    edges->setVisible (constrainer.GetMinWidth() == 0
                       || constrainer.GetMinWidth() != constrainer.GetMaxWidth()
                       || constrainer.GetMinHeight() != constrainer.GetMaxHeight());
    if (IsPluginWindow() && ! edges->isVisible())
        ZTFrame::cutCorners (*this);
    else
        ZTFrame::keepCorners (*this);
}

juce::BorderSize<int> Rack_Window::getContentComponentBorder()
{
    const int edge = IsPluginWindow() ? ZTFrame::width : 0;
    return { juce::DocumentWindow::getContentComponentBorder().getTop(), edge, edge, edge };
}

void Rack_Window::paintOverChildren (juce::Graphics& g)
{
    // All that open over the console, or they would melt into it.
    if (GetPage() != kPageVidurev)
        ZTFrame::paint (g, getLocalBounds(),
                        IsPluginWindow() && ! edges->isVisible() ? ZTFrame::Corners::cut
                                                                 : ZTFrame::Corners::square);
}

void Rack_Window::SetMinSize (int width, int height)
{
    constrainer.SetMinWidth (width);
    constrainer.SetMinHeight (height);
}

void Rack_Window::SetMaxSize (int width, int height)
{
    constrainer.SetMaxWidth (width);
    constrainer.SetMaxHeight (height);
}

void Rack_Window::AdjustConstraints() { constrainer.AdjustConstraints(); }

//======================================================================================================================
void Rack_Window::SaveProperties (juce::var& entry) const
{
    objects.selection.SaveProperties (entry);
    if (auto* object = entry.getDynamicObject())
    {
        object->setProperty ("MinWindowWidth", constrainer.GetMinWidth());
        object->setProperty ("MinWindowHeight", constrainer.GetMinHeight());
        object->setProperty ("MaxWindowWidth", constrainer.GetMaxWidth());
        object->setProperty ("MaxWindowHeight", constrainer.GetMaxHeight());
        object->setProperty ("UseSingleWindow", UseSingleWindow());
        object->setProperty ("DevotedWindow", devoted);
    }
}

void Rack_Window::LoadProperties (const juce::var& entry)
{
    objects.selection.LoadProperties (entry);

    using Setter = void (Rack_WindowConstrainer::*) (int);
    const std::pair<const char*, Setter> limits[] = {
        { "MinWindowWidth", &Rack_WindowConstrainer::SetMinWidth },
        { "MinWindowHeight", &Rack_WindowConstrainer::SetMinHeight },
        { "MaxWindowWidth", &Rack_WindowConstrainer::SetMaxWidth },
        { "MaxWindowHeight", &Rack_WindowConstrainer::SetMaxHeight }
    };
    for (const auto& [key, set] : limits)
        if (entry.hasProperty (key))
            (constrainer.*set) (juce::jlimit (0, 32767, (int) entry[key]));

    if (entry.hasProperty ("UseSingleWindow"))
        useSingleWindow = entry["UseSingleWindow"];
    if (entry.hasProperty ("DevotedWindow"))
        devoted = entry["DevotedWindow"];

    const auto page = objects.selection.GetPage();
    SetPage (Rack_Page::Exists (page) ? page : kPageVidurev);
    AdjustConstraints();
}

//======================================================================================================================
/** A window manager that has maximised it itself wants the line back, and would do so for ever. */
bool Rack_Window::leaveLineFree()
{
    const auto bounds = getBounds(), wanted = Rack_WindowConstrainer::leaveLineFree (bounds);
    if (wanted == bounds)
    {
        const auto oneMore = bounds.withHeight (bounds.getHeight() + 1);
        hasLeftLine = hasLeftLine && Rack_WindowConstrainer::leaveLineFree (oneMore) == bounds;
        return false;
    }
    if (std::exchange (hasLeftLine, true))
        return false;

    setBounds (wanted);
    return true;
}

void Rack_Window::resized()
{
    if (leaveLineFree())
        return;

    juce::DocumentWindow::resized();
    if (edges != nullptr)
    {
        edges->setBounds (getLocalBounds());
        edges->toFront (false);
    }
}

void Rack_Window::moved()
{
    juce::DocumentWindow::moved();
    leaveLineFree();
    GetWindowMgr()->WindowMoved (this);
}

void Rack_Window::visibilityChanged()
{
    // The toolkit would give it the keyboard, whoever has opened it.
    if (isVisible())
        UpdateAlwaysOnTop(); // it has been forgotten with the last appearance
    GetWindowMgr()->UpdateClientConnections();
    if (! isVisible() && objects.content != nullptr)
        objects.content->RemovePlugInViews();
}

void Rack_Window::broughtToFront()
{
    juce::DocumentWindow::broughtToFront();

    // The second press of a double click on the close button comes when the window is hidden already, and puts it back on
    // the screen, where nothing would paint it.
    if (auto* peer = getPeer(); peer != nullptr && ! isVisible())
        peer->setVisible (false);
}

void Rack_Window::parentSizeChanged() { GetWindowMgr()->DisplaysChanged(); }

void Rack_Window::activeWindowStatusChanged()
{
    juce::DocumentWindow::activeWindowStatusChanged();
    GetWindowMgr()->WindowActiveStatusChanged (this);
}

void Rack_Window::closeButtonPressed() { GetWindowMgr()->CloseWindow (this, true); }

//======================================================================================================================
void Rack_Window::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kDeviceConnectionModeChanged);
    RegisterMixerCallback (kChannelShownChanged);
    RegisterMixerCallback (kChannelHiddenChanged);
    RegisterMixerCallback (kSystemOverridingAppChanged);
    RegisterMixerCallback (kSessionChanged);
    RegisterMixerCallback (kSessionDirtyChanged);
    RegisterMixerCallback (kStereoChannelChanged);
}

void Rack_Window::DeviceConnectionModeChanged() { UpdateTitle(); }
void Rack_Window::SessionChanged() { UpdateTitle(); }
void Rack_Window::SessionDirtyChanged() { UpdateTitle(); }
void Rack_Window::StereoChannelChanged (EChannelArea, int) { UpdateTitle(); } // a pair has a name of its own

void Rack_Window::ChannelShownChanged (EChannelArea area, int)
{
    if (area == GetChannelArea())
        repaint();
}

void Rack_Window::ChannelHiddenChanged (EChannelArea area, int channel)
{
    ChannelShownChanged (area, channel);
}

void Rack_Window::SystemOverridingAppChanged()
{
    UpdateTitle();
    objects.selection.SelectionChanged();
}
