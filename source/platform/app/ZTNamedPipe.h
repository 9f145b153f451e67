#pragma once

#include "platform/app/ZTConnectionStream.h"

/** A pair of named pipes in the runtime folder, for programs of the same user: NAME_in, which the creator
    reads, and NAME_out, which it writes. Neither end gives up on a peer that is silent, and both notice one
    that has closed. */
class ZTNamedPipe : public ZTConnectionStream
{
public:
    ~ZTNamedPipe() override;

    /** Makes the pipe, or returns null when the name is refused or in use. One left behind by a program that
        died is replaced. With many peers the pipe stays open for the next one. */
    static std::unique_ptr<ZTNamedPipe> create (const juce::String& name, bool manyPeers);

    /** Opens the other end of a pipe that somebody has created, or returns null. */
    static std::unique_ptr<ZTNamedPipe> connect (const juce::String& name);

    int getReadHandle() const override { return mRead; }
    int getWriteHandle() const override { return mWrite; }

    /** Who dies before his first word has never opened his writing end, so reading from him tells nothing. */
    int getPeerHandle() const override { return mIsCreator ? -1 : mWrite; }
    ssize_t read (void* destination, size_t maxBytes) override;
    ssize_t write (const void* source, size_t numBytes) override;
    bool hasPeer() override;
    bool waitForNextPeer() override;

private:
    ZTNamedPipe (const std::string& readPath, const std::string& writePath, bool isCreator, bool manyPeers);
    bool openWriteEnd();
    void closeWriteEnd();

    const std::string mReadPath, mWritePath;
    const bool mIsCreator, mManyPeers;
    int mRead = -1, mWrite = -1;

    JUCE_DECLARE_NON_COPYABLE (ZTNamedPipe)
};
