#include "inserts/Rack_SendsPopover.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/SendSkin.h"
#include "paint/Rack_FastPaintManager.h"
#include "strips/Rack_SendChannelStrip.h"
#include "widgets/Rack_CalloutBoxHeader.h"
#include "window/AddOwned.h"

namespace
{
constexpr int kHeaderHeight = 40, kButtonWidth = 40, kStripWidth = 96;
constexpr int kLeastStrips = 2; ///< narrower, it could neither be seen nor closed
} // namespace

Rack_SendsPopover* Rack_SendsPopover::show (Rack_Window& window, juce::Component* source, EChannelArea area,
                                            int channel, Rack_PopoverListener* listener)
{
    auto* popover = new Rack_SendsPopover (window, area, channel, listener);
    popover->_show (source, kAnchorRight);
    return popover;
}

Rack_SendsPopover::Rack_SendsPopover (Rack_Window& window, EChannelArea areaToShow, int channelToShow,
                                      Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window), area (areaToShow),
      channel (channelToShow), header (AddOwned<Rack_CalloutBoxHeader> (*this, ""))
{
    header.SetButtonInfoID ("Blank");
    if (! IsTalkbackChannel (area, channel))
    {
        AddLeftButton();
        AddRightButton();
    }
    AddCloseButton();
    UpdateGUI();

    const int numStrips = juce::jmax (kLeastStrips, static_cast<int> (strips.size()));
    setSize (numStrips * kStripWidth, GetMixer()->IsStereo (kAreaInput, channel) ? 320 : 360);

    // The window's own clock doesn't reach the meters in here.
    startTimer (30);
}

Rack_SendsPopover::~Rack_SendsPopover() = default;

void Rack_SendsPopover::SetChannel (int newChannel)
{
    channel = newChannel;
    UpdateGUI();
}

void Rack_SendsPopover::UpdateGUI()
{
    Rack_Popover::UpdateGUI();
    strips.clear();
    if (IsTalkbackChannel (area, channel))
        addStrip (area);
    for (int send = 0; send < GetMixer()->GetNumSends (area, channel); ++send)
        if (GetMixer()->IsSendActive (area, channel, send))
            addStrip (SendSkin::getArea (area, send));

    header.SetButtonText (GetMixer()->GetChannelName (area, channel));
    resized();
    repaint();
}

void Rack_SendsPopover::addStrip (EChannelArea stripArea)
{
    strips.push_back (std::make_unique<Rack_SendChannelStrip> (*GetWindow()));
    strips.back()->SetChannelInfo (stripArea, channel);
    addAndMakeVisible (*strips.back());
}

void Rack_SendsPopover::resized()
{
    Rack_Popover::resized();
    const int left = IsTalkbackChannel (area, channel) ? 0 : 2 * kButtonWidth;
    header.setBounds (left, 0, getWidth() - kButtonWidth - left, kHeaderHeight);

    int x = 0;
    for (auto& strip : strips)
    {
        strip->setBounds (x, kHeaderHeight, kStripWidth, getHeight() - kHeaderHeight - 4);
        x += kStripWidth;
    }
}

void Rack_SendsPopover::paint (juce::Graphics& g)
{
    const auto content = getLocalBounds().withTrimmedTop (kHeaderHeight);
    Rack_Background ("Popover-Content").PaintBackground (g, content, 1.0f);
    Rack_Background ("Sends-Popover-Header")
        .PaintBackground (g, getLocalBounds().withHeight (kHeaderHeight), 1.0f);

    for (const auto& strip : strips)
    {
        const bool isTalkbackItself = strip->GetChannelArea() == kAreaInput && strip->IsTalkback();
        Rack_Background (isTalkbackItself ? "Silk-Screen-Talkback-Send" : "Sends-Popover-Channel")
            .PaintBackground (g, strip->getBounds().withHeight (content.getHeight()), 1.0f);
    }
    Rack_Background ("Sends-Popover-Content").PaintBackground (g, content, 1.0f);
}

void Rack_SendsPopover::timerCallback()
{
    if (auto* manager = Rack_FastPaintManager::GetInstance())
        manager->RepaintFastComponents (getTopLevelComponent());
}

void Rack_SendsPopover::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kChannelNameChanged);
    RegisterMixerCallback (kActiveChannelChanged);
    RegisterMixerCallback (kDeviceListChanged);
}

void Rack_SendsPopover::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_SendsPopover::ChannelNameChanged (EChannelArea changedArea, int changedChannel)
{
    if (changedArea == area && changedChannel == channel)
        header.SetButtonText (GetMixer()->GetChannelName (area, channel));
}

/** It may be the hidden half of a pair now. */
void Rack_SendsPopover::ActiveChannelChanged (EChannelArea changedArea, int changedChannel)
{
    if (changedArea == area && changedChannel == channel)
        ClosePopover();
}

void Rack_SendsPopover::DeviceListChanged() { ClosePopover(); }
