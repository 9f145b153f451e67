/*
 * Builds a tree of one device with its inputs, auxes and inserts, lets the console's mixer paths
 * parse it, and offers helpers that fill the insert slots, read them back as text and find
 * components in a window. A test calls makeMixer() first, then insert() and plugInsOf() work on
 * the slots that the tree declared. Three small builders at the end nest nodes of one shape into
 * that tree.
 */
#pragma once

#include "client/MxClnt_Mixer.h"
#include "client/MxClnt_Paths.h"
#include "support/HiddenDisplay.h"
#include "window/Rack_Application.h"
#include "window/Rack_Window.h"

#include <gtest/gtest.h>

/** A console that knows a mixer of one unit, and is connected to none. What it sets stays in its own data. */
class ConsoleFixture : public testing::Test
{
protected:
    /** One unit with those inputs; each has that many inserts, and sends to as many aux buses. */
    void makeMixer (int numInputs, int numInserts = 4, int numAuxes = 2)
    {
        juce::DynamicObject::Ptr inputs (new juce::DynamicObject), auxes (new juce::DynamicObject);
        for (int i = 0; i < numInputs; ++i)
            inputs->setProperty (juce::String (i),
                                 node ("input", { { "effects", repeat ("effect", numInserts) },
                                                  { "sends", repeat ("send", numAuxes) } }));
        for (int i = 0; i < numAuxes; ++i)
            auxes->setProperty (juce::String (i),
                                node ("aux", { { "effects", repeat ("effect", numInserts) } }));

        // A juce::var counts the references to its object, so release() gives up the sole
        // ownership before branch() wraps the pointer; otherwise the object would be deleted
        // twice.
        auto devices = std::make_unique<juce::DynamicObject>();
        devices->setProperty (
            "0", node ("device", { { "inputs", branch (inputs.get()) }, { "auxs", branch (auxes.get()) } }));
        console.GetMixerPaths()->Parse (node ("root", { { "devices", branch (devices.release()) },
                                                        { "plugins", repeat ("plugin", plugIns.size()) } }));
        for (int i = 0; i < plugIns.size(); ++i)
        {
            mixer.plugInName.Set (i, plugIns[i], false);
            mixer.plugInCategories.Set (plugIns[i], "Dynamics", false);
        }
        mixer.SetNumInputs (numInputs);
    }

    // Names go to the slots from 0 upwards in the order of the list, and an empty string is
    // written like any other. Slots past the end of the list are not touched.
    void insert (EChannelArea area, int channel, const juce::StringArray& plugIns)
    {
        for (int slot = 0; slot < plugIns.size(); ++slot)
            mixer.SetEffectName (area, channel, slot, plugIns[slot], false);
    }

    // One word for each slot, with a dash for an empty one: a lone "A" in slot 1 of four reads "-
    // A - -".
    juce::String plugInsOf (EChannelArea area, int channel)
    {
        juce::StringArray names;
        for (int slot = 0; slot < mixer.GetNumInserts (area, channel, kAllInserts); ++slot)
        {
            const auto name = mixer.GetEffectName (area, channel, slot, false);
            names.add (name.isEmpty() ? "-" : name);
        }
        return names.joinIntoString (" ");
    }

    /** The first component of that kind inside another one. */
    template <typename T>
    T& find (juce::Component& in)
    {
        // The search goes depth first and starts with the given component itself. There must be a
        // match, as the result is a reference.
        T* found = nullptr;
        const std::function<void (juce::Component&)> look = [&] (juce::Component& component)
        {
            if (found == nullptr)
                found = dynamic_cast<T*> (&component);
            for (auto* child : component.getChildren())
                look (*child);
        };
        look (in);
        return *found;
    }

    juce::StringArray plugIns; ///< what the mixer can load; set it before makeMixer()
    Rack_Application console;
    // Members are initialised in the order of their declaration, so the console has to stand above
    // this reference.
    MxClnt_Mixer& mixer = *console.GetMixer();

private:
    static juce::var branch (juce::DynamicObject* children)
    {
        auto* object = new juce::DynamicObject;
        object->setProperty ("children", children);
        return object;
    }

    // Gives { properties: { Type: { value: type } }, children: { ... } }; the children are there
    // even if empty.
    static juce::var node (const char* type,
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

    // The keys are "0" to count - 1, as for the inputs and auxes.
    static juce::var repeat (const char* type, int count)
    {
        auto* children = new juce::DynamicObject;
        for (int i = 0; i < count; ++i)
            children->setProperty (juce::String (i), node (type));
        return branch (children);
    }
};
