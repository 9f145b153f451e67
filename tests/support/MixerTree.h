/*
 * Builds the nested juce::var tree that the console's mixer paths parse, so that channels exist
 * without an engine. node makes an entry with properties and children, branch one with children
 * only, and repeat a branch of equal nodes under the keys "0", "1" and so on. load nests these
 * into one device, has the tree parsed, then writes the plug-in names and categories, and sets the
 * number of inputs last.
 */
#pragma once

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "window/Rack_Application.h"

/** A mixer without an engine: the console knows its channels, and keeps what it sets to itself. */
namespace MixerTree
{
inline juce::var branch (juce::DynamicObject* children)
{
    auto* object = new juce::DynamicObject;
    object->setProperty ("children", children);
    return object;
}

// The type ends up at properties / Type / value. Without children the node still has a "children"
// object, only an empty one.
inline juce::var node (const char* type,
                       std::initializer_list<std::pair<const char*, juce::var>> children = {})
{
    auto *object = new juce::DynamicObject, *properties = new juce::DynamicObject,
         *itsType = new juce::DynamicObject, *below = new juce::DynamicObject;
    itsType->setProperty ("value", type);
    properties->setProperty ("Type", itsType);
    for (const auto& [name, child] : children)
        below->setProperty (name, child);
    object->setProperty ("properties", properties);
    object->setProperty ("children", below);
    return object;
}

inline juce::var repeat (const char* type, int count)
{
    auto* children = new juce::DynamicObject;
    for (int i = 0; i < count; ++i)
        children->setProperty (juce::String (i), node (type));
    return branch (children);
}

/** One unit with those inputs; each has that many inserts, and sends to as many aux buses. The plug-ins are what it can
    load. */
inline void load (Rack_Application& console, int numInputs, int numInserts = 4, int numAuxes = 2,
                  const juce::StringArray& plugIns = {})
{
    juce::DynamicObject::Ptr inputs (new juce::DynamicObject), auxes (new juce::DynamicObject);
    for (int i = 0; i < numInputs; ++i)
        inputs->setProperty (juce::String (i), node ("input", { { "effects", repeat ("effect", numInserts) },
                                                                { "sends", repeat ("send", numAuxes) } }));
    for (int i = 0; i < numAuxes; ++i)
        auxes->setProperty (juce::String (i), node ("aux", { { "effects", repeat ("effect", numInserts) } }));

    auto devices = std::make_unique<juce::DynamicObject>();
    devices->setProperty (
        "0", node ("device", { { "inputs", branch (inputs.get()) }, { "auxs", branch (auxes.get()) } }));
    // release() gives the object up to the var that branch makes, which counts references; the
    // unique_ptr would otherwise delete it as well. The plug-in nodes are only counted here, their
    // names follow below.
    console.GetMixerPaths()->Parse (node ("root", { { "devices", branch (devices.release()) },
                                                    { "plugins", repeat ("plugin", plugIns.size()) } }));
    auto& mixer = *console.GetMixer();
    for (int i = 0; i < plugIns.size(); ++i)
    {
        mixer.plugInName.Set (i, plugIns[i], false);
        mixer.plugInCategories.Set (plugIns[i], "Dynamics", false);
    }
    mixer.SetNumInputs (numInputs);
}
} // namespace MixerTree
