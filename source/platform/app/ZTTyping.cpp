#include "platform/app/ZTTyping.h"

#include "platform/app/ZTWindowLayer.h"

void ZTTyping::watch()
{
    if (instance == nullptr)
        instance = new ZTTyping;
}

namespace
{
bool isRecent (const std::optional<juce::uint32>& time)
{
    constexpr juce::uint32 longestPauseMs = 3000;
    return time && juce::Time::getMillisecondCounter() - *time < longestPauseMs;
}

bool endsText (const juce::KeyPress& key)
{
    return key == juce::KeyPress::returnKey || key == juce::KeyPress::escapeKey
           || key.getModifiers().isCommandDown();
}
} // namespace

bool ZTTyping::isGoingOn()
{
    return instance != nullptr && instance->field != nullptr && instance->field->hasKeyboardFocus (false)
           && isRecent (instance->lastKey);
}

void ZTTyping::closesFields()
{
    if (instance != nullptr && instance->field != nullptr && instance->field->hasKeyboardFocus (false))
        instance->lastOfClosed = juce::Time::getMillisecondCounter();
}

bool ZTTyping::isOfClosedField (const juce::KeyPress& key)
{
    if (instance == nullptr || instance->field != nullptr || ! isRecent (instance->lastOfClosed))
        return false;

    instance->lastOfClosed =
        endsText (key) ? std::nullopt : std::optional (juce::Time::getMillisecondCounter());
    return ! key.getModifiers().isCommandDown();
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
    if (focused == nullptr && ZTWindowLayer::isUserElsewhere())
        lastOfClosed.reset(); // he has left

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
    lastKey = endsText (key) ? std::nullopt : std::optional (juce::Time::getMillisecondCounter());
    if (! lastKey)
        lastOfClosed.reset();
    return false;
}

void ZTTyping::mouseDown (const juce::MouseEvent&)
{
    lastKey.reset();
    lastOfClosed.reset();
}
