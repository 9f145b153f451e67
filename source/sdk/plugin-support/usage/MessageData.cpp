#include "usage/MessageData.h"

#include "platform/ZTFileOps.h"
#include "platform/ZTFolders.h"
#include "platform/ZTTurn.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace
{
struct Kind
{
    MessageData::MessageType type;
    const char* name;
    bool isTrackable;
};

constexpr Kind kinds[] = {
    { MessageData::e_messageTypeNone, "e_messageTypeNone", false },
    { MessageData::e_messageTypeDebug, "e_messageTypeDebug", true },
    { MessageData::e_messageTypePing, "e_messageTypePing", false },
    { MessageData::e_messageTypeConnectEvent, "e_messageTypeConnectEvent", true },
    { MessageData::e_messageTypeLoadedPlugin, "e_messageTypeLoadedPlugin", true },
    { MessageData::e_messageTypeUnloadedPlugin, "e_messageTypeUnloadedPlugin", false },
    { MessageData::e_messageTypeExceededResourceLimit, "e_messageTypeExceededResourceLimit", true },
    { MessageData::e_messageTypeOutOfDSP, "e_messageTypeOutOfDSP", true },
    { MessageData::e_messageTypeAddDSPSpanInfo, "e_messageTypeAddDSPSpanInfo", true },
    { MessageData::e_messageTypeCached, "e_messageTypeCached", false },
    { MessageData::e_messageTypeBatch, "e_messageTypeBatch", false },
};

Kind KindOf (MessageData::MessageType type)
{
    for (const auto& kind : kinds)
        if (kind.type == type)
            return kind;
    return { type, "unknown", true };
}

/** The next number of a counter that all programs share. */
int64_t NextID (const char* counter)
{
    constexpr std::chrono::milliseconds patience{ 250 };
    const ZTTurn lock (ZTFolders::runtime(), "MessageData.lock", patience);
    if (! lock.isOurs())
        return -1;

    const auto folder = ZTFolders::preferences() + "/.ztktmp";
    const auto path = folder + "/" + counter;
    std::error_code ignored;
    std::filesystem::create_directories (folder, ignored);

    int64_t id = 0;
    std::ifstream (path) >> id;
    id = id >= 0 && id < INT64_MAX ? id + 1 : 0;
    return ZTFileOps::writeWhole (path, std::to_string (id)) ? id : -1;
}
} // namespace

MessageData::MessageData (MessageType type, std::string body, std::string deviceUUID)
    : m_type (type), m_body (std::move (body)), m_deviceUUID (std::move (deviceUUID)),
      m_instanceID (NextID (".mn")), m_trackingID (isTrackable() ? NextID (".tn") : -1)
{
}

bool MessageData::isTrackable() const { return KindOf (m_type).isTrackable; }
const char* MessageData::getTypeString (MessageType type) { return KindOf (type).name; }
