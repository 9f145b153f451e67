#include "platform/app/HostDisplay.h"
#include "SnapshotJuceFilter.h"

namespace
{
/** The host must live on when the display goes that the toolkit has found for itself. */
class HostedFilter : public SnapshotJuceFilter
{
public:
    HostedFilter()
    {
        HostDisplay::open();
        ++numInstances;
    }

    ~HostedFilter() override
    {
        if (--numInstances == 0)
            HostDisplay::close();
    }

private:
    static inline std::atomic<int> numInstances{ 0 };
};
} // namespace

/** The toolkit's forms of a plug-in make their instances here. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter() { return new HostedFilter; }
