#include "server/pipe/PipeServerControl.h"

#include "server/pipe/PipeServer.h"

PipeServerControl::PipeServerControl (PipeServer& server)
    : PipeConnection (Callbacks::onMessageThread), mServer (server)
{
}

PipeServerControl::~PipeServerControl() { disconnect(); }

void PipeServerControl::dispatchMessage()
{
    const auto& header = getHeader();

    if (header.type != kPipeCommand || header.code != kPipeRequestCommunicationPipe)
        return;

    const auto size = strnlen (getBuffer().begin(), header.payloadLength);
    const auto name = juce::String::createStringFromData (getBuffer().getData(), static_cast<int> (size));
    send (kPipeResponse, kPipeRequestCommunicationPipe, nullptr, 0, 0, mServer.AddConnection (name),
          header.sequence);
}
