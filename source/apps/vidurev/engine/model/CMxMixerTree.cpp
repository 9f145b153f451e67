#include "engine/model/CMxMixerTree.h"

CMxMixerTree& CMxMixerTree::get()
{
    // Never destroyed: whatever lives until the program ends still signs off here.
    static auto& tree = *new CMxMixerTree();
    return tree;
}

void CMxMixerTree::SetRoot (std::unique_ptr<CMxBase> newRoot)
{
    Cleanup();
    root = std::move (newRoot);
    if (root != nullptr)
        Add (*root);
}

void CMxMixerTree::Cleanup()
{
    // The root stays in place until its children are gone: they ask it for things on their way out.
    if (root != nullptr)
        root->RemoveAllChildren();
    root.reset();
}

void CMxMixerTree::Add (CMxBase& object) { objects.emplace (object.GetObjectID(), &object); }

void CMxMixerTree::Remove (CMxBase& object)
{
    const auto entry = objects.find (object.GetObjectID());
    if (entry != objects.end() && entry->second == &object)
        objects.erase (entry);
}

CMxBase* CMxMixerTree::Find (std::uint32_t objectID) const
{
    const auto entry = objects.find (objectID);
    return entry != objects.end() ? entry->second : nullptr;
}

//======================================================================================================================
namespace DMixer
{

void addToObjectList (CMxBase* object)
{
    if (object != nullptr)
        CMxMixerTree::get().Add (*object);
}

void removeFromObjectList (CMxBase* object)
{
    if (object != nullptr)
        CMxMixerTree::get().Remove (*object);
}

CMxObject* FindObject (std::uint32_t objectID) { return CMxMixerTree::get().Find (objectID); }

} // namespace DMixer
