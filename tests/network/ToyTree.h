/*
 * Builds a small mixer tree in the process-wide CMxMixerTree, made of nodes that answer from
 * memory. A node looks in its own map first and hands to CMxBase whatever the map lacks.
 * Constructing the tree object fills the shared singleton and destroying it empties it again, so
 * two of them must not live at the same time. The accessors look their node up anew at each call,
 * and the references they return hold only while that node stays in the tree.
 */
#pragma once

#include "engine/model/CMxBase.h"
#include "engine/model/CMxMixerTree.h"

/** A node that keeps whatever it is given and offers those properties to clients. */
class ToyNode : public CMxBase
{
public:
    ToyNode (DMixer::ObjectType type, std::map<DMixer::Property, DMixer::PropValue> initial)
        : CMxBase (type, "toy"), values (std::move (initial))
    {
    }

    bool ExportedAsString (DMixer::Property property) override
    {
        // The clock source goes out as text here whatever the base class says; other properties
        // follow the base.
        return property == kPropClockSource || CMxBase::ExportedAsString (property);
    }

    void GetExportedProperties (std::set<DMixer::Property>& properties) override
    {
        // Adds to the caller's set without clearing it and without asking CMxBase, so a client
        // sees just the properties given at construction.
        for (auto& value : values)
            properties.insert (value.first);
    }

protected:
    DMixer::Status GetProperty (DMixer::Property property, DMixer::PropValue& value) override
    {
        const auto found = values.find (property);

        if (found == values.end())
            return CMxBase::GetProperty (property, value);

        value = found->second;
        return DMixer::kStatusOk;
    }

    DMixer::Status GetPropertyDefault (DMixer::Property property, DMixer::PropValue& value) override
    {
        if (property != kPropGain)
            return CMxBase::GetPropertyDefault (property, value);

        // Differs from the 20 that the inputs start with, so a return to the default shows as a
        // change.
        value.SetFloat (10);
        return DMixer::kStatusOk;
    }

    DMixer::Status SetProperty (DMixer::Property property, const DMixer::PropValue& value,
                                unsigned flags) override
    {
        // A property that was not given at construction goes to the base class, so the map never
        // grows and the assignment below replaces an existing entry.
        if (values.count (property) == 0)
            return CMxBase::SetProperty (property, value, flags);

        // The nested loop runs before the value is stored: messages handled during those 100 ms
        // still read the old pad. Switching the pad off does not wait.
        if (property == kPropPad && value.GetInt() == 1)
            juce::MessageManager::getInstance()->runDispatchLoopUntil (100); // as a dialog does

        values[property] = value;
        return DMixer::kStatusOk;
    }

    DMixer::Status GetPropertyInfo (DMixer::Property property, DMixer::PropValue& value) override
    {
        // The value 2 is within the range but has no string, so a client meets a number without a
        // name.
        return property == kPropClockSource
                   ? writeVarToValue (juce::JSON::parse (R"({"type": "int", "min": 0, "max": 2, "values": [
                                          {"value": 0, "string": "Internal"}, {"value": 1, "string": "Word Clock"}]})"),
                                      value)
                   : CMxBase::GetPropertyInfo (property, value);
    }

private:
    std::map<DMixer::Property, DMixer::PropValue> values;
};

/** The process's mixer tree: a root with one device of two inputs, the first of which has a meter. */
class ToyTree
{
public:
    ToyTree()
    {
        using Value = DMixer::PropValue;
        SetupPropertyMaps();

        CMxMixerTree::get().SetRoot (std::make_unique<ToyNode> (
            kRoot, std::map<DMixer::Property, Value>{ { kPropMixerState, Value::FromInt (1) },
                                                      { kPropClockSource, Value::FromInt (0) },
                                                      { kPropMeterPulse, Value::FromInt64 (0) } }));

        auto device = std::make_unique<ToyNode> (
            kMixer, std::map<DMixer::Property, Value>{ { kPropMultiUnitOrder, Value::FromInt (0) },
                                                       { kPropUndoRecording, Value::FromBool (true) } });
        // The device has to be attached before the inputs are made, because the loop below finds
        // it through the root.
        root().AddChild (std::move (device));

        // Both inputs start with the same values and the same name, so only the index tells them
        // apart.
        for (int i = 0; i < 2; ++i)
            root().FindChild (kMixer, 0)->AddChild (std::make_unique<ToyNode> (
                kInput, std::map<DMixer::Property, Value>{ { kPropGain, Value::FromFloat (20) },
                                                           { kPropMute, Value::FromBool (false) },
                                                           { kPropPad, Value::FromBool (false) },
                                                           { kPropName, Value::FromString ("Input") } }));

        addMeter();
    }

    ~ToyTree() { CMxMixerTree::get().Cleanup(); }

    CMxBase& root() { return *CMxMixerTree::get().GetRoot(); }
    // The index must be 0 or 1, the inputs made by the constructor, as the result is dereferenced
    // as it comes.
    CMxBase& input (unsigned index) { return *root().FindChild (kMixer, 0)->FindChild (kInput, index); }
    CMxBase& meter() { return *input (0).FindChild (kMeter, 0); }

    /** As building the tree anew does. */
    void replaceMeter()
    {
        // The old meter goes first, so that the new one is again number 0, where meter() looks.
        // References taken from meter() before this call are dead afterwards.
        input (0).RemoveChild (kMeter, 0);
        addMeter();
    }

private:
    void addMeter()
    {
        input (0).AddChild (std::make_unique<ToyNode> (
            kMeter, std::map<DMixer::Property, DMixer::PropValue>{
                        { kPropMeterLevel, DMixer::PropValue::FromFloat (-60) } }));
    }
};
