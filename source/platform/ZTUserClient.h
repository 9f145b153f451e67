#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>

/** The driver's answers to a call itself. What an operation has to say travels in its reply record. */
enum ZTKernelReturn : uint32_t
{
    kIOReturnSuccess = 0,
    kIOReturnInvalid = 0xE0000001,
    kIOReturnError = 0xE00002BC,
    kIOReturnNoMemory = 0xE00002BD,
    kIOReturnNoDevice = 0xE00002C0,
    kIOReturnBadArgument = 0xE00002C2,
    kIOReturnExclusiveAccess = 0xE00002C5,
    kIOReturnUnsupported = 0xE00002C7,
    kIOReturnNotOpen = 0xE00002CD,
    kIOReturnNotAttached = 0xE00002D9,
    kIOReturnNotResponding = 0xE00002ED
};

/** A driver event, as the driver sends it for the reference that was given with the registration. */
struct ZTUserClientNotification
{
    uint64_t callback = 0;
    uint64_t reference = 0;
    uint32_t result = 0;
    uint32_t reserved = 0; ///< always 0: a gap would send along what lay in the driver's memory
    uint64_t arguments[2] = { 0, 0 };
};
static_assert (std::has_unique_object_representations_v<ZTUserClientNotification>);

/** A connection to one service of the driver.

    Calls may come from any thread and run side by side. Buffers that the driver shares appear in this
    process at the addresses that its replies name, before the reply is handed over, and stay until the
    driver takes them back or the connection closes. Destruction closes the connection; no call may be
    under way then.
*/
class ZTUserClient
{
public:
    using NotificationHandler = std::function<void (const ZTUserClientNotification&)>;

    /** Where a socket connection goes, and where shared buffers may appear. */
    struct SocketOptions
    {
        std::string path;       // empty: defaultSocketPath()
        uint64_t arenaBase = 0; // 0: wherever the system finds room
        uint64_t arenaSize = uint64_t (16) << 30;
    };

    /** Opens a connection to the first service of this class; null when the driver is not running, is frozen, or
        has no such service. Goes through the opener set with setOpener(), if any, else through the socket.
    */
    static std::unique_ptr<ZTUserClient> open (const std::string& serviceClass);
    static std::unique_ptr<ZTUserClient> open (const std::string& serviceClass, const SocketOptions& options);

    static std::unique_ptr<ZTUserClient> openSocket (const std::string& serviceClass,
                                                     const SocketOptions& options);

    /** $ZTK2_SOCKET, else `driver.sock` in the runtime folder. */
    static std::string defaultSocketPath();

    using Opener = std::function<std::unique_ptr<ZTUserClient> (const std::string& serviceClass)>;

    /** Lets open() reach a driver that lives in this process. Null takes it back. */
    static void setOpener (Opener opener);

    virtual ~ZTUserClient() = default;

    /** One call. `outputSize` holds the capacity of `output` and receives the number of bytes written; both
        may be null. A broken connection answers kIOReturnNotResponding. That of a frozen driver breaks after
        two seconds; one that lives may take as long as it likes.
    */
    virtual ZTKernelReturn call (uint32_t selector, const void* input, size_t inputSize, void* output,
                                 size_t* outputSize) = 0;

    /** A call whose reply is one status word, 0 for success, and that nobody waits for: a mixer's levels while a
        fader moves. Such calls are carried out in their order, and before any later call of this thread.
        `status` and the answer are 0, or those of a former one that failed and has not been told yet.
    */
    virtual ZTKernelReturn post (uint32_t selector, const void* input, size_t inputSize, uint32_t* status);

    /** A call whose answer, of `replySize` bytes, nobody needs. It keeps its place among posted calls; until the driver
        has carried it out, other calls of this program wait.
    */
    virtual void tell (uint32_t selector, const void* input, size_t inputSize, size_t replySize);

    /** Lets what the calling thread posts and tells from now on wait, so that it leaves in one piece and wakes the
        driver once: when this has been switched off as often as on, or before the next call.
    */
    static void gatherPosts (bool gather);
    static bool isGathering(); ///< the calling thread

    /** Receives the events of this connection, one at a time, on a thread of the connection's own. The call
        returns when the handler it replaces is no longer running (unless it is called by that handler).
    */
    virtual void setNotificationHandler (NotificationHandler handler) = 0;

    /** A descriptor that the driver gave the program before it answered a call; the caller closes it. -1 when there is
        none of that name.
    */
    virtual int takeDescriptor (uint64_t name) { return -1; }

    /** A property that the service publishes, as text; empty when it has none of that name. */
    virtual std::string property (const std::string& name) = 0;

    /** False once the driver is gone, or was found frozen. */
    virtual bool isConnected() const = 0;
};
