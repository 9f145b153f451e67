#include "platform/app/ZTDialogs.h"

#include "platform/app/OpenDialogs.h"
#include "platform/app/ZTCapitals.h"

namespace juce
{
bool dispatchNextMessageOnSystemQueue (bool returnIfNoPendingMessages); // the toolkit keeps it for itself
} // namespace juce

namespace
{
bool silentMode = false;
int openQuestions = 0;

struct CountsAsOpen
{
    CountsAsOpen() { ++openQuestions; }
    ~CountsAsOpen() { --openQuestions; }
};

std::unique_ptr<const ZTDialogs::Windows>& windows()
{
    static std::unique_ptr<const ZTDialogs::Windows> made;
    return made;
}

void logUnseen (const juce::String& title, const juce::String& text)
{
    std::fprintf (stderr, "%s: %s\n", title.toRawUTF8(), text.toRawUTF8());
}

/** As the toolkit's modal loop, which looks for messages once a millisecond. This one is woken by them, so clients are
    answered as quickly as without a dialog. */
void runLoopUntil (const std::function<bool()>& isOver)
{
    while (! isOver() && ! juce::MessageManager::getInstance()->hasStopMessageBeenSent())
        juce::dispatchNextMessageOnSystemQueue (false);
}

/** The answer of a dialog that was opened with the function that it is given; `none` when the program quits first. */
template <typename Answer, typename Open>
Answer waitForAnswer (Answer none, Open open)
{
    const auto answer = std::make_shared<std::optional<Answer>>();
    auto dialog = open ([answer] (const Answer& a) { *answer = a; });
    runLoopUntil ([&] { return answer->has_value(); });
    dialog.close();
    return answer->value_or (none);
}

ZTQuestion mayReplace (const juce::File& file)
{
    ZTQuestion question;
    question.title = juce::translate ("File already exists");
    question.text =
        juce::translate ("There's already a file called: FLNM").replace ("FLNM", file.getFileName().quoted())
        + "\n\n" + juce::translate ("Are you sure you want to overwrite it?");
    question.buttons = { ZTCapitals (juce::translate ("Overwrite")),
                         ZTCapitals (juce::translate ("Cancel")) };
    question.defaultButton = 1;
    return question;
}

/** With the ending that the pattern names. A dot in a name is none. */
juce::File withEnding (const juce::File& typed, const juce::String& pattern)
{
    const auto ending =
        pattern.upToFirstOccurrenceOf (";", false, false).fromLastOccurrenceOf ("*", false, false);
    const auto path = typed.getFullPathName();
    return juce::File ((path.endsWithIgnoreCase (ending) ? path.dropLastCharacters (ending.length()) : path)
                       + ending);
}
} // namespace

void ZTDialogs::setSilent (bool silent) { silentMode = silent; }

bool ZTDialogs::canAsk() { return ! silentMode && windows() != nullptr && hasDisplay(); }

bool ZTDialogs::hasDisplay()
{
    return juce::SystemStats::getEnvironmentVariable ("DISPLAY", {}).isNotEmpty()
           && ! juce::Desktop::getInstance().getDisplays().displays.isEmpty();
}

bool ZTDialogs::isOpen() { return openQuestions > 0; }

void ZTDialogs::setWindows (std::unique_ptr<const Windows> w) { windows() = std::move (w); }
const ZTDialogs::Windows& ZTDialogs::getWindows() { return *windows(); }

bool ZTDialogs::turnToOpenOne()
{
    const auto dialog = ZTOpenDialog::Shown::findWithoutKeyboard();
    if (dialog != nullptr)
        dialog->takeKeyboard();
    return dialog != nullptr;
}

void ZTDialogs::turnTo (const juce::Component& part)
{
    if (const auto dialog = ZTOpenDialog::Shown::findAround (part))
        dialog->turnToClicked();
}

void ZTDialogs::cancelOpenOne()
{
    if (const auto dialog = ZTOpenDialog::Shown::findFront())
        dialog->end (cancelled);
}

void ZTDialogs::hasBeenUsed (const juce::Component& part)
{
    if (const auto dialog = ZTOpenDialog::Shown::findAround (part))
        dialog->hasBeenUsed();
}

//======================================================================================================================
ZTOpenDialog ZTDialogs::open (const ZTQuestion& question, bool isPart, Answered answered,
                              const ZTOpenDialog& inPlaceOf)
{
    if (! canAsk())
    {
        logUnseen (question.title, question.text);
        answered (cancelled);
        return {};
    }

    return ZTOpenDialog (ZTOpenDialog::Shown::open (
        { ! question.holdsUpNobody, question.isOfSomebodyElse, isPart, question.source, inPlaceOf.shown },
        [question] (const auto& answers) { return windows()->makePanel (question, answers.end); },
        std::move (answered)));
}

ZTOpenDialog ZTDialogs::show (const ZTQuestion& question, Answered answered, const ZTOpenDialog& inPlaceOf)
{
    return open (question, false, std::move (answered), inPlaceOf);
}

ZTOpenDialog ZTDialogs::askLater (const juce::String& title, const juce::String& text,
                                  const juce::StringArray& buttons, Answered answered, int defaultButton)
{
    ZTQuestion question;
    question.title = title;
    question.text = text;
    question.buttons = buttons;
    question.defaultButton = defaultButton;
    return show (question, std::move (answered));
}

ZTOpenDialog ZTDialogs::tell (const juce::String& title, const juce::String& text)
{
    return askLater (title, text, { "OK" }, [] (int) {});
}

int ZTDialogs::run (const ZTQuestion& question)
{
    return waitForAnswer<int> (cancelled,
                               [&] (Answered answered) { return show (question, std::move (answered)); });
}

int ZTDialogs::ask (const ZTQuestion& question)
{
    const CountsAsOpen open;
    return run (question);
}

int ZTDialogs::ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons,
                    int defaultButton)
{
    ZTQuestion question;
    question.title = title;
    question.text = text;
    question.buttons = buttons;
    question.defaultButton = defaultButton;
    return ask (question);
}

//======================================================================================================================
/** Calls `take` with the file that will be written, unless the user changes his mind: then he can choose again. */
ZTOpenDialog ZTDialogs::openReplacement (const juce::File& typed, const juce::String& pattern, Chosen take,
                                         std::function<void()> chooseAgain)
{
    const auto file = withEnding (typed, pattern);
    const auto folder = file.getParentDirectory();
    if (! folder.isDirectory())
    {
        ZTQuestion message;
        message.title = juce::translate ("There is no such folder");
        message.text = folder.getFullPathName();
        return open (message, true, [=] (int) { chooseAgain(); });
    }
    if (file.exists())
        return open (mayReplace (file), true,
                     [=] (int answer) { answer == 0 ? take (file) : chooseAgain(); });

    take (file);
    return {};
}

ZTOpenDialog ZTDialogs::openFileList (const ZTFileQuestion& question, Chosen chosen)
{
    /** Goes with the list. */
    struct Replacement
    {
        ~Replacement() { dialog.close(); }
        ZTOpenDialog dialog;
        juce::Component::SafePointer<juce::Component> list;
    };

    const auto file = std::make_shared<juce::File>();
    const auto makeList = [=] (const ZTOpenDialog::Shown::Answers& answers)
    {
        const auto take = [=, end = answers.end] (const juce::File& f)
        {
            *file = f;
            end (f != juce::File() ? 0 : cancelled);
        };
        const auto replacement = std::make_shared<Replacement>();
        const auto choose = [=, areHeard = answers.areHeard] (const juce::File& f)
        {
            if (! areHeard())
                return;
            if (! question.isSaving || f == juce::File())
                return take (f);
            // The list lay below the question, and would take no answer so soon.
            const auto takeAnswered = [take, list = replacement->list] (const juce::File& agreed)
            {
                if (list != nullptr)
                    hasBeenUsed (*list);
                take (agreed);
            };
            replacement->dialog = openReplacement (f, question.pattern, takeAnswered, [] {});
        };
        auto list = windows()->makeFileList (question, choose);
        replacement->list = list.get();
        return list;
    };
    ZTOpenDialog::Shown::Kind kind;
    kind.isQuiet = question.isOfSomebodyElse;
    return ZTOpenDialog (ZTOpenDialog::Shown::open (
        kind, makeList, [=] (int answer) { chosen (answer == 0 ? *file : juce::File()); }));
}

ZTOpenDialog ZTDialogs::chooseFile (const ZTFileQuestion& question, Chosen chosen)
{
    if (! canAsk())
    {
        logUnseen (question.title, question.start.getFullPathName());
        chosen ({});
        return {};
    }
    // A desktop's own dialog would be another program: it comes late, and takes the keyboard from whoever has gone on.
    return openFileList (question, std::move (chosen));
}

ZTOpenDialog ZTDialogs::chooseFileToOpenLater (const juce::String& title, const juce::File& folder,
                                               const juce::String& pattern, Chosen chosen)
{
    return chooseFile ({ title, folder, pattern }, std::move (chosen));
}

ZTOpenDialog ZTDialogs::chooseFileToSaveLater (const juce::String& title, const juce::File& proposed,
                                               const juce::String& pattern, Chosen chosen)
{
    return chooseFile ({ title, proposed, pattern, true }, std::move (chosen));
}

juce::File ZTDialogs::chooseFileToSave (const juce::String& title, const juce::File& proposed,
                                        const juce::String& pattern)
{
    const CountsAsOpen open;
    return waitForAnswer<juce::File> (
        {},
        [&] (Chosen chosen) { return chooseFileToSaveLater (title, proposed, pattern, std::move (chosen)); });
}

//======================================================================================================================
void ZTDialogs::wait (const juce::String& title, int milliseconds, std::function<bool()> isReady,
                      bool isNobodysWish)
{
    constexpr int lookEveryMs = 10;
    const auto end = juce::Time::getMillisecondCounterHiRes() + milliseconds;
    const auto isOver = [&] { return juce::Time::getMillisecondCounterHiRes() >= end || isReady(); };

    ZTQuestion message;
    message.title = title;
    message.buttons = {};
    message.progress = [] { return -1.0; };
    message.isOfSomebodyElse = isNobodysWish;
    auto dialog = show (message, [] (int) {});
    if (! dialog.isOpen())
    {
        while (! isOver())
            juce::Thread::sleep (lookEveryMs);
        return;
    }

    struct Clock : juce::Timer
    {
        void timerCallback() override {} // the loop looks after each message
    } clock;
    clock.startTimer (lookEveryMs);
    const CountsAsOpen open;
    runLoopUntil (isOver);
    dialog.close();
}

int ZTDialogs::run (juce::Component& dialog)
{
    if (! canAsk())
    {
        logUnseen (dialog.getTitle(), dialog.getDescription());
        return cancelled;
    }

    const auto result = std::make_shared<std::optional<int>>();
    dialog.enterModalState (true, juce::ModalCallbackFunction::create ([result] (int r) { *result = r; }));
    const auto whenCancelled = [window = juce::Component::SafePointer (&dialog)] (int)
    {
        if (window != nullptr)
            window->exitModalState (cancelled);
    };
    auto opened = ZTOpenDialog (ZTOpenDialog::Shown::open (
        {}, [] (const auto&) { return nullptr; }, whenCancelled));
    const auto dress = getWindows().dress (dialog, true);
    runLoopUntil ([&] { return result->has_value(); });
    opened.close();
    return result->value_or (cancelled);
}
