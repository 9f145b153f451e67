#pragma once

#include "vocabulary/CMxObject.h"

/** Upgrade a "mixer_tree" element in place, one version each. kStatusBadXml for one that can't be. */
DMixer::Status ConvertCorvaneSessionFromV1ToV2 (juce::XmlElement& mixerTree);
DMixer::Status ConvertCorvaneSessionFromV2ToV3 (juce::XmlElement& mixerTree);

/** Asks the user when the object, or one below it, was saved by a newer version. The question comes once
    for each time it is armed (DMixer::SetDisplayDialogOnSessionVersionMismatch). False keeps the object
    from being loaded. */
bool MayLoadObject (const juce::XmlElement& mixerObject);

/** A new "property" element. */
std::unique_ptr<juce::XmlElement> CreatePropertyElement (const juce::String& id, const juce::String& type,
                                                         const juce::String& value);

/** Whether an element is the "property" element for a property. */
bool IsPropertyElement (const juce::XmlElement&, DMixer::Property);

/** The first "property" element that an object's element has for a property, or null. */
juce::XmlElement* FindPropertyElement (const juce::XmlElement& object, DMixer::Property);

/** Appends a "property" element. */
void AddPropertyChild (juce::XmlElement&, const juce::String& id, const juce::String& type,
                       const juce::String& value);
