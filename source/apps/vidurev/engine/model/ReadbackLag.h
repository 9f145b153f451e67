#pragma once

#include "ZTToolkit.h"

#include <optional>

/** The moment after a set in which the unit still reports the value from before, which must not undo the set. */
class ReadbackLag
{
public:
    void Begin() { m_since = juce::Time::getMillisecondCounter(); }
    void End() { m_since = {}; }

    bool IsOn() const { return m_since && juce::Time::getMillisecondCounter() - *m_since < kMilliseconds; }

private:
    static constexpr juce::uint32 kMilliseconds = 200;

    std::optional<juce::uint32> m_since;
};
