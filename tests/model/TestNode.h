/*
 * Gives tests a tree object whose property store and hardware they can steer. A property with an
 * entry in values is served from that map, and one without goes on to CMxBase. Tests set
 * storeStatus, pushStatus and storedInstead beforehand to play a store or hardware that refuses or
 * alters a value.
 */
#pragma once

#include "engine/model/CMxBase.h"
#include "engine/model/CMxMixerTree.h"
#include "support/PropertyListener.h"

#include <map>
#include <optional>

/** A tree node that keeps any property it was given a value for, and notes what reaches the hardware. */
class TestNode : public CMxBase
{
public:
    explicit TestNode (DMixer::ObjectType type, const juce::String& name = "node") : CMxBase (type, name) {}

    /* The child is read back as the last of its type, because its unique_ptr has gone to the
       parent by then. The cast holds since the child was made here as a TestNode. */
    static TestNode& AddTo (CMxBase& parent, DMixer::ObjectType type)
    {
        parent.AddChild (std::make_unique<TestNode> (type));
        return static_cast<TestNode&> (*parent.ChildrenOfType (type).getLast());
    }

    /** An empty tree with a root like this. */
    static TestNode& NewTree()
    {
        auto root = std::make_unique<TestNode> (kRoot);
        root->SetObjectID (0);
        /* Taken before the move, which leaves root null. The mixer tree owns the node from then
           on. */
        auto& result = *root;
        CMxMixerTree::get().SetRoot (std::move (root));
        return result;
    }

    DMixer::Status UpdateHardwareState (DMixer::Property property) override
    {
        pushed.push_back (property);
        return pushStatus;
    }

    std::unique_ptr<CMxBase> CreateObject (DMixer::ObjectType type) override
    {
        return std::make_unique<TestNode> (type);
    }

    std::map<DMixer::Property, DMixer::PropValue> values;
    std::map<DMixer::Property, DMixer::PropValue> defaults;
    std::vector<DMixer::Property> pushed;
    DMixer::Status storeStatus = DMixer::kStatusOk;
    DMixer::Status pushStatus = DMixer::kStatusOk;
    std::optional<DMixer::PropValue> storedInstead;

protected:
    DMixer::Status GetProperty (DMixer::Property property, DMixer::PropValue& value) override
    {
        const auto entry = values.find (property);
        if (entry == values.end())
            return CMxBase::GetProperty (property, value);
        value = entry->second;
        return DMixer::kStatusOk;
    }

    DMixer::Status GetPropertyDefault (DMixer::Property property, DMixer::PropValue& value) override
    {
        const auto entry = defaults.find (property);
        if (entry == defaults.end())
            return DMixer::kStatusUnknownProperty;
        value = entry->second;
        return DMixer::kStatusOk;
    }

    DMixer::Status SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                unsigned flags) override
    {
        /* An entry must exist before a value is kept here, even an empty one, so tests make it
           first with values[property]. */
        if (values.count (property) == 0)
            return CMxBase::SetProperty (property, value, flags);
        /* Any other status leaves the old value standing, as a store that refuses would. */
        if (storeStatus == DMixer::kStatusOk || storeStatus == DMixer::kStatusStoredDifferently)
            values[property] = storedInstead.value_or (value);
        return storeStatus;
    }
};
