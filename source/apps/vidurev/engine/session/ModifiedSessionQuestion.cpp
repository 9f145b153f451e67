/*
 * Asks whether to save, discard or stay, and hands the caller's callback on according to the
 * answer. Discarding passes it to the disk line, saving passes it to BeginSave(), and cancelling
 * drops it, so the session stays.
 */
#include "engine/session/ModifiedSessionQuestion.h"

#include "engine/session/CommandInTurn.h"
#include "engine/session/EngineQuestions.h"
#include "engine/session/SessionFileManager.h"

void AskAboutModifiedSession (SessionFileManager& sessions, const juce::String& title,
                              std::function<void()> mayGo)
{
    const auto name = sessions.GetCurSession().getFileNameWithoutExtension();

    // These are positions in the list of buttons below, so both have to keep the same order.
    enum
    {
        dontSave,
        cancel,
        save
    };

    ZTQuestion question;
    question.title = title;
    question.text = name.isEmpty() ? juce::String ("The Vidurev session has been modified.")
                                   : "Vidurev session " + name.quoted() + " has been modified.";
    question.buttons = { "DON'T SAVE", "CANCEL", name.isEmpty() ? "SAVE AS..." : "SAVE" };
    question.defaultButton = save;

    const auto told = [title] (bool isSaved)
    {
        if (! isSaved)
            EngineQuestions::tell (title, "The session could not be saved, so it stays open. The disk may "
                                          "be full, or its folder can't be written.");
    };
    EngineQuestions::askInTurn (
        question,
        [=] (int answer)
        {
            // The answer may come much later, so the manager is looked up anew and the reference
            // passed in isn't used.
            if (answer == dontSave)
                DiskLine::join ({ mayGo, {}, {}, true });
            else if (answer == save && getSessionFileManager() != nullptr)
                CommandInTurn::join ([=] { return getSessionFileManager()->BeginSave (mayGo); }, true, told);
        });
}
