#include "plugins/Rack_PlugInHeader.h"

#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "inserts/Rack_InsertPopover.h"
#include "paint/Rack_ButtonInfo.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/ZTPalette.h"
#include "platform/app/ZTCapitals.h"
#include "plugins/AdjustPlugInWindow.h"
#include "plugins/PowerKey.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr int iconWidth = 40, fullWidth = 360, assignItem = 2000;
constexpr int statusWidth = 240, stripKeysWidth = 120, stripStatusWidth = 350;
constexpr ERackFont zoomFont = 7, statusFont = 4;
constexpr ERackColor zoomColour = 38;
} // namespace

Rack_PlugInHeader::Rack_PlugInHeader (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window)
{
    SetBackgroundInfoID ("Plug-In-Header");

    const std::pair<Rack_Button*, const char*> buttons[] = { { &power, nullptr },
                                                             { &channelStrip, "Channel-Strip-Button" },
                                                             { &name, "Plug-In-Assign-Button" },
                                                             { &presets, "Plug-In-Presets-Button" },
                                                             { &copy, "Plug-In-Copy-Button" },
                                                             { &paste, "Plug-In-Paste-Button" } };
    for (const auto& [button, record] : buttons)
    {
        if (record != nullptr)
            button->SetButtonInfoID (record);
        button->SetOwner (this);
        addAndMakeVisible (button);
    }
    power.setClickingTogglesState (true);

    auto* look = GetRackLookAndFeel();
    zoomLabel.setFont (look->getFont (zoomFont, juce::Font::bold));
    zoomLabel.setColour (juce::Label::textColourId, look->getColor (zoomColour));
    addChildComponent (zoomLabel);
    status.setFont (look->getFont (statusFont, juce::Font::bold));
    status.setColour (juce::Label::textColourId, ZTPalette::asText (ZTRole::alarm));
    status.setInterceptsMouseClicks (false, false);
    addChildComponent (status);
    addChildComponent (zoomSlider);
}

bool Rack_PlugInHeader::showsStrip() const { return GetSelection()->ChannelStripDisplayed(); }

bool Rack_PlugInHeader::isEmptyInsert()
{
    return ! showsStrip() && ! GetMixer()->HasEffect (GetChannelArea(), GetChannel(), GetInsert());
}

bool Rack_PlugInHeader::CondenseIcons() const { return ! showsStrip() && getWidth() < fullWidth; }

void Rack_PlugInHeader::resized()
{
    const bool strip = showsStrip(), condensed = CondenseIcons();
    int x = 0;
    const auto place = [&] (juce::Component& view, int width, bool visible)
    {
        view.setVisible (visible);
        view.setBounds (x, 0, width, getHeight());
        x += visible ? width : 0;
    };

    name.SetButtonInfoID (condensed ? "Small-Plug-In-Assign-Button" : "Plug-In-Assign-Button");
    presets.SetButtonInfoID (strip       ? "Channel-Strip-Presets-Button"
                             : condensed ? "Small-Plug-In-Presets-Button"
                                         : "Plug-In-Presets-Button");

    place (channelStrip, iconWidth, GetChannelArea() != kAreaPreamp);
    place (name, condensed ? 80 : 120, ! strip);
    place (presets, condensed ? iconWidth : 80, true);
    place (power, iconWidth, ! strip);
    place (copy, iconWidth, ! strip);
    place (paste, iconWidth, ! strip);
    place (status, juce::jmax (0, getWidth() - x), HasRoomForStatus (*GetWindow()));
    UpdatePresetsButton();
    UpdateNavigationButton();
}

//======================================================================================================================
void Rack_PlugInHeader::UpdatePowerButton()
{
    ShowPowerOf (*GetMixer(), GetChannelArea(), GetChannel(), GetInsert(), power, "Plug-In-Power-Button");
    status.setText (GetStatus (*GetWindow()), juce::dontSendNotification);
}

juce::String Rack_PlugInHeader::GetStatus (Rack_Window& window)
{
    auto& mixer = *window.GetMixer();
    const auto area = window.GetChannelArea();
    const int channel = window.GetChannel();
    if (! window.GetSelection()->ChannelStripDisplayed())
        return mixer.GetEffectFailure (area, channel, window.GetInsert());

    juce::StringArray numbers;
    juce::String reason;
    for (int insert = mixer.GetNumInserts (area, channel, ENumInserts (0)); --insert >= 0;)
        if (const auto why = mixer.GetEffectFailure (area, channel, insert); why.isNotEmpty())
        {
            numbers.insert (0, juce::String (insert + 1));
            reason = why;
        }
    return numbers.isEmpty() ? reason : "Insert " + numbers.joinIntoString (", ") + ": " + reason;
}

bool Rack_PlugInHeader::HasRoomForStatus (Rack_Window& window)
{
    return window.getWidth()
           >= (window.GetSelection()->ChannelStripDisplayed() ? stripKeysWidth + stripStatusWidth
                                                              : fullWidth + statusWidth);
}

void Rack_PlugInHeader::UpdatePresetsButton()
{
    presets.SetButtonText (CondenseIcons() ? "" : isEmptyInsert() ? "ASSIGN" : "PRESETS");
}

void Rack_PlugInHeader::UpdateChannelStripButton()
{
    channelStrip.setToggleState (showsStrip(), juce::dontSendNotification);
}

void Rack_PlugInHeader::UpdateNavigationButton()
{
    auto* info = name.GetButtonInfo();
    if (showsStrip() || info == nullptr)
        return;

    const auto font = info->font.GetFont();
    const auto text =
        GetMixer()->GetEffectNameForFont (GetChannelArea(), GetChannel(), GetInsert(), &font,
                                          info->insetText.subtractedFrom (name.getLocalBounds()).getWidth());
    name.SetButtonText (ZTCapitals (text.isEmpty() ? "(Empty)" : text));
}

void Rack_PlugInHeader::UpdatePluginBarPasteSettingsButton()
{
    paste.setEnabled (
        GetMixer()->GetEffectCanPastePluginBarSettings (GetChannelArea(), GetChannel(), GetInsert()));
}

void Rack_PlugInHeader::SelectionChanged()
{
    if (! GetSelection()->PlugInDisplayed())
        return;

    resized();
    UpdatePowerButton();
    UpdateChannelStripButton();
    UpdatePluginBarPasteSettingsButton();
    repaint();
    PostAdjustPlugInWindow (*GetWindow());
}

void Rack_PlugInHeader::ChannelDisplayChanged()
{
    if (! GetSelection()->PlugInDisplayed())
        return;

    if (isEmptyInsert())
    {
        const int count = GetMixer()->GetNumInserts (GetChannelArea(), GetChannel(), ENumInserts (0));
        for (int insert = 0; insert < count && isEmptyInsert(); ++insert)
            if (GetMixer()->HasEffect (GetChannelArea(), GetChannel(), insert))
                SetInsert (insert);

        if (isEmptyInsert() && GetWindow()->IsDevoted())
            GetWindowMgr()->PostCloseWindowMessage (GetWindow());
    }
    GetWindow()->UpdateTitle();
    SelectionChanged();
}

void Rack_PlugInHeader::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefSafeMode)
        repaint();
}

//======================================================================================================================
void Rack_PlugInHeader::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kInsertChanged, kInstanceChanged, kPowerChanged, kStatusChanged,
                                 kDeviceOnlineChanged, kCanPastePluginBarSettingsChanged })
        RegisterMixerCallback (selector);
}

void Rack_PlugInHeader::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

bool Rack_PlugInHeader::isSelected (EChannelArea area, int channel, int insert) const
{
    return area == GetChannelArea() && channel == GetChannel() && insert == GetInsert();
}

void Rack_PlugInHeader::InsertChanged (EChannelArea area, int channel, int)
{
    if (area == GetChannelArea() && channel == GetChannel())
        SelectionChanged();
}

void Rack_PlugInHeader::InstanceChanged (EChannelArea area, int channel, int insert)
{
    InsertChanged (area, channel, insert);
}

void Rack_PlugInHeader::PowerChanged (EChannelArea area, int channel, int insert)
{
    if (isSelected (area, channel, insert))
        UpdatePowerButton();
}

void Rack_PlugInHeader::StatusChanged (EChannelArea area, int channel, int insert)
{
    if (! isSelected (area, channel, showsStrip() ? GetInsert() : insert))
        return;
    UpdatePowerButton();
    if (GetSelection()->PlugInDisplayed())
        GetWindow()->UpdateTitle();
}

void Rack_PlugInHeader::DeviceOnlineChanged (int)
{
    StatusChanged (GetChannelArea(), GetChannel(), GetInsert());
}

void Rack_PlugInHeader::CanPastePluginBarSettingsChanged (EChannelArea area, int channel, int insert)
{
    if (isSelected (area, channel, insert))
        UpdatePluginBarPasteSettingsButton();
}

//======================================================================================================================
void Rack_PlugInHeader::buttonClicked (juce::Button* button)
{
    if (button == &power)
        GetMixer()->SetEffectPower (GetChannelArea(), GetChannel(), GetInsert(), power.getToggleState(),
                                    true);
    else if (button == &name)
        HandleNavigation();
    else if (button == &presets)
        showPopover (presets, showsStrip()      ? Rack_InsertPopover::kChannelPresets
                              : isEmptyInsert() ? Rack_InsertPopover::kBrowsePlugIns
                                                : Rack_InsertPopover::kPlugInPresets);
    else if (button == &channelStrip)
        toggleChannelStrip();
    else if (button == &copy)
        postPluginBarCommand ("PluginBarCopySettings");
    else if (button == &paste)
        postPluginBarCommand ("PluginBarPasteSettings");
}

void Rack_PlugInHeader::showPopover (juce::Button& anchor, int mode)
{
    Rack_InsertPopover::show (*GetWindow(), &anchor, kAnchorBottom, Rack_InsertPopover::EMode (mode),
                              GetChannelArea(), GetChannel(), GetInsert(), this);
    anchor.setToggleState (true, juce::dontSendNotification);
}

void Rack_PlugInHeader::PopoverClosed (Rack_Popover*)
{
    name.setToggleState (false, juce::dontSendNotification);
    presets.setToggleState (false, juce::dontSendNotification);
}

void Rack_PlugInHeader::toggleChannelStrip()
{
    const bool strip = showsStrip();
    if (! strip && GetMixerClient()->isSameProcessAsSocket())
        GetWindowMgr()->CloseOtherInsertWindows (GetWindow(), GetChannelArea(), GetChannel(), -1);

    GetSelection()->SetChannelDisplay (strip ? kChannelDisplayInsert : kChannelDisplayStrip);
}

void Rack_PlugInHeader::postPluginBarCommand (const char* command)
{
    GetMixerClient()->PostRootCommand (
        command,
        { { "effectPath", GetMixerPaths()->GetInsertPath (GetChannelArea(), GetChannel(), GetInsert()) } });
}

void Rack_PlugInHeader::HandleNavigation()
{
    juce::PopupMenu menu;
    menu.setLookAndFeel (&getLookAndFeel());
    for (int i = 0; i < GetMixer()->GetNumInserts (GetChannelArea(), GetChannel(), ENumInserts (0)); ++i)
        if (const auto plugIn = GetMixer()->GetEffectName (GetChannelArea(), GetChannel(), i, true);
            plugIn.isNotEmpty())
            menu.addItem (i + 1, plugIn, true, i == GetInsert());
    if (menu.getNumItems() > 0)
        menu.addSeparator();
    menu.addItem (assignItem, "Assign...");

    menu.showMenuAsync (
        juce::PopupMenu::Options().withTargetComponent (name).withMinimumWidth (name.getWidth()),
        [ref = Rack_Section::GetRef()] (int item)
        {
            auto* header = ref->Get<Rack_PlugInHeader>();
            if (header == nullptr || item == 0)
                return;
            if (item == assignItem)
                header->showPopover (header->name, Rack_InsertPopover::kBrowsePlugIns);
            else
                header->chooseInsert (item - 1);
        });
}

void Rack_PlugInHeader::chooseInsert (int insert)
{
    GetWindowMgr()->CloseOtherInsertWindows (GetWindow(), GetChannelArea(), GetChannel(), insert);
    SetInsert (insert);
    GetWindow()->RefreshPage();
}
