/*
 * Takes the mix as a tree on construction and writes it to a file later, sharing one tree among
 * equal mixes, so a tree has to go through takeState() before anybody changes it.
 */
#include "engine/session/TakenMix.h"

#include "engine/session/MixPrint.h"
#include "engine/session/SessionDocument.h"

#include <mutex>

namespace
{
using State = std::shared_ptr<juce::XmlElement>;

std::mutex lock;
std::weak_ptr<juce::XmlElement> last; ///< that nobody changes

State getLast()
{
    const std::lock_guard<std::mutex> guard (lock);
    return last.lock();
}

State makeState()
{
    const State state = SessionDocument::makeState(), before = getLast();
    if (state != nullptr && before != nullptr && state->isEquivalentTo (before.get(), false))
        return before;
    const std::lock_guard<std::mutex> guard (lock);
    last = state;
    return state;
}
} // namespace

TakenMix::TakenMix (Place place, int number)
    : session (std::move (place)), numChanges (number), state (makeState())
{
}

std::shared_ptr<juce::XmlElement> TakenMix::takeState()
{
    auto own = std::exchange (state, nullptr);
    const std::lock_guard<std::mutex> guard (lock);
    // With a count of 2 somebody else holds the same tree, so this mix gets a copy. A sole owner
    // keeps the tree, but `last` lets go of it, so that no later mix shares what is being changed.
    if (own.use_count() > 1)
        own = std::make_shared<juce::XmlElement> (*own);
    else if (last.lock() == own)
        last.reset();
    return own;
}

void TakenMix::write (const FindFile& find)
{
    file = state != nullptr ? find (*session) : juce::File();
    if (file == juce::File())
        return;
    state = takeState();
    isWritten = SessionDocument::writeAsSession (*state, file);
    print = getMixPrint (*state->getChildByName ("mixer_tree"));
}
