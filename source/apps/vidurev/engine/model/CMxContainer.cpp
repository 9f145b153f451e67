#include "engine/model/CMxContainer.h"

using namespace DMixer;

CMxContainer::CMxContainer (CMxBase* containerOwner, ObjectType type)
    : CMxBase (kContainer, "Container"), owner (containerOwner), childType (type)
{
}

CMxBase* CMxContainer::FindChild (ObjectType type, unsigned index)
{
    return owner != nullptr ? owner->FindChild (type, index) : nullptr;
}

int CMxContainer::NumChildrenOfType (ObjectType type)
{
    return owner != nullptr ? owner->NumChildrenOfType (type) : 0;
}

//======================================================================================================================
CMxContainerObjects* CMxContainerObjects::instance = nullptr;

CMxContainerObjects::~CMxContainerObjects()
{
    // Each container looks for containers of its own while it goes.
    instance = nullptr;
}

CMxContainer* CMxContainerObjects::Get (CMxBase& owner, ObjectType childType)
{
    if (instance == nullptr)
        instance = new CMxContainerObjects();

    auto& container = instance->containers[{ &owner, childType }];
    if (container == nullptr)
        container = std::make_unique<CMxContainer> (&owner, childType);
    return container.get();
}

void CMxContainerObjects::OwnerDestroyed (CMxBase& owner)
{
    if (instance == nullptr)
        return;

    auto& all = instance->containers;
    while (true)
    {
        const auto first = all.lower_bound ({ &owner, kRoot });
        if (first == all.end() || first->first.first != &owner)
            return;
        // Moved out first, so the entry is gone before the container is destroyed, which calls
        // back into this registry.
        const auto container = std::move (first->second);
        all.erase (first);
    }
}
