#pragma once

#include "engine/services/PlugInFacts.h"
#include "engine/services/PlugInSteps.h"
#include "shared/ZTPlugInInstance.h"

#include <memory>
#include <vector>

class PassedOverPlugIns;
class PlugInTrials;

/** What a plug-in can be used for. */
enum PluginType : int
{
    kPluginInsert = 0,
    kPluginInputHeader = 1,
    kPluginPreamp = 2,
    kPluginPedal = 3
};

/** The plug-ins that stand at the head of an input channel. */
enum InputHeaderPluginType : int
{
    kInputHeaderLine = 0,
    kInputHeaderPreamp = 1,
    kInputHeaderTalkback = 3
};

/** The installed plug-ins and their instances.

    The plug-in folders are scanned on first use; what was found is kept for the next start. A plug-in is only ever made
    from a known file of those folders, and what brings the program down again and again is passed over (PlugInTrials).
    Message thread only.
*/
class MixerPluginManager : private juce::DeletedAtShutdown
{
public:
    static MixerPluginManager& getInstance();
    ~MixerPluginManager() override;

    /** Brings the list of known plug-ins in step with the plug-in folders. */
    void ScanPlugins();

    /** Each makes an instance owned by the caller, or null when there is no such plug-in or it does not
        start. */
    ZTPlugInInstance* CreatePluginFromDesc (const juce::PluginDescription& known);
    ZTPlugInInstance* CreatePluginFromName (const juce::String& truncatedName);
    ZTPlugInInstance* CreatePluginFromUniqueID (const juce::String& hexText);
    ZTPlugInInstance* CreatePluginFromIDString (const juce::String& identifier);
    /** The known plug-in that a description from outside means. The path in the description is not used. */
    ZTPlugInInstance* CreatePluginFromForeignDesc (const juce::PluginDescription& foreign);
    /** The first failure of a run is shown to the user. */
    ZTPlugInInstance* CreateInputHeaderPlugin (InputHeaderPluginType kind);
    ZTPlugInInstance* CreateLLMPlugin();
    /** Gives a plug-in settings from a file or a client, or leaves it as it is when they are passed over. So whoever has one
        with other settings asks first, and makes a new one. */
    void RestorePluginState (ZTPlugInInstance& instance, const juce::MemoryBlock& state);
    bool PassesOver (const ZTPlugInInstance& instance, const juce::MemoryBlock& state) const;
    /** The settings for a session. Those that were passed over count until somebody has turned a knob. */
    void SavePluginState (ZTPlugInInstance& instance, juce::MemoryBlock& state);
    /** Another instance with the same settings. */
    ZTPlugInInstance* CreatePluginFromPlugin (ZTPlugInInstance& instance);

    /** Closes the plug-in's windows and deletes it a second later, when nothing refers to it any more. */
    void DestroyPlugin (ZTPlugInInstance* instance);

    void CopyPluginToPasteboard (PluginType type, ZTPlugInInstance& instance);
    ZTPlugInInstance* CreatePluginFromPasteboard();

    bool PluginSupportsType (const juce::String& plugInName, PluginType type) const;
    /** The plug-ins that support a type, in alphabetical order, as parallel lists. */
    void getPlugInNames (PluginType type, std::vector<juce::String>& names,
                         std::vector<juce::String>& shortNames, std::vector<juce::String>& categories,
                         std::vector<int>& uniqueIds) const;
    void AddPluginsToMenu (PluginType type, juce::PopupMenu& menu) const;
    ZTPlugInInstance* CreatePluginFromMenuSelection (int itemId);

    /** To be called once the program runs. */
    void StartHasSucceeded();
    /** Whether the last start got no further than a plug-in. */
    bool HasEndedLastStart() const;
    /** Loads the mix once more, with all that was passed over. */
    void TryAllAgain();

    /** The steps of the parameters of a known plug-in. */
    const PlugInSteps& GetParameterSteps (const juce::String& plugInName);

private:
    MixerPluginManager();

    using Descriptions = juce::Array<juce::PluginDescription>;

    /** The known plug-ins that support a type, in natural order of their names. */
    Descriptions FindPlugins (PluginType type) const;
    template <typename Predicate>
    ZTPlugInInstance* CreateFirst (Predicate&& wanted);
    ZTPlugInInstance* CreateForRole (const char* role);
    bool IsSuspect (const juce::File& file) const;
    void ScanFile (const juce::File& file);
    juce::PluginDescription FindKnown (const ZTPlugInInstance& instance) const;

    juce::KnownPluginList m_known;
    std::unique_ptr<PlugInTrials> m_trials;
    std::unique_ptr<PassedOverPlugIns> m_passedOver;
    PlugInFacts m_facts;
    std::map<juce::String, PlugInSteps> m_steps; ///< by plug-in, of those that somebody has loaded

    PluginType m_pasteboardType = kPluginInsert;
    juce::PluginDescription m_pasteboardPlugin;
    juce::MemoryBlock m_pasteboardState;

    bool m_headerErrorShown = false;

    static MixerPluginManager* s_instance;

    JUCE_DECLARE_NON_COPYABLE (MixerPluginManager)
};
