#pragma once

#include "messages/UserMessages.h"
#include "usage/BackgroundWork.h"

#include <mutex>
#include <optional>
#include <semaphore.h>
#include <string>

/** Shows the messages of all plug-ins in this process, one after the other, the lowest number first.

    Whoever has something to say never waits for the user: a message is queued, and takes the place of one with the same
    number that waits already. Those that offer it write a report file before they are shown, which "Send" takes to the
    maker.
*/
class AsyncMessageDisplay
{
public:
    /** The first call starts a thread: make it before there is any audio. */
    static AsyncMessageDisplay& getInstance();

    /** Fills in what takes time to find out, on the display's own thread. */
    using Completion = void (*) (CQuilletUserMsg&);

    /** Answers 0, 1 when the display is stopped, and 2 when there is no such number. Any thread; it allocates nothing. */
    int DisplayMessage (const char* plugName, const char* link, QuilletUserMsg id, int32_t p0 = 0,
                        int32_t p1 = 0, int32_t p2 = 0, int32_t p3 = 0, Completion complete = nullptr);

    int StartMessenger();

    /** Drops what waits. A message that is being shown stays. */
    void StopMessenger() { ClearPendingMessages(); }

    /** MessageBox(), for those who can't always wait: the answer is the cautious one once `mustStop` says so. */
    static unsigned ask (const char* text, const char* title, unsigned flags,
                         const std::function<bool()>& mustStop);

    /** Writes the file that tells support what the user saw, how the units are, and what the driver has noted. Returns
        its path, or nothing when it could not be written. */
    static std::string WriteLogFile (QuilletUserMsg id, const std::string& text);

private:
    AsyncMessageDisplay();
    ~AsyncMessageDisplay();

    /** The program ends: nobody is told anything more. */
    void askToStop();
    void ClearPendingMessages();
    std::optional<QuilletUserMsg> nextMessage (CQuilletUserMsg& message, Completion& complete);
    void forget (QuilletUserMsg id);
    void ProcessMessages();
    void show (QuilletUserMsg id, const CQuilletUserMsg& message);
    void upload (const std::string& path);
    static void tellNotSent (const std::string& path, const std::string& reason, const BackgroundWork&);

    std::mutex tableLock; ///< guards these four
    uint64_t pendingMask = 0;
    CQuilletUserMsg slots[kNumQuilletUserMsgs] = {};
    Completion completions[kNumQuilletUserMsgs] = {};
    bool started = false;

    sem_t news;
    BackgroundWork showing, uploading;
};

extern "C"
{
    /** For a program where nobody looks: what would be shown is a line on standard error from now on. */
    __attribute__ ((visibility ("default"))) void ZTK_SetSilent (bool isSilent);

    /** Shows a message and waits for the answer, a MessageBoxAnswer; `flags` are MessageBoxFlags. When nobody can see it
        the answer is the cautious one. */
    __attribute__ ((visibility ("default"))) unsigned MessageBox (void* parent, const char* text,
                                                                  const char* title, unsigned flags);
}
