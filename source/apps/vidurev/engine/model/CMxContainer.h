#pragma once

#include "engine/model/CMxBase.h"

/** Stands in paths for all children of one type of one object. Answers its owner's children. */
class CMxContainer : public CMxBase
{
public:
    CMxContainer (CMxBase* owner, DMixer::ObjectType childType);

    CMxBase* FindChild (DMixer::ObjectType, unsigned index) override;
    int NumChildrenOfType (DMixer::ObjectType) override;

    CMxBase* GetOwner() const { return owner.get(); }
    DMixer::ObjectType GetChildType() const { return childType; }

private:
    const juce::WeakReference<CMxBase> owner;
    const DMixer::ObjectType childType;
};

/** The containers made so far, dropped with their owners. */
class CMxContainerObjects : private juce::DeletedAtShutdown
{
public:
    ~CMxContainerObjects() override;

    /** The container for that pair, made on first use. */
    static CMxContainer* Get (CMxBase& owner, DMixer::ObjectType childType);

    /** Deletes the containers of an object that is going away. */
    static void OwnerDestroyed (CMxBase&);

private:
    CMxContainerObjects() = default;

    std::map<std::pair<CMxBase*, DMixer::ObjectType>, std::unique_ptr<CMxContainer>> containers;
    static CMxContainerObjects* instance;
};
