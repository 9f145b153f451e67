#pragma once

#include "shared/ZTPlugInInstance.h"

#include <vector>

class CMxEffect;
class CMxInput;

/** Holds plug-ins back while a session or an object is loaded: they are put into their inserts, and then
    switched on, when the scope ends. An enclosing scope takes the switching on over again. */
class StEffectLoader
{
public:
    explicit StEffectLoader (bool activate);
    ~StEffectLoader();

    static bool isActive() { return sEffectLoader != nullptr; }

    /** The loader owns the instance until then. Without an active scope these do nothing. */
    static void loadLater (CMxEffect& effect, ZTPlugInInstance* instance);
    static void loadPowerLater (CMxEffect& effect, bool on);
    static void loadTandorPowerLater (CMxInput& input, bool on);
    /** For a plug-in that stays in its insert. False without an active scope. */
    static bool loadSettingsLater (CMxEffect& effect, const juce::XmlElement& saved);

private:
    /** Nodes are kept by identifier: the tree may lose them before the scope ends. */
    template <typename Value>
    using Requests = std::vector<std::pair<std::uint32_t, Value>>;

    void loadPlugIns();

    StEffectLoader* m_previous;
    Requests<juce::XmlElement> m_settings;
    Requests<ZTPlugInInstance*> m_instances;
    Requests<bool> m_power;
    Requests<bool> m_preampPower; ///< of inputs with a custom preamp

    static StEffectLoader* sEffectLoader;

    JUCE_DECLARE_NON_COPYABLE (StEffectLoader)
};
