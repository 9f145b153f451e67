#pragma once

#include <cstdint>
#include <string>

/** One usage report on its way. */
struct MessageData
{
    enum MessageType
    {
        e_messageTypeNone = 0,
        e_messageTypeDebug = 1,
        e_messageTypePing = 2, ///< asks for the user of a unit, and says nothing
        e_messageTypeConnectEvent = 4,
        e_messageTypeLoadedPlugin = 5,
        e_messageTypeUnloadedPlugin = 6,
        e_messageTypeExceededResourceLimit = 7,
        e_messageTypeOutOfDSP = 8,
        e_messageTypeAddDSPSpanInfo = 9,
        e_messageTypeCached = 10, ///< a whole record that could not be sent earlier
        e_messageTypeBatch = 11   ///< many of them
    };

    /** Gives the report its numbers. */
    explicit MessageData (MessageType type, std::string body = {}, std::string deviceUUID = {});

    /** Whether it tells of something that happened. */
    bool isTrackable() const;

    static const char* getTypeString (MessageType type);

    MessageType m_type;
    std::string m_body;
    std::string m_deviceUUID;

    /** Every report of this user has its own, whatever program sends it; -1 when none could be drawn. */
    int64_t m_instanceID = -1, m_trackingID = -1;
};
