/*
 * Keeps messages for the user in a table with one slot for each number and shows them on a thread
 * of its own. DisplayMessage() fills a slot, sets its bit in pendingMask and posts `news`; the
 * thread wakes, takes the lowest number set, lets its completion fill in the rest, asks the user
 * and then clears the bit. tableLock guards the table and is released before anything slow. When
 * the answer is "Send", a second thread uploads the report file written beforehand.
 */
#include "messages/AsyncMessageDisplay.h"

#include "library/ZTK2Settings.h"
#include "platform/ZTProgramEnd.h"
#include "platform/ZTPrograms.h"
#include "usage/DelayedDataReporter.h"
#include "usage/https/VerInfo.h"
#include "usage/https/ZTHttps.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>

namespace
{
constexpr auto messageTitle = "ZTK Brannic Plug-Ins Info";
constexpr QuilletUserMsg outOfDSP = 23;

template <size_t size>
void Copy (const char* text, char (&target)[size])
{
    // Null becomes an empty text, and a longer one is cut: a target of 8 keeps 7 characters and
    // the final zero.
    const size_t length = text != nullptr ? ::strnlen (text, size - 1) : 0;
    std::copy_n (text, length, target);
    target[length] = 0;
}
} // namespace

AsyncMessageDisplay& AsyncMessageDisplay::getInstance()
{
    static AsyncMessageDisplay display;
    // Being static, it registers once, however often getInstance() is called.
    [[maybe_unused]] static const bool isToldOfTheEnd =
        atProgramEnd ([] (void* one) { static_cast<AsyncMessageDisplay*> (one)->askToStop(); }, &display);
    return display;
}

AsyncMessageDisplay::AsyncMessageDisplay()
{
    ::sem_init (&news, 0, 0);
    StartMessenger();
    showing.start (
        [this]
        {
            while (! showing.mustStop())
                if (::sem_wait (&news) == 0)
                    ProcessMessages();
        });
}

AsyncMessageDisplay::~AsyncMessageDisplay()
{
    // The request comes before the post, so that the woken thread finds mustStop() true instead of
    // waiting again. `news` goes last, as the thread waits on it.
    askToStop();
    ::sem_post (&news);
    showing.stop();
    uploading.stop();
    ::sem_destroy (&news);
}

void AsyncMessageDisplay::askToStop()
{
    StopMessenger();
    showing.askToStop();
    uploading.askToStop();
}

int AsyncMessageDisplay::StartMessenger()
{
    const std::lock_guard<std::mutex> guard (tableLock);
    // Starting again while it runs keeps what waits.
    if (! started)
        pendingMask = 0;
    started = true;
    return 1;
}

void AsyncMessageDisplay::ClearPendingMessages()
{
    const std::lock_guard<std::mutex> guard (tableLock);
    started = false;
    pendingMask = 0;
}

int AsyncMessageDisplay::DisplayMessage (const char* plugName, const char* link, QuilletUserMsg id,
                                         int32_t p0, int32_t p1, int32_t p2, int32_t p3, Completion complete)
{
    {
        const std::lock_guard<std::mutex> guard (tableLock);
        if (! started)
            return 1;
        // The number is a bit in a 64-bit mask, so kNumQuilletUserMsgs must not exceed 64; 0 is
        // refused.
        if (id < 1 || id >= kNumQuilletUserMsgs)
            return 2;

        auto& slot = slots[id];
        Copy (plugName, slot.plugName);
        Copy (link, slot.linkAddress);
        const int32_t parameters[] = { p0, p1, p2, p3 };
        std::copy (std::begin (parameters), std::end (parameters), slot.msgParams);
        completions[id] = complete;
        // Number 5 sets 0x20. Offered twice before it is shown, it is one message but two posts,
        // and the spare one finds nothing to do.
        pendingMask |= uint64_t (1) << id;
    }
    ::sem_post (&news);
    return 0;
}

std::optional<QuilletUserMsg> AsyncMessageDisplay::nextMessage (CQuilletUserMsg& message,
                                                                Completion& complete)
{
    const std::lock_guard<std::mutex> guard (tableLock);
    for (QuilletUserMsg id = 1; id < kNumQuilletUserMsgs; ++id)
        if ((pendingMask >> id & 1) != 0)
        {
            // A copy, because the slot may be filled anew while this one is shown. The bit stays
            // set until forget().
            message = slots[id];
            complete = completions[id];
            return id;
        }
    return {};
}

void AsyncMessageDisplay::forget (QuilletUserMsg id)
{
    const std::lock_guard<std::mutex> guard (tableLock);
    pendingMask &= ~(uint64_t (1) << id);
}

void AsyncMessageDisplay::ProcessMessages()
{
    CQuilletUserMsg message;
    Completion complete;
    while (const auto id = nextMessage (message, complete))
    {
        if (complete != nullptr)
            complete (message);
        show (*id, message);
        forget (*id); // also what came of the same number meanwhile: the user has just read it
    }
}

void AsyncMessageDisplay::show (QuilletUserMsg id, const CQuilletUserMsg& message)
{
    const auto shown = FormatUserMessage (id, message);
    const auto report = shown.buttons == kMessageSendDismiss ? WriteLogFile (id, shown.text) : std::string();
    if (id == outOfDSP)
        DelayedDataReporter::getInstance().postOutOfDSPMessage();

    const auto answer = ask (shown.text.c_str(), messageTitle, shown.style | shown.buttons,
                             [this] { return showing.mustStop(); });
    if (answer == kAnswerYes && shown.hasLink)
        ZTPrograms::openOutside (message.linkAddress);
    if (answer == kAnswerSend && ! report.empty())
        upload (report);
}

void AsyncMessageDisplay::tellNotSent (const std::string& path, const std::string& reason,
                                       const BackgroundWork& work)
{
    const auto text = "The issue report was not sent: " + reason + ".\n\nIt lies in " + path;
    ask (text.c_str(), messageTitle, kMessageWarning, [&work] { return work.mustStop(); });
}

void AsyncMessageDisplay::upload (const std::string& path)
{
    const auto host = ZTK2Settings::GetText ("IssueReportHost");
    if (host.empty())
        return tellNotSent (path, "no address for it is set", showing);

    std::ifstream file (path);
    ZTHttps::Request request;
    request.url = "https://" + host + "/upload";
    request.userAgent = VerInfo::getUserAgent();
    request.formField = "report";
    // Without a slash rfind() gives npos, and npos + 1 is 0: the whole path is the name.
    request.formFileName = path.substr (path.rfind ('/') + 1);
    request.formText.assign (std::istreambuf_iterator<char> (file), {});

    // The request and path are copied in, since upload() returns without waiting for the answer.
    // Failures in here are told under `uploading`, those outside under `showing`: each question
    // ends with the thread it runs on.
    const auto send = [this, request, path]
    {
        const auto answer = ZTHttps::send (request, [this] { return uploading.mustStop(); });
        if (! answer.isGood())
            tellNotSent (path,
                         answer.status != 0 ? "the server answered " + std::to_string (answer.status)
                                            : answer.error,
                         uploading);
    };
    if (! uploading.start (send))
        tellNotSent (path, "another one is on its way", showing);
}
