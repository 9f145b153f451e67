#pragma once

#include "client/ZTBroadcaster.h"
#include "client/ZTClnt_Key.h"
#include "client/ZTClnt_PathListener.h"

class ZTClnt_ValueOwner;

/** What a cached value is to its owner and to a batch of changes. */
class ZTClnt_ValueBase
{
public:
    ZTClnt_ValueBase (ZTClnt_ValueOwner& owner, int id);
    virtual ~ZTClnt_ValueBase();

    /** The copy of what one of this value's paths has; void for other paths. */
    virtual juce::var getCopy (const juce::String& path) const = 0;
    /** Takes an update, when the path is one of this value's. */
    virtual bool Update (const juce::String& path, const juce::var& value) = 0;
    virtual void ClearPaths() = 0;
    virtual void ClearPath (const juce::String& path) = 0;
    virtual void ClearValues() = 0;
    /** Tells the owner of every change that a batch has held back. */
    virtual void UpdateChangedValues() = 0;

    int getID() const { return id; }

protected:
    ZTClnt_ValueOwner& owner;
    const int id;

private:
    JUCE_DECLARE_NON_COPYABLE (ZTClnt_ValueBase)
};

/** The values of one owner, in the order in which they were made, and which paths each of them mirrors. */
class ZTClnt_ValueList
{
public:
    using Paths = std::unordered_multimap<juce::String, ZTClnt_ValueBase*, Ntwk_PathHash, Ntwk_SamePath>;

    void add (ZTClnt_ValueBase&);
    void remove (ZTClnt_ValueBase&);
    void bind (const juce::String& path, ZTClnt_ValueBase&);
    void unbind (const juce::String& path, ZTClnt_ValueBase&);

    /** Hands an update to the earliest value that mirrors the path. */
    bool UpdatePath (const juce::String& path, const juce::var& data);
    void ClearPaths();
    template <typename Condition>
    void ClearPathsIf (Condition&& isGone);

    /** Gives each path the copy that another one had, for what has moved from there. An empty one changes nothing. */
    void takeOver (const std::function<juce::String (const juce::String& path)>& getSource);

    /** The copy of what the path has; void when none mirrors it. */
    juce::var getCopy (const juce::String& path) const;
    /** For each bound path the value that takes its updates. */
    const Paths& getPaths() const { return paths; }

private:
    std::vector<ZTClnt_ValueBase*> values;
    Paths paths;
};

template <typename Condition>
void ZTClnt_ValueList::ClearPathsIf (Condition&& isGone)
{
    std::vector<std::pair<juce::String, ZTClnt_ValueBase*>> gone;

    for (auto& entry : paths)
        if (isGone (entry.first))
            gone.push_back (entry);

    for (auto& [path, value] : gone)
        value->ClearPath (path);
}

/** Follows the paths of cached values, and hears which of them have changed. */
class ZTClnt_ValueOwner : public ZTClnt_PathListener, public ZTBroadcaster
{
public:
    using ZTClnt_PathListener::ZTClnt_PathListener;

    virtual void ValueChanged (int id, const ZTClnt_Key& key = {}) {}
    /** The choices have changed, or what may be chosen. */
    virtual void PosibleValuesChanged (int id, const ZTClnt_Key& key = {}) {}

    void updatePath (const juce::String& path, const juce::var& data, const juce::var& parameters) override
    {
        values.UpdatePath (path, data);
    }

    void SetValueForPath (const juce::String& path, const juce::var& value, bool echo)
    {
        setValue (path, value, echo);
    }
    /** A path that isn't subscribed is read once. */
    void AddPathForValue (const juce::String& path, ZTClnt_ESubscribe, ZTClnt_ValueBase&);
    void RemovePathForValue (const juce::String& path, ZTClnt_ValueBase&);
    /** For values that are going: their path is followed until the owner drops it. */
    void unbindValue (const juce::String& path, ZTClnt_ValueBase& value) { values.unbind (path, value); }

    const ZTClnt_ValueList& getValueList() const { return values; }

protected:
    friend class ZTClnt_ValueBase;

    ZTClnt_ValueList values;
};
