#include "platform/app/ZTDialogs.h"

#include "platform/app/ZTWindowLayer.h"

namespace juce
{
bool dispatchNextMessageOnSystemQueue (bool returnIfNoPendingMessages); // the toolkit keeps it for itself
} // namespace juce

namespace
{
bool silentMode = false;
int openQuestions = 0;
ZTDialogs::QuestionWindow questionWindow;
std::vector<juce::Component*> callersDialogs; ///< those that run() shows
int numCancelled = 0;                         ///< by the program

void logUnseen (const juce::String& title, const juce::String& text)
{
    std::fprintf (stderr, "%s: %s\n", title.toRawUTF8(), text.toRawUTF8());
}

std::unique_ptr<juce::AlertWindow> makeWindow (const juce::String& title, const juce::String& text,
                                               const juce::StringArray& buttons, int defaultButton = 0)
{
    // One button means that there is nothing to decide.
    const auto icon =
        buttons.size() == 1 ? juce::MessageBoxIconType::WarningIcon : juce::MessageBoxIconType::QuestionIcon;
    auto window = std::make_unique<juce::AlertWindow> (title, text, icon);
    for (int i = 0; i < buttons.size(); ++i)
        window->addButton (buttons[i], i + 1,
                           i == defaultButton ? juce::KeyPress (juce::KeyPress::returnKey)
                                              : juce::KeyPress());
    // Return means the default button, not the one that happens to have the keyboard.
    for (auto* part : window->getChildren())
        if (dynamic_cast<juce::Button*> (part) != nullptr)
            part->setWantsKeyboardFocus (false);
    window->setEscapeKeyCancels (true);
    return window;
}

/** As Component::runModalLoop, which looks for messages once a millisecond. This loop is woken by them, so clients are
    answered as quickly as without a dialog. The result is `cancelled` when the program quits. */
int runModal (juce::Component& dialog)
{
    const auto result = std::make_shared<std::optional<int>>();
    dialog.enterModalState (true, juce::ModalCallbackFunction::create ([result] (int r) { *result = r; }));

    while (! result->has_value() && ! juce::MessageManager::getInstance()->hasStopMessageBeenSent())
        juce::dispatchNextMessageOnSystemQueue (false);

    return result->value_or (ZTDialogs::cancelled);
}

/** The toolkit's file dialog, which desktops without one of their own see. Escape closes it. */
class FileDialog : public juce::FileChooserDialogBox, private juce::Timer
{
public:
    FileDialog (const juce::String& title, juce::FileBrowserComponent& browser)
        : juce::FileChooserDialogBox (title, {}, browser, false,
                                      browser.findColour (juce::AlertWindow::backgroundColourId))
    {
        for (auto* part : browser.getChildren())
            if (auto* editor = dynamic_cast<juce::TextEditor*> (part))
                name = editor;
        if (name != nullptr)
        {
            using List = juce::DirectoryContentsDisplayComponent;
            name->setEscapeAndReturnKeysConsumed (false);
            name->setColour (juce::TextEditor::highlightColourId,
                             browser.findColour (List::highlightColourId));
            name->setColour (juce::TextEditor::highlightedTextColourId,
                             browser.findColour (List::highlightedTextColourId));
        }
        addToDesktop();
        startTimer (40);
    }

    /** True when a file was chosen. */
    bool ask()
    {
        centreWithDefaultSize();
        return runModal (*this) > 0;
    }

    /** A popover that stays open would cover any other kind of window. */
    int getDesktopWindowStyleFlags() const override
    {
        return juce::FileChooserDialogBox::getDesktopWindowStyleFlags()
               | juce::ComponentPeer::windowIsTemporary;
    }

    void visibilityChanged() override
    {
        juce::FileChooserDialogBox::visibilityChanged();
        if (isVisible())
            ZTWindowLayer::takeKeyboard (*this);
    }

    void focusGained (FocusChangeType) override
    {
        if (name == nullptr)
            return;

        name->grabKeyboardFocus();
        name->selectAll();
    }

    bool keyPressed (const juce::KeyPress& key) override
    {
        if (! key.isKeyCode (juce::KeyPress::escapeKey))
            return juce::FileChooserDialogBox::keyPressed (key);

        exitModalState (0);
        return true;
    }

private:
    /** The toolkit asks for a new folder's name in an ordinary window, which this one would cover: it steps back for as
        long. */
    void timerCallback() override
    {
        auto* question = dynamic_cast<juce::AlertWindow*> (juce::Component::getCurrentlyModalComponent());
        const bool hadSteppedBack = std::exchange (hasSteppedBack, question != nullptr);
        if (question != nullptr)
        {
            getPeer()->setVisible (false); // each time: the toolkit shows it again with all that wait
            if (! hadSteppedBack)
                for (auto* part : question->getChildren())
                    if (dynamic_cast<juce::TextEditor*> (part) != nullptr)
                        part->grabKeyboardFocus(); // which the toolkit leaves to a click
        }
        else if (hadSteppedBack)
        {
            getPeer()->setVisible (true);
            ZTWindowLayer::takeKeyboard (*this);
        }
    }

    juce::TextEditor* name = nullptr;
    bool hasSteppedBack = false;
};

bool mayReplace (const juce::File& file)
{
    return ZTDialogs::ask (juce::translate ("File already exists"),
                           juce::translate ("There's already a file called: FLNM")
                                   .replace ("FLNM", file.getFullPathName())
                               + "\n\n" + juce::translate ("Are you sure you want to overwrite it?"),
                           { juce::translate ("Overwrite"), juce::translate ("Cancel") })
           == 0;
}

/** Has the user choose a file when somebody can see it. */
juce::File choose (const juce::String& title, const juce::File& start, const juce::String& pattern,
                   bool isSaving)
{
    if (! ZTDialogs::canAsk())
    {
        logUnseen (title, start.getFullPathName());
        return {};
    }

    const juce::ScopedValueSetter<int> open (openQuestions, openQuestions + 1);
    if (juce::FileChooser::isPlatformDialogAvailable())
    {
        juce::FileChooser chooser (title, start, pattern);
        const bool chosen = isSaving ? chooser.browseForFileToSave (true) : chooser.browseForFileToOpen();
        return chosen ? chooser.getResult() : juce::File();
    }

    using Browser = juce::FileBrowserComponent;
    const juce::WildcardFileFilter filter (pattern, "*", {});
    Browser browser (Browser::canSelectFiles | (isSaving ? Browser::saveMode : Browser::openMode), start,
                     &filter, nullptr);
    const int before = numCancelled; // also while it asks whether to overwrite
    while (numCancelled == before && FileDialog (title, browser).ask())
    {
        const auto chosen = browser.getSelectedFile (0);
        if (! isSaving || ! chosen.exists() || mayReplace (chosen))
            return chosen;
    }
    return {};
}

/** Menus, popovers and fields that are typed in are modal too. */
bool isDialog (const juce::Component& modal)
{
    return dynamic_cast<const FileDialog*> (&modal) != nullptr
           || (modal.isOnDesktop()
               && (modal.getPeer()->getStyleFlags() & juce::ComponentPeer::windowIsTemporary) == 0);
}

// The toolkit answers 0 for a window that was closed; the buttons are numbered from 1.
int toIndex (int result) { return result > 0 ? result - 1 : ZTDialogs::cancelled; }
} // namespace

void ZTDialogs::setSilent (bool silent) { silentMode = silent; }

bool ZTDialogs::canAsk() { return ! silentMode && hasDisplay(); }

bool ZTDialogs::hasDisplay()
{
    return juce::SystemStats::getEnvironmentVariable ("DISPLAY", {}).isNotEmpty()
           && ! juce::Desktop::getInstance().getDisplays().displays.isEmpty();
}

bool ZTDialogs::isOpen() { return openQuestions > 0; }

void ZTDialogs::cancelOpenOne()
{
    const auto& manager = *juce::ModalComponentManager::getInstance();
    for (int i = 0; i < manager.getNumModalComponents(); ++i)
    {
        auto* window = manager.getModalComponent (i);
        if (! isDialog (*window))
            continue;

        ++numCancelled;
        const auto& own = callersDialogs;
        window->exitModalState (std::count (own.begin(), own.end(), window) != 0 ? cancelled : 0);
        return;
    }
}

int ZTDialogs::run (juce::Component& dialog)
{
    if (! canAsk())
    {
        logUnseen (dialog.getTitle(), dialog.getDescription());
        return cancelled;
    }

    callersDialogs.push_back (&dialog);
    const auto result = runModal (dialog);
    callersDialogs.pop_back();
    return result;
}

void ZTDialogs::setQuestionWindow (QuestionWindow window) { questionWindow = std::move (window); }

void ZTDialogs::tell (const juce::String& title, const juce::String& text)
{
    askLater (title, text, { "OK" }, [] (int) {});
}

int ZTDialogs::ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons,
                    int defaultButton)
{
    if (! canAsk())
    {
        logUnseen (title, text);
        return cancelled;
    }

    const juce::ScopedValueSetter<int> open (openQuestions, openQuestions + 1);
    if (questionWindow != nullptr)
        return questionWindow (title, text, buttons, defaultButton);

    const auto window = makeWindow (title, text, buttons, defaultButton);
    return toIndex (runModal (*window));
}

void ZTDialogs::askLater (const juce::String& title, const juce::String& text,
                          const juce::StringArray& buttons, std::function<void (int)> answered)
{
    if (! canAsk())
    {
        logUnseen (title, text);
        answered (cancelled);
        return;
    }

    auto* window = makeWindow (title, text, buttons).release();
    ZTWindowLayer::setFloating (*window, true); // as the windows of plug-ins are, which would cover it
    window->enterModalState (
        true, juce::ModalCallbackFunction::create ([answered] (int result) { answered (toIndex (result)); }),
        true);
}

void ZTDialogs::wait (const juce::String& title, int milliseconds, std::function<bool()> isReady)
{
    constexpr int lookEveryMs = 10;
    const auto end = juce::Time::getMillisecondCounterHiRes() + milliseconds;
    const auto isOver = [&] { return juce::Time::getMillisecondCounterHiRes() >= end || isReady(); };

    if (! canAsk())
    {
        logUnseen (title, {});
        while (! isOver())
            juce::Thread::sleep (lookEveryMs);
        return;
    }

    struct Window : juce::AlertWindow, private juce::Timer
    {
        Window (const juce::String& text, std::function<bool()> hasEnded)
            : AlertWindow (text, {}, juce::MessageBoxIconType::NoIcon), isOver (std::move (hasEnded))
        {
            addProgressBarComponent (progress);
            setAlwaysOnTop (true);
            startTimer (lookEveryMs);
        }

        void timerCallback() override
        {
            if (isOver())
                exitModalState (0);
        }
        void inputAttemptWhenModal() override {} // no beep: there is nothing to answer

        const std::function<bool()> isOver;
        double progress = -1.0; // no end in sight
    };

    const juce::ScopedValueSetter<int> open (openQuestions, openQuestions + 1);
    Window window (title, isOver);
    runModal (window);
}

juce::File ZTDialogs::chooseFileToOpen (const juce::String& title, const juce::File& folder,
                                        const juce::String& pattern)
{
    return choose (title, folder, pattern, false);
}

juce::File ZTDialogs::chooseFileToSave (const juce::String& title, const juce::File& proposed,
                                        const juce::String& pattern)
{
    return choose (title, proposed, pattern, true);
}
