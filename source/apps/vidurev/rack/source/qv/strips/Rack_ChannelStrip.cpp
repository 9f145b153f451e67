#include "strips/Rack_ChannelStrip.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "inserts/Rack_InsertsOverview.h"
#include "inserts/Rack_PreampOverview.h"
#include "inserts/Rack_SendsOverview.h"
#include "monitor/Rack_FlexRoute.h"
#include "monitor/Rack_ZTKRecord.h"
#include "paint/Rack_Painter.h"
#include "window/Rack_Selection.h"
#include "window/ShowAt.h"

namespace
{
constexpr auto spaceAboveCells = 4;

/** The modes in which a kind of strip shows a cell, a bit for each. */
using Modes = unsigned;

template <typename... Mode>
constexpr Modes in (Mode... mode)
{
    return ((1u << (mode + 1)) | ...);
}

constexpr auto always = ~0u, never = 0u;

struct Rule
{
    Modes input, aux;
};

using Strip = Rack_ChannelStrip;

/** By EShowSection. The talkback's input follows the rules of the aux buses. */
constexpr Rule rules[] = {
    { in (Strip::kShowOverview, Strip::kShowInputs), never }, // preamp
    { never, never },                                         // presets
    { in (Strip::kShowOverview, Strip::kShowInserts),
      in (Strip::kShowOverview, Strip::kShowInputs, Strip::kShowInserts, Strip::kShowAuxSendsWithMain,
          Strip::kShowAuxSends, Strip::kShowAllSendsWithMain) }, // inserts
    { never, never },                                            // space
    { in (Strip::kShowInserts), never },                         // record
    { in (Strip::kShowOverview, Strip::kShowAllSendsWithMain),
      in (Strip::kShowOverview, Strip::kShowInputs, Strip::kShowInserts, Strip::kShowAuxSendsWithMain,
          Strip::kShowAuxSends, Strip::kShowAllSendsWithMain) }, // sends
    { in (Strip::kShowAuxSendsWithMain, Strip::kShowCueSendsWithMain, Strip::kShowAuxSends,
          Strip::kShowCueSends),
      in (Strip::kShowCueSendsWithMain, Strip::kShowCueSends) }, // a strip for each send
    { never, never },                                            // space
    { always & ~in (Strip::kShowAuxSends, Strip::kShowAllSendsWithMain, Strip::kShowNoSends),
      always & ~in (Strip::kShowNothingKnown, Strip::kShowCueSends, Strip::kShowNoSends) }, // output
    { always & ~in (Strip::kShowAuxSends, Strip::kShowCueSends),
      always & ~in (Strip::kShowCueSends) } // main part
};

bool holds (Modes modes, Strip::EShowMode mode) { return (modes & in (mode)) != 0; }
} // namespace

Rack_ChannelStrip::Rack_ChannelStrip (Rack_Window& window)
    : Rack_ChannelStripSection (window), preampOverview (*new Rack_PreampOverview (window)),
      insertsOverview (*new Rack_InsertsOverview (window)), record (*new Rack_ZTKRecord (window)),
      sendsOverview (*new Rack_SendsOverview (window)), flexRoute (*new Rack_FlexRoute (window)),
      mainStrip (window), label (window), insertsSpacer (window), sendsSpacer (window)
{
    reservedHeight = spaceAboveCells;
    addAndMakeVisible (topBackground);
    for (auto* cell : std::initializer_list<juce::Component*>{ &preampOverview, &insertsOverview, &record,
                                                               &sendsOverview, &flexRoute, &mainStrip, &label,
                                                               &insertsSpacer, &sendsSpacer })
        addChildComponent (cell);
    measureMainStrip();
}

void Rack_ChannelStrip::measureMainStrip()
{
    std::vector<int> heights;
    mainStrip.SetFixedHeight (0);
    mainStrip.GetHeights (heights);
    mainNaturalHeight = heights.front();
    mainStrip.SetFixedHeight (mainNaturalHeight);
}

//======================================================================================================================

Rack_ChannelStrip::EShowMode Rack_ChannelStrip::GetShowMode()
{
    switch (GetSelection()->GetVidurevDisplay())
    {
        case kVidurevDisplayOverview:
            return kShowOverview;
        case kVidurevDisplayInputs:
            return kShowInputs;
        case kVidurevDisplayInserts:
            return kShowInserts;
        case kVidurevDisplaySends:
            return GetSendsShowMode();
        default:
            return kShowNothingKnown;
    }
}

Rack_ChannelStrip::EShowMode Rack_ChannelStrip::GetSendsShowMode()
{
    auto& selection = *GetSelection();
    if (selection.ShowMainWithAllSends())
        return kShowAllSendsWithMain;

    auto showsAny = false, showsAux = false;
    for (int send = 0; send < GetMixer()->GetNumSends (kAreaInput, 0); ++send)
        if (selection.ShowSend (send))
        {
            showsAny = true;
            showsAux = showsAux || GetMixer()->IsSendAux (kAreaInput, 0, send);
        }

    if (! showsAny)
        return kShowNoSends;
    if (selection.ShowMainWithSends())
        return showsAux ? kShowAuxSendsWithMain : kShowCueSendsWithMain;
    return showsAux ? kShowAuxSends : kShowCueSends;
}

bool Rack_ChannelStrip::ShowSectionForInput (EShowSection section, EShowMode mode)
{
    return holds (rules[section].input, mode);
}

bool Rack_ChannelStrip::ShowSectionForAux (EShowSection section, EShowMode mode)
{
    return holds (rules[section].aux, mode);
}

bool Rack_ChannelStrip::ShowSection (EShowSection section)
{
    if (GetChannelArea() == kAreaInput && ! IsTalkback())
        return ShowSectionForInput (section, GetShowMode());
    return (isAux() || GetChannelArea() == kAreaInput) && ShowSectionForAux (section, GetShowMode());
}

int Rack_ChannelStrip::getNumSends() { return GetMixer()->GetNumSends (GetChannelArea(), 0); }

bool Rack_ChannelStrip::hasSends() { return GetMixer()->GetNumSends (GetChannelArea(), GetChannel()) > 0; }

bool Rack_ChannelStrip::ShowSendsOverview() { return hasSends() && ShowSection (kShowSendsOverview); }
bool Rack_ChannelStrip::ShowSendChannelStrips() { return hasSends() && ShowSection (kShowSendStrips); }

bool Rack_ChannelStrip::ShowSendsSpacer()
{
    return ! sendsOverview.ShowSmallOverview() && ShowSection (kShowSendsSpacer);
}

bool Rack_ChannelStrip::ShowFlexRouting()
{
    // All inputs keep the row together, so that their cells stay side by side.
    const auto hasRow = isAux() ? GetMixer()->SupportsFlexRouting (GetChannelArea(), GetChannel())
                                : GetMixer()->inputsHaveFlexRouting.Get();
    return hasRow && ShowSection (kShowFlexRoute);
}

bool Rack_ChannelStrip::ShowSend (int send)
{
    auto& selection = *GetSelection();
    if (GetChannelArea() == kAreaInput)
        return selection.ShowSend (send);

    // The sends of an aux bus are found by what they lead to.
    const auto id = GetMixer()->GetChannelID (GetAuxSendArea (send), 0);
    for (int i = 0; i < GetMixer()->GetNumSends (kAreaInput, 0); ++i)
        if (GetMixer()->GetChannelID (GetInputSendArea (i), 0) == id)
            return selection.ShowSend (i);
    return false;
}

bool Rack_ChannelStrip::ShowInsertOperations()
{
    return ShowInsertsOverview() && insertsOverview.ShowInsertOperations();
}

//======================================================================================================================

Rack_ChannelStrip::Cells Rack_ChannelStrip::getCells()
{
    Cells cells{ { &preampOverview, ShowPreampOverview() }, { &insertsOverview, ShowInsertsOverview() },
                 { &insertsSpacer, ShowInsertsSpacer() },   { &record, ShowZTKRecord() },
                 { &sendsOverview, ShowSendsOverview() },   { &sendsSpacer, ShowSendsSpacer() } };
    if (getHeight() == 0 || ! ShowMainChannelStrip())
        return cells;

    // On a low screen the fader is worth more than they are.
    for (const auto* leaving :
         std::initializer_list<Rack_ChannelStripSection*>{ &sendsOverview, &insertsOverview })
        for (auto& [cell, isShown] : cells)
            if (cell == leaving && getRoomBelow (cells) < Rack_MainChannelStrip::lowestHeight)
                isShown = false;
    return cells;
}

int Rack_ChannelStrip::getRoomBelow (const Cells& cells)
{
    const auto leastOf = [] (Rack_ChannelStripSection& section)
    {
        std::vector<int> heights;
        section.GetHeights (heights);
        return heights.empty() ? 0 : heights.front();
    };
    int room = getHeight() - reservedHeight - (ShowFlexRouting() ? leastOf (flexRoute) : 0);
    for (const auto& [cell, isShown] : cells)
        room -= isShown ? leastOf (*cell) : 0;
    return room;
}

void Rack_ChannelStrip::GetChannelStripSections()
{
    mainStrip.SetFixedHeight (GetShowMode() == kShowNoSends ? 0 : mainNaturalHeight);

    for (const auto& [cell, isShown] : getCells())
        if (isShown)
            AddChannelStripSection (cell);
    if (ShowSendChannelStrips())
        AddSendChannelStripSections();
    if (ShowFlexRouting())
        AddChannelStripSection (&flexRoute);
    AddChannelStripSection (getLowestCell());
}

Rack_ChannelStripSection* Rack_ChannelStrip::getLowestCell()
{
    return ShowMainChannelStrip() ? static_cast<Rack_ChannelStripSection*> (&mainStrip) : &label;
}

void Rack_ChannelStrip::AddSendChannelStripSections()
{
    for (int send = 0; send < getNumSends(); ++send)
    {
        const auto index = static_cast<size_t> (send);
        if (index == sendStrips.size())
            addAndMakeVisible (
                *sendStrips.emplace_back (std::make_unique<Rack_SendChannelStrip> (*GetWindow())));

        sendStrips[index]->SetChannelInfo (getSendArea (send), GetChannel());
        if (ShowSend (send))
            AddChannelStripSection (sendStrips[index].get());
    }
}

void Rack_ChannelStrip::GetChannelStripPriorities()
{
    // Cells that aren't stacked are passed over.
    for (auto* cell : std::initializer_list<Rack_ChannelStripSection*>{
             &insertsOverview, &insertsSpacer, &preampOverview, &sendsOverview, &sendsSpacer })
        AddChannelStripPriority (cell);
    AddSendChannelStripPriorities();
    for (auto* cell :
         std::initializer_list<Rack_ChannelStripSection*>{ &flexRoute, &record, getLowestCell() })
        AddChannelStripPriority (cell);
}

void Rack_ChannelStrip::AddSendChannelStripPriorities()
{
    for (const auto& strip : sendStrips)
        AddChannelStripPriority (strip.get());
}

void Rack_ChannelStrip::resized()
{
    measureMainStrip();
    Rack_ChannelStripSection::resized();

    for (const auto& [cell, isShown] : getCells())
        cell->setVisible (isShown);
    flexRoute.setVisible (ShowFlexRouting());
    const auto showsMain = ShowMainChannelStrip();
    mainStrip.setVisible (showsMain);
    label.setVisible (! showsMain);
    ShowAt (topBackground, { 0, 0, getWidth(), showsMain ? mainStrip.getY() : label.getBottom() });
    HideUnusedSendChannelStrips();
}

void Rack_ChannelStrip::HideUnusedSendChannelStrips()
{
    const auto showsSends = ShowSendChannelStrips();
    const auto count = getNumSends();
    for (size_t i = 0; i < sendStrips.size(); ++i)
        if (const auto send = static_cast<int> (i); ! showsSends || send >= count || ! ShowSend (send))
            sendStrips[i]->setVisible (false);
}

void Rack_ChannelStrip::updateChannel()
{
    for (const auto& [cell, isShown] : getCells())
        cell->SetChannelInfo (GetChannelArea(), GetChannel());
    for (auto* part : std::initializer_list<Rack_ChannelStripSection*>{ &flexRoute, &mainStrip, &label })
        part->SetChannelInfo (GetChannelArea(), GetChannel());
    for (size_t i = 0; i < sendStrips.size(); ++i)
        sendStrips[i]->SetChannelInfo (getSendArea (static_cast<int> (i)), GetChannel());
    resized();
}

/** Without any unit all strips stay bright: that is how one prepares a session. */
bool Rack_ChannelStrip::isAway()
{
    return GetChannelArea() == kAreaInput && GetMixer()->IsADeviceOnline()
           && ! GetMixer()->IsDeviceOnline (GetMixerPaths()->GetDeviceForInput (GetChannel()));
}

/** Inputs that are hidden are only on screen while the user chooses what to hide. */
bool Rack_ChannelStrip::isHidden()
{
    return GetChannelArea() == kAreaInput && ! GetMixer()->IsChannelShown (kAreaInput, GetChannel());
}

bool Rack_ChannelStrip::HasShade() { return isHidden() || isAway(); }

void Rack_ChannelStrip::paintOverChildren (juce::Graphics& g)
{
    constexpr float hiddenShade = 0.3f,
                    awayShade = 0.6f; // the latter leaves as much as the list of devices does
    if (! HasShade())
        return;

    Rack_Painter::Get().FlushPendingBatchOperations (g); // meters would lie over it
    g.fillAll (juce::Colours::black.withAlpha (isAway() ? awayShade : hiddenShade));
}

//======================================================================================================================

void Rack_ChannelStrip::SelectionChanged() { updateChannel(); }

void Rack_ChannelStrip::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kFlexRouteChanged, kSupportsFlexRoutingChanged, kActiveChannelChanged, kChannelNameChanged,
           kChannelIDChanged, kSupportsPanChanged, kChannelShownChanged, kChannelHiddenChanged })
        RegisterMixerCallback (selector);
}

void Rack_ChannelStrip::FlexRouteChanged (EChannelArea area, int channel)
{
    SupportsFlexRoutingChanged (area, channel);
}

void Rack_ChannelStrip::SupportsFlexRoutingChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        updateChannel();
    else if (area == kAreaInput && ! isAux())
        triggerAsyncUpdate(); // the mixer may hear later than this strip that no input has the row any more
}

void Rack_ChannelStrip::ActiveChannelChanged (EChannelArea area, int)
{
    if (area == kAreaOutput || area == kAreaAux)
        triggerAsyncUpdate();
}

void Rack_ChannelStrip::ChannelNameChanged (EChannelArea area, int)
{
    if (area == kAreaAux && isAux())
        triggerAsyncUpdate();
}

void Rack_ChannelStrip::ChannelIDChanged (EChannelArea, int) { triggerAsyncUpdate(); }

void Rack_ChannelStrip::SupportsPanChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        resized();
}

void Rack_ChannelStrip::ChannelShownChanged (EChannelArea area, int channel)
{
    if (IsOwnChannel (area, channel))
        repaint();
}

void Rack_ChannelStrip::ChannelHiddenChanged (EChannelArea area, int channel)
{
    ChannelShownChanged (area, channel);
}
