#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <unordered_map>
#include <utility>

/** The memory of a DSP, of which only the pages exist that somebody has written to. For one thread. */
class CardMemory
{
public:
    uint32_t read (uint32_t address) const
    {
        const auto page = pages.find (address / kPageWords);
        return page != pages.end() ? page->second.words[address % kPageWords] : 0;
    }
    float readFloat (uint32_t address) const
    {
        const uint32_t bits = read (address);
        float value;
        std::memcpy (&value, &bits, sizeof (value));
        return value;
    }

    void write (uint32_t address, uint32_t value)
    {
        Page& page = makePage (address);
        page.words[address % kPageWords] = value;
        watchedPageChanged |= page.isWatched;
    }

    /** From now on, changes near that address count. */
    void watch (uint32_t address) { makePage (address).isWatched = true; }

    /** Whether something has changed there since the last call. */
    bool takeWatchedChange() { return std::exchange (watchedPageChanged, false); }

private:
    static constexpr uint32_t kPageWords = 1024;

    struct Page
    {
        std::unique_ptr<uint32_t[]> words;
        bool isWatched = false;
    };

    Page& makePage (uint32_t address)
    {
        Page& page = pages[address / kPageWords];
        if (page.words == nullptr)
            page.words = std::make_unique<uint32_t[]> (kPageWords);
        return page;
    }

    std::unordered_map<uint32_t, Page> pages;
    bool watchedPageChanged = false;
};
