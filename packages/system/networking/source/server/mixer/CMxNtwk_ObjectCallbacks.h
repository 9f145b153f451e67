#pragma once

#include "engine/model/CMxBase.h"

/** Asks mixer objects to report changes, once for each object and property however often it is told to. */
class CMxNtwk_ObjectCallbacks
{
public:
    CMxNtwk_ObjectCallbacks (DMixer::PropertyChangeCallback function, void* context);
    virtual ~CMxNtwk_ObjectCallbacks();

    void addPropertyCallback (CMxBase* object, DMixer::Property property);

private:
    struct Registrations
    {
        std::uint64_t removal = 0;
        std::map<DMixer::Property, std::uint64_t> properties;
    };

    static DMixer::Status objectChanged (DMixer::CMxObject* object, DMixer::ObjectChangeCallbackReason reason,
                                         void* context);

    const DMixer::PropertyChangeCallback mFunction;
    void* const mContext;

    /** Objects leave when they are removed from the tree. */
    std::map<DMixer::CMxObject*, Registrations> mRegistrations;

    JUCE_DECLARE_NON_COPYABLE (CMxNtwk_ObjectCallbacks)
};
