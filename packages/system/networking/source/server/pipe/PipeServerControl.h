#pragma once

#include "vocabulary/PipeConnection.h"

class PipeServer;

/** The well-known pipe on which clients ask for a private one. Everything else is ignored. */
class PipeServerControl : public PipeConnection
{
public:
    explicit PipeServerControl (PipeServer& server);
    ~PipeServerControl() override;

private:
    void dispatchMessage() override;
    int dispatchResponse() override { return kPipeOK; }

    PipeServer& mServer;
};
