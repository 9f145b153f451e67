#include "strips/Rack_ChannelStripLabel.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "plugins/Rack_EditorPlugIns.h"
#include "strips/Rack_ChannelNamePopover.h"
#include "strips/StripChannels.h"
#include "window/Rack_Selection.h"
#include "window/Rack_Utils.h"
#include "window/Rack_Window.h"
#include "window/Rack_WindowManager.h"

namespace
{
constexpr auto clickPauseMs = 750; ///< a double click renames once
constexpr auto iconSize = 11;

enum MenuItem
{
    renameItem = 2,
    linkItem,
    hideItem,
    isolateItem,
    openItem
};
} // namespace

std::set<Rack_ChannelStripLabel*> Rack_ChannelStripLabel::sChannelStripLabels;

Rack_ChannelStripLabel::Rack_ChannelStripLabel (Rack_Window& window)
    : Rack_ChannelStripSection (window), Rack_DoToAllHelper (window), name ("POWER", nullptr)
{
    name.SetOwner (this);
    name.SetMargin (3);
    name.SetDimWhenDisabled (false);
    addAndMakeVisible (name);
    addChildComponent (swatch);
    sChannelStripLabels.insert (this);
}

Rack_ChannelStripLabel::~Rack_ChannelStripLabel() { sChannelStripLabels.erase (this); }

void Rack_ChannelStripLabel::updateChannel()
{
    struct Look
    {
        const char *plate, *swatch;
    };
    const auto look = [&]() -> Look
    {
        if (GetChannelArea() == kAreaInput)
            return IsTalkback() ? Look{ "Channel-Talkback-Name", "Talkback-Name-Swatch" }
                                : Look{ "Channel-Input-Name", "" };
        if (GetChannelArea() != kAreaAux)
            return { "", "" };
        return { "Channel-Aux-Name", GetChannel() == 0   ? "Aux1-Name-Swatch"
                                     : GetChannel() == 1 ? "Aux2-Name-Swatch"
                                                         : "" };
    }();

    name.SetButtonText (GetMixer()->GetChannelName (GetChannelArea(), GetChannel()));
    name.SetButtonInfoID (look.plate);
    if (*look.plate == 0)
        name.SetBackgrounds (-1, -1, -1, -1);
    name.setEnabled (isPlainInput());
    swatch.SetBackgroundInfoID (look.swatch);
    swatch.setVisible (*look.swatch != 0);
    resized();
}

void Rack_ChannelStripLabel::resized()
{
    name.setBounds (getLocalBounds());
    swatch.setBounds (7, 7, swatch.GetInfoWidth(), swatch.GetInfoHeight());
}

//======================================================================================================================

const void* Rack_ChannelStripLabel::getOperationIcon()
{
    const auto hasPlugIns = [this] { return GetMixer()->HasEffect (GetChannelArea(), GetChannel(), -1); };
    const auto light = [] (bool on)
    { return on ? Rack_Resources::on_icon_svg : Rack_Resources::off_icon_svg; };

    switch (GetSelection()->GetVidurevOperation())
    {
        case kVidurevOperationRemove:
            return hasPlugIns() ? Rack_Resources::delete_icon_svg : nullptr;
        case kVidurevOperationCopy:
            return hasPlugIns() ? Rack_Resources::move_icon_svg : nullptr;
        case kVidurevOperationPaste:
            return GetEditor()->CanPasteChannel (GetChannelArea()) ? Rack_Resources::paste_icon_svg : nullptr;
        case kVidurevOperationIsolate:
            return light (GetMixer()->GetIsolation (GetChannel()));
        case kVidurevOperationShowHideInputs:
            return light (GetMixer()->IsChannelShown (kAreaInput, GetChannel()));
        default:
            return nullptr;
    }
}

void Rack_ChannelStripLabel::PaintContent (Rack_Button*, juce::Graphics& g, juce::Rectangle<int> area, bool,
                                           bool)
{
    if (! isPlainInput())
        return;

    if (GetMixer()->GetIsolation (GetChannel()))
    {
        g.setFont (GetRackLookAndFeel()->getFont (0, 0));
        GetRackLookAndFeel()->drawText (g, "[ ISOLATE ]", area.getX(), area.getBottom() - 8, area.getWidth(),
                                        8, juce::Justification::centred, 1);
    }

    // In the corner of the plate, clear of the name.
    if (auto* icon = Rack_Images::getDrawable (getOperationIcon()))
        icon->drawWithin (g, juce::Rectangle (area.getX() - 2, area.getY() - 3, iconSize, iconSize).toFloat(),
                          juce::RectanglePlacement::centred, 1.0f);
}

//======================================================================================================================

void Rack_ChannelStripLabel::buttonClicked (juce::Button*)
{
    if (isTimerRunning())
        return;

    startTimer (clickPauseMs);
    if (GetChannelArea() != kAreaInput || GetSelection()->GetVidurevOperation() != kVidurevOperationNone)
        return;

    Rack_ChannelNamePopover::show (*GetWindow(), &name, GetChannelArea(), GetChannel(), this);
    name.SetShowOutline (true);
}

bool Rack_ChannelStripLabel::SetupButtonPopup (Rack_Button*, const juce::MouseEvent&, bool isPopupClick,
                                               juce::PopupMenu& menu)
{
    if (! isPopupClick || GetChannelArea() != kAreaInput
        || GetSelection()->GetVidurevOperation() == kVidurevOperationShowHideInputs)
        return false;

    auto& mixer = *GetMixer();
    menu.addSectionHeader (mixer.GetChannelName (GetChannelArea(), GetChannel()));
    menu.addItem (renameItem, "Rename...");
    if (mixer.IsStereoEnabled (GetChannelArea(), GetChannel()))
        menu.addItem (linkItem, "Link", true, mixer.IsStereo (GetChannelArea(), GetChannel()));
    menu.addItem (hideItem, "Hide");
    menu.addItem (isolateItem, "Isolate", true, mixer.GetIsolation (GetChannel()));
    menu.addItem (openItem, "Open Channel");
    return true;
}

void Rack_ChannelStripLabel::HandleButtonPopup (Rack_Button* button, bool, int itemId)
{
    auto& mixer = *GetMixer();
    switch (itemId)
    {
        case renameItem:
            return buttonClicked (button);
        case linkItem:
            return toggleStereo();
        case hideItem:
            return mixer.SetChannelIsShown (kAreaInput, GetChannel(), false);
        case isolateItem:
            if (! IsTalkback())
                mixer.SetIsolation (GetChannel(), ! mixer.GetIsolation (GetChannel()));
            return;
        case openItem:
            GetWindowMgr()->OpenChannelWindow (kAreaInput, GetChannel());
            return;
        default:
            return;
    }
}

void Rack_ChannelStripLabel::toggleStereo()
{
    StartMouseGesture();
    const auto area = GetChannelArea();
    const auto link = ! GetMixer()->IsStereo (area, GetChannel());
    GetMixer()->SetStereo (area, GetChannel(), link, true);
    if (IsDoToAll())
        for (const auto other : StripChannels::others (*GetWindow(), area, GetChannel()))
            GetMixer()->SetStereo (area, other, link, true);
    EndMouseGesture();
}

//======================================================================================================================

bool Rack_ChannelStripLabel::HandleMouseDown (Rack_Button*, const juce::MouseEvent&)
{
    const auto operation = GetSelection()->GetVidurevOperation();
    if (operation == kVidurevOperationNone || ! isPlainInput())
        return false;

    StartMouseGesture();
    pressed = operation;
    visited.clear();
    dragValue = juce::var();
    GetSelection()->EnableVidurevDisplayCount (false);
    applyOperation (GetChannel());
    return true;
}

bool Rack_ChannelStripLabel::HandleMouseDrag (Rack_Button*, const juce::MouseEvent& event)
{
    if (pressed == kVidurevOperationNone)
        return false;

    if (const auto passed = StripChannels::underMouse (*this, event, GetChannelArea()))
        for (const auto channel :
             StripChannels::between (*GetWindow(), GetChannelArea(), GetChannel(), *passed))
            applyOperation (channel);
    return true;
}

bool Rack_ChannelStripLabel::HandleMouseUp (Rack_Button*, const juce::MouseEvent&)
{
    if (pressed == kVidurevOperationNone)
        return false;

    EndMouseGesture();
    return true;
}

void Rack_ChannelStripLabel::EndMouseGesture()
{
    if (std::exchange (pressed, kVidurevOperationNone) != kVidurevOperationNone)
        GetSelection()->EnableVidurevDisplayCount (true);
    Rack_DoToAllHelper::EndMouseGesture();
}

void Rack_ChannelStripLabel::applyOperation (int channel)
{
    if (! visited.insert (channel).second)
        return;

    auto& mixer = *GetMixer();
    const auto area = GetChannelArea();
    const auto valueToSet = [&] (bool ownValue)
    {
        if (dragValue.isVoid())
            dragValue = ! ownValue;
        return static_cast<bool> (dragValue);
    };

    switch (pressed)
    {
        case kVidurevOperationRemove:
            for (int insert = 0; insert < mixer.GetNumInserts (area, channel, kAllInserts); ++insert)
                mixer.ClearEffect (area, channel, insert, true);
            break;
        case kVidurevOperationCopy:
            // The copy waits for the next press: this one must not paste it over its neighbours.
            if (dragValue.isVoid() && mixer.HasEffect (area, channel, -1))
            {
                dragValue = true;
                GetEditor()->CopyChannel (area, channel);
                GetSelection()->SetVidurevOperation (kVidurevOperationPaste);
                GetWindow()->repaint();
            }
            break;
        case kVidurevOperationPaste:
            if (GetEditor()->CanPasteChannel (area))
            {
                GetEditor()->PasteChannel (area, channel, channel);
                GetWindow()->repaint();
            }
            break;
        case kVidurevOperationIsolate:
            mixer.SetIsolation (channel, valueToSet (mixer.GetIsolation (GetChannel())));
            break;
        case kVidurevOperationShowHideInputs:
            mixer.SetChannelIsShown (kAreaInput, channel,
                                     valueToSet (mixer.IsChannelShown (kAreaInput, GetChannel())));
            break;
        default:
            break;
    }
}

//======================================================================================================================

void Rack_ChannelStripLabel::PopoverClosed (Rack_Popover*) { name.SetShowOutline (false); }

int Rack_ChannelStripLabel::findNeighbour (EPopoverSelDir direction)
{
    if (direction != kPopoverSelectLeft && direction != kPopoverSelectRight)
        return -1;

    const auto step = direction == kPopoverSelectLeft ? -1 : 1;
    for (auto i = GetChannel() + step; juce::isPositiveAndBelow (i, GetMixer()->GetNumInputs()); i += step)
        if (GetWindow()->IsShowing (kAreaInput, i) && ! IsTalkbackChannel (kAreaInput, i))
            return i;
    return -1;
}

bool Rack_ChannelStripLabel::CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir direction)
{
    return findNeighbour (direction) >= 0;
}

void Rack_ChannelStripLabel::MovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    auto* names = dynamic_cast<Rack_ChannelNamePopover*> (popover);
    const auto neighbour = findNeighbour (direction);
    if (names == nullptr || neighbour < 0)
        return;

    // The same channel may have a strip on another page of the window.
    Rack_ChannelStripLabel* nearest = nullptr;
    auto nearestDepth = std::numeric_limits<int>::max();
    for (auto* label : sChannelStripLabels)
        if (label->GetWindow() == GetWindow() && label->IsOwnChannel (GetChannelArea(), neighbour))
            if (const auto depth = Rack_Utils::GetCommonParentDepth (this, label); depth < nearestDepth)
            {
                nearest = label;
                nearestDepth = depth;
            }

    if (nearest == nullptr)
        return;
    names->StoreName();
    nearest->takePopover (*names);
    names->SetChannel (neighbour);
}

void Rack_ChannelStripLabel::TakePopover (Rack_Popover& popover, EChannelArea area, int channel)
{
    popover.SetPopoverSelection (nullptr, nullptr); // that of its old strip is another channel's
    for (auto* label : sChannelStripLabels)
        if (label->GetWindow() == popover.GetWindow() && label->IsOwnChannel (area, channel)
            && label->isShowing())
            return label->takePopover (popover);
}

void Rack_ChannelStripLabel::takePopover (Rack_Popover& popover)
{
    GetWindow()->ScrollChannelIntoView (GetChannel());
    popover.SetPopoverSelection (&name, this);
    name.SetShowOutline (true);
    repaint();
}

//======================================================================================================================

void Rack_ChannelStripLabel::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kChannelNameChanged, kChannelIDChanged, kStereoChannelChanged,
                                 kActiveChannelChanged, kInsertChanged, kIsolationChanged,
                                 kChannelShownChanged, kChannelHiddenChanged, kDeviceOnlineChanged })
        RegisterMixerCallback (selector);
}

void Rack_ChannelStripLabel::ChannelNameChanged (EChannelArea area, int channel)
{
    // All channels of a send share the name of its bus.
    const auto isSend = IsInputSendArea (area) || IsAuxSendArea (area);
    if (area == GetChannelArea() && (channel == GetChannel() || (isSend && channel == 0)))
        updateChannel();
}

void Rack_ChannelStripLabel::ChannelIDChanged (EChannelArea area, int channel)
{
    ChannelNameChanged (area, channel);
}

void Rack_ChannelStripLabel::StereoChannelChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        updateChannel();
}

void Rack_ChannelStripLabel::ActiveChannelChanged (EChannelArea area, int channel)
{
    StereoChannelChanged (area, channel);
}

void Rack_ChannelStripLabel::InsertChanged (EChannelArea area, int channel, int)
{
    ChannelShownChanged (area, channel);
}

void Rack_ChannelStripLabel::IsolationChanged (int channel) { ChannelShownChanged (kAreaInput, channel); }

void Rack_ChannelStripLabel::ChannelShownChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        repaint();
}

void Rack_ChannelStripLabel::ChannelHiddenChanged (EChannelArea area, int channel)
{
    ChannelShownChanged (area, channel);
}
