/*
 * Offers the preset operations as a row of buttons and opens one shared panel for them, which
 * slides over the parent below the buttons. The view holds the place and the selected folder and
 * preset; DoOperation copies them into the panel before it starts a function. The panel reports
 * back through CloseFunction, PresetDeleted and SetPreset, and the last of these takes over its
 * names and passes them to onMoved. Which buttons show depends on the selection and its lock, so
 * each change of these ends in UpdateGUI, which lays the buttons out again.
 */
#include "settings/Rack_PresetOperationsView.h"

#include "client/MxClnt_Mixer.h"
#include "settings/Rack_PresetOperations.h"
#include "widgets/Rack_TextButton.h"

namespace
{
constexpr int buttonWidth = 80, buttonHeight = 40, slidingMs = 180;
}

// The buttons are made in this order, and UpdateGUI, resized and buttonClicked use one index for
// both, so the two must stay parallel.
const Rack_PresetOperationsView::Operation Rack_PresetOperationsView::operations[] = {
    { Rack_FileOperations::kFunctionSavePreset, "SAVE" },
    { Rack_FileOperations::kFunctionNewFolder, "NEW\nFOLDER" },
    { Rack_FileOperations::kFunctionMove, "MOVE" },
    { Rack_FileOperations::kFunctionDelete, "DELETE" },
};

Rack_PresetOperationsView::Rack_PresetOperationsView (Rack_Window& window, EChannelArea area, int channel,
                                                      int insert)
    : Rack_Refs (window), Rack_MixerListener (window), place{ area, channel, insert },
      plugIn (place.getOwnerName (*GetMixer()))
{
    for (const auto& operation : operations)
    {
        auto& button = buttons.emplace_back (std::make_unique<Rack_TextButton> (operation.text, nullptr));
        button->SetButtonInfoID ("Popover-Text-Button");
        button->SetOwner (this);
        addAndMakeVisible (*button);
    }
    UpdateGUI();
}

// The panel is a child of the parent, not of this view, so it has to be deleted here. If it is
// already gone, the pointer is null and the delete does nothing.
Rack_PresetOperationsView::~Rack_PresetOperationsView() { delete panel.getComponent(); }

void Rack_PresetOperationsView::SetChannelInfo (EChannelArea area, int channel, int insert)
{
    // For the same place the selection is kept and only the buttons are refreshed.
    if (const PresetPlace newPlace{ area, channel, insert }; ! (place == newPlace))
    {
        place = newPlace;
        placeChanged();
    }
    UpdateGUI();
}

/** What was selected lies among other presets, and its name may be there in these too. */
void Rack_PresetOperationsView::placeChanged()
{
    plugIn = place.getOwnerName (*GetMixer());
    SetPresetInfo ({}, {});
}

void Rack_PresetOperationsView::SetPresetInfo (const juce::String& newFolder, const juce::String& newPreset)
{
    folder = newFolder;
    preset = newPreset;

    // The lock is looked up in a fresh list and has to be known before UpdateGUI, as MOVE and
    // DELETE depend on it.
    MxClnt_FileList presets;
    place.getPresets (*GetMixer(), presets);
    isLocked = presets.IsFileLocked (folder, preset);
    UpdateGUI();
}

// MOVE needs a preset; with only a folder selected, DELETE is offered but MOVE isn't.
bool Rack_PresetOperationsView::ShowMove() const { return preset.isNotEmpty() && ! isLocked; }
bool Rack_PresetOperationsView::ShowDelete() const
{
    return (folder.isNotEmpty() || preset.isNotEmpty()) && ! isLocked;
}

void Rack_PresetOperationsView::UpdateGUI()
{
    const auto open = panel != nullptr ? panel->GetFunction() : Rack_FileOperations::kFunctionNone;
    for (size_t i = 0; i < buttons.size(); ++i)
        buttons[i]->setToggleState (operations[i].function == open, juce::dontSendNotification);
    // Nothing may have changed in size, but buttons may have to appear or vanish, and resized
    // decides that.
    resized();
}

void Rack_PresetOperationsView::resized()
{
    // A hidden button takes no room. With only a folder selected and not locked, SAVE is at 0, NEW
    // FOLDER at 80 and DELETE at 160, where the hidden MOVE lies too.
    int x = 0;
    for (size_t i = 0; i < buttons.size(); ++i)
    {
        const auto function = operations[i].function;
        const bool show = function == Rack_FileOperations::kFunctionMove     ? ShowMove()
                          : function == Rack_FileOperations::kFunctionDelete ? ShowDelete()
                                                                             : true;
        buttons[i]->setVisible (show);
        buttons[i]->setBounds (x, 0, buttonWidth, buttonHeight);
        if (show)
            x += buttonWidth;
    }
}

//======================================================================================================================
void Rack_PresetOperationsView::buttonClicked (juce::Button* clicked)
{
    for (size_t i = 0; i < buttons.size(); ++i)
        if (buttons[i].get() == clicked)
            DoOperation (operations[i].function);
}

void Rack_PresetOperationsView::DoOperation (Rack_FileOperations::EFunction function)
{
    // The panel lives in the parent and is measured by it, so nothing can open before this view
    // has one.
    auto* parent = getParentComponent();
    if (parent == nullptr)
        return;

    if (panel == nullptr)
    {
        panel = new Rack_PresetOperations (*GetWindow(), *this);
        // It starts with no height at the parent's bottom edge, so the first slide brings it up
        // from there.
        panel->setBounds (0, parent->getHeight(), getWidth(), 0);
        parent->addAndMakeVisible (panel);
    }

    // A click on the button of the open function closes it; a click on another switches the same
    // panel over.
    if (function == panel->GetFunction())
    {
        CancelOperation();
        return;
    }

    // All of this is set before SetFunction, so that the function starts with the right names.
    // Source and target folder begin as the same one.
    panel->SetChannelInfo (place.area, place.channel, place.insert);
    panel->SetFromFolder (folder);
    panel->SetPresetFolder (folder);
    panel->SetPreset (preset);

    // Noted before SetFunction, after which the focus may be elsewhere. toFront gets false so that
    // it doesn't take the focus itself.
    focusBefore = juce::Component::getCurrentlyFocusedComponent();
    panel->toFront (false);
    panel->SetFunction (function);
    // The panel leaves the buttons free: in a parent 400 high it ends up at 40 with a height of
    // 360.
    slidePanel ({ 0, buttonHeight, getWidth(), parent->getHeight() - buttonHeight });
    UpdateGUI();
}

void Rack_PresetOperationsView::slidePanel (juce::Rectangle<int> bounds)
{
    GetAnimator()->animateComponent (panel, bounds, 1.0f, slidingMs, false, 0.0, 0.0);
}

void Rack_PresetOperationsView::CancelOperation()
{
    if (panel != nullptr && panel->GetFunction() != Rack_FileOperations::kFunctionNone)
        panel->SetFunction (Rack_FileOperations::kFunctionNone);
}

void Rack_PresetOperationsView::CloseFunction()
{
    if (auto* parent = getParentComponent(); parent != nullptr && panel != nullptr)
        slidePanel ({ 0, parent->getHeight(), getWidth(), 0 });

    // The exchange empties focusBefore, so the focus is given back once for each opening. A
    // component deleted in the meantime yields null and is passed over.
    if (auto* component = std::exchange (focusBefore, nullptr).getComponent())
        component->grabKeyboardFocus();
    UpdateGUI();
}

// The folder stays selected, so DELETE then means the folder, unless it is locked.
void Rack_PresetOperationsView::PresetDeleted() { SetPresetInfo (folder, {}); }

/** DELETE and the next MOVE mean what has been saved or moved, by its new name. */
void Rack_PresetOperationsView::SetPreset()
{
    if (panel == nullptr)
        return;
    // The names are taken over first, because onMoved is called with this view's own folder and
    // preset.
    SetPresetInfo (panel->GetPresetFolder(), panel->GetPreset());
    if (onMoved != nullptr)
        onMoved (folder, preset);
}

void Rack_PresetOperationsView::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kEffectPresetChanged);
    RegisterMixerCallback (kInsertChanged);
}

void Rack_PresetOperationsView::InsertChanged (EChannelArea area, int channel, int)
{
    // The insert's number isn't compared. What counts is whether the plug-in at this place has
    // another name than the one remembered; if not, the selection still holds and an open panel
    // may go on.
    if (area != place.area || channel != place.channel || plugIn == place.getOwnerName (*GetMixer()))
        return;

    CancelOperation(); // it would go on among the presets of the other plug-in
    placeChanged();
}

void Rack_PresetOperationsView::EffectPresetChanged (EChannelArea area, int channel, int)
{
    if (area == place.area && channel == place.channel)
        UpdateGUI();
}
