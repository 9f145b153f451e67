#pragma once

#include "platform/app/ZTDialogs.h"

/** The questions and file lists of the engine, on the mixer's own screen.

    Whoever sits there works on unless he has caused it himself (ZTQuestion::isOfSomebodyElse).

    Nobody waits for the answer: what it leads to is kept with the question, and has to look at everything anew. A
    question closes by itself, as if it were cancelled, with the client whose request has led to it, and with the session that
    was there. Clients read in "kPropQuestion" what is being asked, and the one that has caused it is told. Message thread
    only.
*/
namespace EngineQuestions
{
using Answered = ZTDialogs::Answered;
using Chosen = ZTDialogs::Chosen;

/** What a question outlives: one about the studio still counts when the client that has led to it has gone. */
enum class Lasts
{
    withClient,
    withSession
};

void ask (const ZTQuestion&, Answered, Lasts = Lasts::withClient);

/** One that names a channel, a unit or whatever else may get another name while it is open. An answer means what its user has
    read: when the words are others, it is asked anew in the same place. Without any it is meant no more, and closes. */
using Words = std::function<juce::String()>;
void ask (const ZTQuestion&, Words, Answered, Lasts = Lasts::withClient);

/** The same, as soon as all others that were asked in this way are answered. Each client has one that waits, his latest. */
void askInTurn (const ZTQuestion&, Answered);

/** Nobody gets an answer when no file is chosen.
    @param servesAll  whoever asks under the same title meanwhile gets no list of his own: the user has one, and all others
                      share one, which closes with the last of them */
void chooseFile (const ZTFileQuestion&, Chosen, bool servesAll = true);

/** Shows a message of the engine. */
void tell (const juce::String& title, const juce::String& text);

/** Whether what goes on now is no request of the user at this computer: another one's, or nobody's, as when a unit comes. */
bool isOfSomebodyElse();

/** Cancels what whoever asks for it has caused, or else the question in front. */
void cancelOne();

/** What is being asked, empty when nothing is. */
juce::String getText();
} // namespace EngineQuestions
