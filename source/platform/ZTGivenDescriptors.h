#pragma once

#include <cstdint>
#include <unistd.h>
#include <unordered_map>

/** File descriptors that arrived before whoever wants them has asked. */
class ZTGivenDescriptors
{
public:
    ~ZTGivenDescriptors()
    {
        for (const auto& entry : waiting)
            ::close (entry.second);
    }

    void put (uint64_t name, int descriptor)
    {
        if (const int former = take (name); former >= 0)
            ::close (former);
        if (descriptor >= 0)
            waiting[name] = descriptor;
    }

    /** -1 when there is none of that name. */
    int take (uint64_t name)
    {
        const auto found = waiting.find (name);
        if (found == waiting.end())
            return -1;
        const int descriptor = found->second;
        waiting.erase (found);
        return descriptor;
    }

private:
    std::unordered_map<uint64_t, int> waiting;
};
