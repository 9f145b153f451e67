#include "state/PresentMixer.h"

#include "vocabulary/PipeRecord.h"

PresentMixer::PresentMixer (const juce::MemoryBlock& document)
{
    const std::string text (document.begin(), document.getSize());
    const auto start = text.find ("<mixer_tree"), end = text.rfind ('>');
    if (start == std::string::npos || end == std::string::npos || end < start)
        return;
    session = text.substr (start, end + 1 - start);

    const auto mark = std::string (" ") + pipeProjectAttribute + "=\"";
    const auto found = session.find (mark);
    if (found > session.find ('>'))
        return;
    const auto first = found + mark.size(), last = session.find ('"', first);
    owner = juce::String::fromUTF8 (session.data() + first, (int) (last - first));
    session.erase (found, last + 1 - found);
}
