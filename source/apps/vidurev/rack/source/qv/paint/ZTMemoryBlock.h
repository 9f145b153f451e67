#pragma once

#include "ZTToolkit.h"

/** Room for plain elements that only grows; whoever fills it counts them. */
template <typename Element, size_t alignment = 4>
class ZTMemoryBlock
{
public:
    static_assert (std::is_trivially_copyable_v<Element> && alignment <= alignof (std::max_align_t));

    ZTMemoryBlock() = default;
    ~ZTMemoryBlock() { std::free (elements); }

    /** Makes room for this many, and keeps what is there; 0 gives all memory back. */
    void Reserve (size_t wanted)
    {
        if (wanted == 0)
        {
            std::free (std::exchange (elements, nullptr));
            bytes = 0;
            return;
        }

        if (wanted * sizeof (Element) <= bytes)
            return;

        const size_t rounded = (wanted * sizeof (Element) + 7) / 8 * 8;
        auto* grown = static_cast<Element*> (std::realloc (elements, rounded));
        if (grown == nullptr)
            throw std::bad_alloc();

        elements = grown;
        bytes = rounded;
    }

    /** Adds one behind the others. */
    void Append (const Element& element)
    {
        Reserve (count + 1);
        elements[count++] = element;
    }

    Element* data() { return elements; }
    const Element* data() const { return elements; }

    size_t count = 0;

private:
    Element* elements = nullptr;
    size_t bytes = 0;

    JUCE_DECLARE_NON_COPYABLE (ZTMemoryBlock)
};
