#include "inserts/Rack_VidurevNavigator.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_SilkScreen.h"
#include "platform/app/ZTCapitals.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_MenuPopover.h"
#include "widgets/Rack_TextButton.h"
#include "window/AddOwned.h"
#include "window/Rack_Preferences.h"
#include "window/Rack_Window.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int kLeft = 8, kWidth = 80, kHeight = 40; ///< of most buttons
constexpr int kViews = 58;                          ///< where their buttons begin
constexpr int kGroup = 60;                          ///< a frame around one button, and the gap above
constexpr int kNumDelayPositions = 16;

constexpr int kSingleWindowItem = 1, kFirstClipHoldItem = 2;

void place (juce::Component& component, int y, int height = kHeight)
{
    component.setBounds (kLeft, y, kWidth, height);
}
void light (juce::Button& button, bool on) { button.setToggleState (on, juce::dontSendNotification); }
} // namespace

Rack_VidurevNavigator::Rack_VidurevNavigator (Rack_Window& window)
    : Rack_Section (window), Rack_MixerListener (window), Rack_BlinkListener (window),
      topPanel (AddOwned<Rack_Background> (*this, "Silk-Screen")),
      menu (addButton ("MENU", "Switch-Revel-Right")), displays{ &addButton ("OVERVIEW", "Display-Select"),
                                                                 &addButton ("INPUTS", "Display-Select"),
                                                                 &addButton ("INSERTS", "Display-Select"),
                                                                 &addButton ("SENDS", "Display-Select") },
      modifiersFrame (addFrame ("MODIFIERS")),
      modifiers{
          { { kVidurevOperationPower, &addButton ("POWER", "Switch-Power-Mode", true, "Vidurev Power") },
            { kVidurevOperationRemove, &addButton ("REMOVE", "Switch-Remove-Mode", true, "Vidurev Remove") },
            { kVidurevOperationCopy, &addButton ("COPY", "Switch-Copy-Mode", true, "Vidurev Copy/Paste") },
            { kVidurevOperationIsolate,
              &addButton ("ISOLATE", "Switch-Isolate-Mode", true, "Vidurev Isolate") } }
      },
      showFrame (addFrame ("SHOW")), mix (addButton ("MIX", "Switch-Large")),
      parametersFrame (addFrame ("PARAMETERS")),
      setDefault (addButton ("DEFAULT", "Switch-Large", true, "Vidurev Default")),
      done (addButton ("DONE", "Switch-Large", true)), bottomPanel (addFrame ("")),
      snapshots (addButton ("SNAPSHOTS", "Switch-Large")),
      settings (addButton ("SETTINGS", "Switch-Open-Window")),
      copyToSendsButton (addButton ("COPY TO\nSENDS", "Switch-Large")),
      compensationLabel (AddOwned<juce::Label> (*this, "", "COMPENSATION")),
      delayComps (AddOwned<Rack_ComboBox> (*this)), clearFrame (addFrame ("CLEAR")),
      clips (addButton ("CLIPS", "Switch-Red")), solo (addButton ("SOLO", "Switch", true))
{
    SetBackgroundInfoID ("Monitor-Nav");

    compensationLabel.setFont (GetRackLookAndFeel()->getFont (6, juce::Font::bold));
    compensationLabel.setJustificationType (juce::Justification::centredBottom);
    delayComps.setJustificationType (juce::Justification::centred);
    delayComps.setComponentID ("Vidurev Delay Comp");
    delayComps.addListener (this);

    setWantsKeyboardFocus (true);
    GetKeyboardFocus()->Attach (kFocusNavigator, this);
    UpdateGUI();
}

Rack_TextButton& Rack_VidurevNavigator::addButton (const juce::String& text, const char* record, bool blinks,
                                                   const char* componentID)
{
    auto& button = AddOwned<Rack_TextButton> (*this, text, GetBlinkManager());
    button.SetButtonInfoID (record);
    button.SetBlinking (blinks);
    button.SetOwner (this);
    button.setComponentID (componentID);
    return button;
}

Rack_SilkScreen& Rack_VidurevNavigator::addFrame (const char* text)
{
    return AddOwned<Rack_SilkScreen> (*this, text);
}

EVidurevOperation Rack_VidurevNavigator::getOperation() { return GetSelection()->GetVidurevOperation(); }

bool Rack_VidurevNavigator::ShowInsertOperations()
{
    const auto display = GetSelection()->GetVidurevDisplay();
    return display == kVidurevDisplayOverview || display == kVidurevDisplayInserts
           || (display == kVidurevDisplayInputs && GetMixer()->HasInputConfiguration (kInputHasPreamp))
           || GetWindow()->ShowInsertOperations();
}

void Rack_VidurevNavigator::SetVidurevDisplay (EVidurevDisplay display)
{
    GetSelection()->SetVidurevDisplay (display);
    Rack_KeyboardFocus::GrabFocus (static_cast<Rack_Section*> (this));
}

//======================================================================================================================
void Rack_VidurevNavigator::resized()
{
    updateDelayGroupButtons();
    layOutBottom();

    viewHeight = getViewHeight();

    place (menu, 4);
    topPanel.setBounds (0, 4, getWidth(), 40);
    for (size_t i = 0; i < displays.size(); ++i)
        place (*displays[i], kViews + viewHeight * static_cast<int> (i), viewHeight);
    place (done, getMiddle());

    const int end = layOutMiddle();
    place (setDefault, end + 20);
    parametersFrame.setBounds (0, end + 4, getWidth(), kGroup - 4);

    updateVisibility();
}

/** In a low window the views' buttons leave room for what lies below them, with DEFAULT as long as that is enough. They are the
    same in all views, or they would move under the hand. */
int Rack_VidurevNavigator::getViewHeight()
{
    constexpr int lowest = 22, captions = 25;
    const int numViews = static_cast<int> (displays.size());
    const int room = clearFrame.getY() - kViews - captions;
    const int withModifiers = kHeight * static_cast<int> (modifiers.size());
    const int withSends = kHeight * ((getNumActiveSends() + 1) / 2 + 1) + kGroup;

    for (const int needed :
         { std::max (withModifiers, withSends) + kGroup, std::max (withModifiers + kGroup, withSends) })
        if (room - needed >= lowest * numViews)
            return std::min (kHeight, (room - needed) / numViews);
    return juce::jlimit (lowest, kHeight, (room - withModifiers) / numViews);
}

int Rack_VidurevNavigator::getNumActiveSends()
{
    int count = 0;
    for (int send = 0; send < GetMixer()->GetNumSends (kAreaInput, 0); ++send)
        count += GetMixer()->IsSendActive (kAreaInput, 0, send);
    return count;
}

/** Where the views end. */
int Rack_VidurevNavigator::getMiddle() const
{
    return kViews + viewHeight * static_cast<int> (displays.size()) + 5;
}

void Rack_VidurevNavigator::layOutBottom()
{
    place (settings, getHeight() - 46);
    place (snapshots, getHeight() - 86);

    const int y = GetMixer()->hasMonitorSection.Get() ? settings.getY() : snapshots.getY();
    bottomPanel.setBounds (0, y, getWidth(), getHeight() - 6 - y);
    clips.setBounds (kLeft, y - 44, 40, 40);
    solo.setBounds (kLeft + 40, y - 44, 40, 40);
    clearFrame.setBounds (0, y - 60, getWidth(), 56);
}

/** What goes with the view; answers where it ends. */
int Rack_VidurevNavigator::layOutMiddle()
{
    const auto display = GetSelection()->GetVidurevDisplay();
    const int middle = getMiddle();

    if (ShowInsertOperations())
    {
        for (size_t i = 0; i < modifiers.size(); ++i)
            place (*modifiers[i].button, middle + 20 + kHeight * static_cast<int> (i));
        const int end = modifiers.back().button->getBottom();
        modifiersFrame.setBounds (0, middle + 4, getWidth(), end - middle - 4);
        return end;
    }

    if (display == kVidurevDisplayDelayGroups)
        return layOutDelayGroups (middle);

    if (display == kVidurevDisplaySends)
    {
        const int end = layOutSends (kLeft, middle + 20, kWidth);
        showFrame.setBounds (0, middle + 4, getWidth(), end - middle - 4);
        place (copyToSendsButton, end + 20);
        modifiersFrame.setBounds (0, end + 4, getWidth(), kGroup - 4);
        return end + kGroup;
    }
    return middle;
}

int Rack_VidurevNavigator::layOutDelayGroups (int y)
{
    for (auto* group : delayGroups)
    {
        place (*group, y);
        y += kHeight;
    }
    compensationLabel.setBounds (0, y, getWidth(), kHeight);
    delayComps.setBounds (14, y + 46, getWidth() - 14, kHeight);
    return y + 80;
}

/** Two active sends to a row, and the mix below them. */
int Rack_VidurevNavigator::layOutSends (int x, int y, int width)
{
    auto* mixer = GetMixer();
    const auto& selection = *GetSelection();
    const bool shown = getOperation() != kVidurevOperationShowHideInputs;
    const int numSends = mixer->GetNumSends (kAreaInput, 0);
    bool isLeft = true;

    while (static_cast<int> (sends.size()) < numSends)
        sends.push_back (&addButton ({}, "Switch"));

    for (int send = 0; send < static_cast<int> (sends.size()); ++send)
    {
        auto& button = *sends[(size_t) send];
        const bool isActive = send < numSends && mixer->IsSendActive (kAreaInput, 0, send);
        button.setVisible (isActive && shown);
        if (send >= numSends)
            continue;

        const auto name = mixer->GetChannelName (GetInputSendArea (send), 0);
        button.SetButtonText (name.replaceCharacter (' ', '\n'));
        light (button, selection.ShowSend (send) || selection.ShowMainWithAllSends());
        if (selection.GetNumSendsShown() == 1 && selection.ShowSend (send))
            copyToSendsButton.SetButtonText ("COPY TO\n" + name);

        if (isActive)
        {
            button.setBounds (isLeft ? x : x + width / 2, y, width / 2, kHeight);
            y += isLeft ? 0 : kHeight;
            isLeft = ! isLeft;
        }
    }

    if (! isLeft)
        y += kHeight;
    mix.setBounds (x, y, width, kHeight);
    light (mix, selection.ShowMainWithSends() || selection.ShowMainWithAllSends());
    copyToSendsButton.setEnabled (selection.GetNumSendsShown() == 1);
    return y + kHeight;
}

void Rack_VidurevNavigator::updateVisibility()
{
    const auto display = GetSelection()->GetVidurevDisplay();
    const bool showHide = getOperation() == kVidurevOperationShowHideInputs;
    const bool withModifiers = ShowInsertOperations() && ! showHide;
    const bool withSends = display == kVidurevDisplaySends && ! showHide;
    const bool withDelayGroups = display == kVidurevDisplayDelayGroups;

    for (auto& modifier : modifiers)
        modifier.button->setVisible (withModifiers);
    showFrame.setVisible (withSends);
    mix.setVisible (withSends);
    if (! withSends)
        for (auto* send : sends)
            send->setVisible (false);

    // A low window has no room for them above CLEAR.
    const bool withCopyToSends = withSends && copyToSendsButton.getBottom() <= clearFrame.getY();
    const bool withParameters = ! showHide && parametersFrame.getBottom() <= clearFrame.getY();
    copyToSendsButton.setVisible (withCopyToSends);
    modifiersFrame.setVisible (withModifiers || withCopyToSends);
    parametersFrame.setVisible (withParameters);
    setDefault.setVisible (withParameters);
    done.setVisible (showHide);
    snapshots.setVisible (! GetMixer()->hasMonitorSection.Get());

    for (auto* group : delayGroups)
        group->setVisible (withDelayGroups);
    compensationLabel.setVisible (withDelayGroups);
    delayComps.setVisible (withDelayGroups);
}

void Rack_VidurevNavigator::paint (juce::Graphics& g)
{
    Rack_Section::paint (g);
    const juce::Rectangle<int> panel (0, 48, getWidth(), getMiddle() - 48);
    displayPanel.PaintBackground (g, panel, 1.0f);
    Rack_KeyboardFocus::PaintFocus (g, this, panel, "Vidurev-Nav-Keyboard-Focus");
}

juce::Component& Rack_VidurevNavigator::GetSettingsButton() { return settings; }

//======================================================================================================================
void Rack_VidurevNavigator::UpdateGUI()
{
    updateDisplayButtons();
    updateDelayGroupButtons();
    updateDelayCompsPopup();
    updateClearButtons();
}

void Rack_VidurevNavigator::updateClearButtons()
{
    light (clips, GetMixer()->EnableClearClips());
    light (solo, GetMixer()->EnableClearSolos());
}

void Rack_VidurevNavigator::updateDisplayButtons()
{
    for (size_t i = 0; i < displays.size(); ++i)
        light (*displays[i], static_cast<int> (i) == GetSelection()->GetVidurevDisplay());
}

void Rack_VidurevNavigator::updateDelayGroupButtons()
{
    const int count = juce::jlimit (1, kNumDelayPositions, GetSelection()->GetNumDisplayedDelayGroups());
    const int span = kNumDelayPositions / count;

    if (count != static_cast<int> (delayGroups.size()))
    {
        for (auto* old : std::exchange (delayGroups, {}))
            delete old;
        for (int group = 0; group < count; ++group)
        {
            const auto range = juce::String (1 + group * span) + "-" + juce::String ((group + 1) * span);
            delayGroups.push_back (&addButton (range, "Switch-Large"));
            delayGroups.back()->setComponentID ("Vidurev Delay Comp Group " + juce::String (group));
        }
    }
    for (int group = 0; group < count; ++group)
        light (*delayGroups[(size_t) group], group == GetSelection()->GetDisplayedDelayGroup());
}

void Rack_VidurevNavigator::updateDelayCompsPopup()
{
    const auto& current = GetMixer()->maxDelayComp;
    const auto choices = GetMixer()->IsConnected()
                             ? current.GetPossibleValues()
                             : std::vector<juce::String>{ "OFF", "SMALL", "MEDIUM", "LARGE" };
    delayComps.clear (juce::dontSendNotification);
    int selected = 1;
    for (const auto& choice : choices)
    {
        const int id = delayComps.getNumItems() + 1;
        delayComps.addItem (ZTCapitals (choice), id);
        if (GetMixer()->IsConnected() && choice.equalsIgnoreCase (current.Get()))
            selected = id;
    }
    delayComps.setSelectedId (selected, juce::dontSendNotification);
}

void Rack_VidurevNavigator::comboBoxChanged (juce::ComboBox*)
{
    GetMixer()->SetDelayComp (delayComps.getText());
    GetWindow()->repaint();
}

/** An armed modifier that nobody uses ends by itself. */
void Rack_VidurevNavigator::blink()
{
    const auto operation = getOperation();
    if (operation == kVidurevOperationNone)
        return;

    GetSelection()->IncVidurevDisplayCount();
    if (operation != kVidurevOperationShowHideInputs
        && GetSelection()->GetVidurevDisplayCount() > 2 * GetPreferences()->GetTimeoutSeconds())
        GetSelection()->SetVidurevOperation (kVidurevOperationNone);
}

//======================================================================================================================
int Rack_VidurevNavigator::findDisplay (const juce::Component* button) const
{
    const auto found = std::find (displays.begin(), displays.end(), button);
    return found != displays.end() ? static_cast<int> (found - displays.begin()) : -1;
}

void Rack_VidurevNavigator::buttonClicked (juce::Button* button)
{
    auto& selection = *GetSelection();
    selection.ClearVidurevDisplayCount();

    const auto toggle = [&] (EVidurevOperation operation)
    {
        const auto armed = getOperation();
        const bool isOn =
            armed == operation || (operation == kVidurevOperationCopy && armed == kVidurevOperationPaste);
        selection.SetVidurevOperation (isOn ? kVidurevOperationNone : operation);
    };
    const auto indexIn = [button] (const std::vector<Rack_TextButton*>& buttons)
    { return static_cast<int> (std::find (buttons.begin(), buttons.end(), button) - buttons.begin()); };

    for (const auto& modifier : modifiers)
        if (button == modifier.button)
            return toggle (modifier.operation);

    if (button == &setDefault)
        toggle (kVidurevOperationDefault);
    else if (button == &done)
        selection.ExitShowHideInputs();
    else if (button == &solo)
        GetMixer()->ClearSolos();
    else if (button == &clips)
        GetMixer()->ClearAllClips();
    else if (button == &settings)
        GetWindow()->DisplaySettings();
    else if (button == &copyToSendsButton)
        copyToSends();
    else if (button == &snapshots)
        GetWindow()->DisplaySnapshots();
    else if (button == &mix)
        selection.SetShowMainWithSends (! selection.ShowMainWithSends());
    else if (const int send = indexIn (sends); send < static_cast<int> (sends.size()))
        clickSend (send);
    else if (const int group = indexIn (delayGroups); group < static_cast<int> (delayGroups.size()))
        selection.SetDisplayedDelayGroup (group);
}

void Rack_VidurevNavigator::clickSend (int send)
{
    auto& selection = *GetSelection();
    if (selection.ShowMainWithAllSends())
    {
        selection.SetShowMainWithAllSends (false);
        selection.SetShowSend (send, true);
    }
    else if (ZTKeys::isOnlyOption (juce::ModifierKeys::currentModifiers))
        selection.SetShowMainWithAllSends (true);
    else
        selection.SetShowSend (send, ! selection.ShowSend (send));
}

void Rack_VidurevNavigator::copyToSends()
{
    if (GetSelection()->GetNumSendsShown() != 1)
        return;
    for (int send = 0; send < GetMixer()->GetNumSends (kAreaInput, 0); ++send)
        if (GetMixer()->IsSendActive (kAreaInput, 0, send) && GetSelection()->ShowSend (send))
            return GetMixer()->CopyToSends (send);
}

bool Rack_VidurevNavigator::HandleMouseDown (Rack_Button* button, const juce::MouseEvent&)
{
    if (button == &menu)
    {
        Rack_MenuPopover::show (*GetWindow(), &menu, kAnchorRight, this);
        light (menu, true);
        return true;
    }
    if (const int display = findDisplay (button); display >= 0)
    {
        SetVidurevDisplay (static_cast<EVidurevDisplay> (display));
        return true;
    }
    return false;
}

bool Rack_VidurevNavigator::HandleMouseDrag (Rack_Button* button, const juce::MouseEvent& event)
{
    if (findDisplay (button) < 0)
        return false;
    if (const int display = findDisplay (GetComponentUnderMouse (button, event));
        display >= 0 && display != GetSelection()->GetVidurevDisplay())
        SetVidurevDisplay (static_cast<EVidurevDisplay> (display));
    return true;
}

void Rack_VidurevNavigator::PopoverClosed (Rack_Popover*) { light (menu, false); }

bool Rack_VidurevNavigator::SetupButtonPopup (Rack_Button* button, const juce::MouseEvent&, bool isPopupClick,
                                              juce::PopupMenu& popup)
{
    if (! isPopupClick)
        return false;

    if (button == &settings)
    {
        popup.addItem (kSingleWindowItem, "Single Window", true, GetWindow()->UseSingleWindow());
        return true;
    }
    if (button == &clips)
    {
        const auto& hold = GetMixer()->clipHold;
        int item = kFirstClipHoldItem;
        popup.addSectionHeader ("CLIP HOLD");
        for (const auto& choice : hold.GetPossibleValues())
            popup.addItem (item++, ZTCapitals (choice), true, choice.equalsIgnoreCase (hold.Get()));
        return true;
    }
    return false;
}

void Rack_VidurevNavigator::HandleButtonPopup (Rack_Button* button, bool, int itemId)
{
    if (button == &settings && itemId == kSingleWindowItem)
        GetWindow()->SetUseSingleWindow (! GetWindow()->UseSingleWindow());

    const auto holds = GetMixer()->clipHold.GetPossibleValues();
    if (const int hold = itemId - kFirstClipHoldItem;
        button == &clips && juce::isPositiveAndBelow (hold, static_cast<int> (holds.size())))
        GetMixer()->SetClipHold (holds[(size_t) hold]);
}

bool Rack_VidurevNavigator::keyPressed (const juce::KeyPress& key)
{
    const bool isUp = key.isKeyCode (juce::KeyPress::upKey), isDown = key.isKeyCode (juce::KeyPress::downKey);
    if (! ZTKeys::isNone (key.getModifiers()) || ! (isUp || isDown))
        return false;

    const int count = static_cast<int> (displays.size());
    int display = GetSelection()->GetVidurevDisplay();
    if (display < count)
        display = (display + (isDown ? 1 : count - 1)) % count;

    SetVidurevDisplay (static_cast<EVidurevDisplay> (display));
    GetWindow()->RefreshPage();
    return true;
}

//======================================================================================================================
/** Whoever looks at something else hardly means the modifier that was armed before. */
void Rack_VidurevNavigator::SelectionChanged()
{
    if (GetSelection()->GetVidurevDisplay() == kVidurevDisplayDelayGroups)
        updateDelayCompsPopup();

    if (const auto armed = getOperation();
        armed != kVidurevOperationNone && armed != kVidurevOperationShowHideInputs)
        GetSelection()->SetVidurevOperation (kVidurevOperationNone);

    updateDisplayButtons();
    resized();
    repaint();
}

void Rack_VidurevNavigator::VidurevSelectionChanged() { SelectionChanged(); }

void Rack_VidurevNavigator::VidurevOperationChanged()
{
    resized();
    const auto operation = getOperation();
    const bool isPaste = operation == kVidurevOperationPaste;

    for (auto& modifier : modifiers)
    {
        const bool isCopy = modifier.operation == kVidurevOperationCopy;
        light (*modifier.button, operation == modifier.operation || (isCopy && isPaste));
        if (isCopy)
            modifier.button->SetButtonText (isPaste ? "PASTE" : "COPY");
    }
    light (setDefault, operation == kVidurevOperationDefault);
    light (done, operation == kVidurevOperationShowHideInputs);
}

void Rack_VidurevNavigator::DisplayedDelayGroupChanged() { resized(); }

void Rack_VidurevNavigator::preferenceChanged (ERackPreference preference)
{
    if (preference != kRackPrefSafeMode)
        return;
    resized();
    repaint();
}

void Rack_VidurevNavigator::RegisterMixerCallbackMethods()
{
    for (auto selector : { kDelayCompChanged, kChannelNameChanged, kChannelIDChanged, kSoloChanged,
                           kClipsChanged, kHasMonitorSectionChanged, kActiveChannelChanged })
        RegisterMixerCallback (selector);
}

void Rack_VidurevNavigator::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_VidurevNavigator::DelayCompChanged() { updateDelayCompsPopup(); }

void Rack_VidurevNavigator::ChannelNameChanged (EChannelArea area, int channel)
{
    if (IsInputSendArea (area) && channel == 0)
        resized();
}

void Rack_VidurevNavigator::ChannelIDChanged (EChannelArea area, int channel)
{
    ChannelNameChanged (area, channel);
}
void Rack_VidurevNavigator::SoloChanged (int) { updateClearButtons(); }
void Rack_VidurevNavigator::ClipsChanged (EChannelArea, int, int) { updateClearButtons(); }
void Rack_VidurevNavigator::HasMonitorSectionChanged() { resized(); }

void Rack_VidurevNavigator::ActiveChannelChanged (EChannelArea area, int)
{
    if (area == kAreaOutput || area == kAreaAux)
        resized();
}
