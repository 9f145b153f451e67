#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

/** What plug-ins have to say to the user: each message has a number from 1 to 45. */
using QuilletUserMsg = int;
constexpr QuilletUserMsg kNumQuilletUserMsgs = 46;

/** One message that waits to be shown. */
struct CQuilletUserMsg
{
    char plugName[64]; ///< who says it
    int32_t msgParams[4];
    char linkAddress[1024]; ///< the page that message 23 offers
};
static_assert (sizeof (CQuilletUserMsg) == 1104);

/** Looks and buttons of a message box, as bits. */
enum MessageBoxFlags : unsigned
{
    kMessageOK = 1,
    kMessageOKCancel = 2,
    kMessageSecondIsDefault = 4,
    kMessageYesNo = 8,
    kMessageSendDismiss = 16,
    kMessageWarning = 32,
    kMessageInfo = 64,
    kMessageCritical = 256
};

enum MessageBoxAnswer : unsigned
{
    kAnswerOK = 1,
    kAnswerCancel,
    kAnswerYes,
    kAnswerNo,
    kAnswerSend,
    kAnswerDismiss
};

/** A message as people see it. Its lines end with "\r". */
struct UserMessageText
{
    std::string text;
    unsigned style = kMessageCritical;
    unsigned buttons = kMessageOK;
    bool hasLink = false; ///< "Yes" opens the message's page
};

/** Any number has a text. */
UserMessageText FormatUserMessage (QuilletUserMsg id, const CQuilletUserMsg& message);
