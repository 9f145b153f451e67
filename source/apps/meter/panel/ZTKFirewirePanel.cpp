/*
 * Builds the FireWire page and keeps it in step with the device info. Initialize makes the
 * controls and fills them at once; later refreshes go through UpdateControlsFromDevices, which
 * reads everything anew and writes it to the boxes, readouts and meters. A user's choice takes the
 * other way: the handler set by onChoice writes it to the device info, then runs the same refresh,
 * so the page shows what was really kept. The map of shown ids links the two ways and stops a
 * refresh from overwriting a choice that is not handled yet.
 */
#include "meter/panel/ZTKFirewirePanel.h"

#include "device-info/ZTK2BusStats.h"
#include "meter/HostSession.h"
#include "meter/panel/ZTKFirewireHelp.h"
#include "meter/window/ZTK2BusBandwidthMeter.h"

namespace Help = ZTKFirewireHelp;

namespace
{
constexpr auto firewire = kZTK2BusFirewire;
// largestShare ends the list of percentages and also caps a typed one.
constexpr int speed800 = 8, largestShare = 85;
constexpr int cannotRunAt800 = 1; // a flag of the bus, for its controller

// The id is both the item's id in the box and the value handed to the device info, so handlers
// need no lookup. It must not be 0, which a juce::ComboBox uses for no selection.
struct Choice
{
    const char* text;
    int id;
};
constexpr Choice speeds[] = { { "400", 4 }, { "800", speed800 } };
constexpr Choice bufferings[] = { { "Normal", 1 }, { "Safeguard", 2 } };
constexpr Choice sampleRates[] = { { "44.1kHz", 44100 }, { "48kHz", 48000 },     { "88.2kHz", 88200 },
                                   { "96kHz", 96000 },   { "176.4kHz", 176400 }, { "192kHz", 192000 } };

// Count is deduced from the table, so a row can be added without a change here.
template <size_t Count>
void addChoices (juce::ComboBox& box, const Choice (&choices)[Count])
{
    for (const auto& choice : choices)
        box.addItem (choice.text, choice.id);
}

void show (juce::Label& label, const juce::String& text) { label.setText (text, juce::dontSendNotification); }
} // namespace

// Changes are reported from here on, even before Initialize. The callback only runs the controller
// check, which touches no control.
ZTKFirewirePanel::ZTKFirewirePanel() { AddDeviceChangeListener (this); }
ZTKFirewirePanel::~ZTKFirewirePanel() { RemoveDeviceChangeListener (this); }

bool ZTKFirewirePanel::Initialize()
{
    for (auto* group : std::initializer_list<juce::Component*>{ &infoGroup, &firewireGroup, &calculatorGroup,
                                                                &meteringGroup })
        addAndMakeVisible (group);
    createFirewireControls();
    createCalculatorControls();
    createMeters();

    // The refresh dereferences the control pointers without a test, so it has to come after the
    // three create methods.
    UpdateControlsFromDevices (ZTK2InfoRef().get());
    CheckForShittyFirewireController();
    return true;
}

// Readout and caption get the same help text, so it appears whichever of them the mouse is over.
// "N/A" stands until a refresh writes a value.
ZTKBezeledLabel& ZTKFirewirePanel::addReadout (ZTKControlGroup& group, const char* name,
                                               const char* captionName, const char* captionText,
                                               const char* help)
{
    auto& readout = group.add<ZTKBezeledLabel> (name, "N/A");
    readout.setJustificationType (juce::Justification::centred);
    infoGroup.SetInfoTextForControl (readout, help);
    infoGroup.SetInfoTextForControl (group.add<ZTKCaption> (captionName, captionText, readout), help);
    return readout;
}

void ZTKFirewirePanel::createFirewireControls()
{
    auto& group = firewireGroup;
    linkSpeedLabel = &addReadout (group, "Current Link Speed Text", "Current Link Speed Label",
                                  "Current Link Speed:", Help::linkSpeed);

    targetSpeedCombo = &group.add<ZTKComboBox> ("Target Link Speed Text", "Target Link Speed:", &infoGroup,
                                                Help::targetSpeed);
    addChoices (*targetSpeedCombo, speeds);
    onChoice (*targetSpeedCombo, [this] { changeTargetSpeed(); });

    bufferingCombo = &group.add<ZTKComboBox> ("Buffering", "Buffering:", &infoGroup, Help::buffering);
    addChoices (*bufferingCombo, bufferings);
    onChoice (*bufferingCombo,
              [this] { ZTK2InfoRef()->SetFirewireLatency ((uint32_t) bufferingCombo->getSelectedId()); });

    bandwidthSpinner = &group.add<ZTKSpinner> ("ZTK-2 FireWire Bandwidth Allocation combo");
    bandwidthSpinner->setJustificationType (juce::Justification::centred);
    bandwidthSpinner->setColour (juce::ComboBox::textColourId, juce::Colours::springgreen);
    // The id is the percentage itself, so a picked item gives the share directly; typed text that
    // matches no item gives 0, which changeBandwidth handles.
    for (int percent = 1; percent <= largestShare; ++percent)
        bandwidthSpinner->addItem (juce::String (percent) + "%", percent);
    onChoice (*bandwidthSpinner, [this] { changeBandwidth(); });
    infoGroup.SetInfoTextForControl (*bandwidthSpinner, Help::bandwidth);
    infoGroup.SetInfoTextForControl (group.add<ZTKCaption> ("ZTK-2 FireWire Bandwidth Allocation Label",
                                                            "ZTK Bandwidth Allocation:", *bandwidthSpinner),
                                     Help::bandwidth);
}

void ZTKFirewirePanel::createCalculatorControls()
{
    maxPluginsLabel = &addReadout (calculatorGroup, "Maximum Stereo Plugins", "Max Stereo Plug-Ins",
                                   "Max Stereo Plug-Ins:", Help::maxPlugins);
    sampleRateCombo =
        &calculatorGroup.add<ZTKComboBox> ("Sample Rate To Calculate Plug-In Count",
                                           "At the following sample rate:", &infoGroup, Help::sampleRate);
    addChoices (*sampleRateCombo, sampleRates);
    // The handler only remembers the rate. The refresh that onChoice runs next works out the new
    // plug-in count.
    onChoice (*sampleRateCombo, [this] { calculatorSampleRate = sampleRateCombo->getSelectedId(); });
}

void ZTKFirewirePanel::createMeters()
{
    usedByPluginsLabel = &addReadout (meteringGroup, "Used by ZTK Text", "Bandwidth Used by ZTK Text",
                                      "Used by ZTK:", Help::usedByPlugins);
    usedByOthersLabel =
        &addReadout (meteringGroup, "Bandwidth Used by Others Text", "Bandwidth Used by Others Text",
                     "Used by other devices:", Help::usedByOthers);
    usedByOthersLabel->setColour (juce::Label::textColourId, juce::Colours::orange);
    // Both meters are made whatever the number of busses, so the refresh can use them untested;
    // DisplayBandwidthMeters hides the second.
    bus1Meter = &addBusMeter (0);
    bus2Meter = &addBusMeter (1);
}

ZTK2BusBandwidthMeterComp& ZTKFirewirePanel::addBusMeter (int bus)
{
    // Busses count from 0 in the code and from 1 on the page: bus 0 is captioned "Bus 1", and its
    // help text gets the 1 too.
    const auto caption = "Bus " + juce::String (bus + 1);
    auto& meter = meteringGroup.add<ZTK2BusBandwidthMeterComp> (caption + " Meter", caption, firewire, bus);
    infoGroup.SetInfoTextForControl (meter, juce::String::formatted (Help::busMeter, bus + 1));
    return meter;
}

//======================================================================================================================
void ZTKFirewirePanel::select (juce::ComboBox& box, int id)
{
    const auto [entry, isNew] = shown.emplace (&box, id);
    if (isNew || entry->second != id)
        box.setSelectedId (id, juce::dontSendNotification);
    entry->second = id;
}

void ZTKFirewirePanel::onChoice (juce::ComboBox& box, std::function<void()> apply)
{
    box.onChange = [this, &box, apply = std::move (apply)]
    {
        apply();
        // Without its entry the box is written again by the refresh below, even if the device info
        // still has the old id. A choice that was not taken thus jumps back.
        shown.erase (&box);
        UpdateControlsFromDevices (ZTK2InfoRef().get());
    };
}

bool ZTKFirewirePanel::UpdateControlsFromDevices (CZTK2Info* info)
{
    bus1Meter->Update (info);
    bus2Meter->Update (info);

    const ZTK2BusStats buses (firewire, info);
    // Kept in a member because resized lays out the meters without asking the devices. No bus at
    // all also counts as one meter.
    meterCount = buses.NumBusses() > 1 ? 2 : 1;
    DisplayBandwidthMeters();

    // Stands before the early return because buffering is shown even without a bus.
    select (*bufferingCombo, (int) info->FirewireLatency());
    const auto maximum = buses.GetBandwidthMaximum (-1), allocated = buses.GetBandwidthAllocated (-1);
    // A maximum of 0 must leave here, as the allocated share is divided by it further down.
    if (maximum == 0)
    {
        showNoBus();
        return true;
    }

    bool isHostOpen = false;
    FindHostSession (*info, isHostOpen);
    setEditable (! isHostOpen);

    const auto share = info->GetMaximumUsableBusBandwidth (firewire, 0);
    const auto driverRate = isHostOpen ? (int) info->SampleRate() : 0;
    // An open host's rate wins unless it is 0. calculatorSampleRate is not touched, so the user's
    // own choice comes back when the host closes.
    const int rate = driverRate != 0 ? driverRate : calculatorSampleRate;
    const auto perPlugin = info->AssumedBandwidthPerPlugin ((uint32_t) rate);
    // With a host open the bandwidth is what is allocated, otherwise the permitted share of the
    // maximum. A maximum of 50000 and a share of 80 give 80 * 500 = 40000; at 1000 per plug-in
    // that makes 40. If the need per plug-in is 0, the count is 0 in the warning colour.
    const auto total = isHostOpen ? allocated : share * (maximum / 100);
    show (*maxPluginsLabel, juce::String (perPlugin > 0 ? total / perPlugin : 0));
    maxPluginsLabel->setColour (
        juce::Label::textColourId,
        findColour (perPlugin > 0 ? ZTKLookAndFeel::accentColourId : ZTKLookAndFeel::warningColourId));
    select (*sampleRateCombo, rate);

    uint32_t speed = 0;
    info->GetMaximumBusSpeed (firewire, &speed);
    select (*targetSpeedCombo, (int) speed);
    // Adding 0.5 before the cast rounds to the nearest percent: 2 of 3 gives 66.67, then 67.17,
    // shown as 67.
    select (*bandwidthSpinner, isHostOpen ? (int) ((double) allocated / maximum * 100 + 0.5) : (int) share);

    show (*linkSpeedLabel, buses.GetBusSpeedsString());
    show (*usedByPluginsLabel, buses.GetComsumedPercentagesString());
    show (*usedByOthersLabel, buses.GetReservedPercentagesString());
    return true;
}

// Id 0 clears a box and is recorded as shown, so the real id counts as a change when a bus
// returns. setEditable then sets the enabled state again.
void ZTKFirewirePanel::showNoBus()
{
    bandwidthSpinner->setEditableText (false);
    for (auto* box :
         std::initializer_list<juce::ComboBox*>{ bandwidthSpinner, targetSpeedCombo, sampleRateCombo })
    {
        box->setEnabled (false);
        select (*box, 0);
    }
    for (auto* label : { linkSpeedLabel, maxPluginsLabel, usedByPluginsLabel, usedByOthersLabel })
        show (*label, {});
}

void ZTKFirewirePanel::setEditable (bool editable)
{
    bandwidthSpinner->setEditableText (editable);
    for (auto* box : std::initializer_list<juce::ComboBox*>{ bandwidthSpinner, targetSpeedCombo,
                                                             sampleRateCombo, bufferingCombo })
        box->setEnabled (editable);
}

//======================================================================================================================
void ZTKFirewirePanel::changeBandwidth()
{
    const ZTK2InfoRef info;
    int percent = bandwidthSpinner->getSelectedId();
    // No item matches the text, so it was typed. "12" gives 12 and "90%" is cut to 85; "abc" or
    // "0" gives no positive number, and the share now set for bus 0 is used instead.
    if (percent == 0)
    {
        const int typed = bandwidthSpinner->getText().getIntValue();
        percent = typed > 0 ? juce::jmin (typed, largestShare)
                            : (int) info->GetMaximumUsableBusBandwidth (firewire, 0);
    }

    const ZTK2BusStats buses (firewire, info.get());
    // The page has one share for all busses, so it is written to each.
    for (int i = 0; i < buses.NumBusses(); ++i)
    {
        const auto bus = buses.GetBusInfo (i);
        info->SetMaximumUsableBusBandwidth (bus.type, bus.busID, (uint32_t) percent);
    }
}

void ZTKFirewirePanel::changeTargetSpeed()
{
    // Must come before the check, which reads the speed back from the device info.
    ZTK2InfoRef()->SetMaximumBusSpeed (firewire, (uint32_t) targetSpeedCombo->getSelectedId());
    CheckForShittyFirewireController();
}

void ZTKFirewirePanel::CheckForShittyFirewireController()
{
    const ZTK2InfoRef info;
    // Starts at 0, so a call that leaves it unset ends in no warning.
    uint32_t speed = 0;
    info->GetMaximumBusSpeed (firewire, &speed);
    if (speed < speed800)
        return;

    const ZTK2BusStats buses (firewire, info.get());
    for (int i = 0; i < buses.NumBusses(); ++i)
        if ((buses.GetBusInfo (i).flags & cannotRunAt800) != 0)
            return ShowWarning (
                "ZTK-2 FireWire info",
                "One or more ZTK-2 devices is connected to a FireWire bus controller that has issues "
                "running at FW800 speed.\n\nDevices on problematic busses will run at FW400 speed "
                "regardless of the Target Link Speed setting.");
}

//======================================================================================================================
void ZTKFirewirePanel::DisplayBandwidthMeters()
{
    // A single meter sits at 57 without a caption; two sit at 28 and 69, each taller by the room
    // for its caption.
    constexpr int x = 245, width = 253, height = 13, heightWithCaption = 25;
    const bool areTwo = meterCount == 2;
    for (auto* meter : { bus1Meter, bus2Meter })
        meter->showCaption (areTwo);
    bus1Meter->setBounds (x, areTwo ? 28 : 57, width, areTwo ? heightWithCaption : height);
    bus2Meter->setBounds (x, 69, width, heightWithCaption);
    bus2Meter->setVisible (areTwo);
}

void ZTKFirewirePanel::resized()
{
    // Positions are relative to the group that holds the control, so all three groups can share
    // these rows and columns. Initialize must have run, since the control pointers are used
    // untested.
    constexpr int upperRow = 21, lowerRow = 65, rowHeight = 33;
    constexpr int left = 130, right = 400, labelWidth = 90, boxWidth = 100;

    const int width = getWidth();
    firewireGroup.setBounds (0, 8, width, 110);
    linkSpeedLabel->setBounds (left, upperRow, labelWidth, rowHeight);
    targetSpeedCombo->setBounds (right, upperRow, boxWidth, rowHeight);
    bufferingCombo->setBounds (left, lowerRow, boxWidth, rowHeight);
    bandwidthSpinner->setBounds (right, lowerRow, boxWidth, rowHeight);

    // Groups are stacked 8 apart: 8 + 110 + 8 = 126, 126 + 65 + 8 = 199, 199 + 110 + 8 = 317.
    // Changing one height moves all those below it.
    calculatorGroup.setBounds (0, 126, width, 65);
    maxPluginsLabel->setBounds (left, upperRow, labelWidth, rowHeight);
    sampleRateCombo->setBounds (right, upperRow, boxWidth, rowHeight);

    meteringGroup.setBounds (0, 199, width, 110);
    usedByPluginsLabel->setBounds (left, upperRow, labelWidth, rowHeight);
    usedByOthersLabel->setBounds (left, lowerRow, labelWidth, rowHeight);
    DisplayBandwidthMeters();

    infoGroup.setBounds (0, 317, width, getHeight() - 317);
}
