#include "strips/Rack_ChannelNamePopover.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "platform/app/ZTTyping.h"
#include "strips/Rack_ChannelStripLabel.h"
#include "strips/StripChannels.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr auto longestName = 100;
constexpr auto arrowsPauseMs = 150;
} // namespace

Rack_ChannelNamePopover* Rack_ChannelNamePopover::show (Rack_Window& window, juce::Component* anchor,
                                                        EChannelArea area, int channel,
                                                        Rack_PopoverListener* listener)
{
    auto* popover = new Rack_ChannelNamePopover (window, area, channel, listener);
    popover->_show (anchor, kAnchorTop);
    return popover;
}

Rack_ChannelNamePopover::Rack_ChannelNamePopover (Rack_Window& window, EChannelArea channelArea,
                                                  int channelIndex, Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), Rack_DoToAllHelper (window),
      area (channelArea), channel (channelIndex)
{
    header.SetButtonInfoID ("Blank");
    addAndMakeVisible (header);
    AddLeftButton();
    AddRightButton();
    AddCloseButton();

    nameCaption.SetJustification (juce::Justification::left);
    stereoCaption.SetJustification (juce::Justification::left);
    name.AddListener (static_cast<Rack_EditTextListener*> (this));
    name.SetPassCommandArrows (true);
    link.SetButtonInfoID ("Switch-Large");
    link.setClickingTogglesState (true);
    link.addListener (this);
    for (auto* child : std::initializer_list<juce::Component*>{ &nameCaption, &name, &stereoCaption, &link })
        addAndMakeVisible (child);

    setSize (244, 108);
    showName();
    UpdateGUI();
}

Rack_ChannelNamePopover::~Rack_ChannelNamePopover()
{
    if (isBeingWritten() && getTypedName().isNotEmpty())
        GetWindowMgr()->KeepTypedName (key, getTypedName());
}

bool Rack_ChannelNamePopover::isBeingWritten() const
{
    return name.IsBeingEdited() && name.GetText() != shownName;
}

void Rack_ChannelNamePopover::SetChannel (int newChannel)
{
    channel = newChannel;
    typedName.clear();
    showName();
    UpdateGUI();
    name.GoOnHere (longestName);
}

void Rack_ChannelNamePopover::showName()
{
    key = GetMixer()->GetChannelKey (area, channel);
    shownName = GetMixer()->GetChannelName (area, channel);
    name.SetText (shownName);
}

/** Blanks alone are no name. */
juce::String Rack_ChannelNamePopover::getTypedName() const
{
    const auto text = name.GetText();
    return text.containsNonWhitespaceChars() ? text : juce::String();
}

juce::String Rack_ChannelNamePopover::GetNameFromEditText()
{
    const auto text = getTypedName();
    return text.isNotEmpty() ? text : GetMixer()->GetDefaultChannelName (area, channel);
}

void Rack_ChannelNamePopover::StoreName()
{
    // A channel without a name shows one that is made up: it must not become its own.
    if (const auto text = name.GetText(); std::exchange (shownName, text) == text)
        return;

    typedName = getTypedName();
    if (channel < 0)
        return GetWindowMgr()->KeepTypedName (key, typedName);
    if (const auto newName = GetNameFromEditText(); newName.isNotEmpty())
        GetMixer()->SetChannelName (area, channel, newName, true);
}

void Rack_ChannelNamePopover::UpdateGUI()
{
    auto& mixer = *GetMixer();
    header.SetButtonText (mixer.GetDefaultChannelName (area, channel));
    link.setToggleState (mixer.IsStereo (area, channel), juce::dontSendNotification);
    link.setEnabled (mixer.IsStereoEnabled (area, channel));
    startTimer (arrowsPauseMs);
    resized();
}

void Rack_ChannelNamePopover::timerCallback()
{
    stopTimer();
    if (channel < 0) // its unit hasn't come back
        return closeByItself();
    if (! GetWindow()->IsShowing (area, channel))
    {
        const bool isUnitAway = ! GetMixer()->IsDeviceOnline (GetMixerPaths()->GetDeviceForInput (channel));
        if (isBeingWritten() && (isUnitAway || ZTTyping::isGoingOn()))
            return startTimer (arrowsPauseMs);
        for (const auto direction : { kPopoverSelectLeft, kPopoverSelectRight })
            if (CanMoveSelection (direction))
                return MoveSelection (direction);
    }
    Rack_Popover::UpdateGUI();
}

void Rack_ChannelNamePopover::resized()
{
    Rack_Popover::resized();
    header.setBounds (0, 0, getWidth(), 40);
    nameCaption.setBounds (4, 44, 136, 56);
    name.setBounds (12, 60, 120, 40);
    stereoCaption.setBounds (140, 44, 96, 56);
    link.setBounds (148, 60, 80, 40);
}

void Rack_ChannelNamePopover::visibilityChanged()
{
    Rack_Popover::visibilityChanged();
    if (isVisible())
        name.StartEditing (longestName);
}

void Rack_ChannelNamePopover::ReturnKeyPressed (Rack_EditText*)
{
    StoreName();
    ClosePopover();
}

void Rack_ChannelNamePopover::TextWasEdited (Rack_EditText*) { StoreName(); }

void Rack_ChannelNamePopover::EscapeKeyPressed (Rack_EditText*) { ClosePopover(); }

bool Rack_ChannelNamePopover::TabKeyPressed (Rack_EditText*, bool shift)
{
    const auto direction = shift ? kPopoverSelectLeft : kPopoverSelectRight;
    if (CanMoveSelection (direction))
        MoveSelection (direction);
    return true;
}

void Rack_ChannelNamePopover::buttonClicked (juce::Button* button)
{
    if (button != &link)
        return Rack_Popover::buttonClicked (button);

    StartMouseGesture();
    const auto isStereo = link.getToggleState();
    GetMixer()->SetStereo (area, channel, isStereo, true);
    if (IsDoToAll())
        for (const auto other : StripChannels::others (*GetWindow(), area, channel))
            GetMixer()->SetStereo (area, other, isStereo, true);

    // A pair has a name of its own: what was typed a moment ago is meant for it.
    if (typedName.isNotEmpty())
        GetMixer()->SetChannelName (area, channel, typedName, true);
    EndMouseGesture();
}

//======================================================================================================================

void Rack_ChannelNamePopover::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kChannelNameChanged, kChannelDefaultNameChanged, kActiveChannelChanged, kChannelShownChanged,
           kChannelHiddenChanged, kStereoChannelChanged, kDeviceListChanged })
        RegisterMixerCallback (selector);
}

void Rack_ChannelNamePopover::ChannelNameChanged (EChannelArea changedArea, int changedChannel)
{
    if (changedArea != area || changedChannel != channel)
        return;

    if (name.GetText() == shownName)
        showName();
    UpdateGUI();
}

void Rack_ChannelNamePopover::ChannelDefaultNameChanged (EChannelArea changedArea, int changedChannel)
{
    ChannelNameChanged (changedArea, changedChannel);
}

/** The strips take their new places first: a popover whose strip has gone moves on to the next one. */
void Rack_ChannelNamePopover::ActiveChannelChanged (EChannelArea changedArea, int changedChannel)
{
    if (changedArea == area && changedChannel == channel)
        startTimer (arrowsPauseMs);
}

void Rack_ChannelNamePopover::ChannelShownChanged (EChannelArea changedArea, int changedChannel)
{
    ActiveChannelChanged (changedArea, changedChannel);
}

void Rack_ChannelNamePopover::ChannelHiddenChanged (EChannelArea changedArea, int changedChannel)
{
    ActiveChannelChanged (changedArea, changedChannel);
}

/** The channel's number may be another one's now, which must not get the name that is being typed. */
void Rack_ChannelNamePopover::DeviceListChanged() { channel = -1; }

bool Rack_ChannelNamePopover::StaysWhileReading()
{
    channel = -1;
    link.setEnabled (false);
    startTimer (Rack_WindowManager::longestLoadMs);
    return name.IsBeingEdited();
}

void Rack_ChannelNamePopover::TreeWasRead()
{
    channel = GetMixer()->FindChannel (key);
    if (channel < 0)
        return closeByItself();

    if (auto* strip = GetListener())
        strip->PopoverClosed (this);
    Rack_ChannelStripLabel::TakePopover (*this, area, channel);
    UpdateGUI();
}

void Rack_ChannelNamePopover::closeByItself()
{
    ZTTyping::closesFields();
    ClosePopover();
}

bool Rack_ChannelNamePopover::CanMoveSelection (EPopoverSelDir direction)
{
    return channel >= 0 && Rack_Popover::CanMoveSelection (direction);
}

void Rack_ChannelNamePopover::StereoChannelChanged (EChannelArea, int)
{
    link.setEnabled (GetMixer()->IsStereoEnabled (area, channel));
    link.setToggleState (GetMixer()->IsStereo (area, channel), juce::dontSendNotification);
}
