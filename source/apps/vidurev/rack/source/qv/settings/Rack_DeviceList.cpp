#include "settings/Rack_DeviceList.h"

#include "client/MxClnt_Mixer.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"

namespace
{
constexpr int rowHeight = 60;
}

Rack_DeviceList::Rack_DeviceList (Rack_Window& window, Rack_OrderedDeviceOwner& o)
    : Rack_Section (window), Rack_MixerListener (window), owner (o),
      rowsView (AddOwned<juce::Component> (*this))
{
    UpdateGUI();
}

void Rack_DeviceList::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kOnlineMixerChanged, kDeviceOnlineChanged, kDeviceConnectionModeChanged })
        RegisterMixerCallback (selector);
}

bool Rack_DeviceList::canAddDevices()
{
    return (GetMixer()->IsUsingTBDeviceConnectionMode() && GetPreferences()->GetEnableTBMultiunitCorvane())
           || (GetMixer()->IsUsingFWDeviceConnectionMode()
               && GetPreferences()->GetEnableFWMultiunitCorvane());
}

int Rack_DeviceList::GetMaxUserAddableDevices()
{
    if (! canAddDevices())
        return 1;
    return GetMixer()->IsUsingTBDeviceConnectionMode() ? 4 : 2;
}

void Rack_DeviceList::SetupDeviceButton (int index)
{
    if (index >= (int) rows.size())
    {
        rows.push_back (std::make_unique<Rack_OrderedDevice> (*GetWindow(), owner, index));
        rowsView.addAndMakeVisible (*rows.back());
    }
    rows[(size_t) index]->repaint();
}

void Rack_DeviceList::UpdateGUI()
{
    int count = GetMixer()->GetNumDevices();
    for (int i = 0; i < count; ++i)
        SetupDeviceButton (i);
    if (canAddDevices() && GetMaxUserAddableDevices() > count)
        SetupDeviceButton (count++);

    rows.resize ((size_t) count);
    resized();
}

void Rack_DeviceList::resized()
{
    for (size_t i = 0; i < rows.size(); ++i)
        rows[i]->setBounds (0, rowHeight * (int) i, getWidth(), rowHeight);
    rowsView.setBounds (0, 0, getWidth(), rowHeight * (int) rows.size());
}
