/*
 * Spoils a session's XML at random, but repeatably for a given seed. Apply() lists the elements
 * once and then makes 30 tries, each of which may overwrite an attribute, replace a property's
 * text or insert a deep copy of a listed element; some tries change nothing.
 */
#pragma once

#include "ZTToolkit.h"

#include <random>

/** Does to sessions what no program of ours would. */
class SessionDamage
{
public:
    explicit SessionDamage (unsigned seed = 1) : random (seed) {}

    /** Puts wrong texts, and copies of other elements, in random places. */
    void Apply (juce::XmlElement& document)
    {
        static constexpr const char* texts[] = { "",        "-1",    "99999999999999999999",
                                                 "nan",     "kRoot", "kPropPreset",
                                                 "../../x", "3" };
        std::vector<juce::XmlElement*> elements;
        Collect (document, elements);
        for (int i = 0; i < 30; ++i)
        {
            /* The root is listed too, so Pick() gets at least 1 here. The pointers stay valid
               because only text elements, which Collect() leaves out, are deleted. */
            auto& element = *elements[Pick (elements.size())];
            const auto* text = texts[Pick (std::size (texts))];
            if (const auto count = element.getNumAttributes(); count > 0 && Pick (3) == 0)
                element.setAttribute (element.getAttributeName (static_cast<int> (Pick (count))), text);
            else if (element.hasTagName ("property"))
                SetText (element, text);
            else if (Pick (4) == 0)
                element.addChildElement (new juce::XmlElement (*elements[Pick (elements.size())]));
        }
    }

    /** One number below `count`. */
    std::size_t Pick (std::size_t count)
    {
        /* `count` must be at least 1, since 0 - 1 would wrap to the largest number. A count of 3
           gives 0, 1 or 2. */
        return std::uniform_int_distribution<std::size_t> (0, count - 1) (random);
    }

private:
    static void SetText (juce::XmlElement& element, const char* text)
    {
        element.deleteAllTextElements();
        element.addTextElement (text);
    }

    static void Collect (juce::XmlElement& element, std::vector<juce::XmlElement*>& elements)
    {
        elements.push_back (&element);
        for (auto* child : element.getChildIterator())
            if (! child->isTextElement())
                Collect (*child, elements);
    }

    std::mt19937 random;
};
