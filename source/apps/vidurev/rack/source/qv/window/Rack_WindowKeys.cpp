// What the keys do that nothing in a window has taken.

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTTyping.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "shared/ApplicationCommands.h"
#include "shared/OutsidePrograms.h"
#include "shared/ProgramGlobals.h"
#include "widgets/Rack_Press.h"
#include "window/Rack_Application.h"
#include "window/Rack_Content.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"
#include "window/ZTKeys.h"

/** What each key does, by exactly the keys held with it. An action answers whether it has taken the key. */
struct Rack_Window::KeyTable
{
    struct Row
    {
        bool (*areHeld) (const juce::ModifierKeys&);
        int key;
        bool (*action) (Rack_Window&);
        bool needsMixer = true;
    };

    static const std::vector<Row>& get();
    static bool CommandKeyPressed (Rack_Window&, const juce::KeyPress&);

    /** Makes an action of an order without an answer. */
    template <void (Rack_Window::*order)()>
    static bool run (Rack_Window& window)
    {
        (window.*order)();
        return true;
    }
    template <void (*order) (Rack_Window&)>
    static bool run (Rack_Window& window)
    {
        order (window);
        return true;
    }

    template <EVidurevDisplay display>
    static void show (Rack_Window& window)
    {
        window.ShowVidurevDisplay (display);
    }

    static void back (Rack_Window& window) { window.GetSelection()->Back(); }
    static void forward (Rack_Window& window) { window.GetSelection()->Forward(); }
    static void undo (Rack_Window& window)
    {
        if (! Rack_Press::takeBack())
            window.GetMixer()->Undo();
    }
    static void redo (Rack_Window& window) { window.GetMixer()->Redo(); }
    static void showInputs (Rack_Window& window) { window.GetSelection()->ToggleShowHideInputs(); }
    static void showAuxes (Rack_Window& window)
    {
        window.GetSelection()->SetShowAuxSection (! window.GetSelection()->ShowAuxSection());
    }
    static void nothing (Rack_Window&) {}
    static void quit (Rack_Window&) { juce::JUCEApplicationBase::getInstance()->systemRequestedQuit(); }

    static bool askToQuit (Rack_Window& window) { return window.GetApplication().QuitKeyCommand(); }
    static bool turnToQuestion (Rack_Window&) { return ZTDialogs::turnToOpenOne(); }
    static bool removePlugIn (Rack_Window& window) { return window.DeleteKeyPressed(); }
    static bool hide (Rack_Window& window) { return window.DoHide (false); }
    static bool hideOthers (Rack_Window& window) { return window.DoHide (true); }
};

const std::vector<Rack_Window::KeyTable::Row>& Rack_Window::KeyTable::get()
{
    using namespace ZTKeys;
    static const std::vector<Row> rows{
        { isOnlyCommand, '1', run<show<kVidurevDisplayOverview>> },
        { isOnlyCommand, '2', run<show<kVidurevDisplayInputs>> },
        { isOnlyCommand, '3', run<show<kVidurevDisplayInserts>> },
        { isOnlyCommand, '4', run<show<kVidurevDisplaySends>> },
        { isOnlyCommand, '5', run<nothing> },
        { isOnlyCommand, '6', run<nothing> },
        { isOnlyCommand, '7', run<&Rack_Window::DisplaySettings>, false },
        { isOnlyCommand, ',', run<&Rack_Window::DisplaySettings>, false },
        { isOnlyCommand, 'A', run<showAuxes> },
        { isOnlyCommand, 'H', hide, false },
        { isOnlyCommand, 'I', run<showInputs> },
        { isOnlyCommand, 'N', run<&Rack_Window::NewSession> },
        { isOnlyCommand, 'O', run<&Rack_Window::OpenSession> },
        { isOnlyCommand, 'S', run<&Rack_Window::SaveSession> },
        { isOnlyCommand, 'P', run<&Rack_Window::BringAllPluginWindowsToFront> },
        { isOnlyCommand, 'Q', askToQuit, false },
        { isOnlyCommand, 'W', run<&Rack_Window::closeButtonPressed>, false },
        { isOnlyCommand, 'Z', run<undo> },
        { isOnlyCommand, juce::KeyPress::leftKey, run<back> },
        { isOnlyCommand, juce::KeyPress::rightKey, run<forward> },
        { isOnlyCommand, juce::KeyPress::backspaceKey, removePlugIn },
        { isOnlyCommand, juce::KeyPress::deleteKey, removePlugIn },
        { isCommandAndShift, 'Z', run<redo> },
        { isCommandAndShift, 'S', run<&Rack_Window::SaveSessionAs> },
        { isCommandAndOption, 'W', run<&Rack_Window::CloseAllPluginWindows>, false },
        { isCommandAndOption, 'H', hideOthers, false },
        { isCommandAndOption, 'Q', run<quit>, false },
        { isNone, juce::KeyPress::F6Key, turnToQuestion, false },
    };
    return rows;
}

bool Rack_Window::KeyTable::CommandKeyPressed (Rack_Window& window, const juce::KeyPress& key)
{
    const bool isDimmed = window.objects.content->GetLayout().IsDimmed();
    const juce::KeyPress pressed (key.getKeyCode()); // compares letters without their case
    for (const auto& row : get())
        if (row.areHeld (key.getModifiers()) && pressed == juce::KeyPress (row.key))
            return (row.needsMixer && isDimmed) || row.action (window);

    return false;
}

bool Rack_Window::keyPressed (const juce::KeyPress& key)
{
    if (ZTTyping::isOfClosedField (key))
        return true;
    if (objects.content->GetLayout().IsDimmed())
    {
        KeyTable::CommandKeyPressed (*this, key);
        return true;
    }

    const auto isTaken = KeyTable::CommandKeyPressed (*this, key)
                         || (ZTKeys::isNone (key.getModifiers()) && RawKeyPressed (key));
    return isTaken || OutsidePrograms::SendKeyToDAW (key);
}

bool Rack_Window::RawKeyPressed (const juce::KeyPress& key)
{
    const auto code = key.getKeyCode();
    const auto isLeft = code == juce::KeyPress::leftKey, isRight = code == juce::KeyPress::rightKey;
    if (! isLeft && ! isRight && code != juce::KeyPress::upKey && code != juce::KeyPress::downKey)
        return false;

    const auto focus = objects.keyboardFocus.GetFocus();
    if (isLeft && focus == kFocusMeterBridge)
        SelectKeyboardFocus (kFocusNavigator);
    else if ((isRight && focus == kFocusNavigator) || focus == kFocusNone)
        SelectKeyboardFocus (kFocusMeterBridge);

    return true;
}

bool Rack_Window::DeleteKeyPressed()
{
    if (! IsPluginWindow() || objects.selection.ChannelStripDisplayed())
        return false;

    GetEditor()->RemovePlugIn (GetChannelArea(), GetChannel(), GetInsert());
    RefreshPage();
    return true;
}

bool Rack_Window::DoHide (bool others)
{
    using namespace ApplicationCommands;
    return GetMixerClient()->isSameProcessAsSocket()
           && getCommandManager()->invokeDirectly (others ? kHideOthers : kHideConsoleShell, false);
}

void Rack_Window::OpenDocumentationFolder() { OutsidePrograms::OpenDocumentationFolder(); }
