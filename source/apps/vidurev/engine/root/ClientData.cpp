#include "engine/root/DMixer.h"

#include <algorithm>
#include <vector>

namespace DMixer
{

namespace
{

struct ClientDataCallbackInfo
{
    std::uint64_t handle;
    ClientDataCallback* callback;
};

std::vector<ClientDataCallbackInfo> sClientDataCallbacks;

constexpr auto kClientDataTag = "client_data";

} // namespace

Status RegisterClientDataCallback (ClientDataCallback* callback, std::uint64_t& handle)
{
    if (callback == nullptr)
        return kStatusMissingArgument;

    static std::uint64_t lastHandle = 0;
    handle = ++lastHandle;
    sClientDataCallbacks.push_back ({ handle, callback });
    return kStatusOk;
}

void UnregisterClientDataCallback (std::uint64_t handle)
{
    auto& all = sClientDataCallbacks;
    all.erase (
        std::remove_if (all.begin(), all.end(), [=] (const auto& info) { return info.handle == handle; }),
        all.end());
}

void GetClientData (CMxObject* root, juce::XmlElement& mixerTree)
{
    for (const auto& info : sClientDataCallbacks)
        if (auto data = info.callback->getClientData (root))
        {
            auto* element = mixerTree.createNewChildElement (kClientDataTag);
            element->setAttribute ("id", info.callback->getClientDataID());
            element->addChildElement (data.release());
        }
}

void SetClientData (CMxObject* root, const juce::XmlElement& mixerTree)
{
    for (const auto* element : mixerTree.getChildWithTagNameIterator (kClientDataTag))
    {
        const auto id = element->getStringAttribute ("id");
        const auto* data = element->getFirstChildElement();
        const auto info = std::find_if (sClientDataCallbacks.begin(), sClientDataCallbacks.end(),
                                        [&] (const auto& i) { return i.callback->getClientDataID() == id; });
        if (id.isNotEmpty() && data != nullptr && info != sClientDataCallbacks.end())
            info->callback->setClientData (root, *data);
    }
}

} // namespace DMixer
