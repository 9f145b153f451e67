// Every widget in every state, as one picture. ZT_PICTURES=FOLDER keeps it as "widgets.png".

#include "support/ConsoleOnScreen.h"

#include "paint/Rack_LookAndFeel.h"
#include "paint/Rack_LookAndFeelMgr.h"
#include "widgets/Rack_ComboBox.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_Knob.h"
#include "widgets/Rack_ListBox.h"
#include "widgets/Rack_StaticText.h"
#include "widgets/Rack_Tabs.h"

namespace
{
// A row of five tabs that keeps its own selection. selected is set before the constructor's body
// runs, so the second tab is already the chosen one while the tabs are added.
struct Tabs : Rack_Tabs
{
    explicit Tabs (Rack_Window& w) : Rack_Tabs (w)
    {
        for (int i = 0; i < 5; ++i)
            AddTab (i, "TAB " + juce::String (i + 1));
    }
    bool IsSelectedTab (int id) override { return id == selected; }
    void SelectedTab (int id) override { selected = id; }
    int selected = 1;
};

// One column of the sheet. The flags are set on each key directly, so no pointer or mouse button
// is needed to show them.
struct State
{
    const char* name;
    bool on, down, enabled, over, outline;
};
// The test at the end picks columns by their index, so a state added or moved here has to be
// followed there.
constexpr State states[] = {
    { "off", false, false, true, false, false },         { "on", true, false, true, false, false },
    { "off, pressed", false, true, true, false, false }, { "on, pressed", true, true, true, false, false },
    { "disabled", false, false, false, false, false },   { "on, disabled", true, false, false, false, false },
    { "pointer", false, false, true, true, false },      { "popover open", false, false, true, false, true },
};

// One row of the sheet. record is both the name its look is found by and its caption; width has to
// stay below the 90 pixels between two columns.
struct Key
{
    const char* record;
    const char* text;
    int width;
};
// The first row is also the one whose on and off are compared at the end.
constexpr Key keys[] = {
    { "Switch", "SOLO", 40 },
    { "Switch-Red", "MUTE", 40 },
    { "Switch-Blue", "MON", 40 },
    { "On-Switch", "ON", 40 },
    { "Phase-Switch", "\xc3\xb8", 40 },
    { "Switch-Large", "MONITOR", 80 },
    { "Switch-Power-Mode", "POWER", 80 },
    { "Popover-Text-Button", "CANCEL", 80 },
    { "Dialog-Default-Text-Button", "LOAD", 80 },
    { "Popover-Close", "", 40 },
    { "Popover-Left", "", 40 },
};

class Sheet : public juce::Component, public Rack_ListOwner
{
public:
    explicit Sheet (Rack_Window& window)
    {
        // Set on the sheet before the parts are added, since children without a look of their own
        // take their parent's.
        setLookAndFeel (GetRackLookAndFeel());
        addKeys();
        addFields();
        addLists (window);
        addKnobs (window);
        setSize (1160, 860);
    }

    ~Sheet() override
    {
        // JUCE wants no component to hold on to a look that may go before it. The parts are then
        // deleted while the rows and the owner's answers that the list uses are still there.
        setLookAndFeel (nullptr);
        parts.clear();
    }

    void paint (juce::Graphics& g) override { g.fillAll (GetRackLookAndFeel()->getColor (RackColor::panel)); }

    // The list's answers by row: 0 and 1 have the reveal icon, 1 is italic and 2 is locked. Row 3
    // is selected in addLists(), so the names in rows match what is shown.
    bool hasLockedColumn (Rack_ListBox*) override { return true; }
    bool isLocked (Rack_ListBox*, int row) override { return row == 2; }
    bool shouldUseItalic (Rack_ListBox*, int row) override { return row == 1; }
    bool shouldShowRevealIcon (Rack_ListBox*, int row) override { return row < 2; }

    // Used for placing the keys and for finding them in the picture, so both agree. Key 1 in state
    // 2 is at x = 110 + 180 = 290, y = 40 + 44 = 84. The last column ends at 820, left of the
    // knobs at 850, and the last row at 520, above the fields at 550.
    juce::Rectangle<int> placeOf (int key, int state) const
    {
        return { 110 + state * 90, 40 + key * 44, keys[key].width, 40 };
    }

    // Points into parts; the test starts its editor once the sheet is on the screen.
    Rack_EditText* typed = nullptr;

private:
    template <typename Part>
    Part* add (std::unique_ptr<Part> part, juce::Rectangle<int> bounds)
    {
        auto* p = part.get();
        p->setBounds (bounds);
        addAndMakeVisible (p);
        parts.push_back (std::move (part));
        return p;
    }

    void addCaption (const juce::String& text, int x, int y, int width)
    {
        add (std::make_unique<Rack_StaticText> (text), { x, y, width, 16 })
            ->SetFontInfoID ("Small-Label-Font");
    }

    void addKeys()
    {
        for (int s = 0; s < juce::numElementsInArray (states); ++s)
            addCaption (states[s].name, 105 + s * 90, 16, 90);

        for (int k = 0; k < juce::numElementsInArray (keys); ++k)
        {
            // Minus 8 is half the caption's height of 16, which centres it on its key: 60 - 8 = 52
            // for the first row.
            addCaption (keys[k].record, 0, placeOf (k, 0).getCentreY() - 8, 108);
            for (int s = 0; s < juce::numElementsInArray (states); ++s)
            {
                const auto& state = states[s];
                // The text goes through CharPointer_UTF8 because one of them isn't plain ASCII.
                auto* key =
                    add (std::make_unique<Rack_TextButton> (juce::CharPointer_UTF8 (keys[k].text), nullptr),
                         placeOf (k, s));
                key->SetButtonInfoID (keys[k].record);
                key->setToggleState (state.on, juce::dontSendNotification);
                key->SetHighlighted (state.over);
                key->SetShowOutline (state.outline);
                key->setEnabled (state.enabled);
                if (state.down)
                    key->setState (juce::Button::buttonDown);
            }
        }
    }

    void addFields()
    {
        add (std::make_unique<Rack_EditText> ("Lead Vocal"), { 20, 550, 140, 40 });
        typed = add (std::make_unique<Rack_EditText> ("Lead Vocal"), { 170, 550, 140, 40 });
        add (std::make_unique<Rack_EditText> ("Lead Vocal"), { 320, 550, 140, 40 })->setEnabled (false);
        for (const bool enabled : { true, false })
        {
            auto* box = add (std::make_unique<Rack_ComboBox>(), { enabled ? 470 : 620, 550, 140, 40 });
            box->addItem ("SMALL", 1);
            box->setSelectedId (1, juce::dontSendNotification);
            box->setEnabled (enabled);
        }
    }

    void addLists (Rack_Window& window)
    {
        auto* list = add (std::make_unique<Rack_ListBox> (window, *this, rows), { 20, 610, 300, 200 });
        list->updateContent();
        list->selectRow (3);
        // The same five tabs in ever less room: 92, 60 and 28 pixels for each.
        add (std::make_unique<Tabs> (window), { 340, 610, 460, 40 });
        add (std::make_unique<Tabs> (window), { 340, 660, 300, 40 });
        add (std::make_unique<Tabs> (window), { 340, 710, 140, 40 });
    }

    void addKnobs (Rack_Window& window)
    {
        const char* const records[] = { "Level-Small", "Pan", "Small-Green-Input", "Large-Orange-Input",
                                        "Monitor-Green" };
        for (int r = 0; r < 5; ++r)
            for (int v = 0; v < 3; ++v)
            {
                // The last record gets the larger size. Rows are 60 apart, enough for 46 pixels,
                // and nothing comes below the one of 80 in this column.
                const int size = r == 4 ? 80 : 46;
                auto* knob = add (std::make_unique<Rack_Knob> (window), {});
                knob->setRange (0, 1);
                // Gives 0, 0.5 and 1: both ends of the range and its middle.
                knob->setExtValue (0.5f * (float) v);
                knob->SetKnobInfoID (records[r]);
                knob->SetKnobBounds (850 + v * 90, 40 + r * 60, size, size);
            }
    }

    std::vector<juce::String> rows{ "Album Mixes", "Evening Takes", "Locked", "Chosen",
                                    "Choir",       "Piano",         "Strings" };
    std::vector<std::unique_ptr<juce::Component>> parts;
};

/** How many pixels of an area differ. */
int countDifferences (const juce::Image& image, juce::Rectangle<int> a, juce::Rectangle<int> b)
{
    // Pixels are compared at the same offset in both areas, and any difference in colour counts as
    // one. Only the size of a is used, so b must be as large; placeOf() sees to that for two
    // states of one key.
    int differences = 0;
    for (int y = 0; y < a.getHeight(); ++y)
        for (int x = 0; x < a.getWidth(); ++x)
            differences += image.getPixelAt (a.getX() + x, a.getY() + y)
                           != image.getPixelAt (b.getX() + x, b.getY() + y);
    return differences;
}

using WidgetSheet = ConsoleOnScreen;

TEST_F (WidgetSheet, TellsEveryStateOfAKeyFromTheOthers)
{
    Sheet sheet (*window);
    show (sheet, sheet.getWidth(), sheet.getHeight());
    // Only now, as the editor needs the keyboard focus of a sheet that is shown.
    sheet.typed->StartEditing (0);
    runFor (100);

    const auto picture = takePicture (sheet, "widgets");
    constexpr int off = 0, on = 1, pressed = 2, disabled = 4, pointer = 6, popover = 7;
    for (int k = 0; k < juce::numElementsInArray (keys); ++k)
    {
        // A misspelt name has to fail here, before its pixels are compared.
        ASSERT_NE (Rack_LookAndFeelMgr::Get()->GetButtonInfo (keys[k].record), nullptr) << keys[k].record;
        // Each of these is compared with off. More than 40 pixels of a key of 40 by 40 is 2.5
        // percent of its 1600, so a thin outline can be enough.
        for (const int other : { pressed, disabled, pointer, popover })
            EXPECT_GT (countDifferences (picture, sheet.placeOf (k, off), sheet.placeOf (k, other)), 40)
                << keys[k].record << " " << states[other].name;
    }
    // On has to be plain at a glance: more than 400 of 1600 pixels, a quarter of the key.
    EXPECT_GT (countDifferences (picture, sheet.placeOf (0, off), sheet.placeOf (0, on)), 400);
}
} // namespace
