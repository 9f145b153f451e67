#include "engine/session/MixPrint.h"

#include "engine/mixer/CMxMixer.h"
#include "engine/model/SessionUpgrade.h"

namespace
{
/** The numbers get into files, so they have to be the same in each run. */
class Print
{
public:
    void add (const juce::String& text)
    {
        for (const auto* letter = text.toRawUTF8(); *letter != 0; ++letter)
            add (*letter);
        add ('\0'); // "ab" "c" isn't "a" "bc"
    }
    juce::int64 get() const { return juce::int64 (value); }

private:
    void add (char letter) { value = (value ^ (unsigned char) letter) * 1099511628211u; }

    juce::uint64 value = 14695981039346656037u;
};

void add (Print& print, const juce::XmlElement& element)
{
    if (element.isTextElement()) // whoever has read a session has none in the place of an empty one
        return element.getText().isNotEmpty() ? print.add (element.getText()) : void();
    if (IsPropertyElement (element, kPropSolo) || IsPropertyElement (element, kPropIsolate))
        return;
    for (int i = 0; i < element.getNumAttributes(); ++i)
        if (element.getAttributeName (i) != CMxMixer::changedAttribute)
            print.add (element.getAttributeValue (i));
    for (const auto* child : element.getChildIterator())
        add (print, *child);
}
} // namespace

juce::int64 getMixPrint (const juce::XmlElement& tree)
{
    Print print;
    for (const auto* child : tree.getChildIterator())
        add (print, *child);
    return print.get();
}
