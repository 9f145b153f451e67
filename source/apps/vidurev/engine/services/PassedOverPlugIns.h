#pragma once

#include "shared/ZTPlugInInstance.h"

#include <map>

/** What is passed over because it has brought the program down: the settings stay with the mix, and the user is asked whether
    to try it all again. */
class PassedOverPlugIns : private juce::Timer
{
public:
    /** @param again loads the mix with all its plug-ins */
    explicit PassedOverPlugIns (std::function<void()> again) : tryAgain (std::move (again)) {}

    void addAll();
    void add (const juce::String& plugInName);
    void add (const ZTPlugInInstance&, const juce::MemoryBlock& settings);
    void forget (const ZTPlugInInstance& plugIn) { withoutTheirs.erase (plugIn.GetNumber()); }
    void forgetAll();

    /** The settings that it should have, until somebody changes those that it has; null for all others. */
    const juce::MemoryBlock* findSettings (const ZTPlugInInstance&);

private:
    void timerCallback() override;
    void tell (const juce::String& what);
    void ask();

    struct Settings
    {
        juce::MemoryBlock wanted;
        std::vector<float> had; ///< once the mix is loaded, which also turns knobs
    };
    std::map<std::uint64_t, Settings> withoutTheirs; ///< by the plug-in's number
    juce::StringArray told, toTell;
    bool isAll = false;
    const std::function<void()> tryAgain;
};
