#include "window/Rack_WindowManager.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTSafeParser.h"
#include "platform/app/ZTTyping.h"
#include "platform/app/ZTWindowLayer.h"
#include "widgets/Rack_CalloutBox.h"
#include "widgets/Rack_Popover.h"
#include "widgets/Rack_Press.h"
#include "window/Rack_Application.h"
#include "window/Rack_Content.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/StGesture.h"

namespace
{
constexpr int foregroundTimer = 0;
constexpr int maxSavedWindows = 100;
constexpr int tooltipDelayMs = 700;

/** All windows of the console on the desktop, the lowest first. */
std::vector<Rack_Window*> getWindowsFromBottom()
{
    std::vector<Rack_Window*> found;
    auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
        if (auto* window = dynamic_cast<Rack_Window*> (desktop.getComponent (i)))
            found.push_back (window);

    return found;
}

juce::Rectangle<int> loadBounds (const juce::var& entry, const char* key)
{
    const auto bounds = juce::Rectangle<int>::fromString (entry[key].toString());
    const auto isPossible = [] (int n) { return std::abs (n) <= 32767; };
    return isPossible (bounds.getX()) && isPossible (bounds.getY()) && isPossible (bounds.getWidth())
                   && isPossible (bounds.getHeight())
               ? bounds
               : juce::Rectangle<int>();
}

juce::Rectangle<int> getAreaOf (const juce::Rectangle<int>& bounds)
{
    const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (bounds);
    return display != nullptr ? display->userArea : juce::Rectangle<int>();
}

/** They would reach for their windows, and no message is delivered any more that could end them. */
void endPopovers()
{
    juce::PopupMenu::dismissAllActiveMenus();

    auto& desktop = juce::Desktop::getInstance();
    for (int i = desktop.getNumComponents(); --i >= 0;)
        if (auto* box = dynamic_cast<Rack_CalloutBox*> (desktop.getComponent (i)))
            delete box;
}

/** Whether enough of its title bar can be seen to take it by. */
bool canBeReached (const Rack_Window& window)
{
    const auto title = window.getBounds().withHeight (window.getTitleBarHeight());
    const auto minimum = juce::jmin (96, title.getWidth());
    for (const auto& display : juce::Desktop::getInstance().getDisplays().displays)
        if (const auto seen = display.userArea.getIntersection (title);
            seen.getWidth() >= minimum && ! seen.isEmpty())
            return true;

    return false;
}
} // namespace

Rack_WindowManager::Rack_WindowManager (Rack_Application& application)
    : Rack_PathListener (application), Rack_MixerListener (application)
{
}

Rack_WindowManager::~Rack_WindowManager() { Shutdown(); }

void Rack_WindowManager::Initialize()
{
    if (! GetPreferences()->LanguageSettingsEnabled())
        SetLanguage (kEnglish);
}

void Rack_WindowManager::SetLanguage (ZTLanguage language)
{
    if (GetLocalizationMgr()->GetLanguage() == language)
        return;

    GetLocalizationMgr()->SetLanguage (language);
    for (auto* window : GetWindows())
        window->repaint();
}

void Rack_WindowManager::Shutdown()
{
    endPopovers();

    stopTimer (foregroundTimer);
    for (const auto& [timer, window] : std::exchange (insertChecks, {}))
        stopTimer (timer);

    ZTWindowLayer::setDisplaysChanged (nullptr);
    hearEveryMouseMove (false);

    // What still asks for windows finds none.
    initiallyShown.clear();
    plugInWindows.clear();
    hiddenInBackground.clear();
    const auto gone = std::exchange (windows, {});
    const auto closed = std::exchange (closedWindows, {});
    tooltipWindow.reset();
}

//======================================================================================================================
void Rack_WindowManager::LoadProperties (const juce::PropertiesFile& file)
{
    initiallyShown.clear();
    SetAlwaysOnTop (file.getIntValue ("AlwaysOnTop", kAlwaysOnTopPlugIns) == kAlwaysOnTopNone
                        ? kAlwaysOnTopNone
                        : kAlwaysOnTopPlugIns);
    rememberedAlwaysOnTop = alwaysOnTop;

    cascadeOffset = { file.getIntValue ("PluginWindowXOffset", 23),
                      file.getIntValue ("PluginWindowYOffset", 23) };
    if (file.containsKey ("PluginWindowLastX") && file.containsKey ("PluginWindowLastY"))
        lastPlugInPosition = { file.getIntValue ("PluginWindowLastX"),
                               file.getIntValue ("PluginWindowLastY") };

    targetSingleWindow = Rack_Preferences::GetSwitch (file, "PluginsTargetSingleWindow", false);
    savedWindows = ZTSafeParser::parseJson (file.getValue ("Windows"));
}

void Rack_WindowManager::SaveProperties (juce::PropertiesFile& file)
{
    const auto anyToSave =
        std::any_of (windows.begin(), windows.end(), [this] (auto& w) { return CountsAsVisible (*w); });
    if (! anyToSave && ! GetApplication().IsRemoteApplication())
        return;

    file.setValue ("AlwaysOnTop", (int) GetAlwaysOnTop (true));
    if (lastPlugInPosition.has_value())
    {
        file.setValue ("PluginWindowLastX", lastPlugInPosition->x);
        file.setValue ("PluginWindowLastY", lastPlugInPosition->y);
    }
    file.setValue ("Windows", juce::JSON::toString (SaveWindows(), true, 15));
}

/** Hidden only because another program is in front. */
bool Rack_WindowManager::CountsAsVisible (const Rack_Window& window) const
{
    return window.isVisible()
           || std::find (hiddenInBackground.begin(), hiddenInBackground.end(), &window)
                  != hiddenInBackground.end();
}

juce::var Rack_WindowManager::SaveWindows() const
{
    juce::Array<juce::var> entries;
    auto consoleIsSaved = AreAnyWindowsCurrentlyVisible (kPageVidurev);

    for (auto* window : getWindowsFromBottom())
    {
        auto isSaved = CountsAsVisible (*window);
        if (! isSaved && window->GetPage() == kPageVidurev)
            isSaved = ! std::exchange (consoleIsSaved, true);
        else if (! isSaved)
            isSaved = ! window->IsPluginWindow();

        if (isSaved)
            entries.add (SaveWindowProperties (*window));
    }

    return entries;
}

juce::var Rack_WindowManager::SaveWindowProperties (const Rack_Window& window) const
{
    juce::var data (new juce::DynamicObject);
    window.SaveProperties (data);

    auto* entry = new juce::DynamicObject;
    entry->setProperty ("bounds", window.getBounds().toString());
    entry->setProperty ("lastBounds", window.GetRestoreBounds().toString());
    entry->setProperty ("data", data);
    entry->setProperty ("visible", CountsAsVisible (window) && window.GetPage() != kPageSettings);
    return entry;
}

void Rack_WindowManager::LoadWindowProperties (Rack_Window& window, const juce::var& entry)
{
    window.LoadProperties (entry["data"]);

    if (const auto bounds = loadBounds (entry, "bounds"); ! bounds.isEmpty())
    {
        window.setBounds (bounds);
        window.AdjustConstraints(); // the monitor may have been lower then
    }
    if (const auto bounds = loadBounds (entry, "lastBounds"); ! bounds.isEmpty())
        window.SetRestoreBounds (bounds);

    if (! entry.hasProperty ("visible") || (bool) entry["visible"])
        initiallyShown.push_back (&window);
}

bool Rack_WindowManager::canShow()
{
    if (! ZTDialogs::hasDisplay())
    {
        std::fprintf (stderr, "There is no display for the console; the mixer is served on the network.\n");
        return false;
    }

    makeSavedWindows();
    return true;
}

void Rack_WindowManager::makeSavedWindows()
{
    if (std::exchange (savedWindowsMade, true))
        return;

    if (GetPreferences()->GetEnableTooltips())
        tooltipWindow = std::make_unique<juce::TooltipWindow> (nullptr, tooltipDelayMs);

    ZTWindowLayer::setDisplaysChanged ([this] { DisplaysChanged(); });

    if (const auto* entries = savedWindows.getArray())
    {
        for (const auto& entry : *entries)
        {
            if (entry.isObject() && (int) windows.size() < maxSavedWindows)
            {
                auto* window = add();
                SetDefaultBounds (window);
                LoadWindowProperties (*window, entry);
            }
        }
    }

    savedWindows = juce::var();
    startTimer (foregroundTimer, 200);
}

Rack_Window* Rack_WindowManager::add()
{
    windows.push_back (std::make_unique<Rack_Window> (GetApplication()));
    windows.back()->addMouseListener (this, true);
    return windows.back().get();
}

//======================================================================================================================
void Rack_WindowManager::TryShowInitialWindows()
{
    struct ShowInitialWindowsOnModalExitCallback : juce::ModalComponentManager::Callback
    {
        explicit ShowInitialWindowsOnModalExitCallback (Ref m) : manager (std::move (m)) {}

        void modalStateFinished (int) override
        {
            if (auto* m = manager->Get<Rack_WindowManager>())
                m->TryShowInitialWindows();
        }

        const Ref manager;
    };

    if (auto* modal = juce::Component::getCurrentlyModalComponent())
        juce::ModalComponentManager::getInstance()->attachCallback (
            modal, new ShowInitialWindowsOnModalExitCallback (GetRef()));
    else
        ShowInitialWindows();
}

void Rack_WindowManager::ShowInitialWindows()
{
    if (! canShow())
        return;

    if (windows.empty())
    {
        NewWindow();
        return;
    }

    ValidateWindows();
    for (auto* window : std::exchange (initiallyShown, {}))
        SetVisible (window, true, true);

    if (! AreAnyWindowsCurrentlyVisible (kPageVidurev))
        OpenVidurevWindow();
}

Rack_Window* Rack_WindowManager::NewWindow()
{
    if (! canShow())
        return nullptr;

    if (windows.size() == 1 && ! windows.front()->isVisible())
    {
        auto* window = windows.front().get();
        if (window->IsDevoted())
        {
            window->SetDevoted (false);
            window->SetPage (kPageVidurev);
            window->AdjustConstraints();
            SetDefaultBounds (window);
        }
        SetVisible (window, true, true);
        return window;
    }

    auto* window = add();
    window->SetPage (kPageVidurev);
    window->AdjustConstraints();
    SetDefaultBounds (window);
    SetVisible (window, true, true);
    return window;
}

Rack_Window* Rack_WindowManager::OpenVidurevWindow()
{
    if (! canShow())
        return nullptr;

    auto* window = FindVidurevWindow();
    if (window == nullptr)
        return NewWindow();

    ValidateWindows();
    SetVisible (window, true, true);
    return window;
}

Rack_Window* Rack_WindowManager::OpenDedicatedWindow()
{
    if (! canShow())
        return nullptr;

    const auto* window = FindVidurevWindow();
    return window != nullptr && window->isVisible() ? NewWindow() : OpenVidurevWindow();
}

/** As OpenInsertWindow() it leaves the keyboard with another program that he has gone to. */
Rack_Window* Rack_WindowManager::OpenChannelWindow (EChannelArea area, int channel)
{
    if (! canShow())
        return nullptr;

    const ZTWindowLayer::StQuietly quietly (ZTWindowLayer::isUserElsewhere());

    auto* window = FindWindow (kPageChannel, area, channel, -1);
    if (window == nullptr)
    {
        window = add();
        window->SetDevoted (true);
        window->SetChannelArea (area);
        window->SetChannel (channel);
        window->GetSelection()->SetChannelDisplay (kChannelDisplayStrip);
        window->SetPage (kPageChannel);
        window->AdjustToFitChannel();
        window->AdjustSize (false, true);
    }

    SetVisible (window, true, true);
    return window;
}

Rack_Window* Rack_WindowManager::OpenDevotedWindow (EPage page, bool useMinimum)
{
    if (! canShow())
        return nullptr;

    auto* window = FindWindow (page, kNoArea, -1, -1);
    if (window == nullptr)
    {
        window = add();
        window->SetDevoted (true);
        window->SetPage (page);
        window->AdjustSize (useMinimum, true);
        SetDefaultBounds (window);
    }

    SetVisible (window, true, true);
    return window;
}

Rack_Window* Rack_WindowManager::ShowVidurevDisplay (EVidurevDisplay display)
{
    auto* window = OpenVidurevWindow();
    if (window != nullptr)
    {
        window->SetPage (kPageVidurev);
        window->GetSelection()->SetVidurevDisplay (display);
    }
    return window;
}

//======================================================================================================================
std::vector<Rack_Window*> Rack_WindowManager::GetWindows() const
{
    Windows all;
    for (const auto& window : windows)
        all.push_back (window.get());

    return all;
}

Rack_Window* Rack_WindowManager::FindVidurevWindow() const
{
    for (const auto& window : windows)
        if (! window->IsDevoted())
            return window.get();

    return nullptr;
}

Rack_Window* Rack_WindowManager::FindWindow (EPage page, EChannelArea area, int channel, int insert) const
{
    const auto matches = [&] (const Rack_Window& window)
    {
        if (window.GetPage() != page)
            return false;
        if (area == kNoArea)
            return true;
        if (window.GetChannelArea() != area)
            return false;
        if (channel == -1)
            return true;
        if (window.GetChannel() != channel)
            return false;

        const auto display = window.GetSelection()->GetChannelDisplay();
        return display <= kChannelDisplayInsertPresets ? window.GetInsert() == insert
                                                       : insert == -1 && display == kChannelDisplayStrip;
    };

    for (const auto& window : windows)
        if (matches (*window))
            return window.get();

    return nullptr;
}

void Rack_WindowManager::SetVisible (Rack_Window* window, bool visible, bool toFront)
{
    const ZTWindowLayer::StQuietly quietly (! toFront);
    if (window->isVisible() != visible)
    {
        if (visible && ZTWindowLayer::StQuietly::isActive())
            ZTWindowLayer::appearQuietly (*window);
        window->setVisible (visible);
        if (visible)
            window->GetSelection()->SelectionChanged();
    }

    if (visible)
        ZTWindowLayer::bringToFront (*window, toFront);

    UpdateClientConnections();
}

bool Rack_WindowManager::AreAnyWindowsCurrentlyVisible (EPage page) const
{
    return std::any_of (windows.begin(), windows.end(),
                        [page] (auto& window)
                        { return window->isVisible() && (page == kPageNone || window->GetPage() == page); });
}

bool Rack_WindowManager::WindowIsLastVisible (const Rack_Window* window, EPage page) const
{
    return window->isVisible()
           && std::none_of (windows.begin(), windows.end(),
                            [&] (auto& other) {
                                return other.get() != window && other->isVisible()
                                       && (page == kPageNone || other->GetPage() == page);
                            });
}

//======================================================================================================================
bool Rack_WindowManager::ShouldRemoveOnClose (const Rack_Window* window) const
{
    const auto page = window->GetPage();
    if (window->IsDevoted() && (page == kPageSnapshots || page == kPageSettings || page == kPageControlRoom))
        return false;

    if (page == kPageVidurev && ! window->IsDevoted())
        return ! WindowIsLastVisible (window, kPageVidurev);

    return windows.size() > 1;
}

void Rack_WindowManager::CloseWindow (Rack_Window* window, bool rememberPosition)
{
    const auto found =
        std::find_if (windows.begin(), windows.end(), [window] (auto& w) { return w.get() == window; });
    if (found == windows.end())
        return;

    const auto remove = ShouldRemoveOnClose (window);
    if (! remove && WindowIsLastVisible (window, kPageNone) && ! GetApplication().IsRemoteApplication())
        SaveCurrentVisibleAsInitiallyShownWindows();

    const auto forget = [window] (Windows& list)
    { list.erase (std::remove (list.begin(), list.end(), window), list.end()); };
    forget (hiddenInBackground);

    if (remove)
    {
        closedWindows.push_back (std::move (*found));
        windows.erase (found);
        forget (initiallyShown);
        if (window->IsPluginWindow())
        {
            forget (plugInWindows);
            if (rememberPosition && ! plugInWindows.empty())
                SavePluginWindowPosition (plugInWindows.back());
        }
    }

    if (window->isVisible())
        window->setVisible (false);
    UpdateClientConnections();

    if (remove)
        deleteClosedWindows();
}

/** Once no handler of theirs can be at work any more. */
void Rack_WindowManager::deleteClosedWindows()
{
    juce::MessageManager::callAsync (
        [ref = GetRef()]
        {
            auto* manager = ref->Get<Rack_WindowManager>();
            if (manager == nullptr || manager->closedWindows.empty())
                return;

            if (juce::ModalComponentManager::getInstance()->getNumModalComponents() == 0)
                manager->closedWindows.clear();
            else
                juce::Timer::callAfterDelay (200,
                                             [ref]
                                             {
                                                 if (auto* m = ref->Get<Rack_WindowManager>())
                                                     m->deleteClosedWindows();
                                             });
        });
}

void Rack_WindowManager::CloseWindows()
{
    if (! GetApplication().IsRemoteApplication())
        SaveCurrentVisibleAsInitiallyShownWindows();

    for (auto* window : GetWindows())
        window->setVisible (false);

    hiddenInBackground.clear();
    UpdateClientConnections();
}

void Rack_WindowManager::SaveCurrentVisibleAsInitiallyShownWindows()
{
    Windows visible;
    for (auto* window : getWindowsFromBottom())
        if (CountsAsVisible (*window) && window->GetPage() != kPageSettings)
            visible.push_back (window);

    if (! AreAnyWindowsCurrentlyVisible (kPageNone))
        return;

    initiallyShown = std::move (visible);
    GetApplication().SaveRackProperties();
}

void Rack_WindowManager::CloseOtherInsertWindows (Rack_Window* window, EChannelArea area, int channel,
                                                  int insert)
{
    for (auto* other : GetWindows())
        if (other != window && other->IsDevoted() && other->IsPluginWindow()
            && other->GetChannelArea() == area && other->GetChannel() == channel
            && (insert == -1 || other->GetInsert() == insert))
            CloseWindow (other, false);
}

void Rack_WindowManager::PostCloseWindowMessage (Rack_Window* window)
{
    struct Rack_Message_CloseWindow
    {
        Ref manager, window;

        void operator()() const
        {
            auto* m = manager->Get<Rack_WindowManager>();
            auto* w = window->Get<Rack_Window>();
            if (m != nullptr && w != nullptr)
                m->CloseWindow (w, false);
        }
    };

    juce::MessageManager::callAsync (Rack_Message_CloseWindow{ GetRef(), window->GetRef() });
}

//======================================================================================================================
void Rack_WindowManager::SetDefaultBounds (Rack_Window* window)
{
    if (const auto* display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay())
        SetDefaultBoundsForArea (window, display->userArea);
}

void Rack_WindowManager::SetDefaultBoundsForArea (Rack_Window* window, const juce::Rectangle<int>& area)
{
    constexpr int height = 850, margin = 16;

    auto bounds = area;
    if (area.getHeight() > height)
        bounds = area.reduced (margin, 0)
                     .withY (area.getY() + juce::jmin (margin, (area.getHeight() - height) / 2))
                     .withHeight (height);

    window->GetConstrainer().checkBounds (bounds, window->getBounds(), area, false, false, false, false);
    window->setBounds (bounds);
}

void Rack_WindowManager::ValidateWindows()
{
    for (auto* window : GetWindows())
    {
        const auto bounds = window->getBounds();
        const auto area = getAreaOf (bounds);
        if (bounds.getX() < area.getX() || bounds.getY() < area.getY() || bounds.getWidth() > area.getWidth()
            || bounds.getHeight() > area.getHeight() || ! canBeReached (*window))
            SetDefaultBoundsForArea (window, area);
    }
}

void Rack_WindowManager::AdjustWindows()
{
    ValidateWindows();
    adjustPending = false;
}

void Rack_WindowManager::DisplaysChanged()
{
    if (std::exchange (adjustPending, true))
        return;

    struct Rack_Message_AdjustWindows
    {
        Ref manager;

        void operator()() const
        {
            if (auto* m = manager->Get<Rack_WindowManager>())
                m->AdjustWindows();
        }
    };

    juce::MessageManager::callAsync (Rack_Message_AdjustWindows{ GetRef() });
}

void Rack_WindowManager::UpdateClientConnections()
{
    const auto visible = AreAnyWindowsCurrentlyVisible (kPageNone);
    const auto before = std::exchange (anyVisible, visible);
    if (before == visible)
        return;

    GetMixerClient()->SetSleepMode (! visible);
    pulse.setExpected (visible && clientLoaded);
    if (before == true)
        GetApplication().LastRackWindowClosed();
}

//======================================================================================================================
void Rack_WindowManager::ClientConnected()
{
    ++treeNumber;
    StGesture::endCurrent();
    Rack_Press::endAll();
    juce::PopupMenu::dismissAllActiveMenus();
    ZTTyping::closesFields();
    Rack_Popover::CloseForReading();
    clientLoaded = false;
    pulse.setExpected (false);
    for (auto* window : GetWindows())
        window->ClientConnected();
    UpdateReachOfMixer();
}

void Rack_WindowManager::KeepTypedName (const MxClnt_ChannelKey& key, const juce::String& name)
{
    typedName = { key, name, juce::Time::getMillisecondCounter() + longestLoadMs };
    // Some have been read by now.
    GetMixerClient()->callWhenCaughtUp (
        [ref = GetRef()]
        {
            if (auto* manager = ref->Get<Rack_WindowManager>())
                manager->storeTypedName();
        });
}

void Rack_WindowManager::storeTypedName()
{
    const int channel = clientLoaded ? GetMixer()->FindChannel (typedName.key) : -1;
    if (channel < 0)
        return;
    const auto typed = std::exchange (typedName, {});
    if (juce::Time::getMillisecondCounter() > typed.until)
        return;
    const auto name =
        typed.name.isNotEmpty() ? typed.name : GetMixer()->GetDefaultChannelName (typed.key.kind, channel);
    GetMixer()->SetChannelName (typed.key.kind, channel, name, true);
}

bool Rack_WindowManager::IsMixerLost()
{
    return wasLoaded && (! GetMixerClient()->IsConnected() || pulse.hasStopped());
}

void Rack_WindowManager::UpdateReachOfMixer()
{
    for (auto* window : GetWindows())
        window->GetContent()->GetLayout().ShowReachOfMixer();
}

void Rack_WindowManager::ClientLoaded()
{
    clientLoaded = wasLoaded = true;
    pulse.setExpected (anyVisible.value_or (false));
    UpdateReachOfMixer();
    for (auto* window : GetWindows())
    {
        const bool hasLostChannel = window->IsDevoted() && window->GetSelection()->HasLostChannel();
        window->ClientLoaded();
        if (hasLostChannel)
            PostCloseWindowMessage (window);
    }

    storeTypedName();
    Rack_Popover::ReadingHasEnded();

    // A restored window whose insert has been emptied meanwhile hears of no change.
    for (auto* window : Windows (plugInWindows))
        checkInsert (window);
}
