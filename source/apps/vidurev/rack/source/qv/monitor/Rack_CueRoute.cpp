/*
 * Shows one cue output as a row of switches and a popup, or the titles above those columns. A
 * click or a choice only writes to the mixer; the mixer's callbacks then read the new state back
 * and light the switches, so a row also follows changes made elsewhere. The headphone switches
 * differ from the rest: they are found by searching all outputs, and are deleted and made anew
 * when that search gives another result. Positions, the width of the row and the backgrounds that
 * paint() draws all follow from resized(), which has to run after each rebuild.
 */
#include "monitor/Rack_CueRoute.h"
#include "client/MxClnt_Client.h"
#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "strips/StripChannels.h"
#include "window/SetShown.h"

/** Narrow switches have a line for each word. */
static juce::String breakLines (const juce::String& name) { return name.replaceCharacter (' ', '\n'); }

// A title row and an output row own the same kinds of children and differ in which are visible.
// This keeps the columns in line, because both are laid out by the same resized().
Rack_CueRoute::Rack_CueRoute (Rack_Window& window, int o)
    : Rack_Section (window), Rack_MixerListener (window), Rack_DoToAllHelper (window), output (o),
      name (addLabel ("")), mix (addSwitch ("MIX")), cue (addSwitch ("")), mono (addSwitch ("MONO")),
      mirror (AddOwned<Rack_ComboBox> (*this)), sourceTitle (addLabel ("SOURCE")),
      mixTitle (addLabel ("MIX")), mirrorTitle (addLabel ("MIRROR TO OUTPUT"))
{
    mirror.setJustificationType (juce::Justification::centred);
    mirror.addListener (this);
    for (juce::Component* part : std::initializer_list<juce::Component*>{ &name, &mix, &cue, &mono, &mirror })
        part->setVisible (! isHeader());
    // The mirror title is left out here because it also depends on whether flex routing is
    // supported; resized() decides about it.
    for (auto* title : { &sourceTitle, &mixTitle })
        title->setVisible (isHeader());

    // The title row's number, -200, is no output, so there is nothing to ask the mixer about.
    if (! isHeader())
    {
        updateName();
        UpdateMixInSource();
        UpdateMirrorPopup();
        UpdateMixToMono();
        // The popup has just been filled with the routes known so far; FlexRouteChanged() fills it
        // again when the mixer reports a change for this output.
        GetMixerClient()->GetFlexRouteValues (kAreaOutput, output);
    }
    // Needed in the title row too, which shows the units' names. It ends with resized(), so the
    // first layout happens here.
    rebuildHeadphones();
}

Rack_CueRoute::~Rack_CueRoute() = default;

// All switches report to buttonClicked(), which tells them apart by their address.
Rack_TextButton& Rack_CueRoute::addSwitch (const juce::String& text)
{
    auto& button = AddOwned<Rack_TextButton> (*this, text, nullptr);
    button.SetButtonInfoID ("Switch");
    button.addListener (this);
    return button;
}

Rack_StaticText& Rack_CueRoute::addLabel (const juce::String& text)
{
    auto& label = AddOwned<Rack_StaticText> (*this, text);
    label.SetButtonInfoID ("Label-Button");
    return label;
}

void Rack_CueRoute::updateName()
{
    const auto text = GetMixer()->GetChannelName (kAreaOutput, output);
    name.SetButtonText (text);
    cue.SetButtonText (breakLines (text));
}

// Exactly one of the two is lit: any source other than "mon", even an empty one, counts as the
// cue.
void Rack_CueRoute::UpdateMixInSource()
{
    const bool playsMix = GetMixer()->GetMixInSource (output) == "mon";
    SetShown (mix, playsMix);
    SetShown (cue, ! playsMix);
}

void Rack_CueRoute::UpdateMixToMono() { SetShown (mono, GetMixer()->GetMixToMono (kAreaOutput, output)); }

//======================================================================================================================

bool Rack_CueRoute::SupportsFlexRouting()
{
    // Asks about the whole table, not about this row: one active cue output with flex routing is
    // enough to give all rows the mirror column, and so the same layout.
    auto& mixer = *GetMixer();
    for (int i = 0; i < mixer.GetNumCueOutputs(); ++i)
        if (mixer.IsCueActive (i) && mixer.SupportsFlexRouting (kAreaOutput, mixer.CueToOutput (i)))
            return true;
    return false;
}

void Rack_CueRoute::UpdateMirrorPopup()
{
    // The current route is compared by its shown text, so both have to come from
    // Rack_FlexRouteChoice, which applies the same renaming to each.
    mirrorChoices = Rack_FlexRouteChoice::getAll (*GetMixer(), kAreaOutput, output);
    const auto current = Rack_FlexRouteChoice::getCurrentText (*GetMixer(), kAreaOutput, output);

    // Without notifications, as refilling the popup would otherwise run comboBoxChanged() and set
    // a route that nobody chose.
    mirror.clear (juce::dontSendNotification);
    // JUCE keeps id 0 for "nothing selected", so ids start at 1: the second choice has id 2 and
    // index 1. If the current text isn't among the choices, currentId stays 0 and the popup shows
    // no selection.
    int id = 0, currentId = 0;
    for (const auto& choice : mirrorChoices)
    {
        mirror.addItem (choice.text, ++id);
        if (choice.text == current)
            currentId = id;
    }
    mirror.setSelectedId (currentId, juce::dontSendNotification);
}

void Rack_CueRoute::comboBoxChanged (juce::ComboBox*)
{
    // Becomes -1 when nothing is selected, which the range check turns away.
    const int chosen = mirror.getSelectedId() - 1;
    if (! juce::isPositiveAndBelow (chosen, (int) mirrorChoices.size()))
        return;

    auto& mixer = *GetMixer();
    const auto route = mirrorChoices[size_t (chosen)].route; // the list is made anew with the first change
    StartMouseGesture();
    mixer.SetFlexRoute (kAreaOutput, output, route);
    // Only "NONE" is passed on to the other outputs; any other route is set for this one alone,
    // even with do-to-all.
    if (IsDoToAll() && route.equalsIgnoreCase ("NONE"))
        for (const int other : StripChannels::others (*GetWindow(), kAreaOutput, output))
            mixer.SetFlexRoute (kAreaOutput, other, route);
    EndMouseGesture();
}

//======================================================================================================================

bool Rack_CueRoute::isHeadphones (int o)
{
    return GetMixer()->SupportsMixInSource (o)
           && GetMixer()->GetIOType (kAreaOutput, o).equalsIgnoreCase ("HEADPHONE");
}

/** False when one of the unit's headphone outputs is itself a cue output. */
bool Rack_CueRoute::DeviceSupportsCue (int device)
{
    // A match is made by name: if an active cue output is called "Phones 1" and the unit has a
    // headphone output of the same name, the whole unit is refused, including its other headphone
    // outputs.
    auto& mixer = *GetMixer();
    if (! mixer.IsDeviceOnline (device))
        return false;
    for (int i = 0; i < mixer.GetNumCueOutputs(); ++i)
    {
        if (! mixer.IsCueActive (i))
            continue;
        const auto cueName = mixer.GetChannelName (kAreaOutput, mixer.CueToOutput (i));
        for (int o = 0; o < mixer.GetNumOutputs(); ++o)
            if (isHeadphones (o) && GetMixerPaths()->GetDeviceForOutput (o) == device
                && mixer.GetChannelName (kAreaOutput, o) == cueName)
                return false;
    }
    return true;
}

/** All headphone outputs that can listen to a cue, by their unit. */
std::map<int, std::set<int>> Rack_CueRoute::findHeadphones()
{
    // Both levels are sorted by number, so units and their outputs have the same order in each
    // row. A unit gets an entry only with its first output, hence no set is empty.
    std::map<int, std::set<int>> found;
    for (int o = 0; o < GetMixer()->GetNumOutputs(); ++o)
        if (isHeadphones (o))
            if (const int device = GetMixerPaths()->GetDeviceForOutput (o); DeviceSupportsCue (device))
                found[device].insert (o);
    return found;
}

void Rack_CueRoute::rebuildHeadphones()
{
    // A JUCE component leaves its parent when it is deleted. Only the pointers in the map are left
    // over, and they are cleared before anything can use them.
    for (auto& [device, parts] : devices)
    {
        delete parts.name;
        for (auto& [headphones, button] : parts.headphones)
            delete button;
    }
    devices.clear();
    for (const auto& [device, outputs] : findHeadphones())
    {
        devices[device].name = &addLabel ("");
        // The name is made in output rows as well, though hidden there: placeHeadphones() and
        // paint() use its bounds in all rows to place the unit's column.
        devices[device].name->setVisible (isHeader());
        for (const int headphones : outputs)
        {
            auto& button = addSwitch ("");
            button.setVisible (! isHeader());
            devices[device].headphones[headphones] = &button;
        }
    }
    // Texts and lights first, then the layout: the new children have no bounds until resized(),
    // and paint() draws the backgrounds from those bounds.
    UpdateHeadphoneSource();
    resized();
    repaint();
}

void Rack_CueRoute::UpdateHeadphoneSource()
{
    auto& mixer = *GetMixer();
    std::map<int, std::set<int>> shown;
    for (auto& [device, parts] : devices)
    {
        parts.name->SetButtonText (mixer.GetDeviceName (device));
        for (auto& [headphones, button] : parts.headphones)
        {
            shown[device].insert (headphones);
            const auto text = mixer.GetChannelName (kAreaOutput, headphones);
            const bool isAltMonitor =
                mixer.SupportsAltMon (headphones) && mixer.GetAltMonEnabled (headphones);
            // "cue2" gives 2, while "mon" has no number at its end and gives 0.
            const int source = mixer.GetMixInSource (headphones).getTrailingIntValue();
            // "HP 1" has four characters and stays on one line; "Phones 1" is broken into two.
            button->SetButtonText (text.length() > 4 ? breakLines (text) : text);
            // Headphones in use as an alternative monitor can't be switched to a cue here, and
            // their switch stays dark whatever their source is.
            button->setEnabled (! isAltMonitor);
            // Cues are counted from 0 and the names of sources from 1, so the cue with index 1 is
            // matched by "cue2".
            SetShown (*button, ! isAltMonitor && source == mixer.OutputToCue (output) + 1);
        }
    }
    // Compares what the row has with what it ought to have. After a rebuild the two agree, so the
    // update doesn't set itself off again.
    if (shown != findHeadphones())
        triggerAsyncUpdate(); // never from within the click of one that goes
}

// Not a toggle: clicking a lit switch sets the same source again. The cue with index 0 is written
// as "cue1".
void Rack_CueRoute::SetHeadphoneSource (int headphones)
{
    GetMixer()->SetMixInSource (headphones, "cue" + juce::String (GetMixer()->OutputToCue (output) + 1));
}

void Rack_CueRoute::buttonClicked (juce::Button* button)
{
    auto& mixer = *GetMixer();
    if (button == &mix)
    {
        // The monitors can't listen to a cue that plays what they play.
        const int monitor = mixer.monitorOutputChannel.Get(), number = mixer.OutputToCue (output) + 1;
        // The test for a number above 0 matters because a monitor source without a number, such as
        // "mon", also reads as 0 and would match an output that is no cue.
        if (number > 0 && mixer.GetMixInSource (monitor).getTrailingIntValue() == number)
            mixer.SetMixInSource (monitor, "mon");
        // Comes after the monitors have been moved away, so that they aren't still listening to
        // this cue when it takes over their mix.
        mixer.SetMixInSource (output, "mon");
    }
    else if (button == &cue)
        mixer.SetMixInSource (output, "cue");
    else if (button == &mono)
        mixer.SetMixToMono (kAreaOutput, output, ! mixer.GetMixToMono (kAreaOutput, output));
    else
        for (const auto& [device, parts] : devices)
            for (const auto& [headphones, headphoneSwitch] : parts.headphones)
                if (button == headphoneSwitch)
                    return SetHeadphoneSource (headphones);
}

//======================================================================================================================

int Rack_CueRoute::GetIdealWidth()
{
    // The width is a by-product of the layout. It depends on the columns and not on the row's
    // present size, so it can be asked for before the row has been given bounds.
    resized();
    return idealWidth;
}

void Rack_CueRoute::resized()
{
    // An output row 50 high puts the switches at 5. In the title row, 26 high, top is -7, which
    // does no harm as the switches are hidden there, and the titles start at 10.
    const int height = getHeight(), top = (height - 40) / 2, labelTop = height - 16;
    const bool hasMirror = SupportsFlexRouting();

    name.setBounds (4, 0, 40, height);
    cue.setBounds (44, top, 40, 40);
    mix.setBounds (84, top, 40, 40);
    mono.setBounds (138, top, 40, 40);
    mirror.setBounds (196, top, 120, 40);
    mirror.setVisible (hasMirror && ! isHeader());
    sourceTitle.setBounds (4, labelTop, 125, 16);
    mixTitle.setBounds (133, labelTop, 50, 16);
    mirrorTitle.setBounds (187, labelTop, 138, 16);
    mirrorTitle.setVisible (hasMirror && isHeader());
    // The mirror column ends at 187 + 138 = 325 and a gap of 4 follows. Without that column, the
    // headphones move up to 187, where it would have begun.
    placeHeadphones (hasMirror ? 329 : 187, top, labelTop);
}

void Rack_CueRoute::placeHeadphones (int left, int top, int labelTop)
{
    // The width when no unit follows; otherwise each unit in the loop replaces it.
    idealWidth = left + 4;
    int x = left;
    for (auto& [device, parts] : devices)
    {
        // A unit with two headphones at 187 has its switches at 192 and 232 and its name from 187
        // to 277, 5 beyond the switches on either side. The next unit starts at 281.
        const int start = x;
        x += 5;
        for (auto& [headphones, button] : parts.headphones)
        {
            button->setBounds (x, top, 40, 40);
            x += 40;
        }
        x += 5;
        parts.name->setBounds (start, labelTop, x - start, 16);
        x += 4;
        idealWidth = x;
    }
}

bool Rack_CueRoute::isLastActiveCue()
{
    // Looks from the end for the first active cue. With only cues 0 and 2 of four active, it goes
    // from 3 to 2; with none active it reaches -1 and no row is the last.
    int last = GetMixer()->GetNumCueOutputs() - 1;
    while (last >= 0 && ! GetMixer()->IsCueActive (last))
        --last;
    return last >= 0 && GetMixer()->CueToOutput (last) == output;
}

void Rack_CueRoute::paint (juce::Graphics& g)
{
    // Each row draws its own piece of the columns, the title row the top and the last active cue
    // the bottom, so that the rows together look like one table.
    Rack_Background column (isHeader()          ? "Silk-Screen-Top"
                            : isLastActiveCue() ? "Silk-Screen-Bottom"
                                                : "Silk-Screen-Middle");
    // Takes only the horizontal place from the title, which resized() sets in output rows too,
    // where the title itself isn't visible.
    const auto paintBehind = [&] (const juce::Component& title) {
        column.PaintBackground (g, { title.getX(), 0, title.getWidth(), getHeight() }, 1.0f);
    };

    paintBehind (sourceTitle);
    paintBehind (mixTitle);
    if (SupportsFlexRouting())
        paintBehind (mirrorTitle);
    for (const auto& [device, parts] : devices)
        paintBehind (*parts.name);
}

//======================================================================================================================

void Rack_CueRoute::RegisterMixerCallbackMethods()
{
    for (const auto selector : { kChannelNameChanged, kFlexRouteChanged, kSupportsFlexRoutingChanged,
                                 kMixInSourceChanged, kMixToMonoChanged })
        RegisterMixerCallback (selector);
}

void Rack_CueRoute::ChannelNameChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput && channel == output)
        updateName();
}

// A change of this output refills the popup. A change of another one only asks for this output's
// routes again, and not while the mixer reports that the possible values are changing.
void Rack_CueRoute::FlexRouteChanged (EChannelArea area, int channel)
{
    if (area != kAreaOutput || isHeader())
        return;
    if (channel == output)
    {
        UpdateMirrorPopup();
        resized();
    }
    else if (! GetMixer()->arePossibleValuesChanging())
        GetMixerClient()->GetFlexRouteValues (kAreaOutput, output); // the other has taken or freed a route
}

void Rack_CueRoute::SupportsFlexRoutingChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput && channel == output)
        resized();
}

// Another output may be one of the headphones in this row, so all their switches are read again;
// that also finds units that have come or gone.
void Rack_CueRoute::MixInSourceChanged (int changedOutput)
{
    if (changedOutput == output)
        UpdateMixInSource();
    else
        UpdateHeadphoneSource();
}

void Rack_CueRoute::MixToMonoChanged (EChannelArea area, int channel)
{
    if (area == kAreaOutput && channel == output)
        UpdateMixToMono();
}
