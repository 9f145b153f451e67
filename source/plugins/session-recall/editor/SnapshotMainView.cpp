/*
 * Shows the console's monitor output as a knob, two meters and switches, and sends the user's
 * changes back. Values arrive one by one through PropertyChangedCallback or together through
 * UpdateDisplay, and both hand them to show, which sets the controls and remembers mute, mono, dim
 * and the alternative monitor. From these UpdateGainDisplayMode picks the one visible knob out of
 * eight stacked in the same place, and a timer makes it flash. While the mouse holds that knob,
 * incoming knob positions and knob swaps are ignored, so sliderDragEnded fetches the levels again.
 */
#include "editor/SnapshotMainView.h"

#include "editor/EditorImages.h"
#include "editor/SnapshotEditorComponent.h"
#include "look/ZTKPictures.h"

using namespace DMixer;

namespace
{
/** Two for each state of the monitor: the bright one, and the dim one that it flashes with. */
enum KnobPair
{
    normalKnob = 0,
    alt1Knob = 2,
    alt2Knob = 4,
    mutedKnob = 6
};

// The order is tied to KnobPair, whose values are row numbers here: alt2Knob is 4, the bright
// yellow strip, and 4 + 1 is its dim twin.
constexpr struct
{
    const char *name, *strip;
} knobRows[] = { { "normal gain slider", "knob_monitor_green_png" },
                 { "normal gain slider dim", "knob_monitor_green_dim_png" },
                 { "alt 1 gain slider", "knob_monitor_amber_png" },
                 { "alt 1 gain slider dim", "knob_monitor_amber_dim_png" },
                 { "alt 2 gain slider", "knob_monitor_yellow_png" },
                 { "alt 2 gain slider dim", "knob_monitor_yellow_dim_png" },
                 { "muted gain slider", "knob_monitor_red_png" },
                 { "muted gain slider dim", "knob_monitor_red_dim_png" } };

constexpr int knobX = 274, knobY = 12, knobWidth = 77, knobHeight = 87;
// About 1/48, so the range from 0 to 1 has 48 steps.
constexpr double knobStep = 0.020833;
// The resting level for the meters lies below the bottom of their scale, so they stay dark; the
// last value is where the label changes to "-INF".
constexpr float lowestMeter = -53, silentMeter = -77, silence = -96;
constexpr int blinkMs = 500;

/** What this program has the console do: 3 is the plug-in, 2 the mixer engine, 0x5000 "show the console". */
constexpr std::uint64_t showConsole = 0x0302000000005000;

constexpr Property outputProperties[] = {
    kPropMute,           kPropMixToMono,      kPropDimOn,          kPropCRMonitorLevelTapered,
    kPropCRMonitorLevel, kPropMeterLevel,     kPropMeterLevel2,    kPropMeterClip,
    kPropMeterClip2,     kPropMeterPeakLevel, kPropMeterPeakLevel2
};

constexpr auto halfLitText = "Another open song has the mixer. Click to hear this one's mix again.";

// -12.34 becomes "-12.3 dB", while -96 and everything below it becomes "-INF".
juce::String levelText (float dB)
{
    return dB <= silence ? juce::String ("-INF") : juce::String (dB, 1) + " dB";
}
void setPictures (juce::ImageButton& button, const char* normal, const char* on)
{
    // The "on" picture goes in as the pressed one, which ImageButton also draws while the button
    // is toggled on. The empty picture for the mouse being over it falls back to the normal one.
    button.setImages (false, false, true, EditorImages::get (normal), 1.0f, {}, {}, 1.0f, {},
                      EditorImages::get (on), 1.0f, {});
}
} // namespace

SnapshotMainView::SnapshotMainView (CMxObject* monitorOutput, SnapshotJuceFilter& processor)
    : filter (processor)
{
    setSize (SnapshotEditorComponent::width, SnapshotEditorComponent::height);

    const struct
    {
        juce::ImageButton& button;
        const char *normal, *on;
        int x;
        bool isToggle;
    } buttons[] = { { sync, "switch_sync_png", "switch_sync_on_png", 12, true },
                    { open, "switch_vidurev_open_png", "switch_vidurev_open_on_png", 64, false },
                    { mono, "switch_mono_png", "switch_mono_on_png", 367, true },
                    { mute, "switch_mute_png", "switch_mute_on_png", 408, true } };
    for (const auto& row : buttons)
    {
        setPictures (row.button, row.normal, row.on);
        row.button.setClickingTogglesState (row.isToggle);
        row.button.setBounds (row.x, 55, 40, 40);
        row.button.addListener (this);
        addAndMakeVisible (row.button);
    }

    // All the knobs share the same bounds and start hidden; UpdateGainDisplayMode makes one of
    // them visible.
    for (const auto& row : knobRows)
    {
        int size = 0;
        const auto* data = SnapshotEditorResources::getNamedResource (row.strip, size);
        auto& knob = *knobs.emplace_back (std::make_unique<juce::FilmStripKnob> (
            row.name, new juce::Filmstrip (data, size, knobWidth, knobHeight)));
        knob.setRange (0, 1, knobStep);
        knob.setTextValueSuffix (" dB");
        knob.setChangeOnMouseDown (true);
        knob.setBounds (knobX, knobY, knobWidth, knobHeight);
        knob.addListener (this);
        addChildComponent (knob);
    }

    gainLabel.setFont (juce::Font (ZTKPictures::typeface ("trade_gothic_bold_no__2")).withHeight (12.0f));
    gainLabel.setJustificationType (juce::Justification::centred);
    gainLabel.setColour (juce::Label::textColourId, juce::Colours::white);
    // The label overlaps the lower edge of the knob, so clicks have to pass through it to reach
    // the knob.
    gainLabel.setInterceptsMouseClicks (false, false);
    gainLabel.setBounds (272, 84, 77, 15);
    addAndMakeVisible (gainLabel);

    for (int side = 0; side < 2; ++side)
    {
        auto& meter = meters[side];
        meter = std::make_unique<ZTKRackStyleMeter> (side == 0 ? "Master Meter Left" : "Master Meter Right",
                                                     monitorOutput, lowestMeter, 0.0f);
        meter->setBounds (side == 0 ? 131 : 159, 15, 16, 76);
        addAndMakeVisible (*meter);
    }

    // This has to come after the knobs and meters are made, because it ends in UpdateDisplay,
    // which uses both without checking that they exist.
    ConnectToMixer (monitorOutput);
    startTimer (blinkMs);
}

SnapshotMainView::~SnapshotMainView() = default;

//======================================================================================================================
void SnapshotMainView::ConnectToMixer (CMxObject* output)
{
    MixerBlockComponent::ConnectToMixer (output);
    parentMixer = output != nullptr ? output->ParentOfType (kMixer) : nullptr;
    if (output != nullptr)
        for (const auto property : outputProperties)
            AddPropertyChangedCallback (property);
    // The choice of monitor belongs to the mixer and not to the output, so it needs a subscription
    // of its own on the parent.
    if (parentMixer != nullptr)
        AddPropertyChangedCallback (kPropAltMonSelection, parentMixer);
    UpdateDisplay();
}

void SnapshotMainView::DisconnectFromMixer()
{
    RemovePropertyChangeListeners();
    parentMixer = nullptr;
    MixerBlockComponent::ConnectToMixer (nullptr);
    // Output and parent are both gone by now, so this puts every control in its rest position.
    UpdateDisplay();
}

void SnapshotMainView::SetSyncVidurevOnLoad (bool on, bool isMixerElsewhere)
{
    sync.setToggleState (on, juce::dontSendNotification);
    const bool half = on && isMixerElsewhere;
    // The pictures and the tooltip change only when the half-lit state does. The toggle state
    // above is set in every case, since it can change alone.
    if (std::exchange (isHalfLit, half) == half)
        return;
    setPictures (sync, "switch_sync_png", isHalfLit ? "switch_sync_half_png" : "switch_sync_on_png");
    sync.setTooltip (isHalfLit ? halfLitText : "");
}

void SnapshotMainView::UpdateDisplay()
{
    const bool isBound = GetDefaultObject() != nullptr;
    for (const auto property : outputProperties)
    {
        // A new value for each property: without an output the switches get it as it was made, the
        // levels get -96 and the other floats -77.
        PropValue value;
        if (isBound)
            GetProperty (property, value);
        else if (property == kPropCRMonitorLevel || property == kPropCRMonitorLevelTapered)
            value.SetFloat (silence);
        else if (g_PropertyDescriptions[property].type == kPTFloat)
            value.SetFloat (silentMeter);
        show (property, value);
    }
    // Read separately, because this property is not in the output's list.
    alternative = parentMixer != nullptr ? parentMixer->GetInt (kPropAltMonSelection) : 0;
    UpdateGainDisplayMode (false);
}

void SnapshotMainView::PropertyChangedCallback (Property property, const PropValue& value, void*)
{
    show (property, value);
    constexpr Property choosing[] = { kPropMute, kPropMixToMono, kPropAltMonSelection, kPropDimOn };
    // Only these four affect which knob is seen. Levels and meter values, which also come through
    // here, leave the choice alone.
    if (std::find (std::begin (choosing), std::end (choosing), property) != std::end (choosing))
        UpdateGainDisplayMode (false);
}

void SnapshotMainView::show (Property property, const PropValue& value)
{
    // Only exactly 1 counts as on; any other number is off.
    const bool isOn = value.GetInt() == 1;
    switch (property)
    {
        case kPropMute:
            return mute.setToggleState (isMuted = isOn, juce::dontSendNotification);
        case kPropMixToMono:
            return mono.setToggleState (isMono = isOn, juce::dontSendNotification);
        case kPropDimOn:
            isDimmed = isOn;
            return;
        case kPropAltMonSelection:
            alternative = value.GetInt();
            return;
        case kPropCRMonitorLevel:
            // The label takes the level in dB, while the knobs take the tapered one, which is the
            // only case that leaves the switch with break and reaches the code below.
            return gainLabel.setText (levelText (value.GetFloat()), juce::dontSendNotification);
        case kPropMeterLevel:
        case kPropMeterLevel2:
            // The comparison gives 0 or 1, which is the index of the left or right meter.
            return meters[property == kPropMeterLevel2]->SetLevel (value.GetFloat());
        case kPropMeterPeakLevel:
        case kPropMeterPeakLevel2:
            return meters[property == kPropMeterPeakLevel2]->SetPeakLevel (value.GetFloat());
        case kPropMeterClip:
        case kPropMeterClip2:
            return meters[property == kPropMeterClip2]->SetClipped (isOn);
        case kPropCRMonitorLevelTapered:
            break;
        default:
            return;
    }

    // While a hand is on the knob, what comes back is older than what it shows.
    if (gain != nullptr && gain->isMouseButtonDown())
        return;
    // The hidden knobs move along, so that a swap to another picture does not make the level seem
    // to jump. The resting value of -96 is clamped to 0 by the range of the slider.
    for (auto& knob : knobs)
        knob->setValue (value.GetFloat(), juce::dontSendNotification);
    // Read back from a knob and not taken from the value, because the slider snaps to its steps:
    // 0.51 becomes 24 steps, 0.499992. sliderValueChanged compares with the snapped number.
    shownLevel = knobs.front()->getValue();
}

void SnapshotMainView::UpdateGainDisplayMode (bool blink)
{
    if (gain != nullptr && gain->isMouseButtonDown())
        return; // the hand would go on turning a knob that nobody sees

    // Mute wins over the alternative monitors, and a selection other than 1 or 2 shows the normal
    // knob. With mute on and blink set, the index is 6 + 1 = 7, the dim red strip.
    int chosen = normalKnob;
    if (isMuted)
        chosen = mutedKnob;
    else if (alternative == 1 || alternative == 2)
        chosen = alternative == 1 ? alt1Knob : alt2Knob;
    if (GetDefaultObject() == nullptr)
        blink = false;

    auto* next = knobs[(size_t) (chosen + (blink ? 1 : 0))].get();
    // Most calls find the right knob already in place and stop here. At the first call gain is
    // still null, so the visibility is set.
    if (std::exchange (gain, next) == next)
        return;
    for (auto& knob : knobs)
        knob->setVisible (knob.get() == gain);
}

void SnapshotMainView::timerCallback()
{
    // Mono or dim makes the knob alternate between bright and dim every 500 ms, a full cycle per
    // second. Mute alone changes the colour and does not flash.
    UpdateGainDisplayMode (blinkPhase && (isMono || isDimmed));
    blinkPhase = ! blinkPhase;
}

//======================================================================================================================
void SnapshotMainView::buttonClicked (juce::Button* button)
{
    if (button == &sync)
    {
        // The click has already toggled the switch off by itself, so it is set back to on before
        // anyone reads it.
        if (isHalfLit)
            sync.setToggleState (true, juce::dontSendNotification); // it gets the mixer back
        // The editor copies the switch into the filter during this call. It must stay synchronous
        // and ahead of incDirtyState, or a host that saves at once would store the old setting.
        sendSynchronousChangeMessage(); // some hosts save as soon as they are told
        filter.incDirtyState();
    }
    else if (button == &open)
    {
        if (auto* root = DMixer::GetRoot())
            root->SetInt64 (kPropAppCommand, showConsole);
    }
    else if (button == &mono)
    {
        // The button has toggled before its listeners are called, so its state is already the
        // wanted one.
        SetBoolProperty (kPropMixToMono, mono.getToggleState(), true);
    }
    else if (button == &mute)
    {
        SetBoolProperty (kPropMute, mute.getToggleState(), true);
        UpdateGainDisplayMode (false);
    }
}

/** The console may have a newer level than the hand: nobody else says it again. */
void SnapshotMainView::sliderDragEnded (juce::Slider*)
{
    // show and UpdateGainDisplayMode both held back during the drag, so the levels are fetched
    // anew and the knob is chosen again.
    if (GetDefaultObject() != nullptr)
        for (const auto property : { kPropCRMonitorLevel, kPropCRMonitorLevelTapered })
        {
            PropValue value;
            GetProperty (property, value);
            show (property, value);
        }
    UpdateGainDisplayMode (false);
}

/** A press alone also calls this, with the nearest step to the level that the console has. */
void SnapshotMainView::sliderValueChanged (juce::Slider* slider)
{
    // Without the second test, a mere press would send the snapped step and shift the console's
    // level, for example from 0.51 to 0.499992.
    if (slider != gain || slider->getValue() == shownLevel)
        return;

    shownLevel = slider->getValue();
    // No notification here, or setting the other knobs would bring further calls to this listener.
    // They follow so that a later swap shows the same level.
    for (auto& knob : knobs)
        knob->setValue (shownLevel, juce::dontSendNotification);
    SetFloatProperty (kPropCRMonitorLevelTapered, (float) shownLevel, true);
}
