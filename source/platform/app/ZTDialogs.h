#pragma once

#include "platform/app/ZTOpenDialog.h"
#include "platform/app/ZTQuestion.h"

/** The only place that shows a dialog.

    Without a display, or after setSilent (true), a dialog is a line on standard error and counts as
    cancelled, so nothing ever waits for a person who is not there. Message thread only.

    Most calls have two forms. One returns at once: the answer comes later on the message thread, and the dialog that it
    hands back can be closed by whoever opened it, and only by him. The other one runs a message loop until there is an
    answer; nothing that others wait for may do that.
*/
class ZTDialogs
{
public:
    /** The answer of a question that was closed, or that nobody could see. */
    static constexpr int cancelled = -1;

    using Answered = std::function<void (int button)>;
    using Chosen = std::function<void (const juce::File&)>;

    static void setSilent (bool silent);

    static bool hasDisplay();

    /** True when somebody could see a dialog. */
    static bool canAsk();

    /** True while a question runs its own message loop; the tree must not be rebuilt then. */
    static bool isOpen();

    /** Gives the keyboard to a dialog that waits without it; false when there is none. */
    static bool turnToOpenOne();
    /** The same for the one round this part, which somebody has clicked, unless he has gone to another program since. */
    static void turnTo (const juce::Component& part);

    /** Closes the front dialog that waits for an answer, whoever opened it; it counts as cancelled. Menus, popovers
        and messages that hold up nobody are none. */
    static void cancelOpenOne();

    //==================================================================================================================
    /** Asks without waiting. When nobody can see it, the answer comes at once.
        @param inPlaceOf  one that closes for it; who has the keyboard keeps it */
    static ZTOpenDialog show (const ZTQuestion&, Answered, const ZTOpenDialog& inPlaceOf = {});
    static ZTOpenDialog askLater (const juce::String& title, const juce::String& text,
                                  const juce::StringArray& buttons, Answered, int defaultButton = 0);

    /** Shows a message and returns at once. */
    static ZTOpenDialog tell (const juce::String& title, const juce::String& text);

    /** Asks and waits for the answer: the index of the button pressed, or `cancelled`. Return presses the
        default button, Escape cancels. */
    static int ask (const ZTQuestion&);
    static int ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons,
                    int defaultButton = 0);

    /** Has the user choose a file; none means cancelled. One to be written has the pattern's ending, also when that wasn't
        typed, its folder exists, and the user has agreed to replace it when it exists. */
    static ZTOpenDialog chooseFile (const ZTFileQuestion&, Chosen);

    /** The same for one to be read. The pattern is one like "*.txt". */
    static ZTOpenDialog chooseFileToOpenLater (const juce::String& title, const juce::File& folder,
                                               const juce::String& pattern, Chosen);

    /** The same for one to be written. */
    static ZTOpenDialog chooseFileToSaveLater (const juce::String& title, const juce::File& proposed,
                                               const juce::String& pattern, Chosen);
    static juce::File chooseFileToSave (const juce::String& title, const juce::File& proposed,
                                        const juce::String& pattern);

    /** Waits for the hardware, not for a person, until it is ready or the time is up: shows a message with a
        moving bar for as long, when somebody can see it. As in ZTQuestion, what nobody here has asked for leaves him alone. */
    static void wait (const juce::String& title, int milliseconds, std::function<bool()> isReady,
                      bool isNobodysWish = false);

    /** Asks in the middle of the console's own work, or runs a dialog that the caller has made: its result, or `cancelled`
        when it was ended from outside, when the program quits, or when nobody could see it. It doesn't count as open: other
        clients' changes go on. */
    static int run (const ZTQuestion&);
    static int run (juce::Component& dialog);

    /** Whoever types into a dialog's part or moves through its list turns to it: what he presses next is his answer, however
        short the dialog has been there. Else it takes answers only when he could have read it. */
    static void hasBeenUsed (const juce::Component& part);

    //==================================================================================================================
    /** Makes the windows of all dialogs; it stands above this folder. */
    struct Windows
    {
        virtual ~Windows() = default;

        /** The window calls the function with each answer. What was pressed before it could be read counts as none, and the
            window stays. */
        virtual std::unique_ptr<juce::Component> makePanel (const ZTQuestion&, Answered) const = 0;

        /** The window calls the function with each file that the user wants, which may still be refused, and with none when
            it is closed. */
        virtual std::unique_ptr<juce::Component> makeFileList (const ZTFileQuestion&, Chosen) const = 0;

        /** Gives any dialog its edge. All other windows are dimmed for as long as the result is kept. */
        virtual std::shared_ptr<void> dress (juce::Component& dialog, bool dimsOthers) const = 0;
    };

    /** Until there are some, nobody can be asked. */
    static void setWindows (std::unique_ptr<const Windows>);
    static const Windows& getWindows();

private:
    static ZTOpenDialog open (const ZTQuestion&, bool isPart, Answered, const ZTOpenDialog& inPlaceOf = {});
    static ZTOpenDialog openReplacement (const juce::File& typed, const juce::String& pattern, Chosen take,
                                         std::function<void()> chooseAgain);
    static ZTOpenDialog openFileList (const ZTFileQuestion&, Chosen);
};
