#pragma once

#include "engine/session/DiskLine.h"
#include "vocabulary/Vocabulary.h"
#include "ZTToolkit.h"

#include <optional>

/** A session that somebody opens, read before the message thread takes it: its disk may give no answer. */
class SessionAhead
{
public:
    /** What opens it in its turn. Meanwhile the session manager has the file's content from here. */
    static DiskLine::Request open (const juce::File&, DiskLine::Work);

    /** The same for a client's set of a property that has to do with files. */
    static DiskLine::Request open (DMixer::Property, const juce::String& name, DiskLine::Work set);

    /** The file's content, null when it has none; nothing when nobody has just read it. Message thread. */
    static std::optional<std::unique_ptr<juce::XmlElement>> take (const juce::File&);

private:
    using FindFile = std::function<juce::File()>;
    static DiskLine::Request open (FindFile, DiskLine::Work);

    juce::File file;
    std::unique_ptr<juce::XmlElement> document;
};
