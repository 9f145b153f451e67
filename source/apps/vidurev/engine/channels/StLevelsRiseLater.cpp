#include "engine/channels/StLevelsRiseLater.h"

#include "device-info/CZTK2Info.h"
#include "engine/channels/CMxInput.h"
#include "engine/mixer/CMxMixer.h"
#include "engine/plugins/ChainWiring.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/DMixer.h"

#include <map>

namespace
{
constexpr int plugInsMoveMs = 150; ///< they glide to new settings, most within a tenth of a second

/** Less than a card plays on with a chain that is loaded anew. */
constexpr int levelsTravelMs = 16;
constexpr int readbackMs = 8;

int numScopes = 0, numLoads = 0;
bool anyHasFallen = false;

/** Whether the input has had plug-ins, by its identifier: the tree may lose it. */
std::map<std::uint32_t, bool> waiting;

void sendAllThat (bool (*isReady) (const CMxInput&, bool hadPlugIns))
{
    for (const auto& [id, hadPlugIns] : std::map (waiting))
    {
        auto* input = dynamic_cast<CMxInput*> (DMixer::FindObject (id));
        if (input != nullptr && ! isReady (*input, hadPlugIns))
            continue;
        waiting.erase (id);
        if (input != nullptr)
            input->FeedAllLevels();
    }
}
} // namespace

StLevelsRiseLater::StLevelsRiseLater() { ++numScopes; }

StLevelsRiseLater::~StLevelsRiseLater()
{
    if (--numScopes > 0)
        return;
    sendAllThat ([] (const CMxInput& input, bool hadPlugIns)
                 { return ! hadPlugIns && ! input.HasPlugIns(); });
    if (waiting.empty())
        return;

    const auto sendUnlessLoadedAgain = [load = ++numLoads]
    {
        if (load == numLoads)
            sendAllThat ([] (const CMxInput&, bool) { return true; });
    };
    const ChainWiring::StLater later;
    ChainWiring::get().whenDone ([sendUnlessLoadedAgain]
                                 { juce::Timer::callAfterDelay (plugInsMoveMs, sendUnlessLoadedAgain); });
}

bool StLevelsRiseLater::holds (const CMxInput& input)
{
    if (numScopes == 0)
        return waiting.count (input.GetObjectID()) > 0;
    waiting[input.GetObjectID()] |= input.HasPlugIns();
    return true;
}

void StLevelsRiseLater::hasFallen (const CMxInput& input)
{
    anyHasFallen |= numScopes > 0 && input.HasPlugIns();
}

void StLevelsRiseLater::waitForFallen()
{
    if (! std::exchange (anyHasFallen, false))
        return;
    for (int waited = 0; waited < levelsTravelMs; waited += readbackMs)
    {
        juce::Thread::sleep (readbackMs);
        // A unit takes some settings at a time. The driver hands on the next ones when it is read.
        for (auto* mixer : DMixer::GetRoot()->MixersInStorageOrder())
            if (auto* unit = DMixer::GetZTK2Info(); unit != nullptr && mixer->IsOnline())
            {
                std::uint32_t word = 0;
                unit->GetMixerReadback (mixer->GetDeviceHwID(), 1, 0, &word);
            }
    }
}
