#pragma once

#include "server/transport/Ntwk_Browser.h"
#include "server/transport/Ntwk_ServerListener.h"
#include "widgets/Rack_ListBox.h"
#include "window/Rack_SettingsBase.h"

/** The settings' tab that says which mixer the console works on, and who else works on this program's own. It looks for
    mixers only while it is on the screen. */
class Rack_NetworkSettings : public Rack_SettingsBase,
                             public Ntwk_ServerListener,
                             public Ntwk_BrowserOwner,
                             public Rack_ListOwner,
                             private juce::Timer
{
public:
    explicit Rack_NetworkSettings (Rack_Window&);

    void resized() override;
    void SelectionChanged() override;
    void buttonClicked (juce::Button*) override;
    void comboBoxChanged (juce::ComboBox*) override {}
    void selectedRowsChanged (Rack_ListBox*, bool byKeyboard) override;
    void selectedRowTaken (Rack_ListBox* list) override { selectedRowsChanged (list, false); }

    void ConnectionsChanged() override;
    void serversChanged (Ntwk_Browser*) override;

    void RegisterMixerCallbackMethods() override { RegisterMixerCallback (kServerConnectionChanged); }
    void VerifyMixerCallbacks() override { TestCallbacks(); }
    void ServerConnectionChanged() override { updateAll(); }

private:
    bool isOnScreen();
    void timerCallback() override;
    void updateAll();
    void UpdateLocalButton();
    void UpdateHostName();
    void UpdateServerList();

    std::unique_ptr<Ntwk_Browser> browser;
    std::vector<juce::String> serverNames, clientNames;
    std::vector<Ntwk_ServerInfo> servers; ///< one for each name

    Rack_SilkScreen& label;
    Rack_TextButton &rescan, &local;
    Rack_StaticText &current, &serversTitle, &clientsTitle;
    Rack_ListBox &serverList, &clientList;
};
