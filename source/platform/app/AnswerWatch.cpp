#include "platform/app/AnswerWatch.h"

#include "platform/app/ZTWindowLayer.h"

namespace
{
constexpr int enoughLooks = 500 / AnswerWatch::lookEveryMs + 1;
constexpr int looksAfterHand = 2; // some repeats of a key are still in line when it goes up

bool isHandOnAnswer()
{
    return ZTWindowLayer::isAnswerKeyDown()
           || juce::ModifierKeys::getCurrentModifiersRealtime().isAnyMouseButtonDown();
}
} // namespace

AnswerWatch::AnswerWatch (juce::Component& q) : question (q)
{
    ZTWindowLayer::setListening (question, false);
}

void AnswerWatch::look()
{
    const int most = isListening() || ! isHandOnAnswer() ? enoughLooks : enoughLooks - looksAfterHand;
    setLooks (ZTWindowLayer::canBeSeen (question) ? std::min (looks + 1, most) : 0);
    hadKeyboard = question.hasKeyboardFocus (true);
}

bool AnswerWatch::isListening() const { return looks >= enoughLooks && ! hasComeWithKeyHeld(); }

void AnswerWatch::hasBeenUsed()
{
    hadKeyboard = true;
    setLooks (enoughLooks);
}

bool AnswerWatch::hasComeWithKeyHeld() const
{
    return ! hadKeyboard && question.hasKeyboardFocus (true) && ZTWindowLayer::isAnswerKeyDown();
}

void AnswerWatch::setLooks (int number)
{
    const bool isNew = (looks >= enoughLooks) != (number >= enoughLooks);
    looks = number;
    if (isNew)
        ZTWindowLayer::setListening (question, looks >= enoughLooks);
}
