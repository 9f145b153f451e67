#include "meter/MessageWindow.h"

#include "platform/app/ZTDialogs.h"
#include "platform/app/ZTWindowLayer.h"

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
