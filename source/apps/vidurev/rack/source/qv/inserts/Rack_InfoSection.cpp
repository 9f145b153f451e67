#include "inserts/Rack_InfoSection.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_ClockInfo.h"
#include "inserts/Rack_DSPInfo.h"
#include "inserts/Rack_SampleRateInfo.h"
#include "inserts/Rack_TempoInfo.h"
#include "look/ZTReadingOrder.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/ZTPalette.h"
#include "settings/Rack_SnapshotInfo.h"
#include "window/AddOwned.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr int kCellWidth = 140, kLeastCellWidth = 110, kCellPitch = 146, kMargin = 9;
}

Rack_InfoSection::Rack_InfoSection (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window),
      background (AddOwned<Rack_Background> (*this, "Info-Bridge-Background")),
      panel (AddOwned<Rack_Background> (*this, "Info-Bridge-Panel"))
{
    for (auto& separator : separators)
        separator = &AddOwned<Rack_Background> (*this, "Info-Bridge-Separator");

    cells = { &AddOwned<Rack_TempoInfo> (*this, window), &AddOwned<Rack_SampleRateInfo> (*this, window),
              &AddOwned<Rack_ClockInfo> (*this, window), &AddOwned<Rack_DSPInfo> (*this, window) };
    addChildComponent (new Rack_SnapshotInfo (window)); // this version has no room for it
    updateVisibility();
}

void Rack_InfoSection::resized()
{
    background.setBounds (getLocalBounds());
    panel.setBounds (getLocalBounds().reduced (4));

    int x = kMargin;
    for (auto* cell : cells)
    {
        // At the edge of a narrow window a cell becomes narrower, or has no room.
        const int width = juce::jmin (kCellWidth, getWidth() - kMargin - x);
        cell->setBounds (x, kMargin, width < kLeastCellWidth ? 0 : width, getHeight() - 2 * kMargin);
        x += kCellPitch;
    }
    x = kMargin + kCellWidth;
    for (auto* separator : separators)
    {
        separator->setBounds (x, 0, 3, getHeight());
        x += kCellPitch;
    }
    updateVisibility();
}

bool Rack_InfoSection::isConnected()
{
    return GetMixerClient()->IsConnected() && ! GetWindowMgr()->IsMixerLost();
}

void Rack_InfoSection::updateVisibility()
{
    for (auto* cell : cells)
        cell->setVisible (isConnected());
    for (auto* separator : separators)
        separator->setVisible (isConnected());
}

void Rack_InfoSection::paintOverChildren (juce::Graphics& g)
{
    Rack_Section::paintOverChildren (g);
    auto* look = GetRackLookAndFeel();
    if (isConnected())
    {
        const int x = cells.back()->getRight() + 2 * kMargin;
        g.setFont (look->getFont (4, juce::Font::bold));
        g.setColour (ZTPalette::asText (ZTRole::engaged));
        look->drawText (g, getMissingUnits(), x, 0, juce::jmax (0, getWidth() - kMargin - x), getHeight(),
                        juce::Justification::centredLeft, 1);
        return;
    }

    g.setFont (look->getFont (8, juce::Font::bold));
    g.setColour (ZTPalette::asText (ZTRole::alarm));
    look->drawText (g, "NO CONNECTION", 0, 0, getWidth(), getHeight(), juce::Justification::centred, 1);
}

juce::String Rack_InfoSection::getMissingUnits()
{
    auto& mixer = *GetMixer();
    if (! GetWindowMgr()->IsClientLoaded())
        return {};
    if (! mixer.driverRunning.Get())
        return "The driver is not running";
    if (! mixer.IsADeviceOnline())
        return "No interface is connected";

    juce::StringArray missing;
    for (int device = 0; device < mixer.GetNumDevices(); ++device)
        if (! mixer.IsDeviceOnline (device))
            missing.add (ZTReadingOrder::isolate (mixer.GetDeviceName (device)));
    return missing.isEmpty()
               ? juce::String()
               : missing.joinIntoString (", ") + (missing.size() == 1 ? " is" : " are") + " not connected";
}

void Rack_InfoSection::InfoSelectionChanged()
{
    resized();
    repaint();
}

void Rack_InfoSection::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefSafeMode)
        repaint();
}

void Rack_InfoSection::RegisterMixerCallbackMethods()
{
    for (auto selector : { kServerConnectionChanged, kOnlineMixerChanged, kDeviceOnlineChanged,
                           kDeviceNameChanged, kSoundCheckEnableChanged, kHasSoundCheckChanged })
        RegisterMixerCallback (selector);
}

void Rack_InfoSection::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_InfoSection::ServerConnectionChanged()
{
    updateVisibility();
    repaint();
}

void Rack_InfoSection::OnlineMixerChanged()
{
    resized();
    repaint();
}
void Rack_InfoSection::DeviceOnlineChanged (int) { repaint(); }
void Rack_InfoSection::DeviceNameChanged (int) { repaint(); }
void Rack_InfoSection::SoundCheckEnableChanged() { repaint(); }
void Rack_InfoSection::HasSoundCheckChanged() { InfoSelectionChanged(); }
