#pragma once

#include "ZTToolkit.h"

#include <functional>
#include <vector>

class CMxPluginHelper;

/** Chains of plug-ins that wait for their places on the DSPs.

    A place takes the driver milliseconds, and a unit has dozens of channels. So a chain that is to be wired while
    a scope lives waits, and is wired once however often it was asked for. When the outermost scope ends, chains
    are wired for a moment; the others follow in slices, between which everybody else is served.

    Message thread only.
*/
class ChainWiring : private juce::AsyncUpdater
{
public:
    class StLater
    {
    public:
        StLater();
        ~StLater();

    private:
        JUCE_DECLARE_NON_COPYABLE (StLater)
    };

    static ChainWiring& get();

    bool isPutOff() const { return numScopes > 0; }

    /** False when no scope lives: the chain is to be wired at once. */
    bool add (CMxPluginHelper&);
    /** True when it was waiting. */
    bool remove (CMxPluginHelper&);
    bool waits (const CMxPluginHelper&) const;

    /** Calls the function when no chain waits any more. */
    void whenDone (std::function<void()>);

    /** Wires all that waits. */
    void finish();

private:
    void work (double milliseconds);
    void handleAsyncUpdate() override;

    std::vector<CMxPluginHelper*> chains; ///< in the order in which they are wired
    std::vector<std::function<void()>> followers;
    int numScopes = 0;
    /** Of the first scope since others were served; they are once an update is no longer pending. */
    double turnStart = 0;

    friend class StLater;
};
