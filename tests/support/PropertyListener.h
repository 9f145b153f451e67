/*
 * Registers a callback for one property, keeps a copy of each value it delivers in the order of
 * arrival, and answers with what react returns, or with kStatusOk while react is empty.
 */
#pragma once

#include "vocabulary/CMxObject.h"

#include <functional>
#include <vector>

/** Hears one property of one object. */
class PropertyListener
{
public:
    PropertyListener (DMixer::CMxObject& o, DMixer::Property p) : object (o), property (p)
    {
        object.SetPropertyChangeCallback (
            property,
            [] (DMixer::Property, const DMixer::PropValue& value, void* context, DMixer::CMxObject*)
            {
                auto& self = *static_cast<PropertyListener*> (context);
                /* Stored before react runs, so that react finds the new value at the end of heard. */
                self.heard.push_back (value);
                return self.react != nullptr ? self.react() : DMixer::kStatusOk;
            },
            this, id);
    }

    void Remove() { object.RemovePropertyChangeCallback (property, id); }

    std::vector<DMixer::PropValue> heard;
    std::function<DMixer::Status()> react;

private:
    DMixer::CMxObject& object;
    const DMixer::Property property;
    std::uint64_t id = 0;
};
