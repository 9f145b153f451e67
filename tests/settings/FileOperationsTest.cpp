// The panel that saves, renames, moves and deletes presets: it asks before anything is lost.

#include "support/ConsoleOnScreen.h"

#include "client/MxClnt_Mixer.h"
#include "settings/Rack_FileOperations.h"
#include "settings/Rack_PresetOperationsView.h"
#include "widgets/Rack_EditText.h"
#include "widgets/Rack_TextButton.h"

namespace
{
// Keeps the real buttons and questions but only notes what would be saved or deleted, so no file
// is touched.
struct Panel : Rack_FileOperations
{
    using Rack_FileOperations::Rack_FileOperations;

    // Two names are occupied, one of them locked. Any other, such as "Free", counts as free.
    void GetEntryInfo (bool& exists, bool& locked) override
    {
        exists = GetTypedName() == "Taken" || GetTypedName() == "Factory";
        locked = GetTypedName() == "Factory";
    }
    void SavePreset (const juce::String& name) override { done << "save " << name << "; "; }
    void DeletePreset() override { done << "delete " << preset << "; "; }

    // Tells the panel of the new text directly, as the field would after typing. The field has to
    // be a direct child of the panel.
    void type (const juce::String& text)
    {
        auto* field = findChild<Rack_EditText> (*this);
        field->SetText (text);
        TextChanged (field);
    }

    /** The button that reads so, when it can be seen and pressed. */
    juce::Button* find (const juce::String& text) { return findButton (*this, text); }
    // Gives false for a button that is missing or disabled, so a test can't press what a user
    // couldn't. The panel is called directly, and the effect is there on return.
    bool press (const juce::String& text)
    {
        auto* button = find (text);
        if (button == nullptr || ! button->isEnabled())
            return false;
        buttonClicked (button);
        return true;
    }

    // Every action adds its entry, so an unwanted or repeated one shows up in the comparison.
    juce::String done;

private:
    template <typename T>
    static T* findChild (juce::Component& parent)
    {
        for (auto* child : parent.getChildren())
            if (auto* found = dynamic_cast<T*> (child))
                return found;
        return nullptr;
    }

    // Searches depth first and gives the first button with this text, or null.
    static juce::Button* findButton (juce::Component& parent, const juce::String& text)
    {
        for (auto* child : parent.getChildren())
        {
            auto* button = dynamic_cast<Rack_TextButton*> (child);
            if (button != nullptr && button->getButtonText() == text)
                return button;
            if (auto* found = findButton (*child, text))
                return found;
        }
        return nullptr;
    }
};

// The fixture is also the panel's owner, and counts how often the panel asks to be closed.
class FileOperations : public ConsoleOnScreen, public Rack_FileOperationsOwner
{
protected:
    void prepare() override
    {
        panel = std::make_unique<Panel> (*window, *this);
        show (*panel, 488, 545);
    }

    // The panel refers to the window and to this fixture, so it has to go before the base class
    // clears up.
    void TearDown() override
    {
        panel = nullptr;
        ConsoleOnScreen::TearDown();
    }

    void CloseFunction() override { ++closed; }

    std::unique_ptr<Panel> panel;
    int closed = 0;
};

TEST_F (FileOperations, AskBeforeTheyReplaceOrDelete)
{
    panel->SetFunction (Panel::kFunctionSavePreset);
    panel->type ("Taken");
    // The first press only puts the question; nothing may be done before YES.
    EXPECT_TRUE (panel->press ("OVERWRITE"));
    EXPECT_TRUE (panel->IsDoubleChecking());
    EXPECT_EQ (panel->done, "");
    panel->type ("Free"); // takes the question back
    EXPECT_FALSE (panel->IsDoubleChecking());
    // The earlier question no longer counts, so the same name has to be asked about again.
    panel->type ("Taken");
    panel->press ("OVERWRITE");
    takePicture (*panel, "file-operations");
    EXPECT_TRUE (panel->press ("YES"));
    EXPECT_EQ (panel->done, "save Taken; ");
    EXPECT_EQ (closed, 1);

    panel->done.clear();
    panel->SetFunction (Panel::kFunctionSavePreset);
    panel->type ("Free");
    // A free name is saved at once, without a question.
    panel->listKeyPressed (nullptr, juce::KeyPress (juce::KeyPress::returnKey)); // after a click on a folder
    EXPECT_EQ (panel->done, "save Free; ");

    panel->done.clear();
    panel->SetPreset ("Vocal");
    panel->SetFunction (Panel::kFunctionDelete);
    // Return must lead to the question too and not delete by itself. After NO nothing is left of
    // it.
    EXPECT_TRUE (panel->keyPressed (juce::KeyPress (juce::KeyPress::returnKey)));
    EXPECT_TRUE (panel->press ("NO"));
    EXPECT_EQ (panel->done, "");
    panel->SetFunction (Panel::kFunctionDelete);
    panel->press ("DELETE");
    panel->press ("YES");
    EXPECT_EQ (panel->done, "delete Vocal; ");
}

TEST_F (FileOperations, TakeOnlyNamesThatCanBeFilesAndAreFree)
{
    // An empty name, two with path separators, one longer than the 255 bytes common file systems
    // allow, and one that is locked. Return must neither save any of them nor ask about it.
    for (const auto& name : { juce::String(), juce::String ("../x"), juce::String ("a/b"),
                              juce::String::repeatedString ("x", 300), juce::String ("Factory") })
    {
        panel->SetFunction (Panel::kFunctionSavePreset);
        panel->type (name);
        panel->ReturnKeyPressed (nullptr);
        EXPECT_FALSE (panel->IsDoubleChecking()) << name;
    }
    EXPECT_EQ (panel->done, "");
    // The locked name was the last of the loop, so its button is still shown.
    EXPECT_NE (panel->find ("LOCKED"), nullptr);
}

/** A preset of that name may be there among the other plug-in's too. */
TEST_F (FileOperations, ForgetWhatWasSelectedForAnotherPlugIn)
{
    mixer.SetEffectName (kAreaInput, 0, 0, "ZTK Tape", false);
    Rack_PresetOperationsView view (*window, kAreaInput, 0, 0);

    view.SetPresetInfo ("Drums", "Room");
    view.SetInsert (0);
    EXPECT_TRUE (view.ShowDelete());
    // The selection belonged to the plug-in of insert 0. If it were kept, a delete could hit a
    // preset of the same name that belongs to another plug-in.
    view.SetInsert (1);
    EXPECT_FALSE (view.ShowDelete() || view.ShowMove()) << "after a step to another insert";

    view.SetInsert (0);
    view.SetPresetInfo ("Drums", "Room");
    // Updates still under way are dealt with first, so that only the new plug-in below can end the
    // selection.
    runFor (20);
    EXPECT_TRUE (view.ShowDelete());
    // The view is not told directly here; it has to notice the mixer's change while the loop runs.
    mixer.SetEffectName (kAreaInput, 0, 0, "ZTK Gate", false);
    runFor (20);
    EXPECT_FALSE (view.ShowDelete() || view.ShowMove()) << "after somebody has put in another plug-in";
}
} // namespace
