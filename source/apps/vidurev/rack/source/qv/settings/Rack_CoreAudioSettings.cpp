#include "settings/Rack_CoreAudioSettings.h"

#include "client/MxClnt_Mixer.h"
#include "monitor/Rack_RoutePresetsPopover.h"
#include "monitor/Rack_RoutesListBox.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_SilkScreen.h"
#include "settings/FileName.h"
#include "settings/MayInterruptAudio.h"
#include "settings/ShowChoices.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_GetStringDialog.h"
#include "widgets/Rack_Question.h"
#include "widgets/Rack_StaticText.h"
#include "window/AddOwned.h"
#include "window/Rack_Window.h"

namespace
{
const std::vector<Choice> channelCounts{
    { "8", 8 }, { "16", 16 }, { "32 (PT Mode)", 32 }, { "64", 64 }, { "128", 128 }
};
} // namespace

Rack_CoreAudioSettings::Side Rack_CoreAudioSettings::addSide (const char* name)
{
    const auto addTitle = [this] (const char* text)
    { return CreateStaticText (text, juce::Justification::centred, nullptr); };
    const auto addDivider = [this] { return &AddOwned<Rack_Background> (*this, "Vertical-Divider"); };

    Side side{ addTitle (name),
               { addTitle ("CH"), addTitle ("DEVICE"), addTitle (name), addTitle ("CUSTOM NAME") },
               { addDivider(), addDivider(), addDivider() } };
    side.title->SetFontInfoID ("Settings-Section-Header-Static-Text");
    return side;
}

Rack_CoreAudioSettings::Rack_CoreAudioSettings (Rack_Window& window)
    : Rack_SettingsBase (window), modeLabel (*CreateSilkScreen ("MODE")), mode (*CreateComboBox()),
      presetsLabel (*CreateSilkScreen ("I/O PRESETS")), presets (*CreateButton ({})),
      save (*CreateButton ("SAVE")), inputsLabel (*CreateSilkScreen ("# INPUTS")),
      inputCount (*CreateComboBox()), outputsLabel (*CreateSilkScreen ("# OUTPUTS")),
      outputCount (*CreateComboBox()), editLabel (*CreateSilkScreen ("EDIT")),
      cascade (*CreateButton ("CASCADE")),
      header (AddOwned<Rack_Background> (*this, "Core-Audio-Setup-Header")),
      middle (AddOwned<Rack_Background> (*this, "Vertical-Divider")), inputs (addSide ("INPUTS")),
      outputs (addSide ("OUTPUTS")), routes (AddOwned<Rack_RoutesListBox> (*this, window))
{
    updateAll();
}

void Rack_CoreAudioSettings::RegisterMixerCallbackMethods()
{
    for (const auto selector :
         { kNumRoutesChanged, kUsingDefaultRoutesChanged, kRoutesPresetChanged, kRoutesPresetDirtyChanged })
        RegisterMixerCallback (selector);
}

void Rack_CoreAudioSettings::SelectionChanged()
{
    resetPaths();
    updateAll();
    routes.SelectionChanged();
    resized();
}

//======================================================================================================================
void Rack_CoreAudioSettings::showCount (Rack_ComboBox& box, EChannelArea area)
{
    const auto count = GetMixer()->GetNumRoutes (area);
    const auto isListed = std::any_of (channelCounts.begin(), channelCounts.end(),
                                       [count] (const Choice& choice) { return choice.id == count; });
    box.setTextWhenNothingSelected (juce::String (count));
    ShowChoices (box, channelCounts, isListed ? count : 0);
}

void Rack_CoreAudioSettings::updateAll()
{
    auto& mixer = *GetMixer();
    const auto isDefault = mixer.ioMapUsingDefault.Get();
    const auto& name = mixer.ioMapPreset.Get();

    ShowChoices (mode, { { "Default", 1 }, { "Custom", 2 } }, isDefault ? 1 : 2);
    showCount (inputCount, kAreaInput);
    showCount (outputCount, kAreaOutput);

    const auto isChanged = ! isDefault && name.isNotEmpty() && mixer.ioMapPresetDirty.Get();
    presets.SetButtonInfoID (isChanged ? "Combo-Box-Italic" : "Combo-Box");
    presets.SetButtonText (isDefault ? "Automatic" : name.isEmpty() ? "(Untitled)" : name);
}

void Rack_CoreAudioSettings::comboBoxChanged (juce::ComboBox* box)
{
    const auto mayChange = box == &mode ? MayInterruptRecording : MayInterruptAudio;
    if (! mayChange (*this, "I/O Configuration", "I/O configuration"))
        return updateAll();
    if (box == &mode)
        return (void) GetMixer()->ioMapUsingDefault.Set (box->getSelectedId() == 1, true);

    const MxClnt_StRecordUndo oneStep (*GetMixer()); // with leaving the default map
    GetMixer()->SetNumRoutes (box == &inputCount ? kAreaInput : kAreaOutput, box->getSelectedId());
}

void Rack_CoreAudioSettings::buttonClicked (juce::Button* button)
{
    if (button == &cascade)
    {
        cascade.setToggleState (! cascade.getToggleState(), juce::dontSendNotification);
        routes.SetCascade (cascade.getToggleState());
    }
    else if (button == &presets)
        openPresets();
    else if (button == &save)
        juce::MessageManager::callAsync (
            [self = juce::Component::SafePointer<Rack_CoreAudioSettings> (this)]
            {
                if (self != nullptr)
                    self->saveAs();
            });
}

void Rack_CoreAudioSettings::openPresets()
{
    if (! MayInterruptAudio (*this, "I/O PRESETS", "preset"))
        return;

    Rack_RoutePresetsPopover::show (*GetWindow(), &presets, this);
    presets.SetShowOutline (true);
}

void Rack_CoreAudioSettings::PopoverClosed (Rack_Popover*) { presets.SetShowOutline (false); }

void Rack_CoreAudioSettings::saveAs()
{
    const juce::Component::SafePointer<juce::Component> self (this);
    auto name = GetMixer()->ioMapPreset.Get();
    if (name.isEmpty())
        name = "Untitled";

    if (! Rack_GetStringDialog::get (GetWindow(), "SAVE", "I/O PRESET", name, canBeFileName)
        || self == nullptr)
        return;

    const auto& stored = GetMixer()->ioMapPreset.GetPossibleValues();
    const std::vector<juce::String> answers{ "CANCEL", "OVERWRITE" };
    if (std::find (stored.begin(), stored.end(), name) != stored.end()
        && Rack_Question::ask (GetWindow(), "Overwrite Route Preset",
                               "The preset file \"" + name
                                   + "\" already exists.  Would you like to overwrite it?",
                               &answers, 0)
               != 1)
        return;

    if (self != nullptr)
        GetMixer()->SaveRoutesAsPreset (name);
}

//======================================================================================================================
void Rack_CoreAudioSettings::layoutSide (const Side& side, int x, int y, int width)
{
    constexpr int columnStarts[] = { 0, 40, 135, 212 };

    side.title->setBounds (x, y, width, 30);
    for (int i = 0; i < 4; ++i)
    {
        const auto end = i < 3 ? columnStarts[i + 1] : width;
        side.columns[i]->setBounds (x + columnStarts[i], y + 31, end - columnStarts[i], 25);
        if (i > 0)
            side.dividers[i - 1]->setBounds (x + columnStarts[i] - 1, y + 30, 2, 25);
    }
}

void Rack_CoreAudioSettings::resized()
{
    const auto placeNarrow = [this] (Rack_SilkScreen& label, juce::Component& view, int x, int y)
    {
        ResizeSilkScreenAndView (&label, &view, x, y, true);
        label.setSize (label.getWidth() - 60, label.getHeight());
        view.setSize (view.getWidth() - 60, view.getHeight());
        return label.getRight() + 4;
    };

    const auto right = placeNarrow (modeLabel, mode, 10, 10);
    presets.setBounds (right + 10, 26, 120, 40);
    save.setBounds (right + 134, 26, 80, 40);
    presetsLabel.setBounds (right, 10, 220, 60);

    // In a narrow window the rest goes below.
    constexpr int restWidth = 3 * 104;
    const bool isNarrow = right + 224 + restWidth > getWidth();
    int x = isNarrow ? 10 : right + 224;
    const int y = isNarrow ? 80 : 10, top = y + 70;
    x = placeNarrow (inputsLabel, inputCount, x, y);
    x = placeNarrow (outputsLabel, outputCount, x, y);
    placeNarrow (editLabel, cascade, x, y);

    const int half = (getWidth() - 20) / 2, scrollBar = GetRackLookAndFeel()->getDefaultScrollbarWidth() / 2;
    layoutSide (inputs, 10, top, half - scrollBar);
    layoutSide (outputs, half - scrollBar + 10, top, half + scrollBar);
    header.setBounds (10, top, 2 * half, 55);
    middle.setBounds (outputs.title->getX() - 1, top, 2, 55);
    routes.setBounds (10, top + 55, header.getWidth(), getHeight() - top - 95);
}
