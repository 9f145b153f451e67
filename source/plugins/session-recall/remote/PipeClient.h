#pragma once

#include "vocabulary/CMxObject.h"
#include "vocabulary/PlugInNote.h"

class PipeClientConnection;

/** A local program's end of the link to the mixer engine.

    Each call sends one command and waits for the answer, 10 s at most; it may be made on any thread. A result of -11
    says that no usable answer came. Objects go by their identifiers, the root's being 0.
*/
class PipeClient
{
public:
    using PropertyChangeHandler =
        std::function<void (juce::uint32 object, DMixer::Property, const DMixer::PropValue&)>;
    using ObjectChangeHandler = std::function<void (juce::uint32 object, DMixer::ObjectChangeCallbackReason)>;
    using NoteHandler = std::function<void (const PlugInNote&)>;

    static constexpr juce::uint32 noObject = 0x12345678;
    static constexpr DMixer::Status noAnswer = -11;

    PipeClient();
    ~PipeClient();

    /** Asks the engine for a pipe and opens it; other programs that ask are let through first, for as long as given.
        0 also when the engine refused: then isConnected() is false. -2 when no engine listens. */
    int Init (int limitMs);

    bool isConnected() const;

    /** From any thread; whoever waits for an answer gets none at once. */
    void disconnect();

    /** From now on changes are handed over, on the message thread. Call it there, and delete the client there too. */
    void startNotifications (PropertyChangeHandler, ObjectChangeHandler, NoteHandler);
    bool sendsNotifications() const;

    /** On the message thread too; afterwards any thread may delete the client. */
    void stopNotifications();

    /** This thread has no windows, so its calls wait as long as need be. */
    static void setPatientThread();

    /** True once after a call was left without its answer. */
    bool takeGap();

    /** Whether an answer is overdue: who has much to ask had better stop, since others wait for their turn. */
    bool isSilent() const;

    /** For the handlers: whether the engine sent this while it loaded a session from here. */
    bool isFromOwnLoad() const;

    //==================================================================================================================
    juce::uint32 FindChild (juce::uint32 parent, juce::uint32 index, DMixer::ObjectType);
    int NumChildrenOfType (juce::uint32 object, DMixer::ObjectType);

    /** Lists and dictionaries arrive as new objects that the caller deletes, as everywhere. */
    DMixer::Status GetProperty (juce::uint32 object, DMixer::Property, DMixer::PropValue&);
    DMixer::Status SetProperty (juce::uint32 object, DMixer::Property, const DMixer::PropValue&);

    /** The property's information record as a text in JSON. */
    DMixer::Status GetPropertyInfo (juce::uint32 object, DMixer::Property, juce::String&);

    DMixer::Status SetPropertyChangeCallback (juce::uint32 object, DMixer::Property,
                                              std::uint64_t& registration);
    DMixer::Status RemovePropertyChangeCallback (juce::uint32 object, DMixer::Property,
                                                 std::uint64_t registration);
    DMixer::Status SetObjectChangeCallback (juce::uint32 object, std::uint64_t& registration);
    DMixer::Status RemoveObjectChangeCallback (juce::uint32 object, std::uint64_t registration);

    //==================================================================================================================
    /** A plug-in that speaks for its project finds the words for its next state in its note afterwards. */
    DMixer::Status LoadFromSessionText (const juce::String&, PlugInNote* speaker = nullptr);

    /** The engine's session: a whole XML document in UTF-8, as it came. Who speaks for a project gets that one's. */
    DMixer::Status SaveToSessionText (juce::MemoryBlock&, PlugInNote* speaker = nullptr);

    /** The same, read; -5 when the document is damaged. */
    DMixer::Status SaveToSessionXml (std::unique_ptr<juce::XmlElement>&);

    /** Nobody answers, and nobody waits: what can't leave now leaves in front of the next command, or with sendNotes(). */
    void tell (const PlugInNote&);
    void sendNotes();

private:
    struct Answer;

    template <typename... Fields>
    Answer ask (int code, const Fields&...);
    Answer exchange (int code, const juce::MemoryBlock& payload, const juce::String& extra = {},
                     const juce::String& note = {});
    Answer speak (int code, const juce::String& extra, PlugInNote*);

    std::unique_ptr<PipeClientConnection> connection;

    JUCE_DECLARE_NON_COPYABLE (PipeClient)
};
