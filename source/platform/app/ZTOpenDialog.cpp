#include "platform/app/OpenDialogs.h"
#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTTyping.h"
#include "platform/app/ZTWindowLayer.h"

/** Those that are open, the newest last. */
class ZTOpenDialog::All : private juce::DeletedAtShutdown
{
public:
    ~All() override
    {
        instance = nullptr;
        for (const auto& dialog : std::exchange (dialogs, {}))
            dialog->close();
    }

    static std::vector<std::shared_ptr<Shown>>& get()
    {
        if (instance == nullptr)
            instance = new All;
        return instance->dialogs;
    }

    static void remove (const Shown* dialog)
    {
        if (instance == nullptr)
            return;
        auto& all = instance->dialogs;
        all.erase (std::remove_if (all.begin(), all.end(), [=] (const auto& d) { return d.get() == dialog; }),
                   all.end());
    }

private:
    std::vector<std::shared_ptr<Shown>> dialogs;

    static inline All* instance = nullptr;
};

namespace
{
bool isHandAtWork()
{
    for (const auto& source : juce::Desktop::getInstance().getMouseSources())
        if (source.isDragging())
            return true;
    return ZTTyping::isGoingOn();
}

/** The nearest place where no open popover covers it, since those lie above all other windows. */
juce::Rectangle<int> besidePopovers (juce::Rectangle<int> place, const juce::Rectangle<int>& display)
{
    const auto& modal = *juce::ModalComponentManager::getInstance();
    for (int i = 0; i < modal.getNumModalComponents(); ++i)
    {
        const auto& box = *modal.getModalComponent (i);
        const auto* const peer = box.getPeer();
        const auto covered = box.getScreenBounds();
        if (peer == nullptr || (peer->getStyleFlags() & juce::ComponentPeer::windowIsTemporary) == 0
            || ! covered.intersects (place))
            continue;

        const juce::Rectangle<int> others[] = { place.withRightX (covered.getX()),
                                                place.withX (covered.getRight()),
                                                place.withBottomY (covered.getY()),
                                                place.withY (covered.getBottom()) };
        const auto wayTo = [&] (const juce::Rectangle<int>& other)
        {
            return display.contains (other) ? other.getPosition().getDistanceFrom (place.getPosition())
                                            : std::numeric_limits<int>::max();
        };
        const auto* const nearest =
            std::min_element (std::begin (others), std::end (others),
                              [&] (const auto& a, const auto& b) { return wayTo (a) < wayTo (b); });
        if (display.contains (*nearest))
            place = *nearest;
    }
    return place;
}
} // namespace

void ZTOpenDialog::close()
{
    if (const auto dialog = shown.lock())
        dialog->close();
}

bool ZTOpenDialog::isOpen() const
{
    const auto dialog = shown.lock();
    return dialog != nullptr && dialog->isOpen();
}

//======================================================================================================================
ZTOpenDialog::Shown::Shown (const Kind& k, Maker m, End a)
    : kind (k), make (std::move (m)), answered (std::move (a))
{
}

ZTOpenDialog::Shown::~Shown() = default;

std::shared_ptr<ZTOpenDialog::Shown> ZTOpenDialog::Shown::open (const Kind& kind, Maker make, End answered)
{
    const std::shared_ptr<Shown> dialog (new Shown (kind, std::move (make), std::move (answered)));
    All::get().push_back (dialog);
    dialog->timerCallback();
    return dialog;
}

void ZTOpenDialog::Shown::timerCallback()
{
    if (watch != nullptr)
        return look();
    if (findReplaced() == nullptr && (isHandAtWork() || ZTWindowLayer::isKeyboardOnItsWay()))
        return startTimer (AnswerWatch::lookEveryMs);

    stopTimer();
    show();
}

std::shared_ptr<ZTOpenDialog::Shown> ZTOpenDialog::Shown::findReplaced() const
{
    auto previous = kind.previous.lock();
    return previous != nullptr && previous->window != nullptr ? previous : nullptr;
}

void ZTOpenDialog::Shown::show()
{
    const auto dialog = weak_from_this();
    const auto areHeard = [dialog]
    {
        const auto d = dialog.lock();
        return d != nullptr && d->isListening();
    };
    const auto endIfHeard = [dialog] (int result)
    {
        const auto d = dialog.lock();
        if (d == nullptr || ! d->isListening())
            return;
        if (d->window != nullptr)
            ZTWindowLayer::markAnswered (*d->window);
        d->end (result);
    };
    window = make ({ endIfHeard, areHeard });
    if (window == nullptr)
        return;

    // On a bare desktop nobody has it: he may have answered the last one there.
    const auto previous = findReplaced();
    const bool isWanted =
        previous != nullptr ? previous->hasKeyboard() && previous->acceptsKeyboard : ! kind.isQuiet;
    const bool takesKeyboard = isWanted && ! ZTWindowLayer::isUserElsewhere();
    rememberKeyboard();
    if (previous != nullptr)
    {
        keyboardBefore = std::exchange (previous->keyboardBefore, nullptr);
        othersKeyboardBefore = std::exchange (previous->othersKeyboardBefore, 0);
    }

    window->setAlwaysOnTop (true); // before the native window exists, or it would be made twice
    place();
    window->addToDesktop (0);
    window->addKeyListener (this);
    window->addMouseListener (this, true);
    watch = std::make_unique<AnswerWatch> (*window);
    ZTWindowLayer::showOnAllDesktops (*window);
    hasUserBeenHere = takesKeyboard;
    if (! takesKeyboard)
    {
        ZTWindowLayer::appearQuietly (*window);
        setAcceptsKeyboard (false);
    }
    window->setVisible (true);
    dress = ZTDialogs::getWindows().dress (*window, isModal());
    if (isModal())
        // Whatever else takes it away counts as well.
        window->enterModalState (takesKeyboard, juce::ModalCallbackFunction::create (
                                                    [dialog] (int)
                                                    {
                                                        if (const auto d = dialog.lock())
                                                            d->end (ZTDialogs::cancelled);
                                                    }));
    ZTWindowLayer::keepPlace (*window);
    ZTWindowLayer::bringToFront (*window, takesKeyboard);
    if (const auto old = kind.previous.lock())
        old->close();
    startTimer (AnswerWatch::lookEveryMs);
}

void ZTOpenDialog::Shown::look()
{
    watch->look();
    if (const auto others = ZTWindowLayer::findOthersKeyboard(); ! ZTWindowLayer::areEventsWaiting())
        othersKeyboardAtRest = others;
    if (! hasKeyboard())
    {
        rememberKeyboard();
        // The toolkit has a modal window made active whenever any other window of ours appears.
        if (acceptsKeyboard && othersKeyboardBefore != 0)
            setAcceptsKeyboard (false);
    }
    else if (! acceptsKeyboard && hasUserBeenHere)
    {
        // He is back, unless the other program has closed its window: then the window manager gives the keyboard to anybody.
        hasUserBeenHere = ZTWindowLayer::canGiveKeyboardTo (othersKeyboardBefore);
        if (hasUserBeenHere)
            setAcceptsKeyboard (true);
    }
    else if (isModal())
        ZTWindowLayer::keepAboveOurs (*window);
}

/** It goes back to where it was at last, whenever the question got it. */
void ZTOpenDialog::Shown::rememberKeyboard()
{
    othersKeyboardBefore = ZTWindowLayer::findOthersKeyboard();
    if (auto* const focused = juce::Component::getCurrentlyFocusedComponent();
        othersKeyboardBefore != 0 || focused != nullptr)
        keyboardBefore = focused;
}

void ZTOpenDialog::Shown::setAcceptsKeyboard (bool accepts)
{
    acceptsKeyboard = accepts;
    ZTWindowLayer::setAcceptsKeyboard (*window, accepts);
}

void ZTOpenDialog::Shown::takeKeyboard()
{
    hasUserBeenHere = true;
    setAcceptsKeyboard (true);
    ZTWindowLayer::bringToFront (*window, true);
}

/** A modal one is handed the keys of the windows that it holds up, and the keyboard when one of them gets it. Neither is the
    user's wish. */
bool ZTOpenDialog::Shown::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    if (hasKeyboard() && acceptsKeyboard)
        return false;
    if (key.isKeyCode (juce::KeyPress::F6Key))
        takeKeyboard();
    return true;
}

void ZTOpenDialog::Shown::mouseDown (const juce::MouseEvent&) { turnToClicked(); }

void ZTOpenDialog::Shown::turnToClicked()
{
    // The click may have waited in line since he has gone to another program.
    const auto others = ZTWindowLayer::findOthersKeyboard();
    const bool hasLeft = others != 0 && others != othersKeyboardAtRest;
    if (! hasLeft && (! hasKeyboard() || ! acceptsKeyboard))
        takeKeyboard();
}

void ZTOpenDialog::Shown::hasBeenUsed()
{
    if (watch != nullptr)
        watch->hasBeenUsed();
}

/** In the middle of the monitor that the user looks at. */
void ZTOpenDialog::Shown::place()
{
    const juce::Component* source = kind.source;
    if (source == nullptr)
        source = juce::TopLevelWindow::getActiveTopLevelWindow();

    const auto& displays = juce::Desktop::getInstance().getDisplays();
    const auto* display = source != nullptr && source->isShowing()
                              ? displays.getDisplayForRect (source->getScreenBounds())
                              : displays.getPrimaryDisplay();
    if (display != nullptr)
        window->setBounds (besidePopovers (window->getLocalBounds()
                                               .withCentre (display->userArea.getCentre())
                                               .constrainedWithin (display->userArea),
                                           display->userArea));
}

void ZTOpenDialog::Shown::end (int result)
{
    if (std::exchange (hasEnded, true))
        return;

    // At once, for the next keys are meant for the window below. It stays whole, since it may be in the middle of handling
    // its click.
    hide();
    juce::MessageManager::callAsync (
        [dialog = shared_from_this(), result]
        {
            const auto tell = std::exchange (dialog->answered, nullptr);
            dialog->remove();
            if (tell != nullptr)
                tell (result);
        });
}

void ZTOpenDialog::Shown::close()
{
    answered = nullptr;
    hide();
    end (ZTDialogs::cancelled);
}

void ZTOpenDialog::Shown::hide()
{
    dress = nullptr;
    stopTimer();
    if (window == nullptr || ! window->isVisible())
        return;

    // Another program has it back before the window manager looks for somebody.
    const bool hadKeyboard = hasKeyboard();
    const bool isOthers = ZTWindowLayer::canGiveKeyboardTo (othersKeyboardBefore);
    if (hadKeyboard && isOthers)
        ZTWindowLayer::giveKeyboardTo (othersKeyboardBefore);
    window->setVisible (false);
    if (hadKeyboard && ! isOthers && keyboardBefore != nullptr)
        ZTWindowLayer::returnKeyboard (*keyboardBefore);
}

void ZTOpenDialog::Shown::remove()
{
    make = nullptr;
    hide();
    watch = nullptr;
    window = nullptr;
    All::remove (this);
}

std::shared_ptr<ZTOpenDialog::Shown> ZTOpenDialog::Shown::findAround (const juce::Component& part)
{
    const auto& all = All::get();
    const auto found =
        std::find_if (all.begin(), all.end(),
                      [&] (const auto& dialog)
                      {
                          const auto* const window = dialog->window.get();
                          return window != nullptr && (window == &part || window->isParentOf (&part));
                      });
    return found != all.end() ? *found : nullptr;
}

std::shared_ptr<ZTOpenDialog::Shown> ZTOpenDialog::Shown::findWithoutKeyboard()
{
    const auto& all = All::get();
    const auto found = std::find_if (all.rbegin(), all.rend(),
                                     [] (const auto& dialog)
                                     {
                                         return dialog->isOpen() && dialog->window != nullptr
                                                && ! (dialog->hasKeyboard() && dialog->acceptsKeyboard);
                                     });
    return found != all.rend() ? *found : nullptr;
}

std::shared_ptr<ZTOpenDialog::Shown> ZTOpenDialog::Shown::findFront()
{
    const auto& all = All::get();
    const auto found =
        std::find_if (all.rbegin(), all.rend(),
                      [] (const auto& dialog)
                      { return dialog->isOpen() && dialog->kind.isAwaited && ! dialog->kind.isPart; });
    return found != all.rend() ? *found : nullptr;
}
