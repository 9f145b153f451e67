#pragma once

#include "vocabulary/PipeConnection.h"
#include "vocabulary/PlugInNote.h"

/** A local program that keeps the mixer's session inside its own projects, as a recording program's plug-in
    does. */
class PipeProgram : public PipeConnection
{
public:
    /** True when the engine gave it a pipe of its own. */
    bool open()
    {
        const juce::String name = "ZTPipeClient-" + juce::String::toHexString (juce::Random().nextInt64());
        PipeProgram control;
        return control.connect ("ZTPipeServerControlConnection") == kPipeOK
               && control.ask (kPipeRequestCommunicationPipe, name.toStdString() + '\0', {})
               && connect (name) == kPipeOK;
    }

    ~PipeProgram() override { disconnect(); }

    std::string saveSession() { return ask (kPipeSaveToSessionXml, {}, {}) ? answer : std::string(); }
    bool loadSession (const std::string& xml) { return ask (kPipeLoadFromSessionXml, {}, xml); }

    /** What one of its plug-ins says of itself. */
    void tell (const PlugInNote& note)
    {
        const auto text = note.toText();
        send (kPipeNotification, kPipePlugInNote, text.toRawUTF8(),
              static_cast<juce::uint32> (text.getNumBytesAsUTF8()), 0, 0, 0);
    }

private:
    bool ask (PipeMessageCode code, const std::string& payload, const std::string& extra)
    {
        const auto data = payload + extra;
        return send (kPipeCommand, code, data.data(), static_cast<juce::uint32> (payload.size()),
                     static_cast<juce::uint32> (extra.size()), 0, 0)
                   == kPipeOK
               && status == 0;
    }

    void dispatchMessage() override {}

    int dispatchResponse() override
    {
        status = getHeader().status;
        answer.assign (getBuffer().begin(), size_t{ getHeader().payloadLength } + getHeader().extraLength);
        return kPipeOK;
    }

    int status = 0;
    std::string answer;
};
