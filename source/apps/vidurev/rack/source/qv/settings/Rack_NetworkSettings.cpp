/*
 * Shows which mixer the console works on, offers the mixers found on the network and lists the
 * clients of this program's own servers. SelectionChanged and the timer govern the search: the
 * browser is made on a tick while the tab is on the screen and dropped once it isn't. What the
 * browser reports comes through serversChanged to updateAll, which rebuilds serverNames and
 * servers together, so that a row number is valid in both. The list of clients doesn't depend on
 * the browser and is refilled by ConnectionsChanged alone.
 */
#include "settings/Rack_NetworkSettings.h"

#include "client/MxClnt_Client.h"
#include "paint/Rack_SilkScreen.h"
#include "server/transport/Ntwk_Server.h"
#include "server/transport/Ntwk_Socket.h"
#include "widgets/Rack_TextButton.h"
#include "window/AddOwned.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Window.h"

namespace
{
constexpr int millisecondsBetweenLooks = 100;

juce::String withAddress (const juce::String& name, const juce::String& address)
{
    // With either part empty the sum is just the other one, so no empty brackets appear. A name N
    // with an address A gives "N (A)".
    if (address.isEmpty() || name.isEmpty())
        return name + address;
    return name + " (" + address + ")";
}
} // namespace

Rack_NetworkSettings::Rack_NetworkSettings (Rack_Window& window)
    : Rack_SettingsBase (window), label (*CreateSilkScreen ("NETWORKING")), rescan (*CreateButton ("RESCAN")),
      local (*CreateButton ("LOCAL")),
      current (*CreateStaticText ({}, juce::Justification::centredLeft, nullptr)),
      serversTitle (*CreateStaticText ("MIXER SERVERS", juce::Justification::centred, nullptr)),
      clientsTitle (*CreateStaticText ("CONNECTED CLIENTS", juce::Justification::centred, nullptr)),
      serverList (AddOwned<Rack_ListBox> (*this, window, *this, serverNames)),
      clientList (AddOwned<Rack_ListBox> (*this, window, *this, clientNames))
{
    // updateAll doesn't touch the list of clients, so this call gives it its first rows.
    ConnectionsChanged();
    updateAll();
}

//======================================================================================================================
bool Rack_NetworkSettings::isOnScreen()
{
    return GetWindow()->isVisible() && GetPage() == kPageSettings
           && GetSelection()->GetSettingsDisplay() == kSettingsNetwork;
}

void Rack_NetworkSettings::SelectionChanged()
{
    // The first callback comes one interval later, and that one makes the browser. When the tab is
    // left, the callback is called directly, so the browser goes at once and not up to 100 ms
    // later.
    if (isOnScreen())
        startTimer (millisecondsBetweenLooks);
    else
        timerCallback();
}

void Rack_NetworkSettings::timerCallback()
{
    if (! isOnScreen())
    {
        browser = nullptr;
        return stopTimer();
    }

    // With a browser running, a tick refreshes only the LOCAL button. The lists wait for a report
    // or for another call of updateAll.
    if (browser != nullptr)
        return UpdateLocalButton();

    // The browser is stored before it is initialized, so a report that came during initialize()
    // would already match it in serversChanged. If none could be made, browser stays null and the
    // next tick tries again.
    if ((browser = GetMixerClient()->CreateBrowser (*this)) != nullptr)
        browser->initialize();
    updateAll(); // what the last one found may be gone
}

void Rack_NetworkSettings::buttonClicked (juce::Button* button)
{
    if (button == &rescan)
    {
        // Without this reset timerCallback would find a browser and only update the LOCAL button.
        // Now it makes a new one, and the search begins afresh.
        browser = nullptr;
        timerCallback();
    }
    else if (button == &local)
    {
        GetMixerClient()->SetServerInfo (GetMixerClient()->GetLocalServerInfo());
        updateAll();
    }
}

void Rack_NetworkSettings::selectedRowsChanged (Rack_ListBox* list, bool byKeyboard)
{
    // With no row selected, -1 turns into a huge size_t and fails the test against servers.size().
    // Moving through the list by keyboard doesn't switch the mixer; selectedRowTaken passes false
    // for byKeyboard, so taking a row does.
    const auto row = (size_t) serverList.getSelectedRow();
    if (! byKeyboard && list == &serverList && row < servers.size())
        GetMixerClient()->SetServerInfo (servers[row]);
}

//======================================================================================================================
void Rack_NetworkSettings::updateAll()
{
    UpdateHostName();
    UpdateLocalButton();
    UpdateServerList();
}

void Rack_NetworkSettings::serversChanged (Ntwk_Browser* changed)
{
    // A report from a browser that has since been replaced is ignored.
    if (changed == browser.get())
        updateAll();
}

void Rack_NetworkSettings::UpdateHostName()
{
    const auto& info = GetMixerClient()->getServerInfo();
    current.SetButtonText (withAddress (
        info == GetMixerClient()->GetLocalServerInfo() ? "LOCAL" : info.mHostName, info.mIPAddress));
}

void Rack_NetworkSettings::UpdateLocalButton()
{
    local.setToggleState (GetMixerClient()->getServerInfo() == GetMixerClient()->GetLocalServerInfo(),
                          juce::dontSendNotification);
}

/** Two mixers on one machine have one host name: then their ports tell them apart. */
void Rack_NetworkSettings::UpdateServerList()
{
    // The upper-case key puts "Desk" and "DESK" into one group and sorts the rows by host. Without
    // a browser the map stays empty, and so does the list.
    std::map<juce::String, std::vector<Ntwk_ServerInfo>> byHost;
    if (browser != nullptr)
        for (const auto& [name, info] : browser->getServers())
            byHost[info.mHostName.toUpperCase()].push_back (info);

    serverNames.clear();
    servers.clear();
    int selected = -1;
    for (const auto& [host, found] : byHost)
        for (const auto& info : found)
        {
            // Two mixers on one host become "N (A), port 5000" and "N (A), port 5001"; a host with
            // a single mixer gets no port.
            const auto port = found.size() > 1 ? ", port " + juce::String (info.mPort) : juce::String();
            // The size before push_back is the row this server is about to get. If the current
            // mixer isn't among those found, selected stays -1.
            if (info == GetMixerClient()->getServerInfo())
                selected = (int) servers.size();
            serverNames.push_back (withAddress (info.mHostName, info.mIPAddress) + port);
            servers.push_back (info);
        }

    serverList.ShowRows (selected);
}

void Rack_NetworkSettings::ConnectionsChanged()
{
    // Only servers with at least one client count, so the service name is put before a client only
    // when clients are spread over two or more servers.
    std::vector<Ntwk_Server*> connected;
    for (auto* server : GetServers())
        if (! server->getSockets().empty())
            connected.push_back (server);

    clientNames.clear();
    for (auto* server : connected)
        for (auto* socket : server->getSockets())
            clientNames.push_back ((connected.size() > 1 ? server->getServiceName() + ": " : juce::String())
                                   + socket->getHostName());

    // One client may replace another with the number of rows unchanged; the repaint shows the new
    // name then too.
    clientList.updateContent();
    clientList.repaint();
}

void Rack_NetworkSettings::resized()
{
    label.setBounds (10, 10, getWidth() - 20, 60);
    rescan.setBounds (20, 26, 80, 40);
    local.setBounds (100, 26, 80, 40);
    current.setBounds (180, 26, label.getRight() - 180, 40);

    // The 30 pixels are the margins left and right and the gap between the lists, 10 each. A width
    // of 430 gives two lists of 200, at 10 and at 220.
    const auto half = (getWidth() - 30) / 2;
    serversTitle.setBounds (10, 80, half, 16);
    serverList.setBounds (10, 96, half, getHeight() - 106);
    clientsTitle.setBounds (half + 20, 80, half, 16);
    clientList.setBounds (half + 20, 96, half, getHeight() - 106);
}
