/*
 * Represents one unit in the list, or the row behind the last that adds one, told apart by
 * comparing orderIndex with the number of devices. Selecting goes to the owner, and a new order is
 * written to the mixer as a property, after which the owner learns which unit to select again.
 * Renaming and adding open dialogs, so they are put off with later() and work from the window, not
 * from the row. Units are followed by hwID across such gaps, because an index may mean another
 * unit by then. PaintDevice is static and takes all it needs as arguments, so it can draw a unit
 * without a row.
 */
#include "settings/Rack_OrderedDevice.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "paint/Rack_Background.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "settings/DeviceTypes.h"
#include "settings/Rack_AddDeviceDialog.h"
#include "settings/RemoveDevice.h"
#include "widgets/Rack_GetStringDialog.h"
#include "widgets/Rack_Question.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr float quiet = 0.4f, quietText = 0.7f;
constexpr int iconX = 18, iconWidth = 17, pictureX = 120, pictureWidth = 76;

/** Does something for a window from a later turn of the message loop, when rows may have come and gone. */
void later (Rack_Window& window, std::function<void (Rack_Window&)> action)
{
    // The lambda holds a reference object, not the window's address. If that no longer yields a
    // window when the message is handled, the action is dropped.
    juce::MessageManager::callAsync (
        [ref = window.GetRef(), action = std::move (action)]
        {
            if (auto* w = ref->Get<Rack_Window>())
                action (*w);
        });
}

void rename (Rack_Window& window, long long hwID)
{
    auto& mixer = *window.GetMixer();
    // The index is worked out only now, since units may have moved after the double-click. A
    // negative one means that the unit is gone.
    const int device = mixer.GetDeviceIndexFromHwID (hwID);
    if (device < 0)
        return;

    if (! mixer.IsDeviceOnline (device))
    {
        const std::vector<juce::String> ok{ "OK" };
        Rack_Question::ask (&window, "RENAME DEVICE",
                            "The device needs to be online for you to be able to rename it.", &ok);
        return;
    }

    // The dialog starts with the present name and changes it in place; if it returns false, the
    // mixer isn't touched.
    auto name = mixer.GetDeviceName (device);
    if (! Rack_GetStringDialog::get (&window, "RENAME DEVICE", "NAME", name))
        return;

    // The order may have changed while the dialog was open. If the unit was at 1 and is now at 0,
    // the name still goes to the right one, and if it has gone, nothing is set.
    const int deviceNow = mixer.GetDeviceIndexFromHwID (hwID);
    if (deviceNow >= 0)
        mixer.SetDeviceName (deviceNow, name);
}

void addDevice (Rack_Window& window)
{
    auto& mixer = *window.GetMixer();
    // The type of the first unit decides. If isRackSystem holds for it, the new unit gets the same
    // type without a question; otherwise the user picks one, with the types from getExcluded
    // passed to the dialog. An empty type ends it before anything is sent.
    auto type = mixer.GetDeviceType (0);
    if (! DeviceTypes::isRackSystem (DeviceTypes::find (type)))
        type = Rack_AddDeviceDialog::get (window, DeviceTypes::getExcluded (mixer, mixer.GetNumDevices()),
                                          "Add Device", "ADD", false);
    if (type.isEmpty())
        return;

    auto& client = *window.GetMixerClient();
    client.PostRootCommand ("AddDevice", { { "type", type } });
    window.GetWindowMgr()->ClientConnected();
    client.GetMixerInfo();
}
} // namespace

Rack_OrderedDevice::Rack_OrderedDevice (Rack_Window& window, Rack_OrderedDeviceOwner& o, int index)
    : Rack_OrderedView (window, index), Rack_PathListener (window), owner (o)
{
}

// With three units, 0 to 2 are units and 3 is the row that adds. The number is asked for on each
// call, so a row follows the mixer's present state.
bool Rack_OrderedDevice::isAddRow() { return orderIndex >= GetMixer()->GetNumDevices(); }

juce::String Rack_OrderedDevice::getText()
{
    return isAddRow() ? "+" : GetMixer()->GetDeviceName (orderIndex);
}
bool Rack_OrderedDevice::isSelected() { return owner.IsSelectedDevice (orderIndex); }
void Rack_OrderedDevice::select() { owner.SelectDevice (orderIndex); }
// The adding row has no place in the order, and safe mode holds all the others still.
bool Rack_OrderedDevice::canReorder() { return ! isAddRow() && ! GetPreferences()->GetSafeMode(); }
void Rack_OrderedDevice::removeFromOrder() { RemoveDevice (*GetWindow(), orderIndex); }
bool Rack_OrderedDevice::shouldUseItalics()
{
    return ! isAddRow() && ! GetMixer()->IsDeviceOnline (orderIndex);
}

void Rack_OrderedDevice::moveOrder (int newPosition)
{
    // Read before the property is written, because afterwards orderIndex may stand for a different
    // unit. The owner uses it to find the moved one again.
    const auto hwID = GetMixer()->GetDeviceOnlineHwID (orderIndex);
    setValue (GetMixerPaths()->GetDevicePropertyValuePath (orderIndex, "MultiUnitOrder"), newPosition, false);
    owner.ChangingDeviceOrder (hwID);
}

void Rack_OrderedDevice::mouseUpOnOrder (const juce::MouseEvent&)
{
    // Adding a unit can lead to new rows, which mustn't happen while this row's own mouse handler
    // is still running.
    if (isAddRow())
        later (*GetWindow(), addDevice);
}

void Rack_OrderedDevice::doubleClickOrder()
{
    if (isAddRow())
        return;

    // The lambda takes the hwID by value and doesn't refer to this row, which may be deleted
    // before it runs.
    const auto hwID = GetMixer()->GetDeviceHwID (orderIndex);
    later (*GetWindow(), [hwID] (Rack_Window& window) { rename (window, hwID); });
}

void Rack_OrderedDevice::paint (juce::Graphics& g)
{
    PaintDevice (*GetMixer(), g, getLocalBounds(), orderIndex, isSelected(), getText());
}

//======================================================================================================================
void Rack_OrderedDevice::PaintDevice (MxClnt_Mixer& mixer, juce::Graphics& g, juce::Rectangle<int> bounds,
                                      int index, bool selected, const juce::String& text)
{
    const int height = bounds.getHeight(), y = bounds.getY();
    // Both a negative index and one past the last unit count as no unit, and get the plate for a
    // new device and centred text.
    const bool isUnit = index >= 0 && index < mixer.GetNumDevices();
    // After Z the letters start again, so index 27 gives B. The max keeps a negative index from
    // producing a character before A.
    const auto letter = juce::String::charToString ((juce::juce_wchar) ('A' + std::max (0, index) % 26));
    const auto paintPlate = [&] (const juce::String& record, juce::Rectangle<int> area, float opacity = 1.0f)
    { Rack_Background (record).PaintBackground (g, area, opacity); };

    // An unselected plate stops 2 pixels short of the right edge, while the selected one reaches
    // it.
    const auto plate = bounds.withTrimmedRight (selected ? 0 : 2);
    // There are four plates in rotation, unlike the 26 letters: index 5 has the letter F but takes
    // "Device-B-Background".
    if (isUnit)
        paintPlate ("Device-" + juce::String::charToString ((juce::juce_wchar) ('A' + index % 4))
                        + "-Background",
                    plate);
    else
        paintPlate ("New-Device-Background", plate);

    if (isUnit)
    {
        // Records have hyphens where a type has spaces, so a type "X Y" looks for
        // "Device-Icon-X-Y". The picture of an offline unit is drawn at 0.4 opacity.
        if (const auto type = mixer.GetDeviceType (index); type.isNotEmpty())
            paintPlate ("Device-Icon-" + type.replaceCharacter (' ', '-'),
                        { pictureX, y, pictureWidth, height }, mixer.IsDeviceOnline (index) ? 1.0f : quiet);

        // The speaker marks the first unit and the microphone the one with the talkback. When one
        // unit has both, each icon gets half the height, the speaker above; alone, an icon has the
        // whole column.
        const bool isFirst = index == 0, hasTalkback = index == mixer.talkbackMaster.Get();
        const juce::Rectangle<int> column (iconX, y, iconWidth, height);
        if (isFirst)
            paintPlate ("Speaker-Icon", hasTalkback ? column.withY (y + 4).withHeight (height / 2) : column);
        if (hasTalkback)
            paintPlate ("Microphone-Icon", isFirst ? column.withY (y + 26).withHeight (height / 2) : column);
    }

    // Without the font record the text is left out, but the plates and icons are already painted.
    const auto* record = Rack_LookAndFeelMgr::Get()->GetFontInfo ("Settings-Device-Label-Text");
    if (record == nullptr)
        return;

    // Without a localization manager the English font is used.
    const auto* languages = ZTLocalizationMgr::Get();
    auto font = record->GetFont (languages != nullptr ? languages->GetLanguage() : kEnglish);
    font.setBold (selected);
    g.setFont (font);
    g.setColour (record->colorOn.withMultipliedAlpha (selected ? 1.0f : quietText));

    auto* look = GetRackLookAndFeel();
    if (! isUnit)
    {
        // Only the plus sign is enlarged; other text without a unit keeps the record's size.
        if (text == "+")
            g.setFont (font.withHeight (30.0f));
        look->drawText (g, text, bounds.getX(), y, bounds.getWidth(), height, juce::Justification::centred,
                        1);
        return;
    }
    look->drawText (g, letter, 0, y + 1, 23, height, juce::Justification::centred, 1);
    look->drawText (g, text, 46, y + 1, 78, height, juce::Justification::centredLeft, 1);
}
