#pragma once

#include "server/tree/ZTSrv_Client.h"

/** What one request asks for in its query: how much of an object to describe, and how far down the tree. */
class ZTSrv_Parameters
{
public:
    /** Everything at its default; the URL is kept for getParameter(). */
    explicit ZTSrv_Parameters (const juce::URL& url) : mURL (url) {}

    bool properties = true; ///< list an object's properties
    bool children = true;   ///< list an object's children
    bool commands = true;   ///< list commands
    bool propinfo = true;   ///< a property's type, range and list of values
    bool propvalue = true;  ///< a property's value
    bool flatvalue = false; ///< a property is its bare value instead of an object
    bool cmdparams = true;  ///< list commands with their parameters
    bool recursive = false; ///< every level below the object
    int levels = 1;         ///< so many levels, the object's own included
    ZTSrv_Client::Ptr asker;

    /** Adds comma-separated names; only these properties are listed. */
    void setPropertyFilter (const juce::String& names);
    bool showProperty (const juce::String& name) const;

    /** Comma-separated types of children that are left out, as paths call them. */
    void leaveOut (const juce::String& types) { mLeftOut.addTokens (types, ",", {}); }
    bool showChildren (const juce::String& type) const { return ! mLeftOut.contains (type); }

    /** How far below the request's object a description has come. */
    int getLevel() const { return mCurrentLevel; }
    void setLevel (int level) { mCurrentLevel = level; }

    /** A parameter of the request's own, or an empty text. */
    juce::String getParameter (const char* name) const;

    /** Held while going down one level of the tree. */
    class StLevel
    {
    public:
        explicit StLevel (ZTSrv_Parameters* parameters);
        ~StLevel();

        /** Whether the level reached is still to be covered. */
        bool isActive() const;

    private:
        ZTSrv_Parameters* const mParameters;

        JUCE_DECLARE_NON_COPYABLE (StLevel)
    };

private:
    juce::StringArray mPropertyFilter, mLeftOut;
    int mCurrentLevel = 0;
    const juce::URL mURL;
};
