#include "widgets/Rack_Question.h"

#include "paint/Rack_FontInfo.h"
#include "platform/app/ZTDialogs.h"
#include "widgets/Rack_StaticText.h"
#include "window/ZTKeys.h"

namespace
{
constexpr int buttonWidth = 80, buttonHeight = 40, minWidth = 320, textWidth = 300;

const std::vector<juce::String> standardButtons{ "Cancel", "OK" };

juce::juce_wchar upperCase (int character)
{
    return juce::CharacterFunctions::toUpperCase (juce::juce_wchar (character));
}
} // namespace

int Rack_Question::ask (juce::Component* source, const juce::String& title, const juce::String& message,
                        const std::vector<juce::String>* buttons, int escapeResult, int returnResult)
{
    const int chosen = Rack_Question (source, title, message, buttons, returnResult).doModalLoop();
    return chosen != ZTDialogs::cancelled ? chosen : std::max (0, escapeResult);
}

void Rack_Question::ShowEngineQuestions()
{
    ZTDialogs::setQuestionWindow (
        [] (const juce::String& title, const juce::String& text, const juce::StringArray& buttons,
            int defaultButton)
        {
            const std::vector<juce::String> labels (buttons.begin(), buttons.end());
            return Rack_Question (nullptr, title, text, &labels, defaultButton).doModalLoop();
        });
}

Rack_Question::Rack_Question (juce::Component* source, const juce::String& title, const juce::String& text,
                              const std::vector<juce::String>* buttonTexts, int returnIndex)
    : Rack_Dialog (source, title), message (text),
      labels (buttonTexts != nullptr ? *buttonTexts : standardButtons),
      returnResult (returnIndex >= 0 ? returnIndex : (int) labels.size() - 1), chosen (ZTDialogs::cancelled)
{
    setDescription (message);
}

int Rack_Question::doModalLoop()
{
    Rack_Dialog::doModalLoop();
    return chosen;
}

void Rack_Question::choose (int index)
{
    chosen = index;
    exitModalState (index);
}

void Rack_Question::createViews()
{
    messageView = add (new Rack_StaticText (message));
    messageView->SetFontInfoID ("Question-Dialog-Label-Font");

    const auto* font = messageView->GetFontInfo();
    const int height =
        font == nullptr ? 208 : font->GetFont().getStringWidth (message) / textWidth * 40 + 128;
    const int width = std::max (minWidth, (int) labels.size() * 90 + 10);

    for (const auto& label : labels)
        buttons.push_back (addButton (label, buttons.size() + 1 == labels.size(), *this));

    getContent().setSize (width, height);
}

void Rack_Question::resized()
{
    Rack_Dialog::resized();
    if (messageView == nullptr)
        return;

    const int width = getContent().getWidth(), height = getContent().getHeight(), y = resizeHeader();
    messageView->setBounds (10, y + 4, width - 20, height - y - 48);

    int x = width;
    for (auto button = buttons.rbegin(); button != buttons.rend(); ++button)
        (*button)->setBounds (x -= buttonWidth, height - buttonHeight, buttonWidth, buttonHeight);
}

bool Rack_Question::keyPressed (const juce::KeyPress& key)
{
    const auto modifiers = key.getModifiers();
    if (ZTKeys::isOnlyCommand (modifiers))
    {
        // With Ctrl the key's text is a control code.
        for (size_t i = 0; i < labels.size(); ++i)
            if (labels[i].isNotEmpty() && upperCase (labels[i][0]) == upperCase (key.getKeyCode()))
            {
                choose ((int) i);
                break;
            }
        return true;
    }

    if (ZTKeys::isNone (modifiers) && key.isKeyCode (juce::KeyPress::returnKey))
    {
        choose (returnResult);
        return true;
    }
    return Rack_Dialog::keyPressed (key);
}

void Rack_Question::buttonClicked (juce::Button* button)
{
    for (size_t i = 0; i < buttons.size(); ++i)
        if (buttons[i] == button)
            choose ((int) i);
}
