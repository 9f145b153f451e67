#include "inserts/Rack_SendsOverview.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/Rack_MiniSendSection.h"
#include "inserts/Rack_SendOverview.h"
#include "inserts/Rack_SendsPopover.h"
#include "inserts/SendSkin.h"
#include "window/AddOwned.h"
#include "window/Rack_Utils.h"
#include "window/Rack_Window.h"

std::set<Rack_SendsOverview*> Rack_SendsOverview::allCells;

namespace
{
constexpr int kKnobGap = 8;
}

Rack_SendsOverview::Rack_SendsOverview (Rack_Window& window)
    : Rack_ChannelStripSection (window),
      background (AddOwned<Rack_Background> (*this, "Channel-Sends-Rounded")),
      cellButton (AddOwned<Rack_Button> (*this, "", nullptr)),
      label (AddOwned<Rack_StaticText> (*this, "SENDS"))
{
    background.setVisible (false);
    cellButton.SetBackgrounds (-1, -1, -1, -1);
    cellButton.SetOwner (this);
    label.SetFontInfoID ("Silk-Screen");
    allCells.insert (this);
}

Rack_SendsOverview::~Rack_SendsOverview() { allCells.erase (this); }

bool Rack_SendsOverview::isStripOfInputOrAux() const
{
    return GetChannelArea() == kAreaInput || GetChannelArea() == kAreaAux;
}

int Rack_SendsOverview::countActive()
{
    return GetChannelArea() != kNoArea ? GetMixer()->GetNumActiveSends (GetChannelArea(), GetChannel()) : 0;
}

void Rack_SendsOverview::GetHeights (std::vector<int>& heights)
{
    heights.push_back (isStripOfInputOrAux() ? 86 : 70);
    if (! IsTalkback())
        heights.push_back (countActive() * (Rack_MiniSendSection::GetMinHeight() + kKnobGap));
}

bool Rack_SendsOverview::ShowSmallOverview()
{
    const int needed = countActive() * Rack_MiniSendSection::GetMinHeight();
    return ! IsTalkback() && needed > 0 && getHeight() >= needed;
}

//======================================================================================================================
void Rack_SendsOverview::updateChannel()
{
    resized();
    repaint();
}

void Rack_SendsOverview::updateRows()
{
    const int numSends = GetMixer()->GetNumSends (GetChannelArea(), GetChannel());
    while (static_cast<int> (rows.size()) < numSends)
        rows.push_back (
            &AddOwned<Rack_SendOverview> (background, *GetWindow(), static_cast<int> (rows.size())));

    for (int send = 0; send < static_cast<int> (rows.size()); ++send)
    {
        auto& row = *rows[(size_t) send];
        row.setVisible (send < numSends && GetMixer()->IsSendActive (GetChannelArea(), GetChannel(), send));
        if (send < numSends)
            row.SetChannelInfo (GetChannelArea(), GetChannel());
    }
}

void Rack_SendsOverview::resized()
{
    const bool withKnobs = ShowSmallOverview();
    updateRows();
    background.setBounds (getLocalBounds().withTrimmedBottom (4));
    background.setVisible (! withKnobs);
    cellButton.setBounds (getLocalBounds());
    cellButton.setVisible (! withKnobs);
    cellButton.toFront (false);

    if (withKnobs)
        layOutKnobs();
    else
        layOutRows();
}

void Rack_SendsOverview::layOutRows()
{
    for (auto* knob : knobs)
        knob->setVisible (false);

    const bool hasLabel = isStripOfInputOrAux();
    label.setVisible (hasLabel);
    label.setBounds (0, 5, getWidth(), 16);

    constexpr int width = Rack_SendOverview::kWidth;
    const int active = countActive(), top = hasLabel ? 22 : 6;
    const int gap = (getWidth() - 16 - width * active) / (active + 1);
    int x = gap + 8;
    for (auto* row : rows)
        if (row->isVisible())
        {
            row->setBounds (x, top, width, getHeight() - (top + 4));
            x += gap + width;
        }
}

void Rack_SendsOverview::layOutKnobs()
{
    label.setVisible (false);
    constexpr int height = Rack_MiniSendSection::GetMinHeight();
    const int numSends = GetMixer()->GetNumSends (GetChannelArea(), GetChannel());

    while (static_cast<int> (knobs.size()) < numSends)
        knobs.push_back (&AddOwned<Rack_MiniSendSection> (*this, *GetWindow()));

    int y = 0;
    for (int send = 0; send < static_cast<int> (knobs.size()); ++send)
    {
        auto& knob = *knobs[(size_t) send];
        const bool isActive =
            send < numSends && GetMixer()->IsSendActive (GetChannelArea(), GetChannel(), send);
        knob.setVisible (isActive);
        if (! isActive)
            continue;
        knob.SetChannelInfo (SendSkin::getArea (GetChannelArea(), send), GetChannel());
        knob.setBounds (0, y, getWidth(), height + 4);
        y += height + kKnobGap;
    }
}

//======================================================================================================================
void Rack_SendsOverview::buttonClicked (juce::Button*)
{
    Rack_SendsPopover::show (*GetWindow(), this, GetChannelArea(), GetChannel(), this);
    background.SetShowOutline (true);
}

void Rack_SendsOverview::PopoverClosed (Rack_Popover*) { background.SetShowOutline (false); }

int Rack_SendsOverview::findNeighbour (EPopoverSelDir direction)
{
    if (IsTalkback() || (direction != kPopoverSelectLeft && direction != kPopoverSelectRight))
        return -1;

    const auto area = GetChannelArea();
    const int step = direction == kPopoverSelectLeft ? -1 : 1,
              numChannels = GetMixer()->GetNumChannels (area);
    for (int channel = GetChannel() + step; juce::isPositiveAndBelow (channel, numChannels); channel += step)
        if (GetWindow()->IsShowing (area, channel) && ! IsTalkbackChannel (area, channel)
            && GetMixer()->GetNumActiveSends (area, channel) > 0)
            return channel;
    return -1;
}

bool Rack_SendsOverview::CanMovePopoverSelection (Rack_Popover*, EPopoverSelDir direction)
{
    return findNeighbour (direction) >= 0;
}

/** The channel may have several cells, on other pages too: the nearest one takes over. */
void Rack_SendsOverview::MovePopoverSelection (Rack_Popover* popover, EPopoverSelDir direction)
{
    const int channel = findNeighbour (direction);
    Rack_SendsOverview* nearest = nullptr;
    int leastDepth = std::numeric_limits<int>::max();

    for (auto* cell : allCells)
        if (cell->IsOwnChannel (GetChannelArea(), channel) && cell->GetWindow() == GetWindow())
            if (const int depth = Rack_Utils::GetCommonParentDepth (this, cell); depth < leastDepth)
            {
                nearest = cell;
                leastDepth = depth;
            }

    if (nearest != nullptr)
        nearest->SetPopoverSelection (popover);
}

void Rack_SendsOverview::SetPopoverSelection (Rack_Popover* popover)
{
    auto* sendsPopover = dynamic_cast<Rack_SendsPopover*> (popover);
    if (sendsPopover == nullptr)
        return;

    GetWindow()->ScrollChannelIntoView (GetChannel());
    sendsPopover->Rack_Popover::SetPopoverSelection (&cellButton, this);
    sendsPopover->SetChannel (GetChannel());
    background.SetShowOutline (true);
    repaint();
}

//======================================================================================================================
void Rack_SendsOverview::SelectionChanged() { updateChannel(); }

void Rack_SendsOverview::preferenceChanged (ERackPreference preference)
{
    if (preference == kRackPrefTouchMode)
        resized();
}

void Rack_SendsOverview::RegisterMixerCallbackMethods()
{
    for (auto selector : { kCueBusCountChanged, kStereoChannelChanged, kActiveChannelChanged })
        RegisterMixerCallback (selector);
}

void Rack_SendsOverview::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_SendsOverview::CueBusCountChanged() { resized(); }

void Rack_SendsOverview::StereoChannelChanged (EChannelArea, int channel)
{
    if (channel == GetChannel())
        resized();
}

/** An output or aux that comes or goes takes a send of every channel with it. */
void Rack_SendsOverview::ActiveChannelChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput || area == kAreaAux || channel == GetChannel())
        updateChannel();
}
