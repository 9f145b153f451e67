#pragma once

#include "vocabulary/CMxObject.h"

/** Upgrade a "mixer_tree" element in place, one version each. kStatusBadXml for one that can't be. */
DMixer::Status ConvertCorvaneSessionFromV1ToV2 (juce::XmlElement& mixerTree);
DMixer::Status ConvertCorvaneSessionFromV2ToV3 (juce::XmlElement& mixerTree);

namespace DMixer
{
/** Whether the next object that was saved by a newer version is refused, so that somebody can be asked. */
bool GetDisplayDialogOnSessionVersionMismatch();
void SetDisplayDialogOnSessionVersionMismatch (bool);
} // namespace DMixer

/** False keeps the object from being loaded: it, or one below it, was saved by a newer version, and nobody has agreed to
    that. It refuses once for each time that it is armed (DMixer::SetDisplayDialogOnSessionVersionMismatch), so the next
    attempt counts as agreement. */
bool MayLoadObject (const juce::XmlElement& mixerObject);

/** Whether the user has to be asked about a session before it is loaded. */
bool IsFromNewerVersion (const juce::XmlElement& document);

/** A new "property" element. */
std::unique_ptr<juce::XmlElement> CreatePropertyElement (const juce::String& id, const juce::String& type,
                                                         const juce::String& value);

/** The property that a "property" element names, or -1. */
DMixer::Property PropertyOf (const juce::XmlElement& propertyElement);

/** Whether an element is the "property" element for a property. */
bool IsPropertyElement (const juce::XmlElement&, DMixer::Property);

/** The first "property" element that an object's element has for a property, or null. */
juce::XmlElement* FindPropertyElement (const juce::XmlElement& object, DMixer::Property);

/** Appends a "property" element. */
void AddPropertyChild (juce::XmlElement&, const juce::String& id, const juce::String& type,
                       const juce::String& value);
