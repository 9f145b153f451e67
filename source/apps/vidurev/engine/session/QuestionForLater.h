#pragma once

#include "platform/app/ZTDialogs.h"

/** A question about what has happened at a start, which mostly is a service's: it waits until somebody can see it.

    It counts whatever session has been opened meanwhile, and holds up nobody. Message thread only.
*/
class QuestionForLater : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    static void ask (ZTQuestion question, ZTDialogs::Answered answered)
    {
        std::cerr << question.text.replace ("\n\n", " ").replaceCharacter ('\n', ' ') << std::endl;
        question.holdsUpNobody = question.isOfSomebodyElse = true;
        new QuestionForLater (std::move (question), std::move (answered));
    }

private:
    QuestionForLater (ZTQuestion q, ZTDialogs::Answered a)
        : question (std::move (q)), answered (std::move (a))
    {
        startTimer (500);
    }

    void timerCallback() override
    {
        if (! ZTDialogs::canAsk())
            return;
        ZTDialogs::show (question, answered);
        delete this;
    }

    const ZTQuestion question;
    const ZTDialogs::Answered answered;
};
