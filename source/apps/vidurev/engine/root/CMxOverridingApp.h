#pragma once

#include "server/transport/Ntwk_ServerListener.h"
#include "vocabulary/CMxObject.h"

class Ntwk_Socket;

/** Remembers which outside program has taken the mixer over, and gives the mixer back when its connection
    closes. */
class CMxOverridingApp : public Ntwk_ServerListener
{
public:
    explicit CMxOverridingApp (DMixer::CMxObject& owner);

    const juce::String& GetName() const { return name; }
    bool IsActive() const { return name.isNotEmpty(); }

    /** Takes the name that the connection now being served gives itself, empty to let go. False when another
        connection holds the mixer, which then stays as it is. */
    bool Set (const juce::String& newName);

    void ConnectionsChanged() override;

private:
    DMixer::CMxObject& owner;
    juce::String name;
    Ntwk_Socket* socket = nullptr; ///< only ever compared
};
