#include "engine/commands/CMxPasteAction.h"

#include "engine/channels/CMxInput.h"
#include "engine/model/CMxPathConverter.h"

CMxPasteAction::CMxPasteAction (const juce::String& objectPath, const juce::XmlElement& xml)
    : path (objectPath), before (objectPath), pasted (xml)
{
    // A preamp plug-in would move the switches of a line input, which has no preamp to model.
    auto* input = dynamic_cast<CMxInput*> (CMxPathConverter::PathToObject (path));
    if (input != nullptr && ! input->SupportsPreamp())
        pasted.deleteAllChildElementsWithTagName ("preamp_effect");
}

bool CMxPasteAction::perform()
{
    if (auto* object = CMxPathConverter::PathToObject (path))
        object->FromXml (pasted, false, 0);
    return true;
}

bool CMxPasteAction::undo()
{
    before.restore();
    return true;
}
