#pragma once

#include "remote/PipeClient.h"

#include <map>

namespace DMixerRemote
{
/** Stands in for one object of the engine's tree, of which it knows the identifier only.

    Every read and write goes to the engine. Callbacks live here, and however many there are for a property, the engine
    sends its changes once. Message thread only.
*/
class CMxRemote : public DMixer::CMxObject
{
public:
    explicit CMxRemote (juce::uint32 identifier) : objectID (identifier) {}

    /** Tells its object callbacks, and nothing to the engine. */
    ~CMxRemote() override;

    juce::uint32 GetObjectID() const { return objectID; }

    DMixer::Status Get (DMixer::Property, DMixer::PropValue&) override;
    DMixer::Status GetWithParameters (DMixer::Property, ZTSrv_Parameters&, DMixer::PropValue&) override;
    DMixer::Status GetAsVar (DMixer::Property, ZTSrv_Parameters&, juce::var&) override;
    DMixer::Status GetDefault (DMixer::Property, DMixer::PropValue&) override;

    /** The callbacks here hear of it at once: of the value that the engine kept when it refused this one. */
    DMixer::Status Set (DMixer::Property, const DMixer::PropValue&, unsigned flags = 0) override;
    DMixer::Status GetInfo (DMixer::Property, DMixer::PropValue&) override;

    int GetInt (DMixer::Property) override;
    int GetBool (DMixer::Property) override;
    float GetFloat (DMixer::Property) override;
    std::uint64_t GetInt64 (DMixer::Property) override;
    juce::String GetString (DMixer::Property) override { return {}; }
    int GetIntDefault (DMixer::Property) override { return 0; }
    int GetBoolDefault (DMixer::Property) override { return 0; }
    float GetFloatDefault (DMixer::Property) override { return 0; }
    std::uint64_t GetInt64Default (DMixer::Property) override { return 0; }

    DMixer::Status SetInt (DMixer::Property, int, unsigned flags = 0) override;
    DMixer::Status SetBool (DMixer::Property, int, unsigned flags = 0) override;
    DMixer::Status SetFloat (DMixer::Property, float, unsigned flags = 0) override;
    DMixer::Status SetInt64 (DMixer::Property, std::uint64_t, unsigned flags = 0) override;
    DMixer::Status SetString (DMixer::Property, const juce::String&, unsigned flags = 0) override;

    /** The callback stays when the engine can't be asked for notifications now; the status says so. Who removes one waits for
        nobody: see EndUnheardNotifications(). */
    DMixer::Status SetPropertyChangeCallback (DMixer::Property, DMixer::PropertyChangeCallback, void* context,
                                              std::uint64_t& handle) override;
    DMixer::Status RemovePropertyChangeCallback (DMixer::Property, std::uint64_t handle) override;
    DMixer::Status SetObjectChangeCallback (DMixer::ObjectChangeCallback, void* context,
                                            std::uint64_t& handle) override;
    DMixer::Status RemoveObjectChangeCallback (std::uint64_t handle) override;

    bool ExportedAsString (DMixer::Property) override { return false; }

    /** Null also for a child that has come since the tree was read. */
    DMixer::CMxObject* FindChild (DMixer::ObjectType, unsigned index) override;
    int NumChildrenOfType (DMixer::ObjectType) override;

    DMixer::Status ExecuteCommand (const juce::String&, juce::var&, juce::var&) override;
    bool IsValidCommand (const juce::String&) override { return false; }

    //==================================================================================================================
    /** From the newest callback to the oldest; each may remove any of them. */
    void CallPropertyChangeCallbacks (DMixer::Property, const DMixer::PropValue&);
    void CallObjectChangeCallbacks (DMixer::ObjectChangeCallbackReason);

    /** Takes back the registrations whose callbacks have gone. Call it when the engine has just spoken: a frozen one would hold
        up whoever closes a window. */
    void EndUnheardNotifications();

    /** Takes the registrations back from the engine, or makes them anew; the callbacks stay. */
    void DisableCallbacks();
    void EnableCallbacks();

    /** The engine that knew the registrations has gone. */
    void ForgetRegistrations();

private:
    template <typename Function>
    struct Watch
    {
        struct Callback
        {
            std::uint64_t handle;
            Function function;
            void* context;
        };

        std::uint64_t registration = 0; ///< the engine's number for it, 0 when it has none
        std::vector<Callback> callbacks;
    };

    template <typename Function, typename Call>
    void callAll (Watch<Function>&, Call&&);

    DMixer::Status registerProperty (DMixer::Property, Watch<DMixer::PropertyChangeCallback>&);
    DMixer::Status unregisterProperty (DMixer::Property, Watch<DMixer::PropertyChangeCallback>&);

    const juce::uint32 objectID;
    std::map<DMixer::Property, Watch<DMixer::PropertyChangeCallback>> propertyWatches;
    Watch<DMixer::ObjectChangeCallback> objectWatch;

    JUCE_DECLARE_WEAK_REFERENCEABLE (CMxRemote)
};
} // namespace DMixerRemote
