#include "platform/app/ZTSenderNames.h"

#include <mutex>

namespace
{
constexpr size_t mostNames = 16384, namesOfStranger = 512;
constexpr juce::uint32 periodMs = 60000;

thread_local std::shared_ptr<ZTSenderNames> current;

/** Starts a new period when the last one is over. */
bool isNewPeriod (juce::uint32& start)
{
    const auto now = juce::Time::getMillisecondCounter();
    const bool isNew = now - start >= periodMs;
    start = isNew ? now : start;
    return isNew;
}

bool takeRoomOfStrangers (size_t numNames)
{
    static std::mutex lock;
    static juce::uint32 start = 0;
    static size_t numTaken = 0;

    const std::lock_guard<std::mutex> guard (lock);
    if (isNewPeriod (start))
        numTaken = 0;
    if (numTaken + numNames > mostNames)
        return false;
    numTaken += numNames;
    return true;
}
} // namespace

bool ZTSenderNames::add (const Names& names)
{
    if (isNewPeriod (start))
        known.clear();

    std::vector<size_t> added;
    for (const auto& name : names)
        if (const auto hash = std::hash<std::string_view>() (name); known.count (hash) == 0)
            added.push_back (hash);

    const auto total = known.size() + added.size();
    if (! added.empty()
        && (total > mostNames
            || (isStranger && total > namesOfStranger && ! takeRoomOfStrangers (added.size()))))
        return false;

    known.insert (added.begin(), added.end());
    return true;
}

bool ZTSenderNames::addToCurrent (const Names& names) { return current == nullptr || current->add (names); }

bool ZTSenderNames::isCurrentStranger() { return current != nullptr && current->isStranger; }

ZTSenderNames::StReading::StReading (std::shared_ptr<ZTSenderNames> sender)
    : previous (std::exchange (current, std::move (sender)))
{
}

ZTSenderNames::StReading::~StReading() { current = std::move (previous); }
