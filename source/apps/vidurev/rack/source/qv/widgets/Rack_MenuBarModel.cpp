#include "widgets/Rack_MenuBarModel.h"

#include "client/MxClnt_Mixer.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"

namespace
{
enum Item
{
    newSession = 1,
    openSession,
    saveSession,
    saveSessionAs,
    undo,
    redo,
    removeAll,       ///< and the next three, for each entry of effectAreas
    enableAll = 11,  ///< the same
    disableAll = 15, ///< the same
    showAuxReturns = 19,
    showOfflineDevices,
    showHideInputs,
    overview,
    inputs,
    inserts,
    sends,
    showPlugInWindows,
    closePlugInWindows,
    settings,
    documentation
};

struct EffectArea
{
    const char* text;
    EChannelArea area;
};
constexpr EffectArea effectAreas[] = { { "Plug-Ins", EChannelArea (-1) },
                                       { "Insert Plug-Ins", EChannelArea (1) },
                                       { "Aux Plug-Ins", EChannelArea (3) },
                                       { "Tandor Plug-Ins", EChannelArea (4) } };
constexpr int numEffectAreas = juce::numElementsInArray (effectAreas);

constexpr int command = juce::ModifierKeys::commandModifier;
constexpr int commandShift = command | juce::ModifierKeys::shiftModifier;
constexpr int commandOption = command | juce::ModifierKeys::altModifier;

/** Shows the key, which the window handles. */
void addItem (juce::PopupMenu& menu, int id, const juce::String& text, int key = 0, int modifiers = 0,
              bool enabled = true)
{
    juce::PopupMenu::Item item (text);
    item.setID (id).setEnabled (enabled);
    if (key != 0)
        item.shortcutKeyDescription = juce::KeyPress (key, modifiers, 0).getTextDescriptionWithIcons();
    menu.addItem (std::move (item));
}
} // namespace

Rack_MenuBarModel::Rack_MenuBarModel (Rack_Window& window) : Rack_Refs (window) {}

juce::StringArray Rack_MenuBarModel::getMenuBarNames() { return { "FILE", "EDIT", "VIEW", "HELP" }; }

juce::PopupMenu Rack_MenuBarModel::getMenuForIndex (int, const juce::String& name)
{
    juce::PopupMenu menu;
    if (numPopovers == 0)
        return menu;

    if (name == "FILE")
    {
        addItem (menu, newSession, "New", 'n', command);
        addItem (menu, openSession, "Open...", 'o', command);
        addItem (menu, saveSession, "Save", 's', command);
        addItem (menu, saveSessionAs, "Save As...", 's', commandShift);
    }
    else if (name == "EDIT")
    {
        menu = makeEditMenu();
    }
    else if (name == "VIEW")
    {
        menu = makeViewMenu();
    }
    else if (name == "HELP")
    {
        addItem (menu, documentation, "Documentation");
    }
    return menu;
}

juce::PopupMenu Rack_MenuBarModel::makeEditMenu()
{
    auto& mixer = *GetMixer();
    juce::PopupMenu menu;
    addItem (menu, undo, "Undo", 'Z', command, mixer.undoAvailable.Get());
    addItem (menu, redo, "Redo", 'Z', commandShift, mixer.redoAvailable.Get());
    menu.addSeparator();

    bool hasEffects[numEffectAreas] = { true };
    bool hasAny = false;
    for (int i = 1; i < numEffectAreas; ++i)
        hasAny |= hasEffects[i] = mixer.HasEffect (effectAreas[i].area, -1, -1);

    const std::pair<const char*, Item> submenus[] = { { "Remove All", removeAll },
                                                      { "Enable All", enableAll },
                                                      { "Disable All", disableAll } };
    for (const auto& [text, firstId] : submenus)
    {
        juce::PopupMenu submenu;
        for (int i = 0; i < numEffectAreas; ++i)
            addItem (submenu, firstId + i, effectAreas[i].text, 0, 0, hasEffects[i]);
        menu.addSubMenu (text, submenu, hasAny);
    }
    return menu;
}

juce::PopupMenu Rack_MenuBarModel::makeViewMenu()
{
    const bool hasPlugInWindows = GetWindow()->AreAnyPluginWindowsOpen();
    juce::PopupMenu menu;
    addItem (menu, showAuxReturns, GetSelection()->ShowAuxSection() ? "Hide Aux Returns" : "Show Aux Returns",
             'A', command);
    addItem (menu, showHideInputs, "Show/Hide Inputs", 'I', command);
    if (GetMixer()->IsADeviceOnline())
        addItem (menu, showOfflineDevices,
                 GetPreferences()->GetShowOfflineDevices() ? "Hide Offline Devices" : "Show Offline Devices");
    menu.addSeparator();
    addItem (menu, overview, "Overview", '1', command);
    addItem (menu, inputs, "Inputs", '2', command);
    addItem (menu, inserts, "Inserts", '3', command);
    addItem (menu, sends, "Sends", '4', command);
    menu.addSeparator();
    addItem (menu, showPlugInWindows, "Show Plug-In Editor Windows", 'P', command, hasPlugInWindows);
    addItem (menu, closePlugInWindows, "Close All Plug-In Editor Windows", 'W', commandOption,
             hasPlugInWindows);
    menu.addSeparator();
    addItem (menu, settings, "Settings", ',', command);
    return menu;
}

//======================================================================================================================
void Rack_MenuBarModel::menuItemSelected (int id, int)
{
    applicationCommandInvoked (juce::ApplicationCommandTarget::InvocationInfo (id));

    // The popover closes by a message too, and this one comes after it.
    juce::MessageManager::callAsync (
        [window = GetWindow()->GetRef(), id]
        {
            if (auto* w = window->Get<Rack_Window>())
                w->GetMenuBarModel()->perform (id);
        });
}

void Rack_MenuBarModel::perform (int id)
{
    auto& window = *GetWindow();
    const auto isFrom = [id] (Item first) { return id >= first && id < first + numEffectAreas; };

    if (isFrom (removeAll))
        GetEditor()->RemoveAllEffects (effectAreas[id - removeAll].area);
    else if (isFrom (enableAll))
        GetEditor()->SetAllEffectPowers (effectAreas[id - enableAll].area, true);
    else if (isFrom (disableAll))
        GetEditor()->SetAllEffectPowers (effectAreas[id - disableAll].area, false);

    switch (id)
    {
        case newSession:
            window.NewSession();
            break;
        case openSession:
            window.OpenSession();
            break;
        case saveSession:
            window.SaveSession();
            break;
        case saveSessionAs:
            window.SaveSessionAs();
            break;
        case undo:
            GetMixer()->Undo();
            break;
        case redo:
            GetMixer()->Redo();
            break;
        case showAuxReturns:
            GetSelection()->SetShowAuxSection (! GetSelection()->ShowAuxSection());
            break;
        case showHideInputs:
            GetSelection()->ToggleShowHideInputs();
            break;
        case showOfflineDevices:
            GetPreferences()->SetShowOfflineDevices (! GetPreferences()->GetShowOfflineDevices());
            break;
        case overview:
        case inputs:
        case inserts:
        case sends:
            window.ShowVidurevDisplay (EVidurevDisplay (id - overview));
            break;
        case showPlugInWindows:
            window.BringAllPluginWindowsToFront();
            break;
        case closePlugInWindows:
            window.CloseAllPluginWindows();
            break;
        case settings:
            window.DisplaySettings();
            break;
        case documentation:
            window.OpenDocumentationFolder();
            break;
        default:
            break;
    }
}
