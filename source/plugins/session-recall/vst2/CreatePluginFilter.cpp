#include "SnapshotJuceFilter.h"

// After everything else: the window system's headers take common words for their macros.
#include "platform/app/ToolkitDisplay.h"
#include "platform/app/ZTTermination.h"

/** The toolkit's forms of a plug-in make their instances here. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    // The host must live on when the display goes that the toolkit has found for itself.
    if (auto* display = ToolkitDisplay())
        ZTTermination::surviveLossOf (display);
    return new SnapshotJuceFilter;
}
