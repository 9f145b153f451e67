#pragma once

#include "ZTToolkit.h"

#include <optional>

/** One message of the text protocol: a request line made of a verb, a URL and data, or an update in JSON.

    Both end in a NUL. An update carries a path and, beside the query parameters of the request it answers,
    exactly one of data, an error text and a log text.
*/
class Ntwk_Command
{
public:
    enum ECmd
    {
        unknown = -1,
        get = 0,
        set = 1,
        post = 2,
        data = 3,
        subscribe = 4,
        unsubscribe = 5
    };

    Ntwk_Command() = default;
    Ntwk_Command (const Ntwk_Command&) = default;
    virtual ~Ntwk_Command() = default;

    /** Whether StreamOut() writes the data part. */
    virtual bool HasData() const { return false; }

    /** Reads a received message and returns its verb's code, unknown when it is no command. */
    int StreamIn (const juce::MemoryBlock& message);

    /** Writes the message; the block stays valid until the next call. A URL takes the place of an update's
        own. */
    juce::MemoryBlock* StreamOut (const juce::URL* url = nullptr);

    int GetCommand() const;

    /** Makes a URL of what came from outside. Nothing when it is much longer than clients write them, or when
        its escapes don't stand for text. */
    static std::optional<juce::URL> parseURL (const juce::String& text);

    /** Whether it is short enough for that. */
    static bool canBeURL (const juce::String& text);

    /** Copies everything but the block. */
    void TransferData (const Ntwk_Command* other);

    /** The first query parameter of that name, or an empty text. */
    juce::String GetParameter (const char* name) const;
    static juce::String GetParameter (const juce::URL& url, const char* name);

    /** A member of the data, when that is an object. */
    void SetAttr (const juce::String& name, const juce::var& value);
    juce::var GetAttr (const juce::String& name) const;

    /** Collects the member `key` of every object in the array that the data holds under `arrayName`. */
    void GetStringList (const juce::String& arrayName, const juce::String& key,
                        std::vector<juce::String>& out) const;
    void GetIntList (const juce::String& arrayName, const juce::String& key, std::vector<int>& out) const;

    const juce::String& getVerb() const { return mCommand; }
    const juce::URL& getURL() const { return mURL; }
    const juce::var& getParameters() const { return mParameters; }
    const juce::var& getData() const { return mData; }
    const juce::String& getError() const { return mError; }
    const juce::String& getLog() const { return mLog; }

    void setError (const juce::String& text) { mError = text; }
    void setLog (const juce::String& text) { mLog = text; }

    /** The object that StreamOut() writes for an update. */
    juce::var createUpdateObject (const juce::URL* url = nullptr) const;

protected:
    Ntwk_Command (const char* verb, const juce::URL& url, const juce::var& data);
    Ntwk_Command (const char* verb, const Ntwk_Command* other);

    const juce::Array<juce::var>* getArray (const juce::String& name) const;

    juce::String mCommand;
    juce::URL mURL;
    juce::var mParameters{ 0 };
    juce::var mData{ 0 };
    juce::String mError, mLog;

private:
    void readUpdate (const juce::String& text);

    juce::MemoryBlock mBlock;
};

class Ntwk_GetCommand : public Ntwk_Command
{
public:
    explicit Ntwk_GetCommand (const juce::String& url);
    explicit Ntwk_GetCommand (const Ntwk_Command* other);
};

class Ntwk_SetCommand : public Ntwk_Command
{
public:
    Ntwk_SetCommand (const juce::String& url, const juce::var& value);
    explicit Ntwk_SetCommand (const Ntwk_Command* other);

    bool HasData() const override { return true; }

    /** Each converts the value in any case, and returns whether it was of a fitting type. */
    bool GetBoolValue (bool& value) const;
    bool GetIntValue (int& value) const;
    bool GetInt64Value (long long& value) const;
    bool GetFloatValue (float& value) const;
    bool GetStringValue (juce::String& value) const;
};

class Ntwk_PostCommand : public Ntwk_Command
{
public:
    Ntwk_PostCommand (const juce::String& url, const juce::var& arguments);
    explicit Ntwk_PostCommand (const Ntwk_Command* other);

    bool HasData() const override { return true; }
};

/** Subscribes to a path, or to the "paths" of a JSON object written in the place of the URL. */
class Ntwk_SubscribeCommand : public Ntwk_Command
{
public:
    explicit Ntwk_SubscribeCommand (const juce::String& url);
    explicit Ntwk_SubscribeCommand (const Ntwk_Command* other);
};

class Ntwk_UnsubscribeCommand : public Ntwk_Command
{
public:
    explicit Ntwk_UnsubscribeCommand (const juce::String& url);
    explicit Ntwk_UnsubscribeCommand (const Ntwk_Command* other);
};

class Ntwk_UpdateCommand : public Ntwk_Command
{
public:
    /** Without a value the data is a new object. */
    explicit Ntwk_UpdateCommand (const juce::URL& url);
    Ntwk_UpdateCommand (const juce::URL& url, const juce::var& value);
    explicit Ntwk_UpdateCommand (const Ntwk_Command* other);

    bool HasData() const override { return true; }

    void AddEntry (const juce::String& name, const juce::var& value) { SetAttr (name, value); }

    /** Appends to an array member of the data, which is made when it isn't there. */
    void AddArrayEntry (const juce::String& arrayName, const juce::String& key, const juce::String& value);
    void AddArrayEntry (const juce::String& arrayName, const juce::String& value);

    /** Appends to the data itself, which becomes an array. */
    void AddMultiEntry (const juce::var& entry);

    void GetArrayEntries (const juce::String& arrayName, const juce::String& key,
                          std::vector<juce::String>& out) const;
    void GetArrayEntries (const juce::String& arrayName, std::vector<juce::String>& out) const;
    int GetArray (std::vector<juce::String>& out) const;

    bool GetMin (float& value) const;
    bool GetMax (float& value) const;

private:
    void appendToArray (const juce::String& arrayName, const juce::var& entry);
};
