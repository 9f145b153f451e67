/*
 * Shows and changes the preamp settings of one fixed input, along with the plug-in slot in front
 * of it. UpdateGUI reads the whole state from the mixer and sets each widget from it. The handlers
 * for the knob and switches only write to the mixer and leave the display to the callbacks, which
 * return to UpdateGUI if the input matches. The slot is different: choosing it changes this
 * object's own selection and tells the owner.
 */
#include "inserts/Rack_PreampSection.h"

#include "client/MxClnt_Mixer.h"
#include "inserts/SlotPicture.h"
#include "paint/Rack_Images.h"
#include "window/Rack_Window.h"
#include "window/SetShown.h"

Rack_PreampSection::Rack_PreampSection (Rack_Window& window, Rack_InsertSelectionOwner& ownerToTell,
                                        int inputToShow, int slotToSelect)
    : Rack_Refs (window), Rack_MixerListener (window), owner (ownerToTell), input (inputToShow),
      selected (slotToSelect), gain (window)
{
    gain.setRange (0.0, 1.0);
    gain.addListener (this);
    addAndMakeVisible (gain);

    power.SetBackgrounds (-1, -1, -1, -1);
    for (auto* button : { &source, &cut, &phantom, &pad, &phase, &slot, &power, &choose })
    {
        button->SetOwner (this);
        // power and choose sit inside the slot, so they take clicks in their part of it and move
        // along with it.
        auto* parent = button == &power || button == &choose ? static_cast<juce::Component*> (&slot) : this;
        parent->addAndMakeVisible (button);
    }
    // Comes last, when the range is set and the buttons have their parents.
    UpdateGUI();
}

void Rack_PreampSection::SetEditing (bool shouldEdit)
{
    editing = shouldEdit;
    UpdateGUI();
}

void Rack_PreampSection::resized()
{
    gain.setBounds (0, 0, 240, 40);
    source.setBounds (0, 40, 240, 40);
    phase.setBounds (0, 80, 120, 40);
    cut.setBounds (120, 80, 120, 40);
    phantom.setBounds (0, 120, 120, 40);
    pad.setBounds (120, 120, 120, 40);
    // The section is a grid of 240 by 200 in rows of 40. The next two positions count from the
    // slot's corner, so choose at 200, 0 lies at 200, 160 in the section.
    slot.setBounds (0, 160, 240, 40);
    power.setBounds (0, 0, 40, 40);
    choose.setBounds (200, 0, 40, 40);
}

void Rack_PreampSection::UpdateGUI()
{
    auto* mixer = GetMixer();
    // Hi-Z takes precedence over the input's kind: it replaces the text and disables the button.
    // swapSource makes the same test.
    const bool isHiZ = mixer->GetPreampHiZ (input), hasPlugIn = mixer->HasEffect (kAreaPreamp, input, 0);

    gain.setExtValue (mixer->GetPreampGain (input));
    source.SetButtonText (isHiZ ? juce::String ("Hi-Z") : mixer->GetIOType (kAreaInput, input));
    source.setEnabled (! isHiZ);
    SetShown (cut, mixer->GetPreampLowCut (input));
    SetShown (phase, mixer->GetPreampPhase (input));
    // Enabling comes first because the next line asks isEnabled. A 48V setting that is on in the
    // mixer but not available is thus shown as off. The pad works the same way.
    phantom.setEnabled (mixer->GetPreamp48VEnabled (input));
    SetShown (phantom, phantom.isEnabled() && mixer->GetPreamp48V (input));
    pad.setEnabled (mixer->GetPadEnabled (kAreaPreamp, input));
    SetShown (pad, pad.isEnabled() && mixer->GetPad (kAreaPreamp, input));

    // Without a plug-in the icon stays null and the switch has no picture. With one, the delete
    // icon while editing takes precedence over on and off.
    juce::Drawable* icon = nullptr;
    if (hasPlugIn)
        icon = Rack_Images::getDrawable (editing ? Rack_Resources::delete_icon_svg
                                         : mixer->GetEffectPower (kAreaPreamp, input, 0)
                                             ? Rack_Resources::on_icon_svg
                                             : Rack_Resources::off_icon_svg);
    power.SetDrawables (icon, icon, 8);
    // The slot's picture is drawn in PaintContent, so it changes only with a repaint.
    slot.repaint();
}

void Rack_PreampSection::PaintContent (Rack_Button* button, juce::Graphics& g, juce::Rectangle<int> area,
                                       bool, bool)
{
    if (button == &slot)
        SlotPicture::paint (g, area, *GetWindow(), kAreaPreamp, input, 0);
}

void Rack_PreampSection::buttonClicked (juce::Button* button)
{
    auto* mixer = GetMixer();
    const bool hasPlugIn = mixer->HasEffect (kAreaPreamp, input, 0);

    // The order of the tests matters. A click on a filled slot opens its plug-in, while an empty
    // slot, or the choose button in either case, selects the slot. For power, editing is tested
    // before the on and off switch, so the same click removes the plug-in instead of toggling it.
    if (button == &slot && hasPlugIn)
        GetWindow()->DisplayInsert (kAreaPreamp, input, 0);
    else if (button == &slot || button == &choose)
    {
        // Set before the owner is told, so that GetInsert already gives the new slot if the owner
        // asks.
        selected = 0;
        UpdateGUI();
        owner.InsertSelectionChanged();
    }
    else if (button == &power && editing)
        mixer->ClearEffect (kAreaPreamp, input, 0, true);
    else if (button == &power && hasPlugIn)
        mixer->SetEffectPower (kAreaPreamp, input, 0, ! mixer->GetEffectPower (kAreaPreamp, input, 0), true);
    else if (button == &source)
        swapSource();
    else if (button == &cut)
        mixer->SetPreampLowCut (input, ! mixer->GetPreampLowCut (input));
    else if (button == &phantom)
        mixer->SetPreamp48V (input, ! mixer->GetPreamp48V (input));
    else if (button == &phase)
        mixer->SetPreampPhase (input, ! mixer->GetPreampPhase (input));
    else if (button == &pad)
        mixer->SetPad (kAreaPreamp, input, ! mixer->GetPad (kAreaPreamp, input));
}

/** Between the first two kinds that there are. */
void Rack_PreampSection::swapSource()
{
    // With no list, or fewer than two kinds, there is nothing to swap with.
    const auto* types = GetMixer()->GetIOTypes();
    if (GetMixer()->GetPreampHiZ (input) || types == nullptr || types->size() < 2)
        return;

    const auto first = types->at (0), second = types->at (1),
               current = GetMixer()->GetIOType (kAreaInput, input);
    // With kinds A, B and C, A becomes B and B becomes A, while C is left alone.
    if (current == first || current == second)
        GetMixer()->SetIOType (kAreaInput, input, current == first ? second : first);
}

void Rack_PreampSection::sliderValueChanged (juce::Slider*)
{
    // The knob runs from 0.0 to 1.0, and its position goes to the mixer unscaled.
    GetMixer()->SetPreampGain (input, static_cast<float> (gain.getValue()));
}

//======================================================================================================================
void Rack_PreampSection::RegisterMixerCallbackMethods()
{
    for (auto selector : { kInsertChanged, kPowerChanged, kPadChanged, kPreampGainChanged, kIOTypeChanged,
                           kHiZChanged, kPreamp48VChanged, kPreampLowCutChanged, kPreampPhaseChanged })
        RegisterMixerCallback (selector);
}

void Rack_PreampSection::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PreampSection::updateIfMine (int changedInput)
{
    if (changedInput == input)
        UpdateGUI();
}

void Rack_PreampSection::InsertChanged (EChannelArea area, int channel, int changedSlot)
{
    // Only slot 0 is shown here, so other slots need no refresh.
    if (area == kAreaPreamp && changedSlot == 0)
        updateIfMine (channel);
}

void Rack_PreampSection::PowerChanged (EChannelArea area, int channel, int changedSlot)
{
    InsertChanged (area, channel, changedSlot);
}

void Rack_PreampSection::PadChanged (EChannelArea area, int channel)
{
    // An input can also report a pad under kAreaInput; this section reads and shows the one under
    // kAreaPreamp.
    if (area == kAreaPreamp)
        updateIfMine (channel);
}

void Rack_PreampSection::PreampGainChanged (int changed) { updateIfMine (changed); }
void Rack_PreampSection::IOTypeChanged (EChannelArea, int channel) { updateIfMine (channel); }
void Rack_PreampSection::HiZChanged (int changed) { updateIfMine (changed); }
void Rack_PreampSection::Preamp48VChanged (int changed) { updateIfMine (changed); }
void Rack_PreampSection::PreampLowCutChanged (int changed) { updateIfMine (changed); }
void Rack_PreampSection::PreampPhaseChanged (int changed) { updateIfMine (changed); }
