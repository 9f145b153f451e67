#include "inserts/Rack_ClockInfo.h"

#include "client/MxClnt_Mixer.h"
#include "platform/app/ZTCapitals.h"
#include "widgets/Rack_BlinkManager.h"
#include "window/Rack_Preferences.h"

Rack_ClockInfo::Rack_ClockInfo (Rack_Window& window)
    : Rack_Info (window), Rack_BlinkListener (window), Rack_MixerListener (window)
{
}

bool Rack_ClockInfo::isLocked() { return GetPreferences()->GetSafeMode() || ! GetMixer()->IsADeviceOnline(); }

void Rack_ClockInfo::paint (juce::Graphics& g)
{
    const bool isOnline = GetMixer()->IsADeviceOnline();
    if (isOnline && ! GetMixer()->clockLocked.Get() && GetBlinkManager()->isOn())
        paintLit (g);
    paintValue (g, "CLOCK", isOnline ? ZTCapitals (GetMixer()->clockSource.Get()) : juce::String ("OFFLINE"),
                isLocked());
}

void Rack_ClockInfo::mouseDown (const juce::MouseEvent&) { StartDelayedMouseDown(); }

void Rack_ClockInfo::DoDelayedMouseDown()
{
    if (isLocked())
        return;

    const auto& source = GetMixer()->clockSource;
    juce::PopupMenu menu;
    menuSources.clear();
    for (const auto& choice : source.GetPossibleValues())
    {
        menuSources.push_back (ZTCapitals (choice));
        menu.addItem (static_cast<int> (menuSources.size()), menuSources.back(), true,
                      choice.equalsIgnoreCase (source.Get()));
    }
    showMenu (menu);
}

void Rack_ClockInfo::MenuItemSelected (int itemId)
{
    if (! isLocked() && juce::isPositiveAndBelow (itemId - 1, static_cast<int> (menuSources.size())))
        GetMixer()->SetClockSource (menuSources[(size_t) (itemId - 1)]);
}

void Rack_ClockInfo::blink()
{
    if (! GetMixer()->clockLocked.Get())
        repaint();
}

void Rack_ClockInfo::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefSafeMode)
        repaint();
}

void Rack_ClockInfo::RegisterMixerCallbackMethods()
{
    for (auto selector : { kDeviceOnlineChanged, kClockSourceChanged, kClockLockedChanged })
        RegisterMixerCallback (selector);
}

void Rack_ClockInfo::VerifyMixerCallbacks() { [[maybe_unused]] static const int mistakes = TestCallbacks(); }

void Rack_ClockInfo::DeviceOnlineChanged (int) { repaint(); }
void Rack_ClockInfo::ClockSourceChanged() { repaint(); }
void Rack_ClockInfo::ClockLockedChanged() { repaint(); }
