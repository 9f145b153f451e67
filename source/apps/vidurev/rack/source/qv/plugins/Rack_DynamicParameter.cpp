/*
 * Shows one parameter as a cell and edits it, with a knob when its description lists no steps and
 * otherwise by clicks on its choices. ParseInsertParameters() picks the form and subscribes to the
 * mixer's paths, and updatePath() brings in the values that paint() shows. A new choice goes out
 * through setValue(); currentChoice changes only when the mixer reports it back.
 */
#include "plugins/Rack_DynamicParameter.h"

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "paint/Rack_Images.h"
#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_Resources.h"

namespace
{
// The name takes y 0 to 15 and the first button 15 to 55, where the knob begins.
constexpr int stripHeight = 15, buttonHeight = 40, knobInset = 6, knobTop = stripHeight + buttonHeight;
constexpr ERackFont textFont = 4;
constexpr ERackColor cellColour = 43;
constexpr ERackBkColor plain = 0, open = 4, chosen = 14;
} // namespace

Rack_DynamicParameter::Rack_DynamicParameter (Rack_Window& window, EChannelArea a, int c, int i, int p)
    : Rack_WindowRef (window), Rack_PathListener (window), area (a), channel (c), insert (i), parameter (p)
{
    // Obliges paint() to cover the whole cell, which it does first of all.
    setOpaque (true);
}

Rack_DynamicParameter::~Rack_DynamicParameter() = default;

void Rack_DynamicParameter::ParseInsertParameters (const juce::var& description)
{
    const auto properties = description["properties"];
    name = properties["Name"]["value"].toString();

    // Stays empty without a list of values; the rest of the class takes that for a continuous
    // parameter.
    choices.clear();
    if (const auto* values = properties["StepValue"]["values"].getArray())
        for (const auto& value : *values)
            choices.add (value.toString());

    // A later description may be of the other kind, so the knob is made anew or left out.
    knob.reset();
    if (choices.isEmpty())
    {
        knob = std::make_unique<Rack_Knob> (*GetWindow());
        knob->SetKnobInfoID ("Monitor-Green");
        knob->setRange (0.0, 1.0, 0.0);
        knob->addListener (this);
        addAndMakeVisible (*knob);
    }
    resized();
    resetPaths();
}

//======================================================================================================================
void Rack_DynamicParameter::resetPaths()
{
    // Called for each description, so the earlier subscriptions are dropped before the paths are
    // overwritten.
    removePaths();
    for (const auto& [path, property] :
         { std::pair (&valuePath, "NormalizedValue"), std::pair (&displayPath, "StringValue"),
           std::pair (&choicePath, "StepValue") })
    {
        *path = GetMixerPaths()->GetParameterPropertyValuePath (area, channel, insert, parameter, property);
        addPath (*path, kSubscribe);
    }
}

void Rack_DynamicParameter::updatePath (const juce::String& path, const juce::var& value, const juce::var&)
{
    // The normalized value is subscribed for stepped parameters too, which have no knob to set.
    if (path == valuePath && knob != nullptr)
        knob->setExtValue ((float) value);
    else if (path == displayPath)
        displayText = value.toString();
    else if (path == choicePath)
        currentChoice = value.toString();
    repaint();
}

void Rack_DynamicParameter::sliderValueChanged (juce::Slider*)
{
    setValue (valuePath, knob->getValue(), true);
}

void Rack_DynamicParameter::choose (const juce::String& choice)
{
    // The same choice again sends nothing and leaves no undo step.
    if (choice == currentChoice)
        return;

    // Lives until the function returns, and so encloses the change.
    const MxClnt_StRecordUndo oneStep (*GetMixer());
    setValue (choicePath, choice, true);
}

//======================================================================================================================
void Rack_DynamicParameter::mouseDown (const juce::MouseEvent& event)
{
    // A press toggles between two choices; a current value that is neither of them goes to the
    // first. A single choice doesn't react.
    if (choices.size() == 2)
        choose (choices[currentChoice == choices[0] ? 1 : 0]);
    else if (choices.size() == 3)
    {
        slide = std::make_unique<StGesture> (*GetWindow(), *this, nullptr);
        // No row yet, so the press itself counts as entering one.
        slidOver = -1;
        chooseAt (event.y);
    }
    else if (choices.size() > 3)
        showMenu();
}

void Rack_DynamicParameter::mouseDrag (const juce::MouseEvent& event)
{
    // The gesture can end before the button is released; the rest of the drag then chooses
    // nothing.
    if (slide != nullptr && ! slide->hasEnded())
        chooseAt (event.y);
}

void Rack_DynamicParameter::mouseUp (const juce::MouseEvent&) { slide.reset(); }

void Rack_DynamicParameter::chooseAt (int y)
{
    // At y 60 this is (60 - 15) / 40 = 1, the second button. Division rounds towards zero, so y 10
    // in the name strip also gives 0; the test of y below keeps that from choosing the first
    // button.
    const int index = (y - stripHeight) / buttonHeight;
    if (y > stripHeight && index < choices.size() && std::exchange (slidOver, index) != index)
        choose (choices[index]); // once: undo may take it back while the hand is still there
}

void Rack_DynamicParameter::showMenu()
{
    juce::PopupMenu menu;
    menu.setLookAndFeel (GetRackLookAndFeel());
    // Item numbers start at 1, because 0 is the answer when the menu is dismissed.
    for (int i = 0; i < choices.size(); ++i)
        menu.addItem (i + 1, choices[i], true, choices[i] == currentChoice);

    isMenuOpen = true;
    repaint();
    // The target is cut to the name and the button, so the menu is placed by these and not by the
    // full height of the cell.
    menu.showMenuAsync (juce::PopupMenu::Options()
                            .withTargetScreenArea (getScreenBounds().withHeight (knobTop))
                            .withMinimumWidth (getWidth()),
                        [cell = SafePointer (this)] (int item)
                        {
                            // The menu is asynchronous, and the cell may be deleted while it is
                            // open.
                            if (cell == nullptr)
                                return;
                            cell->isMenuOpen = false;
                            cell->repaint();
                            if (item > 0)
                                cell->choose (cell->choices[item - 1]);
                        });
}

//======================================================================================================================
void Rack_DynamicParameter::resized()
{
    // The knob is square and depends on the width alone: a cell of 80 gives 68.
    const int size = getWidth() - 2 * knobInset;
    if (knob != nullptr)
        knob->setBounds (knobInset, knobTop, size, size);
}

void Rack_DynamicParameter::paintChoice (juce::Graphics& g, int row, const juce::String& choice,
                                         int background)
{
    // Row 2 starts at 15 + 2 * 40 = 95, matching the division in chooseAt().
    GetRackLookAndFeel()->paintInsetButtonWithColor (g, 0, (float) (stripHeight + row * buttonHeight),
                                                     (float) getWidth(), (float) buttonHeight, choice,
                                                     background);
}

void Rack_DynamicParameter::paint (juce::Graphics& g)
{
    auto* look = GetRackLookAndFeel();
    g.fillAll (look->getColor (cellColour));
    g.setColour (look->getColor (RackColor::plate));
    g.fillRect (0, 0, getWidth(), stripHeight);
    g.setColour (look->getColor (RackColor::value));
    g.setFont (look->getFont (textFont, juce::Font::bold));
    look->drawText (g, name, 0, 0, getWidth(), stripHeight, juce::Justification::centred, 1);

    // Two choices share one button, which shows the current one and is lit for the first. One or
    // three choices get a button each, in the last branch.
    if (choices.isEmpty())
        look->drawText (g, displayText, 0, stripHeight, getWidth(), buttonHeight,
                        juce::Justification::centred, 1);
    else if (choices.size() == 2)
        paintChoice (g, 0, currentChoice, currentChoice == choices[0] ? chosen : plain);
    else if (choices.size() > 3)
    {
        paintChoice (g, 0, currentChoice, isMenuOpen ? open : plain);
        if (const auto* mark = Rack_Images::getDrawable (Rack_Resources::reveal_white_down_svg))
            mark->drawWithin (g, { (float) getWidth() - 18, 39, 8, 6 }, juce::RectanglePlacement::centred, 1);
    }
    else
        for (int i = 0; i < choices.size(); ++i)
            paintChoice (g, i, choices[i], choices[i] == currentChoice ? chosen : plain);

    // Drawn last, as the buttons span the full width and would cover this dividing line.
    g.setColour (look->getColor (RackColor::column));
    g.fillRect (getWidth() - 1, 0, 1, getHeight());
}
