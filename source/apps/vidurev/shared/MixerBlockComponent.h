#pragma once

#include "shared/PropertyChangeListener.h"

/** Something that is bound to one mixer object, which it does not own. */
class MixerConnection
{
public:
    virtual ~MixerConnection() = default;
    virtual void ConnectToMixer (DMixer::CMxObject*) = 0;
    virtual void DisconnectFromMixer() = 0;
};

/** The base of a control for properties of one mixer object.

    What the user sets can be undone. A run of sets of one property from one control, such as a drag, is one
    undo step; switches make a step each. The modifier keys decide whether a set goes back to the default or
    to all other channels.
*/
class MixerBlockComponent : public juce::Component, public PropertyChangeListener, public MixerConnection
{
public:
    explicit MixerBlockComponent (DMixer::CMxObject* = nullptr);
    ~MixerBlockComponent() override;

    void ConnectToMixer (DMixer::CMxObject*) override;
    void DisconnectFromMixer() override { ConnectToMixer (nullptr); }

    /** Where user sets go to be undone; null makes all of them plain sets. */
    static void setUndoManager (juce::UndoManager* manager) { s_undoManager = manager; }

    //==================================================================================================================
    DMixer::Status GetProperty (DMixer::Property, DMixer::PropValue&);
    int GetIntProperty (DMixer::Property);
    int GetBoolProperty (DMixer::Property);
    float GetFloatProperty (DMixer::Property);
    DMixer::Status GetPropertyDefault (DMixer::Property, DMixer::PropValue&);
    int GetIntPropertyDefault (DMixer::Property);
    int GetBoolPropertyDefault (DMixer::Property);
    float GetFloatPropertyDefault (DMixer::Property);

    /** Sets that cannot be undone. */
    DMixer::Status setProperty (DMixer::Property, const DMixer::PropValue&);
    DMixer::Status setIntProperty (DMixer::Property, int);
    DMixer::Status setBoolProperty (DMixer::Property, int);
    DMixer::Status setFloatProperty (DMixer::Property, float);

    /** Sets by the user. */
    DMixer::Status SetProperty (DMixer::Property, const DMixer::PropValue&, bool undoable);
    DMixer::Status SetIntProperty (DMixer::Property, int, bool undoable);
    DMixer::Status SetBoolProperty (DMixer::Property, int, bool undoable);
    DMixer::Status SetFloatProperty (DMixer::Property, float, bool undoable);

    /** The set flags that the modifier keys ask for. None while a step is undone or redone. */
    static unsigned GetSetPropertyFlags();

    void ShowUnimplementedPropertyAlert (DMixer::Property);

private:
    class MixerSetPropertyUndoableAction;
    template <typename Kind>
    class SetAction;

    template <typename Kind>
    DMixer::Status PlainSet (DMixer::Property, const typename Kind::Value&);
    template <typename Kind>
    DMixer::Status SetByUser (DMixer::Property, const typename Kind::Value&, bool undoable);

    static juce::UndoManager* s_undoManager;
    static MixerBlockComponent* s_activeMixerComponent; ///< whose last step later sets can join
    static DMixer::Property s_activeProperty;
    static MixerSetPropertyUndoableAction* s_activeUndoEvent; ///< that step, while it exists
};
