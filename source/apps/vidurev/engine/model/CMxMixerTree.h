#pragma once

#include "engine/model/CMxBase.h"

/** The one mixer tree of the process: its root, and every object in it by identifier. */
class CMxMixerTree
{
public:
    static CMxMixerTree& get();

    /** The root as any object of the tree; DMixer::GetRoot gives it with its own class. */
    CMxBase* GetRoot() const { return root.get(); }

    /** Deletes the present root and puts this one in its place, registered. */
    void SetRoot (std::unique_ptr<CMxBase>);

    /** Deletes everything. */
    void Cleanup();

    void Add (CMxBase&);
    void Remove (CMxBase&);
    CMxBase* Find (std::uint32_t objectID) const;

private:
    CMxMixerTree() = default;

    std::map<std::uint32_t, CMxBase*> objects;
    std::unique_ptr<CMxBase> root;
};

namespace DMixer
{
/** The objects of the tree by kPropObjectID. An identifier that is taken stays with its object. */
void addToObjectList (CMxBase*);

/** Takes out the entry of that very object. */
void removeFromObjectList (CMxBase*);
} // namespace DMixer
