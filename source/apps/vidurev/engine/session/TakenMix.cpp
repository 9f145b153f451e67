#include "engine/session/TakenMix.h"

#include "engine/session/MixPrint.h"
#include "engine/session/SessionDocument.h"

namespace
{
std::weak_ptr<const juce::XmlElement> last;

std::shared_ptr<const juce::XmlElement> takeState()
{
    const std::shared_ptr<const juce::XmlElement> state = SessionDocument::makeState(), before = last.lock();
    if (state != nullptr && before != nullptr && state->isEquivalentTo (before.get(), false))
        return before;
    last = state;
    return state;
}
} // namespace

TakenMix::TakenMix (Place place, int number)
    : state (takeState()), session (std::move (place)), numChanges (number)
{
}

void TakenMix::write (const FindFile& find)
{
    file = state != nullptr ? find (*session) : juce::File();
    if (file == juce::File())
        return;
    juce::XmlElement document (*state);
    isWritten = SessionDocument::writeAsSession (document, file);
    if (const auto* tree = document.getChildByName ("mixer_tree"))
        print = getMixPrint (*tree);
}
