#pragma once

#include "ZTToolkit.h"

/** A named record of the skin file: how one kind of control looks.

    Its public fields are called like its keys ("img-on-down" is imgOnDown). They are read once, when the skin is
    loaded, and never change afterwards.
*/
class Rack_LookAndFeelInfo
{
public:
    explicit Rack_LookAndFeelInfo (juce::String recordName) : name (std::move (recordName)) {}
    virtual ~Rack_LookAndFeelInfo() = default;

    /** Reads the keys that the record has; the others leave their fields as they are. */
    virtual void Load (juce::var record) = 0;

    /** Takes over all fields but the name from a record of the same kind. */
    virtual void CopyParent (Rack_LookAndFeelInfo*) = 0;

    const juce::String name;

    /** Keys of fonts have a variant that goes before the plain one. */
    static juce::Identifier platformPropertyName (const juce::Identifier& key);
    static bool hasPlatformProperty (juce::DynamicObject*, const juce::Identifier& key);
    static juce::var getPlatformProperty (juce::DynamicObject*, const juce::Identifier& key);

    /** A record keeps its name. */
    Rack_LookAndFeelInfo& operator= (const Rack_LookAndFeelInfo&) { return *this; }
    Rack_LookAndFeelInfo (const Rack_LookAndFeelInfo&) = delete;

protected:
    /** CopyParent() for records whose fields can simply be assigned. */
    template <typename Record>
    static void copyFields (Record& record, Rack_LookAndFeelInfo* parent)
    {
        if (const auto* other = dynamic_cast<Record*> (parent))
            record = *other;
    }
};
