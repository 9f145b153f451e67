// What Rack_WindowManager does for plug-in windows: they float, follow their inserts, and go where the program goes.

#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTWindowLayer.h"
#include "widgets/Rack_Button.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"
#include "window/ZTKeys.h"

EChannelDisplay Rack_WindowManager::GetDisplayOfInsert (EChannelArea area, int channel, int insert)
{
    // An insert of -1 stands for the channel's whole strip.
    if (insert == -1)
        return kChannelDisplayStrip;

    return GetMixer()->HasEffect (area, channel, insert) ? kChannelDisplayInsert : kChannelDisplayEmptyInsert;
}

// Looks for a window of this very insert, then for one of the channel's strip, and makes a new one
// only if both are missing. Callers must expect null when nothing can be shown.
Rack_Window* Rack_WindowManager::OpenInsertWindow (EChannelArea area, int channel, int insert, bool keep,
                                                   bool takesKeyboard)
{
    if (! canShow())
        return nullptr;

    // The click that opens it may have waited in line since he has gone to another program.
    const ZTWindowLayer::StQuietly quietly (ZTWindowLayer::isUserElsewhere());

    auto* window = FindWindow (kPagePlugIn, area, channel, insert);
    if (window == nullptr)
        if (window = FindWindow (kPagePlugIn, area, channel, -1); window != nullptr)
            insert = -1;

    const auto isNew = window == nullptr;
    if (isNew)
    {
        if (! keep && ! plugInWindows.empty() && TargetSinglePluginWindow())
        {
            // The last in the list is the one most recently active. Its position is saved before
            // it closes, so that the new window can take its place.
            auto* last = plugInWindows.back();
            SavePluginWindowPosition (last);
            CloseWindow (last, false);
        }

        window = add();
        window->SetDevoted (true);
        window->SetChannelArea (area);
        window->SetChannel (channel);
        if (insert != -1)
            window->SetInsert (insert);
        // The selection is complete before the page is set, and the window has its size before it
        // is placed. It becomes visible only at the end, so none of these steps is seen.
        window->GetSelection()->SetChannelDisplay (GetDisplayOfInsert (area, channel, insert));
        window->SetPage (kPagePlugIn);
        window->AdjustToFitPlugIns();
        PlaceNewPlugInWindow (*window);
        window->KeepPlace();
    }
    else
    {
        window->GetSelection()->SetChannelDisplay (GetDisplayOfInsert (area, channel, insert));
    }

    SetVisible (window, true, takesKeyboard);
    return window;
}

void Rack_WindowManager::PlaceNewPlugInWindow (Rack_Window& window)
{
    // Only set while EndInsertMove() opens a window. It wins over the remembered position and
    // leaves that unchanged.
    if (placeOfMovedInsert.has_value())
    {
        window.setTopLeftPosition (*placeOfMovedInsert);
        return;
    }

    if (lastPlugInPosition.has_value())
    {
        // When one window replaces another, the new one takes exactly the old place. Otherwise it
        // is shifted, and as the shifted position is stored, the next one is shifted from there.
        const auto cascades = plugInWindows.size() >= 2 && ! TargetSinglePluginWindow();
        const auto position = *lastPlugInPosition + (cascades ? cascadeOffset : juce::Point<int>());
        const auto* display = juce::Desktop::getInstance().getDisplays().getDisplayForPoint (position);
        // The toolkit answers with the nearest display for a point outside of all, so the point
        // itself has to be tested. This happens when a display has been unplugged since. Only the
        // top left corner is looked at.
        if (display != nullptr && display->userArea.contains (position))
        {
            window.setTopLeftPosition (position);
            lastPlugInPosition = position;
            return;
        }
    }

    window.AdjustSize (false, true);
}

bool Rack_WindowManager::TargetSinglePluginWindow() const
{
    // Shift reverses the setting: with single windows on, holding it opens a further window, and
    // with them off, it replaces the last one. The key is read anew at each call.
    return targetSingleWindow != ZTKeys::hasShift (juce::ModifierKeys::currentModifiers);
}

void Rack_WindowManager::SavePluginWindowPosition (const Rack_Window* window)
{
    lastPlugInPosition = window->getPosition();
}

void Rack_WindowManager::PageChanged (Rack_Window* window)
{
    // Keeps plugInWindows in step with what the window shows. A window that is new to the list
    // goes to its end, the place of the most recent, and one already listed keeps its place.
    const auto found = std::find (plugInWindows.begin(), plugInWindows.end(), window);
    const auto isListed = found != plugInWindows.end();
    if (window->IsPluginWindow() && ! isListed)
        plugInWindows.push_back (window);
    else if (! window->IsPluginWindow() && isListed)
        plugInWindows.erase (found);
}

void Rack_WindowManager::WindowMoved (Rack_Window* window)
{
    // Moves of a window that isn't visible don't touch the remembered position.
    if (window->isVisible() && window->IsPluginWindow())
        SavePluginWindowPosition (window);
}

void Rack_WindowManager::WindowActiveStatusChanged (Rack_Window* window)
{
    if (! orderTracking || ! window->isActiveWindow())
        return;

    const auto found = std::find (plugInWindows.begin(), plugInWindows.end(), window);
    if (found == plugInWindows.end())
        return;

    // Moves the window to the end and keeps the order of the others: A, B, C becomes A, C, B when
    // B is activated. OpenInsertWindow() relies on this when it replaces the last one.
    std::rotate (found, found + 1, plugInWindows.end());
    SavePluginWindowPosition (window);
}

void Rack_WindowManager::BringAllPluginWindowsToFront()
{
    // Showing windows one by one can activate each, which would reorder the list. The loop runs
    // over a copy, from the one longest out of use to the last active.
    const juce::ScopedValueSetter<bool> keepOrder (orderTracking, false);
    for (auto* window : Windows (plugInWindows))
        if (GetMixer()->IsActive (GetOwnerArea (window->GetChannelArea()), window->GetChannel()))
            SetVisible (window, true, true);
}

void Rack_WindowManager::HideAllPluginWindows()
{
    const juce::ScopedValueSetter<bool> keepOrder (orderTracking, false);
    for (auto* window : Windows (plugInWindows))
        if (window->isVisible())
            SetVisible (window, false, false);
}

void Rack_WindowManager::HidePluginWindowsByChannel (EChannelArea area, int channel)
{
    // The window's area is translated to its owner before it is compared, so the caller has to
    // pass an owner area.
    for (auto* window : Windows (plugInWindows))
        if (GetOwnerArea (window->GetChannelArea()) == area && window->GetChannel() == channel
            && window->isVisible())
            SetVisible (window, false, false);
}

void Rack_WindowManager::CloseAllPluginWindows()
{
    const juce::ScopedValueSetter<bool> keepOrder (orderTracking, false);
    // A reversed copy: the most recently active window closes first, and the list may change while
    // the loop runs.
    const Windows all (plugInWindows.rbegin(), plugInWindows.rend());
    for (auto* window : all)
        CloseWindow (window, false);
}

void Rack_WindowManager::PrintPluginWindowsOrdered() const
{
    for (const auto* window : plugInWindows)
        juce::Logger::writeToLog (window->getName());
}

//======================================================================================================================
void Rack_WindowManager::ActiveChannelChanged (EChannelArea, int)
{
    // The arguments aren't used: all input and aux channels are gone through, and the windows of
    // inactive ones are hidden. Nothing is shown again here.
    for (const auto area : { kAreaInput, kAreaAux })
        for (int channel = 0; channel < GetMixer()->GetNumChannels (area); ++channel)
            if (! GetMixer()->IsActive (area, channel))
                HidePluginWindowsByChannel (area, channel);
}

void Rack_WindowManager::InsertChanged (EChannelArea area, int channel, int)
{
    // The number of the insert is ignored, so that a window showing the channel's strip is checked
    // too.
    for (auto* window : Windows (plugInWindows))
        if (window->GetChannelArea() == area && window->GetChannel() == channel)
            checkInsert (window);
    openAwaitedPlugIn();
}

/** Closes the window of an insert that stays empty, and that of a channel without any plug-in. */
void Rack_WindowManager::checkInsert (Rack_Window* window)
{
    if (! window->IsDevoted())
        return;

    // A strip depends on all inserts of its channel, so it closes without delay once no effect is
    // left.
    if (window->GetSelection()->ChannelStripDisplayed())
    {
        if (! GetMixer()->HasEffect (window->GetChannelArea(), window->GetChannel(), -1))
            PostCloseWindowMessage (window);
        return;
    }

    const auto ref = window->GetRef();
    // One check for a window is enough. Further changes while it is pending don't prolong the
    // wait.
    if (std::any_of (insertChecks.begin(), insertChecks.end(),
                     [&] (auto& check) { return check.second == ref; }))
        return;

    const auto timer = GetNextUnreservedTimerID();
    insertChecks[timer] = ref;
    // The wait lets a plug-in be replaced: if the insert is emptied at 0 ms and filled again at 60
    // ms, the check at 100 ms finds an effect and the window stays.
    startTimer (timer, 100);
    // Noted now, since the window may be closed by the time that EndInsertMove() wants its
    // position.
    if (insertMove.isMoving)
        insertMove.checkedWindow = window->getPosition();
}

int Rack_WindowManager::GetNextUnreservedTimerID()
{
    static int lastTimer = 0;
    // Counts from 1 and starts there again after the largest int, passing over numbers whose
    // checks are pending.
    do
        lastTimer = lastTimer < std::numeric_limits<int>::max() ? lastTimer + 1 : 1;
    while (insertChecks.count (lastTimer) != 0);
    return lastTimer;
}

void Rack_WindowManager::timerCallback (int timer)
{
    const auto check = insertChecks.find (timer);
    // A timer that isn't in insertChecks is taken for the one that watches the foreground.
    if (check == insertChecks.end())
        return checkForeground();

    stopTimer (timer);
    // Copied before the erase, which ends the life of the entry. The timer would repeat if it
    // weren't stopped.
    const auto ref = check->second;
    insertChecks.erase (check);

    // The window can have gone during the wait. The insert is asked for now, not remembered from
    // the start of the check.
    if (auto* window = ref->Get<Rack_Window>())
        if (! GetMixer()->HasEffect (window->GetChannelArea(), window->GetChannel(), window->GetInsert()))
            PostCloseWindowMessage (window);
}

void Rack_WindowManager::EndInsertMove (EChannelArea area, int channel, int insert, bool keepPosition)
{
    // The move is over before anything opens. Without a checked window there was none to follow
    // the insert, so none is opened.
    const auto move = std::exchange (insertMove, {});
    if (! move.checkedWindow.has_value())
        return;

    // Known before the window shows: a window manager that is just placing it would overrule a later move.
    const juce::ScopedValueSetter<std::optional<juce::Point<int>>> place (
        placeOfMovedInsert, keepPosition ? std::nullopt : move.checkedWindow, std::nullopt);
    // With keepPosition the usual rules of placement apply; without it the window appears where
    // the checked one stood. The last argument keeps other plug-in windows from being replaced.
    OpenInsertWindow (area, channel, insert, true);
}

//======================================================================================================================
EAlwaysOnTop Rack_WindowManager::GetAlwaysOnTop (bool remembered) const
{
    // Differs from the current mode only in the background, where the remembered one is that from
    // the moment of leaving.
    return remembered && inBackground ? rememberedAlwaysOnTop : alwaysOnTop;
}

void Rack_WindowManager::SetAlwaysOnTop (EAlwaysOnTop mode)
{
    if (std::exchange (alwaysOnTop, mode) != mode)
        for (auto* window : GetWindows())
            window->UpdateAlwaysOnTop();
}

void Rack_WindowManager::checkForeground()
{
    // Only plug-in windows change with it, and the question costs a way to the window system.
    const auto background = ! plugInWindows.empty() && ! ZTWindowLayer::isProgramInFront();
    if (std::exchange (inBackground, background) == background)
        return;

    // Taken only on the way to the background, so the return is handled by the mode that was in
    // force on leaving.
    if (background)
        rememberedAlwaysOnTop = alwaysOnTop;

    if (rememberedAlwaysOnTop != kAlwaysOnTopNone)
    {
        const juce::ScopedValueSetter<bool> keepOrder (orderTracking, false);
        RedrawAlwaysOnTopWindowsInZOrder (! background);
    }
}

void Rack_WindowManager::RedrawAlwaysOnTopWindowsInZOrder (bool foreground)
{
    const auto hides = GetPreferences()->GetHideAlwaysOnTopWindowsOnAppSwitch();
    if (! hides)
    {
        if (foreground)
            RestoreAllAlwaysOnTopPluginWindowsToTopLayer();
        else
            SetAllAlwaysOnTopPluginWindowsToAppLayer();
    }
    else if (foreground)
    {
        // The list is emptied before the first window shows. The windows come back without taking
        // the keyboard.
        for (auto* window : std::exchange (hiddenInBackground, {}))
            SetVisible (window, true, false);
    }
    else
    {
        // Must precede the hiding, after which no window would count as visible. Windows that were
        // hidden before aren't noted and so stay hidden on return.
        for (auto* window : plugInWindows)
            if (window->isVisible())
                hiddenInBackground.push_back (window);

        HideAllPluginWindows();
    }
}

void Rack_WindowManager::RestoreAllAlwaysOnTopPluginWindowsToTopLayer()
{
    for (auto* window : plugInWindows)
        window->UpdateAlwaysOnTop();
}

void Rack_WindowManager::SetAllAlwaysOnTopPluginWindowsToAppLayer()
{
    // With A, B, C in the list and each put directly behind the console, the order from the front
    // is console, C, B, A. Putting the console behind A at the end gives C, B, A, console: the
    // plug-in windows stay above it, the last active in front.
    auto* console = GetTopmostAppLayerWindow();
    for (auto* window : plugInWindows)
    {
        ZTWindowLayer::setFloating (*window, false);
        if (console != nullptr)
            ZTWindowLayer::putBehind (*window, *console);
    }

    if (console != nullptr && ! plugInWindows.empty())
        ZTWindowLayer::putBehind (*console, *plugInWindows.front());
}

Rack_Window* Rack_WindowManager::GetTopmostAppLayerWindow() const
{
    auto& desktop = juce::Desktop::getInstance();
    // The toolkit lists its windows from back to front, so the search runs from the end.
    for (int i = desktop.getNumComponents(); --i >= 0;)
        if (auto* window = dynamic_cast<Rack_Window*> (desktop.getComponent (i)))
            if (window->isVisible() && ! window->IsPluginWindow() && ! window->isMinimised())
                return window;

    return nullptr;
}

//======================================================================================================================
void Rack_WindowManager::TrackMouse()
{
    auto* under = juce::Desktop::getInstance().getMainMouseSource().getComponentUnderMouse();
    auto* button = dynamic_cast<Rack_Button*> (under);
    // The mouse may be over a child of a button, so the parents are searched as well.
    if (button == nullptr && under != nullptr)
        button = under->findParentComponentOfClass<Rack_Button>();

    // Buttons outside of our windows, or blocked by a modal component, count as none, which ends
    // the tracking.
    const auto isOurs = button != nullptr && button->findParentComponentOfClass<Rack_Window>() != nullptr
                        && ! button->isCurrentlyBlockedByAnotherModalComponent();
    SetTracking (isOurs ? button : nullptr);
}

/** The windows don't tell of what happens under a popover or a menu. The toolkit does, but then it asks for the mouse's
    position all the time. */
void Rack_WindowManager::hearEveryMouseMove (bool shouldHear)
{
    // Acts only on a change, so that each adding of the listener is matched by one removal.
    if (std::exchange (hearsEveryMouseMove, shouldHear) == shouldHear)
        return;

    if (shouldHear)
        juce::Desktop::getInstance().addGlobalMouseListener (this);
    else
        juce::Desktop::getInstance().removeGlobalMouseListener (this);
}

const LastPress& Rack_WindowManager::GetLastPress()
{
    // Made at the first request, and the same object is handed out as long as it is held here.
    if (lastPress == nullptr)
        lastPress = std::make_unique<const LastPress>();
    return *lastPress;
}

void Rack_WindowManager::SetTracking (Rack_Button* button)
{
    // Must come before the early return: when the tracked button has been deleted, the pointer
    // reads as null and equals a null argument, yet the listening still has to end.
    hearEveryMouseMove (button != nullptr);
    if (trackedButton.getComponent() == button)
        return;

    // The old button is released before the new one is marked. Either can be null.
    Rack_Button::SetTracking (dynamic_cast<Rack_Button*> (trackedButton.getComponent()), false);
    trackedButton = button;
    Rack_Button::SetTracking (button, true);
}
