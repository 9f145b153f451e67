/*
 * Builds the table of cue outputs: a row of titles, then a row for each active cue. The rows look
 * after their own contents; this class only decides which rows there are, and replaces them all
 * when the mixer reports a change that may affect that. Such changes merely trigger an
 * asynchronous update, while a new device list closes the popover altogether.
 */
#include "monitor/Rack_CuesPopover.h"
#include "client/MxClnt_Mixer.h"
#include "window/AddOwned.h"

Rack_CuesPopover::Rack_CuesPopover (Rack_Window& window, Rack_PopoverListener* listener)
    : Rack_Popover (window, listener), Rack_MixerListener (window),
      title (AddOwned<Rack_CalloutBoxHeader> (*this, "CUE OUTPUTS"))
{
    title.SetButtonInfoID ("Blank");
    AddCloseButton();
    // Has to come before the size is set, which asks the title row for its width. That row is
    // always there, even without an active cue.
    UpdateCueRoutes();
    // With titles and two cues, 51 * 3 + 19 = 172. The rows take up 40 + 27 + 2 * 51 = 169 of it,
    // which leaves 3 at the bottom.
    SetPopupSize (rows.front()->GetIdealWidth(), 51 * (int) rows.size() + 19);
}

Rack_CuesPopover* Rack_CuesPopover::show (Rack_Window& window, juce::Component* source,
                                          Rack_PopoverListener* listener, EAnchor anchor)
{
    auto* popover = new Rack_CuesPopover (window, listener);
    popover->_show (source, anchor);
    return popover;
}

void Rack_CuesPopover::ClearCueRoutes() { rows.clear(); }

void Rack_CuesPopover::UpdateCueRoutes()
{
    ClearCueRoutes();
    // The output's number is fixed in a row, so a changed set of cues needs new rows and not just
    // an update of the old ones.
    const auto addRow = [this] (int output)
    {
        rows.push_back (std::make_unique<Rack_CueRoute> (*GetWindow(), output));
        addAndMakeVisible (*rows.back());
    };
    addRow (Rack_CueRoute::headerRow);
    for (int i = 0; i < GetMixer()->GetNumCueOutputs(); ++i)
        if (GetMixer()->IsCueActive (i))
            addRow (GetMixer()->CueToOutput (i));
    resized();
}

void Rack_CuesPopover::resized()
{
    Rack_Popover::resized();
    title.setBounds (0, 0, getWidth(), 40);
    int y = 40;
    for (const auto& row : rows)
    {
        const int height = row == rows.front() ? 26 : 50;
        row->setBounds (0, y, getWidth(), height);
        y += height + 1;
    }
}

//======================================================================================================================

void Rack_CuesPopover::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kSupportsMixInSourceChanged, kIOTypeChanged, kCueBusCountChanged,
                                 kActiveChannelChanged, kDeviceListChanged })
        RegisterMixerCallback (selector);
}

void Rack_CuesPopover::SupportsMixInSourceChanged (int) { triggerAsyncUpdate(); }
void Rack_CuesPopover::CueBusCountChanged() { triggerAsyncUpdate(); }
void Rack_CuesPopover::ActiveChannelChanged (EChannelArea, int) { triggerAsyncUpdate(); }
void Rack_CuesPopover::DeviceListChanged() { ClosePopover(); }

void Rack_CuesPopover::IOTypeChanged (EChannelArea area, int output)
{
    if (area == kAreaOutput && GetMixer()->GetIOType (kAreaOutput, output).equalsIgnoreCase ("CUE"))
        triggerAsyncUpdate();
}
