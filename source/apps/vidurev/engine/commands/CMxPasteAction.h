#pragma once

#include "engine/commands/CMxWholeChange.h"
#include "engine/commands/ObjectState.h"

/** Puts a copied state into an object. Unlike other records it makes the change itself, when it joins the
    history. */
class CMxPasteAction : public juce::UndoableAction, public CMxWholeChange
{
public:
    CMxPasteAction (const juce::String& path, const juce::XmlElement& pasted);

    bool perform() override;
    bool undo() override;
    juce::StringArray GetPlaces() const override { return before.GetPlaces(); }

private:
    const juce::String path;
    const ObjectState before;
    const juce::XmlElement pasted;
};

class CMxPasteChannelAction : public CMxPasteAction
{
public:
    using CMxPasteAction::CMxPasteAction;
};

class CMxPasteInsertAction : public CMxPasteAction
{
public:
    using CMxPasteAction::CMxPasteAction;
};
