/*
 * Fills a table with the mixer's plug-ins and paints each row, while the row's two buttons are a
 * component laid over it. Mixer callbacks only mark the list as dirty; a timer that runs while the
 * table is visible does the refill. A click travels from the row to the table as a row number,
 * which getName turns into the name that the mixer knows. Painting and button layout share the
 * column constants, but Rack_PlugInSettings::resized repeats them as plain numbers, so all three
 * must change together.
 */
#include "plugins/Rack_PlugInsListBox.h"

#include "client/MxClnt_Mixer.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "platform/app/ZTOutside.h"
#include "plugins/Rack_PlugInImages.h"
#include "shared/WebDomain.h"
#include "window/Rack_Application.h"

namespace
{
/** Where the columns begin; the last three, counted from the right, have the buttons and stay empty. */
constexpr int kNameX = 80, kShortNamesX = 240, kButtonColumns[] = { 120, 80, 40 };

juce::Rectangle<int> inset (juce::Rectangle<int> area, const juce::BorderSize<int>& border)
{
    return border.subtractedFrom (area);
}

void drawName (juce::Graphics& g, const char* record, const juce::String& text, juce::Rectangle<int> area,
               bool isOn)
{
    // Without a record of that name there is neither font nor inset, and the text is left out.
    const auto* info = Rack_LookAndFeelMgr::Get()->GetButtonInfo (record);
    if (info == nullptr)
        return;
    area = inset (area, info->insetText);
    g.setFont (info->font.GetFont());
    g.setColour (isOn ? info->font.colorOn : info->font.colorOff);
    g.drawText (text, area, juce::Justification::centredLeft, true);
}
} // namespace

Rack_PlugInsListBox::Rack_PlugInsListBox (Rack_Window& window)
    : Rack_ListBox (window, *this, texts), Rack_ApplicationRef (window), Rack_MixerListener (window)
{
    SetTextWhenEmpty ("No plug-ins are installed");
}

juce::String Rack_PlugInsListBox::getName (int row) const
{
    // Any row outside the list, negative ones included, gives an empty name. Callers test for that
    // instead of checking the range themselves.
    return juce::isPositiveAndBelow (row, static_cast<int> (texts.size())) ? texts[(size_t) row]
                                                                           : juce::String();
}

void Rack_PlugInsListBox::UpdateGUI()
{
    MxClnt_Mixer::PlugInCatalogue plugIns;
    GetMixer()->GetPossiblePlugIns (false, plugIns);

    std::map<juce::String, juce::String> sorted; // names that differ only in their case are one plug-in
    // The key in capitals sorts without regard to case. "Comp" and "COMP" meet at the key "COMP",
    // and the one that comes later in the catalogue gives the name on display.
    for (const auto& entry : plugIns)
        sorted[entry.second.toUpperCase()] = entry.second;

    texts.clear();
    for (const auto& entry : sorted)
        texts.push_back (entry.second);
    // Cleared here rather than in the timer, so that a refill on becoming visible also settles
    // earlier changes.
    isDirty = false;
    updateContent();
    repaint();
}

bool Rack_PlugInsListBox::IsVisiblePlugIn (int row)
{
    return getName (row).isNotEmpty() && GetMixer()->IsVisiblePlugIn (getName (row));
}

void Rack_PlugInsListBox::ShowHidePlugIn (int row)
{
    if (getName (row).isEmpty())
        return;
    GetMixer()->SetVisiblePlugIn (getName (row), ! IsVisiblePlugIn (row));
    // Saved after the mixer has the new state, not before.
    GetApplication().SaveRackProperties();
    // A row that is scrolled out of sight may have no component; the cast then gives null and
    // there is no button to update.
    if (auto* component = dynamic_cast<Rack_PlugInListBoxRow*> (getComponentForRowNumber (row)))
        component->UpdateButtons();
    repaintRow (row);
}

void Rack_PlugInsListBox::ShowPlugInInfo (int row)
{
    // The name comes from a plug-in, or from an engine on the network.
    const auto page = juce::URL::addEscapeChars (getName (row).replaceCharacter (' ', '_'), false);
    // A plug-in "Big Comp" leads to the page Big_Comp.html. A row without a name gives an empty
    // page and opens nothing.
    if (page.isNotEmpty())
        ZTOutside::open ("https://" + GetWebDomain() + "/info/en/" + page + ".html");
}

//======================================================================================================================
bool Rack_PlugInsListBox::getRowImage (Rack_ListBox*, int row, bool, juce::Image*& image)
{
    image = Rack_PlugInImages::GetImage (getName (row), IsVisiblePlugIn (row) ? 1.0f : 0.4f);
    return true;
}

void Rack_PlugInsListBox::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool selected)
{
    const auto name = getName (row);
    // Left edge of the button columns, where the short names end. In a row 600 wide it is 480, so
    // the short names get the 240 pixels from 240 to 480.
    const int buttons = width - kButtonColumns[0];
    Rack_Background look ("List-Background");

    if (name.isNotEmpty())
    {
        juce::Image* icon = nullptr;
        getRowImage (this, row, selected, icon);
        if (const auto* info = Rack_LookAndFeelMgr::Get()->GetButtonInfo ("List-Plug-In-Icon"); info && icon)
        {
            const auto area = inset ({ 0, 0, kNameX, height }, info->insetBackground);
            Rack_Images::DrawImageWithin (g, *icon, area.getX(), area.getY(), area.getWidth(),
                                          area.getHeight(), juce::RectanglePlacement::centred);
        }

        std::vector<juce::String> shortNames;
        GetMixer()->GetShortPlugInNames (name, shortNames);
        juce::StringArray list;
        for (const auto& shortName : shortNames)
            list.add (shortName);

        // Only the text on display loses the prefix; the mixer is still asked with the full name.
        // The colour tells whether the plug-in is offered or hidden.
        drawName (g, "List-Plug-In-Name", name.startsWith ("ZTK ") ? name.replace ("ZTK ", "") : name,
                  { kNameX, 0, kShortNamesX - kNameX, height }, IsVisiblePlugIn (row));
        drawName (g, "List-Plug-In-Status", list.joinIntoString (", "),
                  { kShortNamesX, 0, buttons - kShortNamesX, height }, true);

        g.setColour (look.GetOutlineColor());
        // Each line is two pixels wide and straddles its column's edge: the one at 80 covers 79
        // and 80.
        for (const int x : { kNameX, kShortNamesX })
            g.fillRect (x - 1, 0, 2, height);
        for (const int fromRight : kButtonColumns)
            g.fillRect (width - fromRight - 1, 0, 2, height);
    }
    g.setColour (look.GetOutlineColor());
    g.fillRect (0, height - 1, width, 2);
}

juce::Component* Rack_PlugInsListBox::refreshComponentForRow (int row, bool selected,
                                                              juce::Component* existing)
{
    // The list box hands over the row's former component, which must be returned or deleted here.
    // Rows past the end have none, as they fill the empty space below the plug-ins.
    if (row >= getNumRows())
    {
        delete existing;
        return nullptr;
    }
    // The cast also gives null when there was no component yet, which leads to a new one.
    if (auto* component = dynamic_cast<Rack_PlugInListBoxRow*> (existing))
    {
        component->retarget (row, selected);
        return component;
    }
    return new Rack_PlugInListBoxRow (*this, row, selected);
}

void Rack_PlugInsListBox::visibilityChanged()
{
    Rack_ListBox::visibilityChanged();
    // A running timer shows that the table was already visible, so a repeated call doesn't refill
    // it. While it is hidden nothing is refreshed.
    if (! isVisible())
        stopTimer();
    else if (! isTimerRunning())
    {
        // Fills the table at once instead of leaving it stale for the first second.
        UpdateGUI();
        startTimer (1000);
    }
}

void Rack_PlugInsListBox::timerCallback()
{
    // However many changes arrive within a second, they cost one refill.
    if (isDirty)
        UpdateGUI();
}

void Rack_PlugInsListBox::RegisterMixerCallbackMethods()
{
    for (auto selector : { kPlugInListChanged, kPlugInNameChanged, kPlugInCategoriesChanged })
        RegisterMixerCallback (selector);
}

void Rack_PlugInsListBox::VerifyMixerCallbacks()
{
    [[maybe_unused]] static const int mistakes = TestCallbacks();
}

//======================================================================================================================
Rack_PlugInListBoxRow::Rack_PlugInListBoxRow (Rack_PlugInsListBox& list, int row, bool selected)
    : Rack_ListBoxRow (list, row, selected), table (list), tableRow (row)
{
    for (auto* button : { &hide, &info })
    {
        button->SetButtonInfoID ("List-Plug-In-Info");
        button->addListener (this);
        addAndMakeVisible (button);
    }
    UpdateButtons();
}

void Rack_PlugInListBoxRow::retarget (int row, bool selected)
{
    // Set before UpdateButtons, which asks for the visibility of this row. A reused component
    // would otherwise show the state of its former plug-in.
    tableRow = row;
    update (row, selected);
    UpdateButtons();
}

void Rack_PlugInListBoxRow::UpdateButtons()
{
    // The button is lit when the plug-in is hidden, the reverse of IsVisiblePlugIn.
    hide.setToggleState (! table.IsVisiblePlugIn (tableRow), juce::dontSendNotification);
}

void Rack_PlugInListBoxRow::resized()
{
    // In a row 600 wide the buttons start at 480 and 520; the last column, from 560, has none.
    hide.setBounds (getWidth() - kButtonColumns[0], 0, 40, 40);
    info.setBounds (getWidth() - kButtonColumns[1], 0, 40, 40);
}

void Rack_PlugInListBoxRow::buttonClicked (juce::Button* button)
{
    if (button == &hide)
        table.ShowHidePlugIn (tableRow);
    else
        table.ShowPlugInInfo (tableRow);
}
