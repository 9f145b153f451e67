#include "platform/app/HostDisplay.h"
#include "SnapshotJuceFilter.h"

namespace
{
/** The host must live on when the display goes that the toolkit has found for itself, or complains while the toolkit closes
    its last windows. */
class DisplayGuard : private juce::DeletedAtShutdown
{
public:
    static void need()
    {
        if (instance == nullptr)
            instance = new DisplayGuard;
        HostDisplay::open();
    }

private:
    ~DisplayGuard() override
    {
        HostDisplay::close();
        instance = nullptr;
    }

    static inline DisplayGuard* instance = nullptr;
};

struct HostedFilter : SnapshotJuceFilter
{
    HostedFilter() { DisplayGuard::need(); }
};
} // namespace

/** The toolkit's forms of a plug-in make their instances here. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter() { return new HostedFilter; }
