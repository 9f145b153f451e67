#include "platform/app/ZTNamedPipe.h"

#include "platform/ZTFolders.h"
#include "platform/ZTSafeName.h"

#include <csignal>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace
{
/** Pipes know no MSG_NOSIGNAL, and this code also runs in programs whose signals are not ours to change. */
class StNoPipeSignal
{
public:
    StNoPipeSignal()
    {
        sigemptyset (&mPipe);
        sigaddset (&mPipe, SIGPIPE);

        sigset_t pending;
        sigpending (&pending);
        mWasPending = sigismember (&pending, SIGPIPE) == 1;
        pthread_sigmask (SIG_BLOCK, &mPipe, &mOld);
    }

    ~StNoPipeSignal()
    {
        const auto error = errno;
        const timespec noTime{};

        if (! mWasPending)
            while (sigtimedwait (&mPipe, nullptr, &noTime) < 0 && errno == EINTR)
            {
            }

        pthread_sigmask (SIG_SETMASK, &mOld, nullptr);
        errno = error;
    }

private:
    sigset_t mPipe, mOld;
    bool mWasPending;
};

std::string getPath (const juce::String& name)
{
    const auto folder = ZTFolders::runtime();

    if (folder.empty() || ! ZTSafeName::isSafePart (name.toStdString()))
        return {};

    return folder + "/" + name.toStdString();
}

/** Opens a pipe that is this user's and nobody else's, or returns -1. */
int openOurs (const std::string& path, int mode)
{
    const int handle = ::open (path.c_str(), mode | O_NONBLOCK | O_CLOEXEC | O_NOFOLLOW);
    struct stat info;

    if (handle < 0
        || (::fstat (handle, &info) == 0 && S_ISFIFO (info.st_mode) && info.st_uid == ::geteuid()
            && (info.st_mode & 0077) == 0))
        return handle;

    ::close (handle);
    return -1;
}

bool makeOurs (const std::string& path)
{
    ::unlink (path.c_str());
    return ::mkfifo (path.c_str(), 0600) == 0;
}
} // namespace

ZTNamedPipe::ZTNamedPipe (const std::string& readPath, const std::string& writePath, bool isCreator,
                          bool manyPeers)
    : mReadPath (readPath), mWritePath (writePath), mIsCreator (isCreator), mManyPeers (manyPeers)
{
}

ZTNamedPipe::~ZTNamedPipe()
{
    closeWriteEnd();

    if (mRead >= 0)
        ::close (mRead);

    if (mIsCreator && mRead >= 0)
    {
        ::unlink (mReadPath.c_str());
        ::unlink (mWritePath.c_str());
    }
}

std::unique_ptr<ZTNamedPipe> ZTNamedPipe::create (const juce::String& name, bool manyPeers)
{
    const auto path = getPath (name);

    if (path.empty())
        return {};

    // it can only be opened for writing while somebody reads it
    const int inUse = ::open ((path + "_in").c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC | O_NOFOLLOW);

    if (inUse >= 0)
    {
        ::close (inUse);
        return {};
    }

    std::unique_ptr<ZTNamedPipe> pipe (new ZTNamedPipe (path + "_in", path + "_out", true, manyPeers));

    if (! makeOurs (pipe->mReadPath) || ! makeOurs (pipe->mWritePath))
        return {};

    pipe->mRead = openOurs (pipe->mReadPath, O_RDONLY);
    return pipe->mRead >= 0 ? std::move (pipe) : nullptr;
}

std::unique_ptr<ZTNamedPipe> ZTNamedPipe::connect (const juce::String& name)
{
    const auto path = getPath (name);

    if (path.empty())
        return {};

    std::unique_ptr<ZTNamedPipe> pipe (new ZTNamedPipe (path + "_out", path + "_in", false, false));
    pipe->mRead = openOurs (pipe->mReadPath, O_RDONLY);
    return pipe->mRead >= 0 && pipe->openWriteEnd() ? std::move (pipe) : nullptr;
}

bool ZTNamedPipe::openWriteEnd()
{
    if (mWrite < 0)
        mWrite = openOurs (mWritePath, O_WRONLY);

    return mWrite >= 0;
}

void ZTNamedPipe::closeWriteEnd()
{
    if (mWrite >= 0)
        ::close (std::exchange (mWrite, -1));
}

bool ZTNamedPipe::hasPeer() { return openWriteEnd(); }

ssize_t ZTNamedPipe::read (void* destination, size_t maxBytes)
{
    return ::read (mRead, destination, maxBytes);
}

ssize_t ZTNamedPipe::write (const void* source, size_t numBytes)
{
    if (! openWriteEnd())
    {
        errno = EPIPE;
        return -1;
    }

    const StNoPipeSignal guard;
    return ::write (mWrite, source, numBytes);
}

bool ZTNamedPipe::waitForNextPeer()
{
    if (! mManyPeers)
        return false;

    closeWriteEnd();

    // the new end is opened before the old one goes, so that a peer always finds a reader
    const int next = openOurs (mReadPath, O_RDONLY);

    if (next < 0)
        return false;

    ::close (std::exchange (mRead, next));
    return true;
}
