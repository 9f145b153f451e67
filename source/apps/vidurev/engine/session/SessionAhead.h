#pragma once

#include "vocabulary/Vocabulary.h"
#include "ZTToolkit.h"

#include <future>

/** A session or snapshot that a client names, read before the message thread opens it: its disk may give no answer. */
class SessionAhead
{
public:
    /** Null where the property names no such file. Message thread. */
    static std::shared_ptr<SessionAhead> of (DMixer::Property, const juce::String& name);

    /** Reads it after all before it, on another thread. */
    void read();

    /** While one exists, the session manager has the file's content from here. Message thread. */
    class StOpening
    {
    public:
        explicit StOpening (std::shared_ptr<SessionAhead>);

    private:
        const juce::ScopedValueSetter<std::shared_ptr<SessionAhead>> present;
    };

    /** The file's content, null when it has none; nothing when nobody has just read it. Message thread. */
    static std::optional<std::unique_ptr<juce::XmlElement>> take (const juce::File&);

private:
    using FindFolder = juce::File (*)();

    SessionAhead (FindFolder, const juce::String& name);

    const FindFolder findFolder;
    const juce::String name;
    std::promise<void> promise;
    const std::shared_future<void> isRead = promise.get_future().share(), before;
    juce::File file;
    std::unique_ptr<juce::XmlElement> document;
};
