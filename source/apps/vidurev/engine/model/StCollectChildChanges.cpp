#include "engine/model/StCollectChildChanges.h"

#include "engine/model/CMxBase.h"

#include <set>

using namespace DMixer;

namespace
{

int openScopes = 0;
std::set<std::pair<CMxBase*, ObjectChangeCallbackReason>> pending;

} // namespace

StCollectChildChanges::StCollectChildChanges() { ++openScopes; }

StCollectChildChanges::~StCollectChildChanges()
{
    if (--openScopes > 0)
        return;

    // A listener may destroy objects, which takes their notices out, and cause new ones, which go out at
    // once.
    while (! pending.empty())
    {
        const auto [object, reason] = *pending.begin();
        pending.erase (pending.begin());
        object->CallObjectChangeCallbacks (reason);
    }
}

bool StCollectChildChanges::active() { return openScopes > 0; }

void StCollectChildChanges::add (CMxBase& object, ObjectChangeCallbackReason reason)
{
    pending.emplace (&object, reason);
}

void StCollectChildChanges::remove (CMxBase* object)
{
    pending.erase ({ object, kChildrenChanged });
    pending.erase ({ object, kObjectRemoved });
}
