/*
 * Creates plug-ins: an initialised instance for an allocation record, or a proxy when the record
 * is null. The interface is checked before anything is made, and failures, standard exceptions
 * among them, come back as a status with a null pointer.
 */
#include "library/CZTK2PlugInProxy.h"
#include "library/DebugOutput.h"
#include "library/ZTK2PluginSupport.h"
#include <exception>
#include <memory>

namespace
{
// The destructor of PlugInMember is protected, so a smart pointer cannot delete the object and has
// to give back its reference.
struct Releaser
{
    void operator() (PlugInMember* plugIn) const { plugIn->Release(); }
};

IZTK2PlugIn* create (const ZTK2PluginAllocInfo* record, ZTK2Status& status)
{
    if (record == nullptr)
        return new CZTK2PlugInProxy;
    auto* const plugIn = new CZTK2PlugIn;
    // Owns the first reference during Init(), so that a failure or an exception frees the object;
    // on success release() passes that reference to the caller.
    std::unique_ptr<PlugInMember, Releaser> owner (plugIn);
    status = plugIn->Init (record);
    return ZTSUCCEEDED (status) ? owner.release() : nullptr;
}
} // namespace

IZTK2PlugIn* CreateZTK2PlugIn2 (uint32_t kind, const ZTK2PluginAllocInfo* record, ZTK2Status* outStatus)
{
    ZTK2Status status = PlugInMember::HasInterface (kind) ? kZTK2OK : kZTK2ErrInvalidInterface;
    IZTK2PlugIn* plugIn = nullptr;
    try
    {
        if (ZTSUCCEEDED (status))
            plugIn = create (record, status);
    }
    catch (const std::exception&) // the record asks for more memory than there is
    {
        status = kZTK2ErrNotEnoughMem;
    }
    if (ZTFAILED (status))
        ZTK2DebugPrint ("CreateZTK2PlugIn() failed, status = %d.\n", status);
    if (outStatus != nullptr)
        *outStatus = status;
    return plugIn;
}

IZTK2PlugIn* CreateZTK2PlugIn (uint32_t kind, const ZTK2PluginAllocInfo* record)
{
    return CreateZTK2PlugIn2 (kind, record, nullptr);
}
