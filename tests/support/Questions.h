#pragma once

#include "support/ScreenHand.h"
#include "support/ToolkitLoop.h"

/** The user reads a question before he answers it; what he presses sooner doesn't count. True when each one on the screen takes
    answers by now, whatever program asks it. */
inline bool haveReadQuestions()
{
    const ScreenHand screen;
    return runUntil ([&] { return screen.doQuestionsListen(); });
}
