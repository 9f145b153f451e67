#include "plugins/Rack_PlugInListBox.h"

#include "client/MxClnt_Mixer.h"

namespace
{
constexpr int kRestMs = 300;

bool isSideways (const juce::KeyPress& key)
{
    return key.isKeyCode (juce::KeyPress::leftKey) || key.isKeyCode (juce::KeyPress::rightKey);
}

juce::String withoutPrefix (const juce::String& name)
{
    return name.startsWith ("ZTK ") ? name.replace ("ZTK ", "") : name;
}
} // namespace

Rack_PlugInListBox::Rack_PlugInListBox (Rack_Window& window, Rack_ListOwner& popoverToTell, EChannelArea a,
                                        int c, int s)
    : Rack_ChoiceListBox (window, popoverToTell, a, c, s)
{
    SetTextWhenEmpty ("No plug-ins");
    UpdateGUI();
}

void Rack_PlugInListBox::SetCategory (const juce::String& newCategory)
{
    category = newCategory;
    UpdateGUI();
}

juce::String Rack_PlugInListBox::GetValidatePlugInCategory()
{
    const auto current = GetMixer()->GetEffectName (area, channel, slot, false);
    MxClnt_Mixer::PlugInCatalogue plugIns;
    GetMixer()->GetPossiblePlugIns (area == kAreaPreamp, plugIns);

    for (const auto& [itsCategory, name] : plugIns)
        if (current.isNotEmpty() && name == current && ! itsCategory.equalsIgnoreCase ("All"))
            return itsCategory;
    return area == kAreaPreamp ? "Preamp" : "All";
}

void Rack_PlugInListBox::UpdateGUI()
{
    auto* mixer = GetMixer();
    const auto current = mixer->GetEffectName (area, channel, slot, false);
    MxClnt_Mixer::PlugInCatalogue plugIns;
    mixer->GetPossiblePlugIns (area == kAreaPreamp, plugIns);

    std::vector<juce::String> names;
    int selected = -1;
    fullNames.clear();
    const auto [begin, end] = plugIns.equal_range (category);
    for (auto entry = begin; entry != end; ++entry)
    {
        if (! mixer->IsVisiblePlugIn (entry->second))
            continue;
        if (entry->second == current)
            selected = static_cast<int> (names.size());
        names.push_back (withoutPrefix (entry->second));
        fullNames.push_back (entry->second);
    }
    showTexts (std::move (names), selected);
}

void Rack_PlugInListBox::loadSelected()
{
    const auto row = static_cast<size_t> (getSelectedRow());
    if (row < fullNames.size() && fullNames[row] != GetMixer()->GetEffectName (area, channel, slot, false))
        GetMixer()->SetEffectName (area, channel, slot, fullNames[row], true);
    UpdateGUI();
}

void Rack_PlugInListBox::rowChosen (bool byKeyboard)
{
    if (byKeyboard)
        return;
    loadSelected();
    popover.selectedRowsChanged (this, false);
}

//======================================================================================================================
bool Rack_PlugInListBox::keyPressed (const juce::KeyPress& key)
{
    if (isCursorKey (key))
        isNavigating = true;
    else if (! isNavigating || ! isSideways (key))
        return Rack_ListBox::keyPressed (key);

    heldKeys.insert (key.getKeyCode());
    return isSideways (key) || Rack_ListBox::keyPressed (key);
}

void Rack_PlugInListBox::selectedRowTaken (Rack_ListBox*)
{
    stopTimer();
    heldKeys.clear();
    isNavigating = false;
    rowChosen (false);
}

/** Keys that move through the rows count from their release; left and right, pressed meanwhile, act when they are released. */
bool Rack_PlugInListBox::keyStateChanged (bool)
{
    if (! isNavigating)
        return false;

    for (const int code : std::set<int> (heldKeys))
    {
        if (juce::KeyPress::isKeyCurrentlyDown (code))
            continue;
        heldKeys.erase (code);
        startTimer (kRestMs);
        if (code == juce::KeyPress::leftKey || code == juce::KeyPress::rightKey)
            Rack_ListBox::keyPressed (juce::KeyPress (code));
        break;
    }
    return false;
}

void Rack_PlugInListBox::timerCallback()
{
    // A key that repeats itself can look as if it had been released.
    for (const int code : getCursorKeys())
        if (juce::KeyPress::isKeyCurrentlyDown (code))
            return;

    stopTimer();
    isNavigating = false;
    loadSelected();
}

//======================================================================================================================
void Rack_PlugInListBox::RegisterMixerCallbackMethods()
{
    RegisterMixerCallback (kPlugInCategoriesChanged);
    RegisterMixerCallback (kInsertChanged);
}

void Rack_PlugInListBox::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

void Rack_PlugInListBox::PlugInCategoriesChanged (juce::String) { UpdateGUI(); }

void Rack_PlugInListBox::InsertChanged (EChannelArea changedArea, int changedChannel, int changedSlot)
{
    if (isOwnInsert (changedArea, changedChannel, changedSlot))
        UpdateGUI();
}
