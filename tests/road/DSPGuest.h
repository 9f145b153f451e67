#pragma once

#include "interface/ZTK2PluginRecords.h"
#include "library/IZTK2PlugIn.h"
#include "library/ZTK2PluginSupport.h"

#include <memory>
#include <vector>

/** Another program on the same units: it takes what is left of their DSPs, or gives it back. */
class DSPGuest
{
public:
    bool isHere() const { return ! places.empty(); }

    void come()
    {
        for (const uint32_t load : { 1000, 100 }) // in hundredths of a percent
            take (load);
    }
    void go() { places.clear(); }

private:
    void take (uint32_t load)
    {
        ZTK2PluginAllocInfo info{};
        info.recordSize = sizeof (info);
        info.numBlocks = 1;
        info.blocks[0] = { kResourceDM, 32, kZTK2NoLocation, 0 };
        info.numInputs = info.numOutputs = 2;
        info.load = load;
        info.pluginID = 77;
        info.synchInput2 = kZTK2NoSynchInput;

        ZTK2Status status = kZTK2OK;
        while (status == kZTK2OK)
        {
            Place place (CreateZTK2PlugIn2 (7, &info, &status));
            if (place != nullptr)
                status = place->Allocate (&load, "Guest", 44100, 512, 2, 2);
            if (status == kZTK2OK)
                places.push_back (std::move (place));
        }
    }

    struct Release
    {
        void operator() (IZTK2PlugIn* plugIn) const
        {
            plugIn->Deallocate();
            plugIn->Release();
        }
    };
    using Place = std::unique_ptr<IZTK2PlugIn, Release>;
    std::vector<Place> places;
};
