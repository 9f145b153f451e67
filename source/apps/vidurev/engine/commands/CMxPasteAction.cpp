#include "engine/commands/CMxPasteAction.h"

#include "engine/channels/MixOnItsWay.h"
#include "engine/model/CMxPathConverter.h"
#include "engine/plugins/StEffectLoader.h"

CMxPasteAction::CMxPasteAction (const juce::String& objectPath, const juce::XmlElement& xml)
    : path (objectPath), before (objectPath), pasted (xml)
{
}

bool CMxPasteAction::perform()
{
    const MixOnItsWay::StTogether fallFirst;
    const StEffectLoader loadLater (true);
    if (auto* object = CMxPathConverter::PathToObject (path))
        object->FromXml (pasted, false, 0);
    return true;
}

bool CMxPasteAction::undo()
{
    before.restore();
    return true;
}
