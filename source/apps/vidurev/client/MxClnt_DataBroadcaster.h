#pragma once

#include "client/MxClnt_DataPaths.h"
#include "shared/ZTAudioPluginInstanceRegistry.h"

/** Turns changes of copied values into callbacks, for those who have registered for them. */
class MxClnt_DataBroadcaster : public MxClnt_DataPaths, public ZTAudioPluginInstanceRegistry::Listener
{
public:
    using MxClnt_DataPaths::MxClnt_DataPaths;
    ~MxClnt_DataBroadcaster() override;

    void RegisterCallback (MxClnt_Listener*, ESelector selector);
    void UnRegisterListener (MxClnt_Listener*);

    /** kNoSelector when nobody hears of the value. */
    static ESelector ConvertSelector (int valueID);

    /** Whether the callbacks that run now tell of new choices, not of a new value. Who asks for the choices at a
        change has to look, or would ask for ever. */
    bool arePossibleValuesChanging() const { return possibleValuesChanging; }

    /** Grows with each change of a value, also of those that no view hears of, such as levels. */
    unsigned getNumChanges() const { return numChanges; }

    /** The values here are new before anybody else hears of an update. */
    bool isPriority() override { return true; }
    void ValueChanged (int id, const ZTClnt_Key& key = {}) override;
    void PosibleValuesChanged (int id, const ZTClnt_Key& key = {}) override;

    void registerInstance (juce::AudioPluginInstance*) override {}
    void unregisterInstance (juce::AudioPluginInstance*) override;

protected:
    /** Tells all views, registered or not. */
    template <typename Function>
    void notifyViews (Function&& function);

private:
    void tellViews (int id, const ZTClnt_Key& key);
    /** Asks those who are new what they want to hear. */
    void RegisterCallbackMethods();
    void followStereoLink (int input);

    std::array<std::set<MxClnt_Listener*>, kNumSelectors> listenerSets;
    bool possibleValuesChanging = false;
    unsigned numChanges = 0;
};

template <typename Function>
void MxClnt_DataBroadcaster::notifyViews (Function&& function)
{
    notify<MxClnt_Listener> (
        [this, &function] (MxClnt_Listener& listener)
        {
            if (&listener != this)
                function (listener);
        });
}
