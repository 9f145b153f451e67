#pragma once

#include "engine/model/ObjectCommand.h"

#include <initializer_list>
#include <memory>
#include <vector>

class CMxBase;

/** An order that clients post by name to a mixer object, with an object of arguments.

    The root owns one instance of each. They keep no state between posts. Message thread only.
*/
class CMxPostCommand : public ObjectCommand
{
public:
    /** An argument and what clients are told about it: "<path>", "<true|false>". */
    struct Argument
    {
        const char* key;
        juce::String description;
    };

    explicit CMxPostCommand (const juce::String& name, std::initializer_list<Argument> = {},
                             Disk = Disk::none);
    ~CMxPostCommand() override;

    const juce::String& getName() const override { return name; }
    void getCommandInfo (juce::var& info) const override;
    Disk getDisk (const juce::var&) const override { return disk; }

    /** Results become properties of the object in `out`, if there is one. */
    virtual DMixer::Status execute (juce::var& in, juce::var& out) = 0;

    /** Refuses what is too long for the command. While a question is open, only what can close it is let through: the tree
        must not change under whoever waits for the answer. */
    Rest begin (const juce::var& in) final;

    /** The channel or insert with that path; for one at the right of a pair that at the left, which is the pair's. */
    static CMxBase* findChannel (const juce::String& path);

protected:
    /** Where something is saved, it is taken here. */
    virtual Rest take (const juce::var& in);

    /** A failure that left a text for the client. */
    static constexpr DMixer::Status kStatusWithMessage = -15;

    /** The most that a post may hold, in bytes. Names and paths need no more than this. */
    virtual size_t getMostBytes() const { return 64u << 10; }

    /** Whether a post may run while a question is open. */
    virtual bool canRunBesideDialog() const { return false; }

    /** The answer of a failure that clients get a text for. */
    static DMixer::Status SetErrorMessage (const juce::String& message, juce::var& out);

    /** Takes out of a channel's XML what belongs to its place on the unit and not to its mix. */
    static void filterChannelXML (juce::XmlElement* channel);

    /** A channel's mix, for another channel: without its name and its preamp, which belong to what is plugged in. */
    static std::unique_ptr<juce::XmlElement> copyChannelXML (CMxBase& channel);

    static bool isObject (const juce::var& in) { return in.getDynamicObject() != nullptr; }

    /** The object whose path the argument holds, or null. */
    static CMxBase* findObject (const juce::var& in, const char* key);

private:
    const juce::String name;
    const std::vector<Argument> arguments;
    const Disk disk;

    JUCE_DECLARE_NON_COPYABLE (CMxPostCommand)
};

/** A command that saves something. It is as it was when the client asked for it, however long the disk takes. */
class CMxDiskCommand : public CMxPostCommand
{
public:
    CMxDiskCommand (const juce::String& name, std::initializer_list<Argument> args, Disk disk = Disk::needed)
        : CMxPostCommand (name, args, disk)
    {
    }

    DMixer::Status execute (juce::var& in, juce::var& out) final { return carryOut (take (in), out); }

protected:
    Rest take (const juce::var& in) override = 0;

    static Rest refusal (DMixer::Status status = DMixer::kStatusNotFound)
    {
        return { [status] (juce::var&) { return status; } };
    }
};

/** A command that only changes files. */
class CMxFileCommand : public CMxDiskCommand
{
public:
    using CMxDiskCommand::CMxDiskCommand;

protected:
    /** On any thread. */
    virtual DMixer::Status change (const juce::var& in, juce::var& out) = 0;

    /** On the message thread, after a success. */
    virtual void hasChanged (const juce::var&) {}

    Rest take (const juce::var& in) override;
};

/** One new instance of every command, for the root. */
std::vector<std::unique_ptr<CMxPostCommand>> CreatePostCommands();
