#include "meter/MessageWindow.h"

#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"

namespace
{
/** The toolkit's window closes only when it is modal. */
struct Warning : juce::AlertWindow
{
    Warning (const juce::String& title, const juce::String& text, std::function<void()> close)
        : juce::AlertWindow (title, text, juce::MessageBoxIconType::WarningIcon), closed (std::move (close))
    {
        addButton ("OK", 1, juce::KeyPress (juce::KeyPress::returnKey),
                   juce::KeyPress (juce::KeyPress::escapeKey));
        for (auto* const part : getChildren())
            if (auto* const button = dynamic_cast<juce::Button*> (part))
                button->onClick = closed;
        ZTWindowLayer::setFloating (*this, true);
        setVisible (true);
        ZTWindowLayer::bringToFront (*this, true);
    }

    void userTriedToCloseWindow() override { closed(); }

    const std::function<void()> closed;
};

class Warnings : private juce::DeletedAtShutdown
{
public:
    ~Warnings() override { instance = nullptr; }

    static void show (const juce::String& title, const juce::String& text)
    {
        if (instance == nullptr)
            instance = new Warnings;
        auto& window = instance->windows[title + text];
        if (window != nullptr)
            return window->toFront (false);

        // Not while the window's own button is at work.
        window = std::make_unique<Warning> (title, text,
                                            [key = title + text]
                                            {
                                                juce::MessageManager::callAsync (
                                                    [key]
                                                    {
                                                        if (instance != nullptr)
                                                            instance->windows.erase (key);
                                                    });
                                            });
    }

private:
    std::map<juce::String, std::unique_ptr<Warning>> windows;

    static inline Warnings* instance = nullptr;
};
} // namespace

void MessageWindow::Warn (const juce::String& title, const juce::String& text)
{
    if (ZTDialogs::canAsk())
        Warnings::show (title, text);
    else
        std::fprintf (stderr, "%s: %s\n", title.toRawUTF8(), text.toRawUTF8());
}

int MessageWindow::Ask (const juce::String& title, const juce::String& text, const juce::StringArray& buttons)
{
    juce::AlertWindow window (title, text, juce::MessageBoxIconType::NoIcon);
    for (int i = 0; i < buttons.size(); ++i)
    {
        const auto keyIf = [] (bool has, int key) { return has ? juce::KeyPress (key) : juce::KeyPress(); };
        window.addButton (buttons[i], i + 1, // 0 is a window that was closed
                          keyIf (i == 0, juce::KeyPress::returnKey),
                          keyIf (i == buttons.size() - 1, juce::KeyPress::escapeKey));
    }
    // Return means the first button, not the one that happens to have the keyboard.
    for (auto* const part : window.getChildren())
        part->setWantsKeyboardFocus (false);

    ZTWindowLayer::setFloating (window, true);
    const int answer = ZTDialogs::run (window);
    return answer > 0 ? answer - 1 : buttons.size() - 1;
}
