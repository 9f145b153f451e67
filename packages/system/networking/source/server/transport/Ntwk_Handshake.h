#pragma once

#include "ZTToolkit.h"

/** What a browser's request to change to WebSocket says, and the answers to it. */
struct Ntwk_Handshake
{
    /** Reads the head of the request, line by line. */
    explicit Ntwk_Handshake (const juce::StringArray& lines);

    /** The older protocol sends two numbered keys, and eight bytes more behind the head. */
    bool hasTwoKeys() const { return mHasKey1 && mHasKey2; }

    /** A page may only talk to the host it came from, or to its own machine; peers without an origin are no
        browsers. */
    bool isOriginAllowed (bool mustUseOwnHostName) const;

    juce::MemoryBlock createOneKeyReply() const;
    juce::MemoryBlock createTwoKeyReply (const char* thirdKey) const;

    /** The number in a key of the older protocol: its digits divided by the count of its blanks. Returns 0,
        or a negative result with the number left alone. */
    static int interpretWebKey (const juce::String& key, unsigned long& number);

    juce::String mKey, mOrigin, mHost;

private:
    bool mHasKey1 = false, mHasKey2 = false;
    unsigned long mKey1 = 0, mKey2 = 0;
};
