#pragma once

#include "platform/app/AnswerWatch.h"
#include "platform/app/ZTOpenDialog.h"

/** One dialog from its opening to its answer. For ZTDialogs alone. */
class ZTOpenDialog::Shown : public std::enable_shared_from_this<Shown>,
                            private juce::Timer,
                            private juce::KeyListener,
                            private juce::MouseListener
{
public:
    using End = std::function<void (int)>;

    struct Kind
    {
        bool isAwaited = true; ///< nothing else goes on before its answer, unless it is quiet
        bool isQuiet = false;  ///< it leaves the user's windows and his keyboard alone
        bool isPart = false;   ///< of another dialog, which is the one that can be cancelled
        juce::Component::SafePointer<juce::Component> source;
        std::weak_ptr<Shown> previous{}; ///< in whose place it appears, at once and with the same keyboard
    };

    /** What a window does with an answer: `end` ends the dialog with it, unless it was meant for something else. */
    struct Answers
    {
        End end;
        std::function<bool()> areHeard;
    };

    /** Makes the window. One that shows itself has none here. */
    using Maker = std::function<std::unique_ptr<juce::Component> (const Answers&)>;

    /** It appears as soon as no hand is on a fader, which it would take away, or in the middle of a text, whose Return would
        answer it. Only who works at one of our windows then has his keyboard there, and unless it is quiet. */
    static std::shared_ptr<Shown> open (const Kind&, Maker, End answered);

    ~Shown() override;

    /** The answer is told later, when the window has gone. */
    void end (int result);
    void close();
    bool isOpen() const { return ! hasEnded; }

    /** Null for a part of any other window. */
    static std::shared_ptr<Shown> findAround (const juce::Component& part);
    void hasBeenUsed();

    /** The newest one on the screen that doesn't have the keyboard. */
    static std::shared_ptr<Shown> findWithoutKeyboard();
    void takeKeyboard();
    /** The same for a click on it, or on what it holds up. */
    void turnToClicked();

    /** The awaited dialog in front, which whoever can't see it may cancel; null when there is none. */
    static std::shared_ptr<Shown> findFront();

private:
    Shown (const Kind&, Maker, End);

    bool isModal() const { return kind.isAwaited && ! kind.isQuiet; }
    bool isListening() const { return watch == nullptr || watch->isListening(); }
    void timerCallback() override;
    bool keyPressed (const juce::KeyPress&, juce::Component*) override;
    void mouseDown (const juce::MouseEvent&) override;
    bool hasKeyboard() const { return window != nullptr && window->hasKeyboardFocus (true); }
    /** Null unless it is on the screen. */
    std::shared_ptr<Shown> findReplaced() const;
    void look();
    void rememberKeyboard();
    void setAcceptsKeyboard (bool);
    void show();
    void place();
    void hide();
    void remove();

    const Kind kind;
    Maker make;
    End answered;
    std::unique_ptr<juce::Component> window;
    std::unique_ptr<AnswerWatch> watch;
    std::shared_ptr<void> dress;
    juce::Component::SafePointer<juce::Component> keyboardBefore;
    unsigned long othersKeyboardBefore = 0; ///< the window
    unsigned long othersKeyboardAtRest = 0; ///< the same, when all that he had done until then was dealt with
    bool hasUserBeenHere = false, acceptsKeyboard = true;
    bool hasEnded = false;

    JUCE_DECLARE_NON_COPYABLE (Shown)
};
