// How long a session of four units takes to save and to open.

#include "engine/model/CMxMixerTree.h"
#include "engine/model/StMixerState.h"
#include "engine/root/CMxRoot.h"
#include "engine/root/MixerSet.h"
#include "engine/session/SessionFileManager.h"
#include "interface/ZTK2Models.h"

namespace
{
// Times twenty calls of the work one by one on the wall clock. The first call counts like the
// others, so what happens only once shows in the maximum and raises the average a little.
template <typename Work>
void measure (const char* what, Work&& work)
{
    constexpr int rounds = 20;
    double slowest = 0, total = 0;
    for (int i = 0; i < rounds; ++i)
    {
        const auto start = juce::Time::getMillisecondCounterHiRes();
        work();
        const auto taken = juce::Time::getMillisecondCounterHiRes() - start;
        slowest = juce::jmax (slowest, taken);
        total += taken;
    }
    std::printf ("%-24s %6.1f ms on average, %6.1f ms at most\n", what, total / rounds, slowest);
}
} // namespace

int main()
{
    juce::ScopedJuceInitialiser_GUI toolkit;
    // Gets a name of its own with the session extension, and is deleted again when main ends.
    const juce::TemporaryFile file (SessionFileManager::extension);

    SetupPropertyMaps();
    CMxMixerTree::get().SetRoot (std::make_unique<CMxRoot>());
    SessionFileManager sessions;
    for (int i = 0; i < 4; ++i)
        DMixer::AddMixer (kMixerTypeKelmoor);
    CMxMixerTree::get().GetRoot()->SetInt (kPropMixerState, kMixerStateReady);

    // Saving has to come first: the size and the opening below both use the file that the last of
    // these rounds leaves.
    measure ("save", [&] { sessions.Save (file.getFile()); });
    std::printf ("%-24s %6.0f KB\n", "size", (double) file.getFile().getSize() / 1024);
    measure ("open", [&] { sessions.Open (file.getFile(), false); });

    CMxMixerTree::get().Cleanup();
    return 0;
}
