#include "platform/app/HostDisplay.h"
#include "SnapshotJuceFilter.h"

/** The toolkit's forms of a plug-in make their instances here. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    // The host must live on when the display goes that the toolkit has found for itself.
    HostDisplay::open();
    return new SnapshotJuceFilter;
}
