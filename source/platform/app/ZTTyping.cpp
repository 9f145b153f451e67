#include "platform/app/ZTTyping.h"

void ZTTyping::watch()
{
    if (instance == nullptr)
        instance = new ZTTyping;
}

bool ZTTyping::isGoingOn()
{
    constexpr juce::uint32 longestPauseMs = 3000;
    return instance != nullptr && instance->field != nullptr && instance->field->hasKeyboardFocus (false)
           && instance->lastKey && juce::Time::getMillisecondCounter() - *instance->lastKey < longestPauseMs;
}

ZTTyping::ZTTyping()
{
    auto& desktop = juce::Desktop::getInstance();
    desktop.addFocusChangeListener (this);
    desktop.addGlobalMouseListener (this);
}

ZTTyping::~ZTTyping()
{
    instance = nullptr;
    globalFocusChanged (nullptr);
    auto& desktop = juce::Desktop::getInstance();
    desktop.removeGlobalMouseListener (this);
    desktop.removeFocusChangeListener (this);
}

void ZTTyping::globalFocusChanged (juce::Component* focused)
{
    auto* nowIn = dynamic_cast<juce::TextEditor*> (focused);
    if (nowIn == field)
        return;

    if (field != nullptr)
        field->removeKeyListener (this);
    field = nowIn;
    lastKey.reset();
    if (field != nullptr)
        field->addKeyListener (this);
}

bool ZTTyping::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    const bool ends = key == juce::KeyPress::returnKey || key == juce::KeyPress::escapeKey
                      || key.getModifiers().isCommandDown();
    lastKey = ends ? std::nullopt : std::optional (juce::Time::getMillisecondCounter());
    return false;
}
