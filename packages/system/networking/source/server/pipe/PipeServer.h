#pragma once

#include "server/pipe/ProjectMixes.h"
#include "vocabulary/PipeConnection.h"

class PipeServerConnection;
class PipeServerControl;

/** Serves the mixer tree to local programs of the same user: each asks on the control pipe for a private pipe
    of its own. */
class PipeServer
{
public:
    PipeServer();
    ~PipeServer();

    /** Makes the control pipe. Returns a PipeStatus. */
    int Init();

    /** Makes a private pipe. Non-zero when the name isn't one a client may choose, is in use, or the pipe
        can't be made. */
    int AddConnection (const juce::String& name);

    /** Deletes the connection and takes its registrations back from the engine. */
    void RemoveConnection (PipeServerConnection* connection);

    ProjectMixes& GetProjectMixes() { return mMixes; }

private:
    void removeAbandoned();

    ProjectMixes mMixes;
    std::unique_ptr<PipeServerControl> mControl;
    std::vector<std::unique_ptr<PipeServerConnection>> mConnections;

    JUCE_DECLARE_NON_COPYABLE (PipeServer)
};
