#pragma once

#include "engine/commands/ObjectState.h"

/** Puts a copied state into an object. Unlike other records it makes the change itself, when it joins the
    history. */
class CMxPasteAction : public juce::UndoableAction
{
public:
    CMxPasteAction (const juce::String& path, const juce::XmlElement& pasted);

    bool perform() override;
    bool undo() override;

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
